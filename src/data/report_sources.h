#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace rowvane {

class Database;
class RVInstance;

// The libraries and the connection in which a control looks for the reports that it names, and for their
// rows. After an unsuccessful search, the control stores them, to search again when they have changed.
struct ReportSources {
    // `inner` is the report whose rows are needed, or null. It may have its own connection.
    static ReportSources of(const RVInstance& around, const RVInstance* inner);
    bool operator==(const ReportSources&) const;
    // Returns whether the libraries and the connection are the same. The job can differ.
    bool arePlacesOf(const ReportSources&) const;

    std::vector<std::u16string> libraries;
    std::weak_ptr<Database> connection;
    unsigned job = 0;  // each job searches again
};

// The messages about missing reports and rows that the user already knows. Each one is shown once, until the
// control gets another library or connection.
class ToldOfMissing {
 public:
    // Returns whether the user doesn't know the message yet, and stores it as known.
    bool isNews(const ReportSources&, std::u16string_view reason);

 private:
    std::optional<ReportSources> sources_;
    std::set<std::u16string, std::less<>> reasons_;
};

// Searches again for missing drop-down reports and nested reports after the control has got other libraries
// or another connection. Rows are only arranged again if their order, filter or groups depend on such a
// drop-down report. Returns false if nothing was missing. Implemented in layout/.
bool sourcesChanged(RVInstance&);
// Searches again like sourcesChanged(), but in the same libraries and with the same connection, because the
// missing rows may be available by now.
bool retryMissingRows(RVInstance&);

}  // namespace rowvane
