#include "platform/text/string_table.h"

#include <algorithm>
#include <iterator>

#include "platform/text/message_format.h"

namespace rowvane {

namespace {

struct Row {
    int number;
    std::u16string_view text;
};

constexpr Row rows[] = {
#define STRING(name, number, text) {number, text},
#include "platform/text/strings.def"
};

static_assert(std::ranges::is_sorted(rows, std::ranges::less{}, &Row::number), "keep strings.def in order");

}  // namespace

std::optional<std::u16string_view> loadString(int number) {
    const Row* row = std::ranges::lower_bound(rows, number, std::ranges::less{}, &Row::number);
    if (row == std::end(rows) || row->number != number) return std::nullopt;
    return row->text;
}

std::u16string stringOrNotice(int number) {
    if (auto text = loadString(number)) return std::u16string(*text);
    return formatText(u"Message %d not in resource file.", {number});
}

}  // namespace rowvane
