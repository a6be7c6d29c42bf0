#include "platform/values/edit_mask.h"

#include <limits>

#include "platform/text/text.h"
#include "platform/values/datetime_text.h"
#include "platform/values/number_text.h"

namespace rowvane {

namespace {

DateTimeKind dateTimeKind(EditMask::Kind kind) {
    return kind == EditMask::Kind::Date   ? DateTimeKind::Date
           : kind == EditMask::Kind::Time ? DateTimeKind::Time
                                          : DateTimeKind::DateTime;
}

bool isSame(const EditMask::Value& a, const EditMask::Value& b) {
    if (a.index() != b.index()) return false;
    if (auto* date = std::get_if<DateTime>(&a)) {
        auto& other = std::get<DateTime>(b);
        return shrDateTimeToText(*date, DateTimeKind::Date) == shrDateTimeToText(other, DateTimeKind::Date) &&
               shrDateTimeToText(*date, DateTimeKind::Time) == shrDateTimeToText(other, DateTimeKind::Time);
    }
    if (auto* text = std::get_if<std::u16string_view>(&a)) return *text == std::get<std::u16string_view>(b);
    if (auto* number = std::get_if<double>(&a)) return *number == std::get<double>(b);
    if (auto* decimal = std::get_if<Decimal>(&a)) return *decimal == std::get<Decimal>(b);
    return true;
}

}  // namespace

bool EditMask::setMask(std::u16string_view mask, Kind kind) {
    std::optional<std::u16string> compiled;
    switch (kind) {
        case Kind::Text:
            compiled = shrFormatCompileString(mask.empty() ? u"[general]" : mask);
            break;
        case Kind::Number:
        case Kind::Decimal:
            compiled = shrFormatCompileNumber(mask.empty() ? u"[general]" : mask);
            break;
        case Kind::Date:
            compiled = shrFormatCompileDateTime(mask.empty() ? u"[shortdate]" : mask);
            break;
        case Kind::Time:
            compiled = shrFormatCompileDateTime(mask.empty() ? u"[time]" : mask);
            break;
        case Kind::DateTime:
            compiled = shrFormatCompileDateTime(mask.empty() ? u"[shortdate] [time]" : mask);
            break;
    }
    if (!compiled) return false;
    compiled_ = std::move(*compiled);
    kind_ = kind;
    return true;
}

EditMask::Value EditMask::valueOf(std::u16string_view written) const {
    switch (kind_) {
        case Kind::Text:
            return written;
        case Kind::Number:
        case Kind::Decimal: {
            const PlainNumber number = shrNumberTextPrepare(written, NumberForm::Either);
            if (!number.isValid) return {};
            if (kind_ == Kind::Number) return textToDouble(number.text);
            const Decimal value = shrDecimalFromText(number.text);
            if (value.isNull()) return {};
            return value;
        }
        default: {
            DateTime value = parseDateTime(written, dateTimeKind(kind_));
            if (value.isNull()) return {};
            return value;
        }
    }
}

void EditMask::format(std::u16string& out, const Value& value) const {
    for (const Code& code : codes_) {
        if (isSame(valueOf(code.data), value)) {
            out += code.display;
            return;
        }
    }
    switch (kind_) {
        case Kind::Text: {
            auto* text = std::get_if<std::u16string_view>(&value);
            shrFormatString(out, compiled_, text ? *text : std::u16string_view());
            break;
        }
        case Kind::Number: {
            auto* number = std::get_if<double>(&value);
            shrFormatDouble(out, compiled_, number ? *number : std::numeric_limits<double>::max());
            break;
        }
        case Kind::Decimal: {
            auto* decimal = std::get_if<Decimal>(&value);
            shrFormatDecimal(out, compiled_, decimal ? *decimal : Decimal());
            break;
        }
        default: {
            auto* date = std::get_if<DateTime>(&value);
            shrFormatDateTime(out, compiled_, date ? *date : DateTime());
            break;
        }
    }
}

std::optional<EditMask::Value> EditMask::parse(std::u16string_view typed, const Value& before) const {
    if (before.index() != 0) {
        std::u16string shown;
        format(shown, before);
        if (shown == typed) return before;
    }
    for (const Code& code : codes_) {
        if (code.display == typed) return valueOf(code.data);
    }
    if (kind_ == Kind::Date || kind_ == Kind::Time || kind_ == Kind::DateTime) {
        const auto* moment = std::get_if<DateTime>(&before);
        auto value = readTypedDateTime(compiled_, withSeparators(compiled_, typed), dateTimeKind(kind_),
                                       moment ? *moment : DateTime());
        if (!value) return std::nullopt;
        return value->isNull() ? Value() : Value(*value);
    }
    const auto* text = std::get_if<std::u16string_view>(&before);
    auto plain = kind_ == Kind::Text ? readTypedString(compiled_, typed, text ? *text : std::u16string_view())
                                     : readByNumberFormat(compiled_, typed);
    if (!plain) return std::nullopt;
    parsedText_ = std::move(*plain);
    if (kind_ != Kind::Text && parsedText_.empty()) return Value();
    Value value = valueOf(parsedText_);
    // The number is too large. Don't return it as null.
    if (value.index() == 0) return std::nullopt;
    return value;
}

}  // namespace rowvane
