#include <cmath>
#include <optional>

#include "core/definition/describe.h"
#include "core/definition/resource_name.h"
#include "core/instance.h"
#include "core/library_call.h"
#include "expr/evaluations.h"
#include "expr/evaluator.h"
#include "platform/profile_file.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"

namespace rowvane {

using Op = RVExprOpcode;

namespace {

constexpr std::u16string_view emptyText = u"";
constexpr double longestFill = 32000, longestByteFill = 64000, longestSpace = 10e6;
constexpr std::size_t longestProfileText = 255;

// These functions work on characters as well as on bytes of the code page.

template <typename View>
View leftOf(View text, double count) {
    return text.substr(0, wholeFrom0(count));
}

template <typename View>
View rightOf(View text, double count) {
    const bool isShorter = toWhole(count) >= 0 && wholeFrom0(count) < text.size();
    return isShorter ? text.substr(text.size() - wholeFrom0(count)) : text;
}

template <typename View>
View from(View text, double start) {
    return text.substr(std::min(text.size(), wholeFrom0(start - 1)));
}

// Returns the text before and after the part that REPLACE removes.
template <typename View>
std::pair<View, View> around(View text, double start, double count) {
    View head = text.substr(0, wholeFrom0(start - 1));
    View rest = text.substr(head.size());
    return {head, rest.substr(std::min(rest.size(), wholeFrom0(count)))};
}

class Function {
 public:
    Function(const RVExprNode& node, const RVExprEvalContext& context, TextBuffer& buffer)
        : node_(node), context_(context), buffer_(buffer) {}

    std::u16string_view left() const {
        auto text = operand(0);
        double count = number(1);
        return anyNull(text, count) ? std::u16string_view() : leftOf(text, count);
    }
    std::u16string_view right() const {
        auto text = operand(0);
        double count = number(1);
        return anyNull(text, count) ? std::u16string_view() : rightOf(text, count);
    }
    std::u16string_view mid() const {
        auto text = operand(0);
        double start = number(1), count = node_.has(2) ? number(2) : HUGE_VAL;
        return anyNull(text, start, count) ? std::u16string_view() : leftOf(from(text, start), count);
    }

    std::u16string_view fill() const {
        TextBuffer room;
        auto text = rvExprEvalString(node_[0], context_, room);
        double count = number(1);
        if (anyNull(text, count) || count < 0 || count > longestFill) return {};
        return filled(text, wholeFrom0(count));
    }

    std::u16string_view replace() const {
        TextBuffer room, newRoom;
        auto text = rvExprEvalString(node_[0], context_, room);
        double start = number(1), count = number(2);
        auto added = rvExprEvalString(node_[3], context_, newRoom);
        if (anyNull(text, start, count) || isNull(added)) return {};
        auto [head, tail] = around(text, start, count);
        return buffer_.join(buffer_.join(head, added), tail);
    }

    std::u16string_view lower() const { return changeCase(toLower); }
    std::u16string_view upper() const { return changeCase(toUpper); }
    std::u16string_view wordCap() const {
        auto text = operand(0);
        if (isNull(text)) return {};
        char16_t* changed = buffer_.copy(text);
        for (std::size_t i = 0; i < text.size(); ++i)
            changed[i] = i == 0 || changed[i - 1] == u' ' ? toUpper(changed[i]) : toLower(changed[i]);
        return {changed, text.size()};
    }

    std::u16string_view trim() const {
        auto text = operand(0);
        if (isNull(text)) return {};
        if (node_.opcode != Op::RightTrim)
            text.remove_prefix(std::min(text.size(), text.find_first_not_of(u' ')));
        return node_.opcode == Op::LeftTrim ? text : shrStrTrimChar(text);
    }

    std::u16string_view character() const {
        double code = number(0);
        if (isNull(code)) return {};
        auto unit = static_cast<char16_t>(toWhole(code));
        return unit == 0 ? emptyText : filled({&unit, 1}, 1);
    }

    // A count of 0 returns one blank.
    std::u16string_view space() const {
        double count = number(0);
        if (isNull(count) || count > longestSpace) return {};
        if (count <= -1) return emptyText;
        return filled(u" ", std::max<std::size_t>(1, wholeFrom0(count)));
    }

    // The functions that work on bytes of the code page. The result is empty if the text can't be converted
    // to the code page, or the result can't be converted back.
    std::u16string_view bytes() const {
        if (node_.opcode == Op::CharByte) {
            double code = number(0);
            if (isNull(code)) return {};
            char byte = static_cast<char>(toWhole(code));
            return byte == 0 ? emptyText : fromBytes({&byte, 1});
        }
        TextBuffer room, newRoom;
        auto text = rvExprEvalString(node_[0], context_, room);
        double first = number(1), second = node_.has(2) ? number(2) : HUGE_VAL;
        auto added = node_.has(3) ? rvExprEvalString(node_[3], context_, newRoom) : emptyText;
        if (anyNull(text, first, second) || isNull(added)) return {};
        auto encoded = CodePage::current().encode(text), encodedNew = CodePage::current().encode(added);
        std::string_view all = encoded ? *encoded : std::string_view();
        switch (node_.opcode) {
            case Op::FillBytes: {
                if (first < 0 || first > longestByteFill) return {};
                std::string filled;
                std::size_t length = wholeFrom0(first);
                while (!all.empty() && filled.size() < length)
                    filled += all.substr(0, length - filled.size());
                return fromBytes(filled);
            }
            case Op::LeftBytes:
                return fromBytes(leftOf(all, first));
            case Op::RightBytes:
                return fromBytes(rightOf(all, first));
            case Op::MidBytes:
                return fromBytes(leftOf(from(all, first), second));
            default: {
                if (!encoded || !encodedNew) return emptyText;
                auto [head, tail] = around(all, first, second);
                return fromBytes(std::string(head).append(*encodedNew).append(tail));
            }
        }
    }

