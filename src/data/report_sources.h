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

// Where a control finds the reports that it names, and their rows. Whoever looked there in vain remembers it:
// another library or connection may have them.
struct ReportSources {
    // `inner` is the report for whose rows somebody looks, if it is there: it may have a connection of its
    // own.
    static ReportSources of(const RVInstance& around, const RVInstance* inner);
    bool operator==(const ReportSources&) const;
    // Whoever looks.
    bool arePlacesOf(const ReportSources&) const;

    std::vector<std::u16string> libraries;
    std::weak_ptr<Database> connection;
    unsigned job = 0;  // each looks anew
};

// What people were told that a control lacks. Each job looks again and names it in its own message, but
// people hear of it once, until there is another library or connection.
class ToldOfMissing {
 public:
    // Whether they haven't heard of it. They have then.
    bool isNews(const ReportSources&, std::u16string_view reason);

 private:
    std::optional<ReportSources> sources_;
    std::set<std::u16string, std::less<>> reasons_;
};

// A control has got other libraries or another connection: lists of choices and reports inside it that were
// missing are looked for again. Rows move only where their order, their filter or their groups asked for such
// a list. False when nothing was. Implemented in layout/.
bool sourcesChanged(RVInstance&);
// The same for what may be there by now, without another source.
bool retryMissingRows(RVInstance&);

}  // namespace rowvane
