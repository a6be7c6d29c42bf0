#include "core/attributes/code_table.h"

#include <algorithm>

#include "core/attributes/display_formats.h"
#include "platform/text/text.h"
#include "platform/values/datetime_text.h"
#include "platform/values/display_format.h"

namespace rowvane {

namespace {

// The other form in which a column of moments may hold a day.
std::optional<std::u16string> otherFormOfDay(std::u16string_view data) {
    DateTime moment = parseDateTime(data, DateTimeKind::DateTime);
    if (moment.isNull() || moment.hour != 0 || moment.minute != 0 || moment.second != 0 ||
        moment.microsecond != 0)
        return std::nullopt;
    for (RVColumnType type : {RVColumnType::Date, RVColumnType::DateTime}) {
        std::u16string text;
        shrFormatDateTime(text, rvDisplayFormatCompile(u"", type), moment);
        if (text != data) return text;
    }
    return std::nullopt;
}

}  // namespace

RVCodeTable::RVCodeTable(std::u16string_view values, RVColumnType type) {
    if (values.starts_with(u'/')) values.remove_prefix(1);
    std::optional<std::u16string> display;
    std::u16string text;
    auto endEntry = [&] {
        std::optional<std::u16string> data, other;
        if (display)
            data = std::move(text);
        else
            display = std::move(text);
        text.clear();
        if (type == RVColumnType::DateTime && data) other = otherFormOfDay(*data);
        add(display, std::move(data));
        if (other) add(std::move(display), std::move(other)).isAdded = true;
        display.reset();
    };
    for (std::size_t at = 0; at < values.size(); ++at) {
        if (values[at] == u'\t' && !display) {
            display = std::move(text);
            text.clear();
        } else if (values[at] != u'/') {
            text += values[at];
        } else if (at + 1 < values.size() && values[at + 1] == u'/') {
            text += values[at++];
        } else {
            endEntry();
        }
    }
    if (display || !text.empty()) endEntry();
}

void appendCodeText(std::u16string& values, std::u16string_view text) {
    for (char16_t c : text) values.append(c == u'/' ? 2 : 1, c);
}

int RVCodeTable::findPrefix(std::u16string_view text, int start) const {
    const int count = static_cast<int>(entries_.size());
    for (int at = std::max(start, 0); at < count; ++at)
        if (startsWithCaseBlind(entries_[static_cast<std::size_t>(at)].display, text)) return at;
    return -1;
}

int RVCodeTable::findNextPrefix(std::u16string_view text, int selected) const {
    int found = findPrefix(text, selected + 1);
    if (found >= 0 || text.size() != 1) return found;
    found = findPrefix(text);
    return found < selected ? found : -1;
}

RVCodeTable::Entry& RVCodeTable::add(std::optional<std::u16string> display,
                                     std::optional<std::u16string> data) {
    if (!data) data = display;
    Entry& entry = entries_.emplace_back(Entry{std::move(*display), std::move(*data)});
    byData_.emplace(entry.data, &entry);
    byDisplay_.emplace(entry.display, &entry);
    return entry;
}

}  // namespace rowvane
