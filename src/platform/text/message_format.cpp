#include "platform/text/message_format.h"

#include <algorithm>
#include <system_error>

#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

struct Placeholder {
    bool left = false;
    bool zeros = false;
    bool plus = false;
    std::size_t width = 0;
    std::optional<std::size_t> precision;
    char16_t conversion = 0;
    std::size_t length = 0;  // of the placeholder; 0 if it isn't valid
};

constexpr char16_t conversions[] = {u'd', u'i', u'u', u'x', u'X', u'c', u's'};

// Limits the memory that an absurd width can use. No column of a report is wider.
constexpr std::size_t largestWidth = 10000;

Placeholder readPlaceholder(std::u16string_view text) {
    Placeholder result;
    std::size_t at = 1;  // after "%"
    auto unit = [&] { return at < text.size() ? text[at] : u'\0'; };
    auto number = [&] {
        std::size_t value = 0;
        for (; isDigit(unit()); ++at) {
            if (value < largestWidth) value = value * 10 + (unit() - u'0');
        }
        return value;
    };
    for (;; ++at) {
        if (unit() == u'-') {
            result.left = true;
        } else if (unit() == u'0') {
            result.zeros = true;
        } else if (unit() == u'+') {
            result.plus = true;
        } else {
            break;
        }
    }
    result.width = number();
    if (unit() == u'.') {
        ++at;
        result.precision = number();
    }
    while (unit() == u'l' || unit() == u'h') ++at;
    if (std::ranges::find(conversions, unit()) != std::end(conversions)) {
        result.conversion = unit();
        result.length = at + 1;
    }
    return result;
}

std::u16string digitsOf(std::uint64_t value, unsigned base, bool upper) {
    const char16_t letterA = upper ? u'A' : u'a';
    std::u16string digits;
    do {
        auto digit = static_cast<char16_t>(value % base);
        digits += static_cast<char16_t>(digit < 10 ? u'0' + digit : letterA + digit - 10);
        value /= base;
    } while (value != 0);
    std::reverse(digits.begin(), digits.end());
    return digits;
}

void appendNumber(std::u16string& out, std::int64_t value, const Placeholder& form) {
    bool asSigned = form.conversion == u'd' || form.conversion == u'i' || form.conversion == u's';
    auto magnitude = static_cast<std::uint64_t>(value);
    std::u16string sign;
    if (asSigned) {
        if (value < 0) magnitude = 0 - magnitude;
        sign = value < 0 ? u"-" : form.plus ? u"+" : u"";
    } else if (value < 0 && value >= INT32_MIN) {
        magnitude = static_cast<std::uint32_t>(value);
    }
    bool hex = form.conversion == u'x' || form.conversion == u'X';
    std::u16string digits = digitsOf(magnitude, hex ? 16 : 10, form.conversion == u'X');
    std::size_t most = form.precision.value_or(0);
    if (form.zeros && !form.left && !form.precision && form.width > sign.size())
        most = form.width - sign.size();
    if (digits.size() < most) digits.insert(0, most - digits.size(), u'0');
    std::size_t length = sign.size() + digits.size();
    std::size_t blanks = form.width > length ? form.width - length : 0;
    if (!form.left) out.append(blanks, u' ');
    out += sign;
    out += digits;
    if (form.left) out.append(blanks, u' ');
}

void appendText(std::u16string& out, std::u16string_view text, const Placeholder& form) {
    if (form.precision) text = text.substr(0, *form.precision);
    std::size_t blanks = form.width > text.size() ? form.width - text.size() : 0;
    if (!form.left) out.append(blanks, u' ');
    out += text;
    if (form.left) out.append(blanks, u' ');
}

void appendArgument(std::u16string& out, const FormatArgument& argument, const Placeholder& form) {
    if (argument.isText()) {
        appendText(out, argument.text(), form);
    } else if (form.conversion == u'c') {
        auto unit = static_cast<char16_t>(argument.number());
        appendText(out, {&unit, 1}, form);
    } else {
        appendNumber(out, argument.number(), form);
    }
}

}  // namespace

std::u16string formatText(std::u16string_view format, std::initializer_list<FormatArgument> arguments) {
    std::u16string result;
    const FormatArgument* argument = arguments.begin();
    for (std::size_t at = 0; at < format.size();) {
        std::size_t percent = std::min(format.find(u'%', at), format.size());
        result += format.substr(at, percent - at);
        at = percent;
        if (at == format.size()) break;
        if (format.substr(at, 2) == u"%%") {
            result += u'%';
            at += 2;
            continue;
        }
        Placeholder form = readPlaceholder(format.substr(at));
        if (form.length == 0 || argument == arguments.end()) {
            result += format[at++];
            continue;
        }
        appendArgument(result, *argument++, form);
        at += form.length;
    }
    return result;
}

std::optional<std::u16string> rvMessageFormat(int number, std::initializer_list<FormatArgument> arguments) {
    if (number == text_id::OutOfMemory) return std::nullopt;
    std::u16string text = stringOrNotice(number);
    std::u16string result;
    const FormatArgument* argument = arguments.begin();
    for (std::size_t at = 0; at < text.size();) {
        std::u16string_view left = std::u16string_view(text).substr(at);
        std::size_t length = left.starts_with(u"%ld")                             ? 3
                             : left.starts_with(u"%d") || left.starts_with(u"%s") ? 2
                                                                                  : 0;
        if (length == 0 || argument == arguments.end()) {
            result += text[at++];
            continue;
        }
        Placeholder form;
        form.conversion = text[at + length - 1];
        appendArgument(result, *argument++, form);
        at += length;
    }
    return result;
}

}  // namespace rowvane
