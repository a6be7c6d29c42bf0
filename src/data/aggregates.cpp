#include "expr/aggregate.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>
#include <unordered_set>

#include "core/compare.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "expr/evaluate.h"
#include "platform/stable_sort.h"

namespace rowvane {

namespace {

using Op = RVExprOpcode;

struct RowRange {
    std::int32_t first, end;
};

// --- Values of one type: how they are evaluated, compared and kept
// -------------------------------------------

struct Numbers {
    using Value = double;
    static Value evaluate(const RVExprNode& node, const RVExprEvalContext& context) {
        return rvExprEvalDouble(node, context);
    }
    static bool isNull(Value value) { return rowvane::isNull(value); }
    static int compare(Value a, Value b) { return rvCompareDouble(a, b); }
    static Value null() { return nullNumber; }
    static Value from(double value) { return value; }
};

struct Decimals {
    using Value = RVDecimal;
    static Value evaluate(const RVExprNode& node, const RVExprEvalContext& context) {
        return rvExprEvalDecimal(node, context);
    }
    static bool isNull(const Value& value) { return value.isNull(); }
    static int compare(const Value& a, const Value& b) { return rowvane::compare(a, b); }
    static Value null() { return {}; }
    static Value from(double value) { return shrDecimalFromDouble(value); }
};

struct Moments {
    using Value = RVDateTime;
    static Value evaluate(const RVExprNode& node, const RVExprEvalContext& context) {
        return rvExprEvalDateTime(node, context);
    }
    static bool isNull(const Value& value) { return value.isNull(); }
    static int compare(const Value& a, const Value& b) { return rvCompareDateTime(a, b); }
    static Value null() { return {}; }
};

struct Texts {
    using Value = std::optional<std::u16string>;
    static Value evaluate(const RVExprNode& node, const RVExprEvalContext& context) {
        TextBuffer buffer;
        std::u16string_view text = rvExprEvalString(node, context, buffer);
        return rowvane::isNull(text) ? Value() : Value(text);
    }
    static bool isNull(const Value& value) { return !value; }
    // By character code, whatever the user's order.
    static int compare(const Value& a, const Value& b) {
        if (!a || !b) return a.has_value() - b.has_value();
        return rvCompareString(*a, *b);
    }
    static Value null() { return {}; }
};

// As people sort names.
struct RankedTexts : Texts {
    static int compare(const Value& a, const Value& b) {
        auto text = [](const Value& value) {
            return value ? std::u16string_view(*value) : std::u16string_view();
        };
        return rvCompareStringLocale(text(a), text(b));
    }
};

// --- Rows that take part
// -------------------------------------------------------------------------------------

// DISTINCT: rows whose key came before are left out. The parts of a key say how long they are, so that two
// keys are equal only part by part.
class Distinct {
 public:
    Distinct(const RVExprNode& call, std::size_t arguments) : call_(call), arguments_(arguments) {}

    bool accepts(const RVExprEvalContext& context) {
        if (call_.operands.size() == arguments_) return true;
        key_.clear();
        for (std::size_t i = arguments_; i < call_.operands.size(); ++i)
            if (!add(call_[i], context)) return true;
        return seen_.insert(key_).second;
    }

 private:
    // False for null, which is never a duplicate.
    bool add(const RVExprNode& node, const RVExprEvalContext& context) {
        auto append = [this](const void* data, std::size_t size) {
            std::uint32_t length = static_cast<std::uint32_t>(size);
            key_.append(reinterpret_cast<const char*>(&length), sizeof length);
            key_.append(static_cast<const char*>(data), size);
            return true;
        };
        switch (rvExprStaticType(node)) {
            case RVExprType::String: {
                std::u16string_view text = rvExprEvalString(node, context, buffer_);
                return !isNull(text) && append(text.data(), text.size() * sizeof(char16_t));
            }
            case RVExprType::Number: {
                double value = rvExprEvalDouble(node, context);
                if (value == 0) value = 0;  // -0 is 0
                return !isNull(value) && append(&value, sizeof value);
            }
            case RVExprType::Time:
            case RVExprType::DateTime: {
                RVDateTime value = rvExprEvalDateTime(node, context);
                return !value.isNull() && append(&value, sizeof value);
            }
            case RVExprType::Decimal: {
                std::u16string text = shrDecimalToText(rvExprEvalDecimal(node, context));
                return !text.empty() && append(text.data(), text.size() * sizeof(char16_t));
            }
            default:
                return false;
        }
    }

