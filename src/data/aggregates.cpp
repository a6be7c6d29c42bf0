#include "data/aggregates.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <type_traits>
#include <unordered_set>
#include <utility>

#include "core/compare.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/rows/table_block.h"
#include "expr/aggregate.h"
#include "expr/depends.h"
#include "expr/evaluate.h"
#include "platform/parallel.h"
#include "platform/values/double_sum.h"
#include "platform/values/value_key.h"

namespace rowvane {

namespace {

using Op = RVExprOpcode;

// The rows for one result: the row numbers from `first` up to `end`, or the elements of `list` at these
// positions.
struct Rows {
    std::int32_t first, end;
    const std::int32_t* list = nullptr;

    std::int32_t count() const { return end - first; }
    std::int32_t at(std::int32_t place) const { return list ? list[place] : place; }
};

// --- Values of one type: how they are evaluated, compared and added

// Computes the variance from the distances to the mean. If it used the squares of the numbers, large numbers
// with small differences, such as meter readings, would only give rounding errors.
class NumberSpread {
 public:
    void add(double value) { add({1, value, 0}); }
    void add(const NumberSpread& more) {
        if (more.count_ == 0) return;
        const double both = count_ + more.count_, distance = more.mean_ - mean_;
        squares_ += more.squares_ + distance * distance * (count_ * more.count_ / both);
        mean_ += distance * (more.count_ / both);
        count_ = both;
    }
    double variance(double divisor) const { return squares_ / divisor; }

    NumberSpread() = default;

 private:
    NumberSpread(double count, double mean, double squares) : count_(count), mean_(mean), squares_(squares) {}

    double count_ = 0, mean_ = 0, squares_ = 0;
};

struct Numbers {
    using Value = double;
    using Sum = DoubleSum;
    using Spread = NumberSpread;
    static constexpr bool canBeAdded = true;
    static Value evaluate(const RVExprNode& node, const RVExprEvalContext& context) {
        return rvExprEvalDouble(node, context);
    }
    static bool isNull(Value value) { return rowvane::isNull(value); }
    // Returns false for NaN, such as log(-1), which is neither less nor greater than any number.
    static bool hasOrder(Value value) { return !std::isnan(value); }
    static int compare(Value a, Value b) { return rvCompareDouble(a, b); }
    static Value null() { return nullNumber; }
    static Value from(double value) { return value; }
};

class DecimalSum {
 public:
    void add(const Decimal& value) { total_ = total_ + value; }
    void add(const DecimalSum& more) { add(more.total_); }
    const Decimal& value() const { return total_; }

 private:
    Decimal total_ = shrDecimalFromLong(0);
};

class DecimalSpread {
 public:
    void add(const Decimal& value) {
        ++count_;
        sum_.add(value);
        squares_.add(value * value);
    }
    void add(const DecimalSpread& more) {
        count_ += more.count_;
        sum_.add(more.sum_);
        squares_.add(more.squares_);
    }
    Decimal variance(double divisor) const {
        const Decimal sum = sum_.value();
        return (shrDecimalFromDouble(count_) * squares_.value() - sum * sum) /
               shrDecimalFromDouble(count_ * divisor);
    }

 private:
    double count_ = 0;
    DecimalSum sum_, squares_;
};

struct Decimals {
    using Value = Decimal;
    using Sum = DecimalSum;
    using Spread = DecimalSpread;
    static constexpr bool canBeAdded = true;
    static Value evaluate(const RVExprNode& node, const RVExprEvalContext& context) {
        return rvExprEvalDecimal(node, context);
    }
    static bool isNull(const Value& value) { return value.isNull(); }
    static bool hasOrder(const Value&) { return true; }
    static int compare(const Value& a, const Value& b) { return rowvane::compare(a, b); }
    static Value null() { return {}; }
    static Value from(double value) { return shrDecimalFromDouble(value); }
};

struct DateTimes {
    using Value = DateTime;
    struct Sum {};
    struct Spread {};
    static constexpr bool canBeAdded = false;
    static Value evaluate(const RVExprNode& node, const RVExprEvalContext& context) {
        return rvExprEvalDateTime(node, context);
    }
    static bool isNull(const Value& value) { return value.isNull(); }
    static bool hasOrder(const Value&) { return true; }
    static int compare(const Value& a, const Value& b) { return rvCompareDateTime(a, b); }
    static Value null() { return {}; }
};

struct Texts {
    using Value = std::optional<std::u16string>;
    struct Sum {};
    struct Spread {};
    static constexpr bool canBeAdded = false;
    static Value evaluate(const RVExprNode& node, const RVExprEvalContext& context) {
        TextBuffer buffer;
        std::u16string_view text = rvExprEvalString(node, context, buffer);
        return rowvane::isNull(text) ? Value() : Value(text);
    }
    static bool isNull(const Value& value) { return !value; }
    static bool hasOrder(const Value&) { return true; }
    // Compares by character code, regardless of the user's locale.
    static int compare(const Value& a, const Value& b) { return rvCompareString(*a, *b); }
    static Value null() { return {}; }
};

// Strings that are compared in the order of the user's locale.
struct RankedTexts : Texts {
    static int compare(const Value& a, const Value& b) { return rvCompareStringLocale(*a, *b); }
};

// --- Rows that count

// Implements DISTINCT: rejects rows whose key has occurred before.
class Distinct {
 public:
    Distinct(const RVExprNode& call, std::size_t arguments) : call_(call), arguments_(arguments) {}

