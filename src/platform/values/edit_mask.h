#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"

namespace rowvane {

// The text form of the values of one column while they are edited: shows a value by a mask and reads back
// what was typed. A mask is a display format of the same kind. With a code table, listed values show other
// texts.
class EditMask {
 public:
    enum class Kind { Text = 1, Number, Date, Time, DateTime, Decimal };
    // Without a value it is null; a text is lent.
    using Value = std::variant<std::monostate, std::u16string_view, double, DateTime, Decimal>;
    struct Code {
        std::u16string display;
        std::u16string data;
    };

    // Without a mask, values show their general form.
    EditMask() { setMask({}, Kind::Text); }

    // False for a malformed mask; the one before stays.
    bool setMask(std::u16string_view mask, Kind kind);
    // The data are texts of values: "1.5", "2003-07-04".
    void setCodes(std::vector<Code> codes) { codes_ = std::move(codes); }

    // A value as definitions write it; null when it is none.
    Value valueOf(std::u16string_view written) const;

    // Appends the text of a value, which must be of the mask's kind.
    void format(std::u16string& out, const Value& value) const;
    // None when the text doesn't fit the mask. What the mask doesn't show stays as in the value that stood
    // there before. A text stays valid until the next call.
    std::optional<Value> parse(std::u16string_view typed, const Value& before = {});

 private:
    Kind kind_ = Kind::Text;
    std::u16string compiled_;
    std::vector<Code> codes_;
    std::u16string parsedText_;
};

}  // namespace rowvane
