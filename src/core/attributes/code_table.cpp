#include "core/attributes/code_table.h"

#include <utility>

#include "core/attributes/text_value.h"
#include "core/attributes/value_text.h"
#include "platform/values/value_key.h"

namespace rowvane {

RVCodeTable::RVCodeTable(std::u16string_view values, RVColumnType type, int length)
    : type_(type), length_(length) {
    if (values.starts_with(u'/')) values.remove_prefix(1);
    std::optional<std::u16string> display;
    std::u16string text;
    auto endEntry = [&] {
        std::optional<std::u16string> data;
        if (display)
            data = std::move(text);
        else
            display = std::move(text);
        text.clear();
        add(std::move(*display), std::move(data));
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

void RVCodeTable::add(std::u16string display, std::optional<std::u16string> data) {
    if (!data) data = display;
    const Entry& entry = entries_.emplace_back(Entry{std::move(display), std::move(*data)});
    byData_.emplace(entry.data, &entry);
    byDisplay_.emplace(entry.display, &entry);
    const TextValue value = valueOfText(entry.data, type_, length_, NumberForm::Either);
    const bool isText = std::holds_alternative<std::u16string_view>(value.value);
    if (value.fits && !isNull(value.value) && !isText) byValue_.emplace(valueKey(value.value), &entry);
}

const RVCodeTable::Entry* RVCodeTable::findValue(const CellValue& value) const {
    if (isNull(value)) return findData(u"null!");
    if (const auto* text = std::get_if<std::u16string_view>(&value)) return findData(*text);
    if (byValue_.empty()) return nullptr;
    const auto found = byValue_.find(valueKey(value));
    return found == byValue_.end() ? nullptr : found->second;
}

}  // namespace rowvane