    bool accepts(const RVExprEvalContext& context) {
        if (call_.operands.size() == arguments_) return true;
        key_.clear();
        for (std::size_t i = arguments_; i < call_.operands.size(); ++i) {
            // Rows with a null key are never duplicates. Arguments of type Boolean don't exclude any rows.
            if (rvExprStaticType(call_[i]) == RVExprType::Boolean) return true;
            const CellValue value = rvExprEvalValue(call_[i], context, buffer_);
            if (rowvane::isNull(value)) return true;
            appendValueKey(key_, value);
        }
        return seen_.insert(key_).second;
    }

 private:
    const RVExprNode& call_;
    std::size_t arguments_;
    std::u16string key_;
    std::unordered_set<std::u16string> seen_;
    TextBuffer buffer_;
};

// Moves the context to a row. Returns false for a row that is being deleted, because it no longer counts.
bool moveTo(RVExprEvalContext& context, std::int32_t row) {
    context.moveTo(row);
    const RVRowRecord* record = context.record(0);
    return record && !record->isDeleted();
}

// Calls take(value) for each value that counts, in the order of the rows or in reverse order, until it
// returns false.
template <typename Type, typename Take>
void forValues(const RVInstance& instance, const RVExprNode& call, Rows rows, bool backwards, Take take) {
    RVExprEvalContext context(instance, 0);
    Distinct distinct(call, 1);
    for (std::int32_t step = 0; step < rows.count(); ++step) {
        const std::int32_t place = backwards ? rows.end - 1 - step : rows.first + step;
        if (!moveTo(context, rows.at(place)) || !distinct.accepts(context)) continue;
        typename Type::Value value = Type::evaluate(call[0], context);
        if (!Type::isNull(value) && !take(std::move(value))) return;
    }
}

// --- Functions that need each value only once

template <typename Type>
struct Summary {
    double count = 0;
    typename Type::Value value = Type::null();  // the first, last, smallest or largest value
    typename Type::Sum sum;
    typename Type::Spread spread;
};

bool measuresSpread(Op function) {
    return function == Op::Variance || function == Op::VariancePopulation || function == Op::StdDev ||
           function == Op::StdDevPopulation;
}
bool addsUp(Op function) {
    return function == Op::Sum || function == Op::Average || measuresSpread(function);
}
bool isExtreme(Op function) {
    return function == Op::Max || function == Op::Min;
}

// Adds values to a summary: a single value, or the summary of the rows after it. Of equal minimums or
// maximums, the first one is kept.
template <typename Type>
void take(Op function, Summary<Type>& into, Summary<Type>&& more) {
    if (more.count == 0) return;
    const bool isFirst = std::exchange(into.count, into.count + more.count) == 0;
    bool replaces = isFirst || function == Op::Last;
    if (isExtreme(function) && !isFirst)
        replaces = Type::compare(more.value, into.value) * (function == Op::Max ? 1 : -1) > 0;
    if constexpr (Type::canBeAdded) {
        if (addsUp(function)) {
            into.sum.add(more.sum);
            into.spread.add(more.spread);
            return;
        }
    }
    if (replaces) into.value = std::move(more.value);
}

template <typename Type>
Summary<Type> summaryOf(const RVInstance& instance, const RVExprNode& call, Op function, Rows rows) {
    Summary<Type> summary;
    if constexpr (Type::canBeAdded) {
        if (addsUp(function)) {
            forValues<Type>(instance, call, rows, false, [&](auto value) {
                ++summary.count;
                if (measuresSpread(function))
                    summary.spread.add(value);
                else
                    summary.sum.add(value);
                return true;
            });
            return summary;
        }
    }
    forValues<Type>(instance, call, rows, function == Op::Last, [&](auto&& value) {
        if (!isExtreme(function) || Type::hasOrder(value))
            take<Type>(function, summary, {1, std::move(value), {}, {}});
        return function != Op::First && function != Op::Last;
    });
    return summary;
}

template <typename Type>
typename Type::Value resultOf(Op function, const Summary<Type>& summary) {
    if constexpr (Type::canBeAdded) {
        const double count = summary.count;
        if (function == Op::Count) return Type::from(count);
        if (function == Op::Sum) return summary.sum.value();
        if (count == 0) return Type::null();
        if (function == Op::Average) return summary.sum.value() / Type::from(count);
        if (measuresSpread(function)) {
            if (count == 1) return Type::from(0);
            const bool ofAll = function == Op::VariancePopulation || function == Op::StdDevPopulation;
            const auto variance = summary.spread.variance(ofAll ? count : count - 1);
            if constexpr (std::is_same_v<Type, Numbers>)
                if (function == Op::StdDev || function == Op::StdDevPopulation)
                    return variance > 0 ? std::sqrt(variance) : 0;
            return variance;
        }
    }
    return summary.value;
}

// --- Functions that need all values at once

template <typename Type>
std::vector<typename Type::Value> sortedValues(const RVInstance& instance, const RVExprNode& call,
                                               Rows rows) {
    std::vector<typename Type::Value> values;
    forValues<Type>(instance, call, rows, false, [&](auto value) {
        if (Type::hasOrder(value)) values.push_back(value);
        return true;
    });
    std::sort(values.begin(), values.end());
    return values;
}

template <typename Type>
typename Type::Value medianOf(const std::vector<typename Type::Value>& values) {
    if (values.empty()) return Type::null();
    std::size_t middle = values.size() / 2;
    if (values.size() % 2 == 1) return values[middle];
    return (values[middle - 1] + values[middle]) / Type::from(2);
}

// Returns the most frequent value, or the smallest one of several. Returns null if each value occurs only
// once.
template <typename Type>
typename Type::Value modeOf(const std::vector<typename Type::Value>& values) {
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

// Returns the row at a position (from 1) when the rows are sorted by the second argument. Returns -1 if there
// are fewer rows.
template <typename By>
std::int32_t rankedRow(const RVInstance& instance, const RVExprNode& call, bool largest, Rows rows,
                       std::size_t place) {
    struct Entry {
        std::int32_t row;
        typename By::Value value;
    };
    std::vector<Entry> entries;
    RVExprEvalContext context(instance, 0);
    Distinct distinct(call, 3);
    for (std::int32_t at = rows.first; at < rows.end; ++at) {
        if (!moveTo(context, rows.at(at)) || !distinct.accepts(context)) continue;
        auto value = By::evaluate(call[1], context);
        if (!By::isNull(value) && By::hasOrder(value)) entries.push_back({rows.at(at), std::move(value)});
    }
    if (place > entries.size()) return -1;
    std::stable_sort(entries.begin(), entries.end(), [largest](const Entry& a, const Entry& b) {
        int order = By::compare(a.value, b.value);
        return largest ? order > 0 : order < 0;
    });
    return entries[place - 1].row;
}

std::int32_t rankedRow(const RVInstance& instance, const RVExprNode& call, bool largest, Rows rows) {
    if (rows.count() == 0) return -1;
    const double rank = rvExprEvalDouble(call[2], RVExprEvalContext(instance, rows.at(rows.first)));
    if (isNull(rank) || !(rank >= 1 && rank < rows.count() + 1.0)) return -1;
    const auto place = static_cast<std::size_t>(rank);
    switch (rvExprStaticType(call[1])) {
        case RVExprType::String:
            return rankedRow<RankedTexts>(instance, call, largest, rows, place);
        case RVExprType::Decimal:
            return rankedRow<Decimals>(instance, call, largest, rows, place);
        case RVExprType::Time:
        case RVExprType::DateTime:
            return rankedRow<DateTimes>(instance, call, largest, rows, place);
        default:
            return rankedRow<Numbers>(instance, call, largest, rows, place);
    }
}

// --- Results

// Tables with many rows are computed on all cores. A sum is always computed from the sums of blocks. So the
// result is exactly the same on a single core, and after the change of an item only one block is computed
// again.
constexpr std::int32_t blockRows = 16'384, manyRows = 100'000;

using ChangedRows = std::optional<std::span<const std::int32_t>>;

class Computation {
 public:
    Computation(const RVInstance& instance, RVAggregate& aggregate, const ChangedRows& changed)
        : instance_(instance),
          aggregate_(aggregate),
          call_(aggregate.call),
          function_(generalForm(aggregate.call.opcode).opcode),
          isOfRow_(call_.range != objectRows && std::ranges::all_of(call_.operands, [&](auto& operand) {
                       return rvExprIsOfRow(operand, instance);
                   })) {
        findRows();
        if (isOfRow_ && aggregate.results.index() != 0) changed_ = changed;
        if (!changed_) findGroups();
    }

    template <typename Type>
    void run() {
        using Value = typename Type::Value;
        if (infoOf(call_.opcode).layout == NodeLayout::Ranked)
            return fill<Value>([this](std::size_t, Rows rows) {
                const std::int32_t row = rankedRow(instance_, call_, function_ == Op::Large, rows);
                return row < 0 ? Type::null() : Type::evaluate(call_[0], RVExprEvalContext(instance_, row));
            });
        if constexpr (Type::canBeAdded) {
            if (function_ == Op::RunningSum) return runningSums<Type>();
            if (function_ == Op::Median || function_ == Op::Mode)
                return fill<Value>([this](std::size_t, Rows rows) {
                    const auto values = sortedValues<Type>(instance_, call_, rows);
                    return function_ == Op::Median ? medianOf<Type>(values) : modeOf<Type>(values);
                });
        } else if (function_ == Op::Count) {
            return summarize<Type, double>([](const Summary<Type>& summary) { return summary.count; });
        }
        summarize<Type, Value>([this](const Summary<Type>& summary) { return resultOf(function_, summary); });
    }

 private:
    // The summaries of a range that has more rows than one block.
    template <typename Type>
    struct Blocks {
        std::size_t range;
        std::vector<Summary<Type>> all;
    };

    // --- Ranges: all rows, or those of one group. Each range has one result

    void findRows() {
        const RVTableBlock& table = *instance_.table;
        const std::int32_t count = table.rowCount();
        const std::span<const std::int32_t> ofObject = instance_.evaluation.objectRows.rows;
        if (call_.range == pageRows)
            all_ = {std::max(table.firstVisibleRow, 0), std::min(table.lastVisibleRow + 1, count)};
        else if (call_.range == objectRows)
            all_ = {0, static_cast<std::int32_t>(ofObject.size()), ofObject.data()};
        else
            all_ = {0, count};
        all_.end = std::max(all_.first, all_.end);
        aggregate_.firstRow = all_.first;
    }

    void findGroups() {
        aggregate_.groupStarts.clear();
        if (call_.range < 0) return;
        for (const GroupBreaks::Start& start : instance_.groupBreaks.starts)
            if (start.level <= call_.range) aggregate_.groupStarts.push_back(start.row);
    }

    std::size_t rangeCount() const { return call_.range < 0 ? 1 : aggregate_.groupStarts.size(); }

    Rows range(std::size_t index) const {
        if (call_.range < 0) return all_;
        const std::vector<std::int32_t>& starts = aggregate_.groupStarts;
        return {starts[index], index + 1 < starts.size() ? starts[index + 1] : all_.end};
    }

    // Returns the first range that starts at this row or after it.
    std::size_t rangeFrom(std::int32_t row) const {
        const std::vector<std::int32_t>& starts = aggregate_.groupStarts;
        return static_cast<std::size_t>(std::ranges::lower_bound(starts, row) - starts.begin());
    }

    // Calls work(range, row) for each row whose items have changed.
    template <typename Work>
    void forChangedRanges(Work work) const {
        for (std::int32_t row : *changed_)
            if (row >= all_.first && row < all_.end) work(call_.range < 0 ? 0 : rangeFrom(row + 1) - 1, row);
    }

    bool usesAllCores() const { return isOfRow_ && all_.count() >= manyRows; }

    // --- Results

    // Computes the results with compute(range, rows): all of them, or only those whose rows have changed.
    template <typename Result, typename Compute>
    void fill(Compute compute) {
        if (changed_) {
            auto& results = *std::get_if<std::vector<Result>>(&aggregate_.results);
            return forChangedRanges([&](std::size_t i, std::int32_t) { results[i] = compute(i, range(i)); });
        }
        std::vector<Result> results(rangeCount());
        auto some = [&](std::size_t first, std::size_t end) {
            for (std::size_t i = first; i < end; ++i) results[i] = compute(i, range(i));
        };
        if (usesAllCores() && results.size() > 1) {
            const std::size_t slices = static_cast<std::size_t>(all_.end / blockRows) + 1;
            inParallel(slices, [&](std::size_t slice) {
                const auto start = static_cast<std::int32_t>(slice) * blockRows;
                some(rangeFrom(start), slice + 1 < slices ? rangeFrom(start + blockRows) : results.size());
            });
        } else {
            some(0, results.size());
        }
        aggregate_.results = std::move(results);
    }

    template <typename Type, typename Result, typename Finish>
    void summarize(Finish finish) {
        using Large = std::vector<Blocks<Type>>;
        auto summary = [this](Rows rows) { return summaryOf<Type>(instance_, call_, function_, rows); };
        auto block = [&](const Blocks<Type>& blocks, std::size_t index) {
            const Rows rows = range(blocks.range);
            const std::int32_t first = rows.first + static_cast<std::int32_t>(index) * blockRows;
            return Rows{first, std::min(first + blockRows, rows.end), rows.list};
        };
        if (!changed_) aggregate_.parts = std::make_shared<Large>();
        Large& large = *static_cast<Large*>(aggregate_.parts.get());
        auto find = [&large](std::size_t range) {
            auto found = std::ranges::lower_bound(large, range, {}, &Blocks<Type>::range);
            return found != large.end() && found->range == range ? &*found : nullptr;
        };

        const bool isDistinct = call_.operands.size() > 1;  // the results of blocks can't be combined
        if (changed_) {
            forChangedRanges([&](std::size_t i, std::int32_t row) {
                if (Blocks<Type>* blocks = find(i)) {
                    const auto index = static_cast<std::size_t>((row - range(i).first) / blockRows);
                    blocks->all[index] = summary(block(*blocks, index));
                }
            });
        } else if (!isDistinct) {
            for (std::size_t i = 0; i < rangeCount(); ++i)
                if (const std::int32_t rows = range(i).count(); rows > blockRows)
                    large.push_back({i, std::vector<Summary<Type>>(
                                            static_cast<std::size_t>((rows - 1) / blockRows + 1))});
            for (Blocks<Type>& blocks : large) {
                auto compute = [&](std::size_t i) { blocks.all[i] = summary(block(blocks, i)); };
                if (usesAllCores())
                    inParallel(blocks.all.size(), compute);
                else
                    for (std::size_t i = 0; i < blocks.all.size(); ++i) compute(i);
            }
        }
        fill<Result>([&](std::size_t i, Rows rows) -> Result {
            const Blocks<Type>* blocks = find(i);
            if (!blocks) return finish(summary(rows));
            Summary<Type> all;
            for (const Summary<Type>& part : blocks->all) take(function_, all, Summary<Type>(part));
            return finish(all);
        });
    }

    // Computes the sum up to each row.
    template <typename Type>
    void runningSums() {
        std::vector<typename Type::Value> results;
        results.reserve(static_cast<std::size_t>(all_.count()));
        RVExprEvalContext context(instance_, 0);
        for (std::size_t i = 0; i < rangeCount(); ++i) {
            typename Type::Sum sum;
            Distinct distinct(call_, 1);
            const Rows rows = range(i);
            for (std::int32_t place = rows.first; place < rows.end; ++place) {
                if (!moveTo(context, rows.at(place))) continue;
                if (distinct.accepts(context)) {
                    typename Type::Value value = Type::evaluate(call_[0], context);
                    if (!Type::isNull(value)) sum.add(value);
                }
                results.push_back(sum.value());
            }
        }
        aggregate_.everyRow = true;
        aggregate_.results = std::move(results);
    }

    const RVInstance& instance_;
    RVAggregate& aggregate_;
    const RVExprNode& call_;
    const Op function_;
    const bool isOfRow_;  // the value of a row depends on no other row
    ChangedRows changed_;
    Rows all_{};
};

}  // namespace

void computeAggregate(const RVInstance& instance, RVAggregate& aggregate, const ChangedRows& changed) {
    Computation computation(instance, aggregate, changed);
    switch (generalForm(aggregate.call.opcode).operands) {
        case RVExprType::Decimal:
            return computation.run<Decimals>();
        case RVExprType::String:
            return computation.run<Texts>();
        case RVExprType::Time:
        case RVExprType::DateTime:
            return computation.run<DateTimes>();
        default:
            return computation.run<Numbers>();
    }
}

ObjectRows::ObjectRows(RVInstance& instance, std::span<const std::int32_t> rows)
    : id_(instance.id), before_(instance.evaluation.objectRows) {
    instance.evaluation.objectRows = {rows, nextGeneration()};
}

ObjectRows::~ObjectRows() {
    if (RVInstance* instance = findInstance(id_)) instance->evaluation.objectRows = before_;
}

}  // namespace rowvane