    const RVExprNode& call_;
    std::size_t arguments_;
    std::string key_;
    std::unordered_set<std::string> seen_;
    TextBuffer buffer_;
};

// Calls visit(value) for the values that take part, in the order of the rows or from the last; it answers
// whether to go on.
template <typename Type, typename Visit>
void forValues(RVInstance& instance, const RVExprNode& call, RowRange range, bool backwards, Visit visit) {
    RVExprEvalContext context(instance, range.first);
    Distinct distinct(call, 1);
    for (std::int32_t step = 0, count = range.end - range.first; step < count; ++step) {
        context.moveTo(backwards ? range.end - 1 - step : range.first + step);
        if (instance.table->row(context.row)->isDeleted() || !distinct.accepts(context)) continue;
        typename Type::Value value = Type::evaluate(call[0], context);
        if (!Type::isNull(value) && !visit(value)) return;
    }
}

// --- Functions
// -----------------------------------------------------------------------------------------------

template <typename Type>
typename Type::Value firstOf(RVInstance& instance, const RVExprNode& call, RowRange range, bool last) {
    typename Type::Value result = Type::null();
    forValues<Type>(instance, call, range, last, [&](auto& value) {
        result = std::move(value);
        return false;
    });
    return result;
}

// Among equal values the first stays.
template <typename Type>
typename Type::Value extremeOf(RVInstance& instance, const RVExprNode& call, RowRange range, int direction) {
    typename Type::Value result = Type::null();
    forValues<Type>(instance, call, range, false, [&](auto& value) {
        if (Type::isNull(result) || Type::compare(value, result) * direction > 0) result = std::move(value);
        return true;
    });
    return result;
}

template <typename Type>
struct Sums {
    using Value = typename Type::Value;
    double count = 0;
    Value sum = Type::from(0), squares = Type::from(0);
};

template <typename Type>
Sums<Type> sumsOf(RVInstance& instance, const RVExprNode& call, RowRange range, bool withSquares) {
    Sums<Type> sums;
    forValues<Type>(instance, call, range, false, [&](auto& value) {
        ++sums.count;
        sums.sum = sums.sum + value;
        if (withSquares) sums.squares = sums.squares + value * value;
        return true;
    });
    return sums;
}

template <typename Type>
typename Type::Value varianceOf(RVInstance& instance, const RVExprNode& call, RowRange range,
                                bool population) {
    auto sums = sumsOf<Type>(instance, call, range, true);
    if (sums.count == 0) return Type::null();
    if (sums.count == 1) return Type::from(0);
    auto spread = Type::from(sums.count) * sums.squares - sums.sum * sums.sum;
    return spread / Type::from(sums.count * (population ? sums.count : sums.count - 1));
}

double deviation(double variance) {
    if (isNull(variance)) return variance;
    return variance > 0 ? std::sqrt(variance) : 0;
}

template <typename Type>
std::vector<typename Type::Value> sortedValues(RVInstance& instance, const RVExprNode& call, RowRange range) {
    std::vector<typename Type::Value> values;
    forValues<Type>(instance, call, range, false, [&](auto& value) {
        values.push_back(std::move(value));
        return true;
    });
    std::sort(values.begin(), values.end(), [](auto& a, auto& b) { return Type::compare(a, b) < 0; });
    return values;
}

template <typename Type>
typename Type::Value medianOf(RVInstance& instance, const RVExprNode& call, RowRange range) {
    auto values = sortedValues<Type>(instance, call, range);
    if (values.empty()) return Type::null();
    std::size_t middle = values.size() / 2;
    if (values.size() % 2 == 1) return values[middle];
    return (values[middle - 1] + values[middle]) / Type::from(2);
}

// The most frequent value, the smallest of several; none when every value occurs once.
template <typename Type>
typename Type::Value modeOf(RVInstance& instance, const RVExprNode& call, RowRange range) {
    auto values = sortedValues<Type>(instance, call, range);
    typename Type::Value mode = Type::null();
    std::size_t longest = 1;
    for (std::size_t start = 0, end = 0; start < values.size(); start = end) {
        while (end < values.size() && Type::compare(values[start], values[end]) == 0) ++end;
        if (end - start <= longest) continue;
        longest = end - start;
        mode = values[start];
    }
    return mode;
}

// The value of the row that stands at a place when the rows are ordered by the second argument.
template <typename Type>
typename Type::Value rankedOf(RVInstance& instance, const RVExprNode& call, RowRange range, bool largest) {
    if (range.first >= range.end) return Type::null();
    RVExprEvalContext context(instance, range.first);
    double rank = rvExprEvalDouble(call[2], context);
    if (isNull(rank) || rank < 1 || rank >= range.end - range.first + 1.0) return Type::null();

    auto ranked = [&]<typename By>(By) {
        struct Entry {
            std::int32_t row;
            typename By::Value value;
        };
        std::vector<Entry> entries;
        Distinct distinct(call, 3);
        for (std::int32_t row = range.first; row < range.end; ++row) {
            context.moveTo(row);
            if (instance.table->row(row)->isDeleted() || !distinct.accepts(context)) continue;
            auto value = By::evaluate(call[1], context);
            if (!By::isNull(value)) entries.push_back({row, std::move(value)});
        }
        std::size_t place = static_cast<std::size_t>(rank);
        if (place > entries.size()) return Type::null();
        std::stable_sort(entries.begin(), entries.end(), [largest](const Entry& a, const Entry& b) {
            int order = By::compare(a.value, b.value);
            return largest ? order > 0 : order < 0;
        });
        context.moveTo(entries[place - 1].row);
        return Type::evaluate(call[0], context);
    };
    switch (rvExprStaticType(call[1])) {
        case RVExprType::String:
            return ranked(RankedTexts());
        case RVExprType::Decimal:
            return ranked(Decimals());
        case RVExprType::Time:
        case RVExprType::DateTime:
            return ranked(Moments());
        default:
            return ranked(Numbers());
    }
}

template <typename Type>
double countOf(RVInstance& instance, const RVExprNode& call, RowRange range) {
    double count = 0;
    forValues<Type>(instance, call, range, false, [&](auto&) {
        ++count;
        return true;
    });
    return count;
}

double numberOf(RVInstance& instance, const RVExprNode& call, RowRange range) {
    switch (call.opcode) {
        case Op::Sum:
            return sumsOf<Numbers>(instance, call, range, false).sum;
        case Op::Average: {
            auto sums = sumsOf<Numbers>(instance, call, range, false);
            return sums.count == 0 ? nullNumber : sums.sum / sums.count;
        }
        case Op::Count:
            return countOf<Numbers>(instance, call, range);
        case Op::CountText:
            return countOf<Texts>(instance, call, range);
        case Op::CountDate:
        case Op::CountTime:
            return countOf<Moments>(instance, call, range);
        case Op::First:
        case Op::Last:
            return firstOf<Numbers>(instance, call, range, call.opcode == Op::Last);
        case Op::Max:
        case Op::Min:
            return extremeOf<Numbers>(instance, call, range, call.opcode == Op::Max ? 1 : -1);
        case Op::Variance:
        case Op::VariancePopulation:
            return varianceOf<Numbers>(instance, call, range, call.opcode == Op::VariancePopulation);
        case Op::StdDev:
        case Op::StdDevPopulation:
            return deviation(varianceOf<Numbers>(instance, call, range, call.opcode == Op::StdDevPopulation));
        case Op::Large:
        case Op::Small:
            return rankedOf<Numbers>(instance, call, range, call.opcode == Op::Large);
        case Op::Median:
            return medianOf<Numbers>(instance, call, range);
        case Op::Mode:
            return modeOf<Numbers>(instance, call, range);
        default:
            return nullNumber;
    }
}

RVDecimal decimalOf(RVInstance& instance, const RVExprNode& call, RowRange range) {
    switch (call.opcode) {
        case Op::SumDecimal:
            return sumsOf<Decimals>(instance, call, range, false).sum;
        case Op::AverageDecimal: {
            auto sums = sumsOf<Decimals>(instance, call, range, false);
            return sums.count == 0 ? RVDecimal() : sums.sum / Decimals::from(sums.count);
        }
        case Op::CountDecimal:
            return Decimals::from(countOf<Decimals>(instance, call, range));
        case Op::FirstDecimal:
        case Op::LastDecimal:
            return firstOf<Decimals>(instance, call, range, call.opcode == Op::LastDecimal);
        case Op::MaxDecimal:
        case Op::MinDecimal:
            return extremeOf<Decimals>(instance, call, range, call.opcode == Op::MaxDecimal ? 1 : -1);
        case Op::VarianceDecimal:
        case Op::VariancePopulationDecimal:
            return varianceOf<Decimals>(instance, call, range, call.opcode == Op::VariancePopulationDecimal);
        case Op::LargeDecimal:
        case Op::SmallDecimal:
            return rankedOf<Decimals>(instance, call, range, call.opcode == Op::LargeDecimal);
        case Op::MedianDecimal:
            return medianOf<Decimals>(instance, call, range);
        case Op::ModeDecimal:
            return modeOf<Decimals>(instance, call, range);
        default:
            return {};
    }
}

// First, last, largest, smallest and ranked values of texts, dates and times.
template <typename Type>
typename Type::Value chosenOf(RVInstance& instance, const RVExprNode& call, RowRange range) {
    switch (call.opcode) {
        case Op::FirstText:
        case Op::FirstDate:
        case Op::FirstTime:
            return firstOf<Type>(instance, call, range, false);
        case Op::LastText:
        case Op::LastDate:
        case Op::LastTime:
            return firstOf<Type>(instance, call, range, true);
        case Op::MaxText:
        case Op::MaxDate:
        case Op::MaxTime:
            return extremeOf<Type>(instance, call, range, 1);
        case Op::MinText:
        case Op::MinDate:
        case Op::MinTime:
            return extremeOf<Type>(instance, call, range, -1);
        case Op::LargeText:
        case Op::LargeDate:
        case Op::LargeTime:
            return rankedOf<Type>(instance, call, range, true);
        case Op::SmallText:
        case Op::SmallDate:
        case Op::SmallTime:
            return rankedOf<Type>(instance, call, range, false);
        default:
            return Type::null();
    }
}

// The sums up to each row that takes part, one behind the other.
template <typename Type>
void runningSums(RVInstance& instance, const RVExprNode& call, RowRange range,
                 std::vector<typename Type::Value>& results) {
    typename Type::Value sum = Type::from(0);
    RVExprEvalContext context(instance, range.first);
    Distinct distinct(call, 1);
    for (std::int32_t row = range.first; row < range.end; ++row) {
        context.moveTo(row);
        if (instance.table->row(row)->isDeleted()) continue;
        if (distinct.accepts(context)) {
            typename Type::Value value = Type::evaluate(call[0], context);
            if (!Type::isNull(value)) sum = sum + value;
        }
        results.push_back(sum);
    }
}

// --- Results
// -------------------------------------------------------------------------------------------------

std::vector<RowRange> rangesOf(const std::vector<std::int32_t>& starts, std::int32_t rows) {
    std::vector<RowRange> ranges;
    for (std::size_t i = 0; i < starts.size(); ++i)
        ranges.push_back({starts[i], i + 1 < starts.size() ? starts[i + 1] : rows});
    return ranges;
}

template <typename T, typename Compute>
void fill(RVInstance& instance, RVAggregate& aggregate, const std::vector<RowRange>& ranges,
          Compute compute) {
    std::vector<T> results;
    results.reserve(ranges.size());
    for (RowRange range : ranges) results.push_back(compute(instance, aggregate.call, range));
    aggregate.results = std::move(results);
}

void computeAggregate(RVInstance& instance, RVAggregate& aggregate, const std::vector<RowRange>& ranges) {
    Op opcode = aggregate.call.opcode;
    aggregate.everyRow = opcode == Op::RunningSum || opcode == Op::RunningSumDecimal;
    if (aggregate.everyRow) {
        aggregate.firstRow = ranges.empty() ? 0 : ranges.front().first;
        auto run = [&]<typename Type>(Type) {
            std::vector<typename Type::Value> results;
            for (RowRange range : ranges) runningSums<Type>(instance, aggregate.call, range, results);
            aggregate.results = std::move(results);
        };
        return opcode == Op::RunningSum ? run(Numbers()) : run(Decimals());
    }
    switch (rvExprStaticType(aggregate.call)) {
        case RVExprType::Decimal:
            return fill<RVDecimal>(instance, aggregate, ranges, decimalOf);
        case RVExprType::String:
            return fill<std::optional<std::u16string>>(instance, aggregate, ranges, chosenOf<Texts>);
        case RVExprType::Time:
        case RVExprType::DateTime:
            return fill<RVDateTime>(instance, aggregate, ranges, chosenOf<Moments>);
        default:
            return fill<double>(instance, aggregate, ranges, numberOf);
    }
}

RowRange visibleRows(const RVTableBlock& table) {
    return {std::max(table.firstVisibleRow, 0), std::min(table.lastVisibleRow + 1, table.rowCount())};
}

}  // namespace

void rvPageAggregatesRecalc(RVInstance& instance) {
    if (!instance.table || instance.evaluation.aggregatesStale) return;
    for (auto& aggregate : aggregatesInUse(instance))
        if (aggregate->call.range == pageRows)
            computeAggregate(instance, *aggregate, {visibleRows(*instance.table)});
}

void rvAggregatesRecalcNow(RVInstance& instance) {
    // Cleared first: the arguments are evaluated on the way and must not start this again.
    instance.evaluation.aggregatesStale = false;
    if (!instance.table) return;
    const std::int32_t rows = instance.table->rowCount();
    std::vector<std::shared_ptr<const std::vector<std::int32_t>>> starts(instance.groups.size());
    for (auto& aggregate : aggregatesInUse(instance)) {
        std::vector<RowRange> ranges{{0, rows}};
        aggregate->groupStarts = nullptr;
        RVAggregateRange range = aggregate->call.range;
        if (range == pageRows) {
            ranges[0] = visibleRows(*instance.table);
        } else if (range >= 0 && static_cast<std::size_t>(range) < starts.size()) {
            auto& known = starts[static_cast<std::size_t>(range)];
            if (!known) {
                auto found = std::make_shared<std::vector<std::int32_t>>();
                for (const GroupBreaks::Start& start : instance.groupBreaks.starts)
                    if (start.level <= range) found->push_back(start.row);
                known = std::move(found);
            }
            aggregate->groupStarts = known;
            ranges = rangesOf(*known, rows);
        }
        computeAggregate(instance, *aggregate, ranges);
    }
}

}  // namespace rowvane
