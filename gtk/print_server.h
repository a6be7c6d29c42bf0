#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "rowvane/desktop.h"

// The printers of the print server. Windows remain usable while these functions wait for it.

// Settings of jobs, such as "sides" with the value "one-sided".
using JobOptions = std::map<std::string, std::string>;

// What the print server knows about a printer.
struct ServerPrinter {
    struct Paper {
        std::string option, value;  // the setting with which jobs specify this paper
        RVPaper size;
    };

    // GTK has to ask for a password. Some servers accept jobs without it, but never print them.
    bool needsPassword = false;
    JobOptions userOptions;  // what the user has chosen for all jobs on this printer
    std::string sides;       // the default of this setting, or empty if it is unknown
    // The possible values of each setting. Settings that the server doesn't know are missing.
    std::map<std::string, std::vector<std::string>> choices;
    // Some drivers have a setting such as "KMDuplex" instead of "Duplex". The server doesn't know it, and
    // reports that the printer only prints on one side.
    struct OwnDuplex {
        std::string name, byDefault;
        std::string oneSide;  // the value for printing on one side
    };
    OwnDuplex ownDuplex;  // `name` is empty for other drivers
    std::vector<Paper> papers;
    // The limits of other paper sizes, which label and receipt printers accept.
    RVPaper smallest{1, 1}, largest{};

    // Returns a paper of this size, in which the edges are also set. Returns nothing if the printer has none.
    std::optional<Paper> paperOfSize(std::int32_t width, std::int32_t height) const;
};

// Returns an empty name if there is no default printer, or if the server doesn't respond.
std::string defaultOnServer();
// Returns nothing if there is no such printer, or if the server doesn't respond.
std::optional<ServerPrinter> findOnServer(const std::string& name);

enum class SendResult : std::uint8_t { Accepted, Failed, NeedsPassword };
SendResult sendToServer(const std::string& printer, const std::string& title, const std::string& path,
                        const JobOptions&);