    std::u16string_view profile() const {
        TextBuffer rooms[4];
        std::u16string_view texts[4];
        bool missing = false;
        for (std::size_t i = 0; i < 4; ++i) {
            texts[i] = rvExprEvalString(node_[i], context_, rooms[i]);
            missing = missing || isNull(texts[i]);
        }
        if (missing) return {};
        const std::u16string file = resolveResourceName(instanceOf(context_), texts[0]);
        return buffer_.keep(
            leftOf(std::u16string_view(profileText(file, texts[1], texts[2], texts[3])), longestProfileText));
    }

    std::u16string_view describe() const {
        auto request = operand(0);
        // The request can evaluate expressions, including this one. `self` limits the nesting.
        ReferredExpression self(node_, context_, describeStackShare);
        if (isNull(request) || !self) return {};
        const HostCallback asks(context_.instance);
        return buffer_.keep(describeProperties(instanceOf(context_), std::u16string(request)));
    }

    std::u16string_view lookUpDisplay() const {
        const RVExprNode& column = node_[0];
        if (!context_.record(column.rowOffset)) return {};
        // Loading the list of the column can call the host program.
        const HostCallback asks(context_.instance);
        return buffer_.keep(
            itemDisplayText(instanceOf(context_), context_.row + column.rowOffset, column.column));
    }

    std::u16string_view formatted() const { return formatFunction(node_, context_, buffer_); }

    std::u16string_view typedText() const {
        auto& instance = context_.instance;
        std::optional<std::u16string> text = instance.evaluation.validationText;
        if (!text && instance.root) text = instance.root->editValueText();
        return text ? buffer_.keep(*text) : std::u16string_view();
    }

 private:
    static constexpr int describeStackShare = 60;

    std::u16string_view operand(std::size_t index) const {
        return rvExprEvalString(node_[index], context_, buffer_);
    }
    double number(std::size_t index) const { return rvExprEvalDouble(node_[index], context_); }

    template <typename... Numbers>
    static bool anyNull(std::u16string_view text, Numbers... numbers) {
        return isNull(text) || (isNull(numbers) || ...);
    }

    std::u16string_view changeCase(char16_t (*change)(char16_t)) const {
        auto text = operand(0);
        if (isNull(text)) return {};
        char16_t* changed = buffer_.copy(text);
        for (std::size_t i = 0; i < text.size(); ++i) changed[i] = change(changed[i]);
        return {changed, text.size()};
    }

    // Repeats the text up to this length.
    std::u16string_view filled(std::u16string_view text, std::size_t length) const {
        if (text.empty()) return emptyText;
        char16_t* all = buffer_.reserve(length);
        for (std::size_t i = 0; i < length; ++i) all[i] = i < text.size() ? text[i] : all[i - text.size()];
        return {all, length};
    }

    std::u16string_view fromBytes(std::string_view bytes) const {
        auto text = CodePage::current().decode(bytes);
        return text ? buffer_.keep(*text) : emptyText;
    }

    const RVExprNode& node_;
    const RVExprEvalContext& context_;
    TextBuffer& buffer_;
};

struct TextFunction {
    Op opcode;
    std::u16string_view (Function::*evaluation)() const;
};

constexpr TextFunction functions[] = {
    {Op::Char, &Function::character},
    {Op::CharByte, &Function::bytes},
    {Op::DateToText, &Function::formatted},
    {Op::DayName, &Function::formatted},
    {Op::DecimalToText, &Function::formatted},
    {Op::Describe, &Function::describe},
    {Op::Fill, &Function::fill},
    {Op::FillBytes, &Function::bytes},
    {Op::GetText, &Function::typedText},
    {Op::Left, &Function::left},
    {Op::LeftBytes, &Function::bytes},
    {Op::LeftTrim, &Function::trim},
    {Op::LookupDisplay, &Function::lookUpDisplay},
    {Op::Lower, &Function::lower},
    {Op::Mid, &Function::mid},
    {Op::MidBytes, &Function::bytes},
    {Op::NumberToText, &Function::formatted},
    {Op::ProfileString, &Function::profile},
    {Op::Replace, &Function::replace},
    {Op::ReplaceBytes, &Function::bytes},
    {Op::Right, &Function::right},
    {Op::RightBytes, &Function::bytes},
    {Op::RightTrim, &Function::trim},
    {Op::Space, &Function::space},
    {Op::TextToText, &Function::formatted},
    {Op::TimeToText, &Function::formatted},
    {Op::Trim, &Function::trim},
    {Op::Upper, &Function::upper},
    {Op::WordCap, &Function::wordCap},
};

constexpr auto evaluations = evaluationsByOpcode<decltype(TextFunction::evaluation)>(functions);
#define OPCODE(number, name, layout, type)                                            \
    static_assert(evaluations[number] || !isFunction(Op::name, NodeLayout::layout) || \
                      RVExprType::type != RVExprType::String,                         \
                  #name " has no evaluation");
#include "expr/opcodes.def"

}  // namespace

std::u16string_view textFunction(const RVExprNode& node, const RVExprEvalContext& context,
                                 TextBuffer& buffer) {
    const auto evaluation = evaluations[static_cast<std::size_t>(node.opcode)];
    return evaluation ? (Function(node, context, buffer).*evaluation)() : std::u16string_view();
}

}  // namespace rowvane
