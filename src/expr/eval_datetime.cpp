#include <cmath>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluator.h"
#include "platform/clock.h"
#include "platform/values/datetime_text.h"

namespace rowvane {

using Op = RVExprOpcode;

namespace {

DateTime withoutTime(DateTime value) {
    value.hour = DateTime::noTime;
    value.minute = value.second = 0;
    value.microsecond = 0;
    return value;
}

DateTime withoutDate(DateTime value) {
    value.year = DateTime::noDate;
    value.month = value.day = 0;
    return value;
}

DateTime withTime(DateTime date, const DateTime& time) {
    date.hour = time.hour;
    date.minute = time.minute;
    date.second = time.second;
    date.microsecond = time.microsecond;
    return date;
}

constexpr DateTime midnight{.hour = 0};

// All pages of a print job show the same date and time.
DateTime currentMoment(const RVExprEvalContext& context) {
    const DateTime& printed = context.instance.printRun.moment;
    return context.instance.printRun.active && !printed.isNull() ? printed : systemClock().now();
}

DateTime makeDate(const RVExprNode& node, const RVExprEvalContext& context) {
    double year = rvExprEvalDouble(node[0], context);
    double month = rvExprEvalDouble(node[1], context);
    double day = rvExprEvalDouble(node[2], context);
    auto within = [](double value, double most) { return value >= 1 && value <= most; };
    if (!within(year, 32000) || !within(month, 12) || !within(day, 31)) return {};
    return shrDateTimeMake(toWhole(year), toWhole(month), toWhole(day));
}

DateTime makeDateTime(const RVExprNode& node, const RVExprEvalContext& context) {
    DateTime date = rvExprEvalDateTime(node[0], context);
    if (!date.hasDate()) return {};
    if (!node.has(1)) return withTime(date, midnight);
    DateTime time = rvExprEvalDateTime(node[1], context);
    return time.hasTime() ? withTime(date, time) : DateTime();
}

DateTime relativeDate(const RVExprNode& node, const RVExprEvalContext& context) {
    DateTime date = rvExprEvalDateTime(node[0], context);
    double days = rvExprEvalDouble(node[1], context);
    return date.hasDate() && !isNull(days) ? shrDateAddDays(date, toWhole(days)) : DateTime();
}

// The result stays within the same day.
DateTime relativeTime(const RVExprNode& node, const RVExprEvalContext& context) {
    DateTime time = rvExprEvalDateTime(node[0], context);
    double seconds = rvExprEvalDouble(node[1], context);
    if (!time.hasTime() || isNull(seconds)) return {};
    double moment = time.hour * 3600 + time.minute * 60 + time.second + std::trunc(nearestDecimal(seconds));
    if (!(moment >= 0 && moment < 86400)) return {};
    int whole = static_cast<int>(moment);
    time.hour = static_cast<std::uint8_t>(whole / 3600);
    time.minute = static_cast<std::uint8_t>(whole % 3600 / 60);
    time.second = static_cast<std::uint8_t>(whole % 60);
    return withoutDate(time);
}

}  // namespace

DateTime momentInText(const RVExprNode& node, const RVExprEvalContext& context, DateTimeKind kind) {
    const CellValue typed = valueTyped(node, context);
    if (const auto* moment = std::get_if<DateTime>(&typed)) {
        if (kind == DateTimeKind::Time) return withoutDate(*moment);
        if (kind == DateTimeKind::Date) return withoutTime(*moment);
        return moment->hasDate() ? momentOf(*moment) : DateTime();
    }
    TextBuffer buffer;
    const std::u16string_view text = rvExprEvalString(node, context, buffer);
    return isNull(text) ? DateTime() : parseDateTime(text, kind);
}

DateTime rvExprEvalDateTime(const RVExprNode& node, const RVExprEvalContext& context) {
    switch (node.opcode) {
        case Op::DateColumn:
        case Op::TimeColumn:
        case Op::DateTimeColumn: {
            auto* record = context.record(node.rowOffset);
            return record ? context.table->dateTime(*record, node.column, versionOf(node)) : DateTime();
        }
        case Op::DateConstant:
        case Op::TimeConstant:
        case Op::DateTimeConstant:
            return node.dateTime();
        case Op::RelativeDate:
            return relativeDate(node, context);
        case Op::RelativeTime:
            return relativeTime(node, context);
        case Op::Today:
            return currentMoment(context);
        case Op::Now:
            return withoutDate(currentMoment(context));
        case Op::TextToDate:
            return momentInText(node[0], context, DateTimeKind::Date);
        case Op::TextToDateTime:
            return momentInText(node[0], context, DateTimeKind::DateTime);
        case Op::TextToTime:
            return momentInText(node[0], context, DateTimeKind::Time);
        case Op::DateOf:
            return withoutTime(rvExprEvalDateTime(node[0], context));
        case Op::TimeOf:
            return withoutDate(rvExprEvalDateTime(node[0], context));
        case Op::MakeDate:
            return makeDate(node, context);
        case Op::MakeDateTime:
            return makeDateTime(node, context);
        case Op::IfDate:
        case Op::IfTime:
            return rvExprEvalDateTime(chosenBranch(node, context), context);
        case Op::CaseDate:
        case Op::CaseTime:
            return rvExprEvalDateTime(rvExprCaseSelect(node, context), context);
        case Op::ComputedDate:
        case Op::ComputedTime: {
            ReferredExpression field(node, context);
            return field ? rvExprEvalDateTime(*field, context) : DateTime();
        }
        case Op::ArgumentDate:
        case Op::ArgumentTime: {
            auto* value = argumentValue<DateTime>(node, context);
            return value ? *value : DateTime();
        }
        case Op::CallDate:
        case Op::CallTime:
            return callResult<DateTime>(node, context).value_or(DateTime());
        default:
            break;
    }
    if (!isAggregate(node.opcode)) return {};
    auto* result = aggregateResult<DateTime>(node, context);
    return result ? *result : DateTime();
}

}  // namespace rowvane
