#include "core/attributes/value_text.h"
#include "core/instance.h"
#include "expr/evaluator.h"
#include "expr/page_layout.h"
#include "platform/database/sql_text.h"

namespace rowvane {

using Op = RVExprOpcode;
using Type = RVExprType;

namespace {

// Longer results of STRING are truncated.
constexpr std::size_t longestFormatted = 511;

// Unlike columns, expressions don't show fractions of a second, and show midnight as a time.
std::u16string_view defaultFormat(const DateTime& value) {
    return !value.hasDate() ? u"[time]" : !value.hasTime() ? u"[shortdate]" : u"[shortdate] [time]";
}

// Returns the result of STRING(value [, format]).
std::u16string_view formatted(const RVExprNode& node, const RVExprEvalContext& context, TextBuffer& buffer) {
    const Type type = rvExprStaticType(node[0]);
    const bool isText = type == Type::String || type == Type::Boolean || type == Type::Bitmap;
    if (isText && !node.has(1)) return rvExprValueToText(node[0], context, buffer);
    TextBuffer valueRoom, formatRoom;
    CellValue value = rvExprEvalValue(node[0], context, valueRoom);
    std::u16string_view format;
    if (node.has(1)) {
        format = rvExprEvalString(node[1], context, formatRoom);
        if (isNull(format)) return {};
    }
    thread_local std::u16string text;
    text.clear();
    if (isText) {
        // A format without a section for null values shows them like an empty text.
        rvValueFormatText(text, isNull(value) ? std::u16string_view() : value, RVColumnType::Char, format);
        return buffer.keep(text);
    }
    // Only an explicit format can specify how null is displayed.
    const auto appendNumber = [&](RVColumnType numbers) {
        if (isNull(value))
            rvNullFormatText(text, numbers, format);
        else
            rvValueFormatText(text, value, numbers, format);
    };
    switch (node.opcode) {
        case Op::NumberToText:
            if (std::u16string_view mark = rvExprPageMark(node[0], context.instance);
                !mark.empty() && node[0].opcode != Op::PageCount)
                return mark;
            if (isNull(value) && !node.has(1)) return {};
            appendNumber(RVColumnType::Number);
            break;
        case Op::DecimalToText:
            if (isNull(value) && !node.has(1)) return {};
            appendNumber(RVColumnType::Decimal);
            break;
        case Op::DateToText: {
            auto* moment = std::get_if<DateTime>(&value);
            if (!moment || !moment->hasDate()) return {};
            if (format.empty()) format = moment->isMidnight() ? u"[shortdate]" : defaultFormat(*moment);
            rvValueFormatText(text, value, RVColumnType::DateTime, format);
            break;
        }
        case Op::TimeToText: {
            auto* moment = std::get_if<DateTime>(&value);
            if (!moment || !moment->hasTime()) return {};
            rvValueFormatText(text, value, RVColumnType::Time, format.empty() ? u"[time]" : format);
            break;
        }
        default:
            return {};
    }
    return buffer.keep(std::u16string_view(text).substr(0, longestFormatted));
}

}  // namespace

std::u16string_view rvExprPageMark(const RVExprNode& node, const RVInstance& instance) {
    const RVPageLayout* pages = instance.evaluation.pages;
    if (!pages) return {};
    if (node.opcode == Op::Page || node.opcode == Op::PageAbs) return pages->pageMark();
    return node.opcode == Op::PageCount ? pages->pageCountMark() : std::u16string_view();
}

CellValue rvExprEvalValue(const RVExprNode& tree, const RVExprEvalContext& context, TextBuffer& buffer) {
    switch (rvExprStaticType(tree)) {
        case Type::Number: {
            double value = rvExprEvalDouble(tree, context);
            if (isNull(value)) return {};
            // A value that isn't calculated keeps its digits: if(isnull(id), 0, id).
            if (std::abs(value) >= allWholeNumbers)
                if (const Decimal key = rvExprLongNumber(tree, context); !key.isNull() && !fitsDouble(key))
                    return key;
            return value;
        }
        case Type::Decimal: {
            Decimal value = rvExprEvalDecimal(tree, context);
            return value.isNull() ? CellValue() : value;
        }
        case Type::DateTime:
        case Type::Time: {
            DateTime value = rvExprEvalDateTime(tree, context);
            return value.isNull() ? CellValue() : value;
        }
        case Type::Boolean:
            return std::u16string_view(rvExprEvalBoolean(tree, context) != 0 ? u"true" : u"false");
        default: {
            std::u16string_view value = rvExprEvalString(tree, context, buffer);
            return isNull(value) ? CellValue() : value;
        }
    }
}

std::u16string_view rvExprValueToText(const RVExprNode& node, const RVExprEvalContext& context,
                                      TextBuffer& buffer) {
    if (rvExprStaticType(node) == Type::String) return rvExprEvalString(node, context, buffer);
    if (std::u16string_view mark = rvExprPageMark(node, context.instance); !mark.empty()) return mark;
    CellValue value = rvExprEvalValue(node, context, buffer);
    if (auto* text = std::get_if<std::u16string_view>(&value)) return *text;
    if (isNull(value)) return {};
    thread_local std::u16string text;
    text.clear();
    if (auto* moment = std::get_if<DateTime>(&value))
        rvValueFormatText(text, value, RVColumnType::DateTime, defaultFormat(*moment));
    else
        rvValueFormatText(text, value, RVColumnType::Number);
    return buffer.keep(text);
}

std::u16string_view formatFunction(const RVExprNode& node, const RVExprEvalContext& context,
                                   TextBuffer& buffer) {
    if (node.opcode != Op::DayName) return formatted(node, context, buffer);
    DateTime date = rvExprEvalDateTime(node[0], context);
    return date.hasDate() ? shrDayName(shrDateDayOfWeek(date)) : std::u16string_view();
}

// A list argument becomes one string, such as 'a' 'b' or 1 2.
std::u16string_view argumentText(const RVExprNode& node, const RVExprEvalContext& context,
                                 TextBuffer& buffer) {
    auto* source = context.table ? &context.table->source : nullptr;
    if (!source || node.column >= source->argumentValues.size()) return {};
    const RVArgumentValue& argument = source->argumentValues[node.column];
    auto& values = argument.values;
    if (!argument.list) {
        auto* text = values.empty() ? nullptr : std::get_if<std::u16string>(&values.front());
        return text ? std::u16string_view(*text) : std::u16string_view();
    }
    bool number = argument.type == RVColumnType::Number || argument.type == RVColumnType::Decimal;
    std::u16string all;
    for (auto& value : values) {
        if (!all.empty()) all += u' ';
        std::u16string text;
        rvValueToText(text, cellValue(value), argument.type);
        all += number ? text : u"'" + shrSqlQuoteString(text) + u"'";
    }
    return buffer.keep(all);
}

}  // namespace rowvane
