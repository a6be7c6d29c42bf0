#include <array>
#include <cmath>
#include <numbers>

#include "core/definition/resource_name.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluator.h"
#include "platform/profile_file.h"
#include "platform/random.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"
#include "platform/values/number_text.h"

namespace rowvane {

using Op = RVExprOpcode;

namespace {

double factorial(double x) {
    if (x != std::floor(x) || x < 1 || x > 170) return nullNumber;
    double product = 1;
    for (double factor = 2; factor <= x; ++factor) product *= factor;
    return product;
}

// Moves the point by so many places, and back again behind `toWhole`.
double atPlaces(double x, double places, double (*toWhole)(double)) {
    const double scale = std::pow(10.0, places);
    if (scale == 0) return 0;
    const double scaled = std::fabs(x * scale);
    if (!std::isfinite(scaled)) return x;  // it ends long before that place
    return std::copysign(toWhole(scaled), x) / scale;
}

// Halves go away from zero. The mantissa is nudged, so that 2.675, which is stored a little lower, rounds
// to 2.68.
double roundTo(double x, double places) {
    return atPlaces(x, places, [](double scaled) {
        int exponent = 0;
        const double mantissa = std::frexp(scaled + 0.5, &exponent) + 1e-16;
        return std::floor(std::ldexp(mantissa, exponent));
    });
}

double truncateTo(double x, double places) {
    return atPlaces(x, places, [](double scaled) { return std::floor(scaled + 5e-15); });
}

double drawNumber(double upTo) {
    return upTo <= 0 ? nullNumber : std::ceil(randomNumbers().next() / 32768.0 * upTo);
}

double ofNumbers(Op function, double a, double b) {
    switch (function) {
        case Op::Mod:
            return std::fmod(a, b);
        case Op::Round:
            return roundTo(a, b);
        default:
            return truncateTo(a, b);
    }
}

double textToWhole(std::u16string_view text) {
    if (!shrNumberTextPrepare(text).isValid) return 0;
    const std::u16string number = shrNumberTextPrepare(text, NumberForm::Either).text;
    if (number.find_first_of(u".eE") != number.npos) return nullNumber;
    double value = textToDouble(number);
    return value > INT32_MAX || value < INT32_MIN ? 0 : value;
}

double textToSmallWhole(std::u16string_view text) {
    double value = textToWhole(text);
    return !isNull(value) && (value > INT16_MAX || value < INT16_MIN) ? 0 : value;
}

double firstByte(std::u16string_view text) {
    auto bytes = CodePage::current().encode(text.substr(0, 1));
    if (!bytes) return -1;
    return bytes->empty() ? 0 : static_cast<unsigned char>(bytes->front());
}

double byteCount(std::u16string_view text) {
    auto bytes = CodePage::current().encode(text);
    return bytes ? static_cast<double>(bytes->size()) : -1;
}

// --- Functions of one argument, by its type

template <typename Argument>
struct Evaluation {
    Op function;
    double (*of)(Argument);
};

constexpr Evaluation<double> ofNumber[] = {
    {Op::Abs, [](double x) { return std::fabs(x); }},
    {Op::Acos, [](double x) { return std::acos(x); }},
    {Op::Asin, [](double x) { return std::asin(x); }},
    {Op::Atan, [](double x) { return std::atan(x); }},
    {Op::Ceiling, [](double x) { return std::ceil(x); }},
    {Op::Cos, [](double x) { return std::cos(x); }},
    {Op::Exp, [](double x) { return std::exp(x); }},
    {Op::Fact, factorial},
    {Op::Int, [](double x) { return std::floor(x); }},
    {Op::Log, [](double x) { return std::log(x); }},
    {Op::LogTen, [](double x) { return std::log10(x); }},
    {Op::Pi, [](double x) { return x * std::numbers::pi; }},
    {Op::Rand, drawNumber},
    {Op::Sign, [](double x) { return x < 0    ? -1.0
                                     : x == 0 ? 0.0
                                              : 1.0; }},
    {Op::Sin, [](double x) { return std::sin(x); }},
    {Op::Sqrt, [](double x) { return x < 0 ? nullNumber : std::sqrt(x); }},
    {Op::Tan, [](double x) { return std::tan(x); }},
};

constexpr Evaluation<std::u16string_view> ofText[] = {
    {Op::Asc, [](std::u16string_view text) { return text.empty() ? 0.0 : text[0]; }},
    {Op::AscByte, firstByte},
    {Op::Len, [](std::u16string_view text) { return static_cast<double>(text.size()); }},
    {Op::LenBytes, byteCount},
    {Op::TextToInteger, textToSmallWhole},
    {Op::TextToLong, textToWhole},
    {Op::TextToNumber,
     [](std::u16string_view text) { return textToDouble(shrNumberTextPrepare(text).text); }},
    {Op::TextToReal,
     [](std::u16string_view text) {
         const PlainNumber number = shrNumberTextPrepare(text);
         return number.isValid ? textToDouble(number.text) : 0;
     }},
};

using Moment = const RVDateTime&;
constexpr Evaluation<Moment> ofDate[] = {
    {Op::Day, [](Moment date) { return date.hasDate() ? date.day : nullNumber; }},
    {Op::DayNumber, [](Moment date) { return date.hasDate() ? shrDateDayOfWeek(date) + 1 : nullNumber; }},
    {Op::Month, [](Moment date) { return date.hasDate() ? date.month + 1 : nullNumber; }},
    {Op::Year, [](Moment date) { return date.hasDate() ? date.year + 1900 : nullNumber; }},
    {Op::Hour, [](Moment time) { return time.hasTime() ? time.hour : nullNumber; }},
    {Op::Minute, [](Moment time) { return time.hasTime() ? time.minute : nullNumber; }},
    {Op::Second, [](Moment time) { return time.hasTime() ? time.second : nullNumber; }},
};

template <typename Argument, std::size_t count>
constexpr double (*find(const Evaluation<Argument> (&known)[count], Op function))(Argument) {
    for (const Evaluation<Argument>& evaluation : known)
        if (evaluation.function == function) return evaluation.of;
    return nullptr;
}

// A function that nobody evaluates doesn't compile.
#define OPCODE(number, name, layout, type)                                                             \
    static_assert(NodeLayout::layout != NodeLayout::Unary || RVExprType::type != RVExprType::Number || \
                      Op::name == Op::Negate || find(ofNumber, Op::name) || find(ofText, Op::name) ||  \
                      find(ofDate, Op::name),                                                          \
                  #name " has no evaluation");
#include "expr/opcodes.def"

// By opcode, so that no row has to search.
template <typename Argument, std::size_t count>
constexpr auto byOpcode(const Evaluation<Argument> (&known)[count]) {
    std::array<double (*)(Argument), opcodeCount> all{};
    for (const Evaluation<Argument>& evaluation : known)
        all[static_cast<std::size_t>(evaluation.function)] = evaluation.of;
    return all;
}
constexpr auto numberFunctions = byOpcode(ofNumber);
constexpr auto textFunctions = byOpcode(ofText);
constexpr auto dateFunctions = byOpcode(ofDate);

// Places count from 1; 0 is nowhere.
template <typename View>
double firstPlace(View text, View sought, double start) {
    if (text.empty() || sought.empty()) return 0;
    return static_cast<double>(text.find(sought, wholeFrom0(start - 1)) + 1);
}

double lastPlace(std::u16string_view text, std::u16string_view sought, double length) {
    text = text.substr(0, wholeFrom0(length));
    if (text.empty() || sought.empty()) return 0;
    return static_cast<double>(text.rfind(sought) + 1);
}

double place(const RVExprNode& node, const RVExprEvalContext& context) {
    TextBuffer textBuffer, soughtBuffer;
    auto text = rvExprEvalString(node[0], context, textBuffer);
    auto sought = rvExprEvalString(node[1], context, soughtBuffer);
    double limit = node.has(2)                  ? rvExprEvalDouble(node[2], context)
                   : node.opcode == Op::LastPos ? HUGE_VAL
                                                : 1;
    if (isNull(text) || isNull(sought) || isNull(limit)) return nullNumber;
    if (node.opcode == Op::Pos) return firstPlace(text, sought, limit);
    if (node.opcode == Op::LastPos) return lastPlace(text, sought, limit);
    auto bytes = CodePage::current().encode(text), soughtBytes = CodePage::current().encode(sought);
    if (!bytes || !soughtBytes) return -1;
    return firstPlace(std::string_view(*bytes), std::string_view(*soughtBytes), limit);
}

double profileEntry(const RVExprNode& node, const RVExprEvalContext& context) {
    TextBuffer buffers[3];
    std::u16string_view file = rvExprEvalString(node[0], context, buffers[0]);
    std::u16string_view section = rvExprEvalString(node[1], context, buffers[1]);
    std::u16string_view key = rvExprEvalString(node[2], context, buffers[2]);
    double fallback = rvExprEvalDouble(node[3], context);
    if (isNull(file) || isNull(section) || isNull(key) || isNull(fallback)) return nullNumber;
    return profileNumber(resolveResourceName(context.instance, file), section, key, toWhole(fallback));
}

double color(const RVExprNode& node, const RVExprEvalContext& context) {
    double value = 0;
    for (int part = 0; part < 3; ++part) {
        double share = rvExprEvalDouble(node[static_cast<std::size_t>(part)], context);
        if (isNull(share)) return nullNumber;
        value += (toWhole(share) & 255) << (8 * part);
    }
    return value;
}

}  // namespace

double numberFunction(const RVExprNode& node, const RVExprEvalContext& context) {
    switch (node.opcode) {
        case Op::Pos:
        case Op::PosBytes:
        case Op::LastPos:
            return place(node, context);
        case Op::Rgb:
            return color(node, context);
        case Op::ProfileInt:
            return profileEntry(node, context);
        case Op::DaysAfter:
        case Op::SecondsAfter: {
            RVDateTime from = rvExprEvalDateTime(node[0], context), to = rvExprEvalDateTime(node[1], context);
            if (node.opcode == Op::DaysAfter)
                return from.hasDate() && to.hasDate() ? shrDateDaysAfter(to, from) : nullNumber;
            return from.hasTime() && to.hasTime() ? shrDateSecondsAfter(to, from) : nullNumber;
        }
        case Op::GetRow:
            return context.row - context.firstRow + 1 + node.rowOffset;
        case Op::RowCount:
            return context.table ? context.table->rowCount() : 0;
        default:
            break;
    }
    NodeLayout layout = infoOf(node.opcode).layout;
    if (layout == NodeLayout::Leaf) return positionFunction(node, context);
    if (layout == NodeLayout::CrosstabValue || layout == NodeLayout::CrosstabHeader)
        return crosstabNumber(node, context);
    if (layout == NodeLayout::Binary) {
        double a = rvExprEvalDouble(node[0], context), b = rvExprEvalDouble(node[1], context);
        return isNull(a) || isNull(b) ? nullNumber : ofNumbers(node.opcode, a, b);
    }
    if (layout != NodeLayout::Unary) return nullNumber;
    const auto function = static_cast<std::size_t>(node.opcode);
    switch (rvExprStaticType(node[0])) {
        case RVExprType::String: {
            TextBuffer buffer;
            auto text = rvExprEvalString(node[0], context, buffer);
            return isNull(text) || !textFunctions[function] ? nullNumber : textFunctions[function](text);
        }
        case RVExprType::DateTime:
        case RVExprType::Time:
            return dateFunctions[function] ? dateFunctions[function](rvExprEvalDateTime(node[0], context))
                                           : nullNumber;
        default: {
            double x = rvExprEvalDouble(node[0], context);
            return isNull(x) || !numberFunctions[function] ? nullNumber : numberFunctions[function](x);
        }
    }
}

}  // namespace rowvane
