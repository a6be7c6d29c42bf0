#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "core/instance.h"

namespace rowvane {

// The pages, the copies and the file that the user has chosen for one print job. Members without a value
// leave the settings of the report unchanged.
struct PrintChoice {
    std::optional<std::u16string> pageRange = {};
    std::optional<std::int32_t> pageRangeInclude = {};
    std::optional<std::int32_t> copies = {};
    std::optional<bool> collate = {};
    std::optional<std::u16string> fileName = {};
    // A printer of the desktop that writes a file instead of printing on paper.
    std::optional<std::u16string> filePrinter = {};
    // The user has chosen this in the print dialog of the desktop.
    bool isOfDesktop = false;
};

// Stores a choice in the print settings of a report, so that event handlers can read it. The destructor
// restores the previous settings, because later files and snapshots must contain all pages. It keeps those
// that an event handler has changed.
class PrintChoiceScope {
 public:
    PrintChoiceScope(RVInstance&, const PrintChoice&);
    ~PrintChoiceScope();
    PrintChoiceScope(const PrintChoiceScope&) = delete;
    PrintChoiceScope& operator=(const PrintChoiceScope&) = delete;

    // Removes the choice from these settings.
    void removeFrom(PrintSettings&) const;

 private:
    const std::uint32_t id_;
    PrintSettings before_, chosen_;
};

// Removes what the user has chosen for the running job, and the printer of the user, from a copy of the print
// settings. Returns false if there is nothing to remove.
bool removeUserChoices(const RVInstance&, PrintSettings& copy);

}  // namespace rowvane
