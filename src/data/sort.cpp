#include "data/sort.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <numeric>
#include <span>

#include "core/instance.h"
#include "core/row_memory.h"
#include "core/table_block.h"
#include "expr/evaluate.h"
#include "platform/stable_sort.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Sorts in rounds: each gives every row a number that tells as much of its key as fits, and sorts by that.
// Rows that are still equal take the next round by the rest of the key, or by the next one.
class RowSorter {
 public:
    RowSorter(const RVInstance& instance, const std::vector<SortKey>& keys, std::vector<std::int32_t>& rows)
        : keys_(keys), rows_(rows), context_(instance, 0), decimals_(keys.size()) {}

    void sort() {
        std::vector<Item> items(rows_.size());
        for (std::size_t i = 0; i < items.size(); ++i) items[i] = {0, static_cast<std::uint32_t>(i)};
        sortBy(0, items);
        std::vector<std::int32_t> sorted(rows_.size());
        for (std::size_t i = 0; i < items.size(); ++i) sorted[i] = rows_[items[i].place];
        rows_ = std::move(sorted);
    }

 private:
    struct Item {
        std::uint64_t rank;   // 0: no value
        std::uint32_t place;  // in rows_ before the sort
    };
    using Items = std::span<Item>;

    void sortBy(std::size_t number, Items items) {
        if (items.size() < 2) return;
        for (; number < keys_.size(); ++number) {
            const RVAttribute& expression = keys_[number].expression;
            if (expression && expression->tree) break;  // a constant puts nothing in order
        }
        if (number == keys_.size()) return;
        const SortKey& key = keys_[number];
        const RVExprNode& tree = *key.expression->tree;
        switch (rvExprStaticType(tree)) {
            case RVExprType::String:
                return sortByText(number, items, readTexts(tree, items), 0);
            case RVExprType::Decimal:
                return sortByDecimal(number, items, tree);
            case RVExprType::Number:
                rank(items, key, [&] { return rankOf(rvExprEvalDouble(tree, context_)); });
                break;
            case RVExprType::Boolean:
                rank(items, key,
                     [&] { return static_cast<std::uint64_t>(rvExprEvalBoolean(tree, context_) + 1); });
                break;
            case RVExprType::Time:
            case RVExprType::DateTime: {
                bool time = key.expression->kind == RootKind::Time;
                bool date = key.expression->kind == RootKind::Date;
                rank(items, key, [&] { return rankOf(rvExprEvalDateTime(tree, context_), date, time); });
                break;
            }
            default:
                return sortBy(number + 1, items);
        }
        sortByRank(items, [&](Items equal) { sortBy(number + 1, equal); });
    }

    template <typename Rank>
    void rank(Items items, const SortKey& key, Rank rankOfRow) {
        for (Item& item : items) {
            context_.moveTo(rows_[item.place]);
            std::uint64_t found = rankOfRow();
            item.rank = found != 0 && key.descending ? ~found : found;
        }
    }

    // `then` gets each run of equal items.
    template <typename Then>
    static void sortByRank(Items items, Then then) {
        stableSort(items,
                   [](const Item& a, const Item& b) { return a.rank < b.rank ? -1 : a.rank > b.rank; });
        forEqualRuns(
            items, [](const Item& a, const Item& b) { return a.rank == b.rank; }, then);
    }
    template <typename Equal, typename Then>
    static void forEqualRuns(Items items, Equal equal, Then then) {
        for (std::size_t start = 0; start < items.size();) {
            std::size_t end = start + 1;
            while (end < items.size() && equal(items[start], items[end])) ++end;
            if (end - start > 1) then(items.subspan(start, end - start));
            start = end;
        }
    }

    static std::uint64_t rankOf(double number) {
        if (isNull(number)) return 0;
        if (number == 0) number = 0;  // -0 as well
        auto bits = std::bit_cast<std::uint64_t>(number);
        return bits >> 63 ? ~bits : bits | std::uint64_t{1} << 63;
    }
    static std::uint64_t rankOf(const RVDateTime& value, bool onlyDate, bool onlyTime) {
        if (onlyTime ? !value.hasTime() : !value.hasDate()) return 0;
        std::uint64_t rank = 1;
        if (!onlyTime) {
            rank = rank << 16 | static_cast<std::uint16_t>(value.year + 0x8000);
            rank = rank << 4 | value.month;
            rank = rank << 5 | value.day;
        }
        if (onlyDate) return rank;
        // A date without time comes before its midnight.
        rank = rank << 5 | (value.hasTime() ? value.hour + 1u : 0u);
        rank = rank << 6 | value.minute;
        rank = rank << 6 | value.second;
        return rank << 20 | value.microsecond;
    }

    // --- Texts

    // The texts of a key, by place. Those of a column are lent from the rows.
    struct Texts {
        std::vector<std::u16string_view> byPlace;
        RowMemory computed;
    };

    Texts& readTexts(const RVExprNode& tree, Items items) {
        auto texts = std::find_if(texts_.begin(), texts_.end(), [&](auto& t) { return t.first == &tree; });
        if (texts == texts_.end()) {
            texts_.emplace_back(&tree, std::make_unique<Texts>());
            texts = texts_.end() - 1;
            texts->second->byPlace.resize(rows_.size());
        }
        Texts& all = *texts->second;
        bool lent = tree.opcode == RVExprOpcode::TextColumn;
        TextBuffer buffer;
        for (const Item& item : items) {
            context_.moveTo(rows_[item.place]);
            std::u16string_view text = rvExprEvalString(tree, context_, buffer);
            if (!lent && !text.empty()) {
                auto* copy = static_cast<char16_t*>(all.computed.allocate(text.size() * sizeof(char16_t)));
                std::copy(text.begin(), text.end(), copy);
                text = {copy, text.size()};
            }
            all.byPlace[item.place] = text;
        }
        return all;
    }

    // All texts agree in their first `known` units.
    void sortByText(std::size_t number, Items items, const Texts& texts, std::size_t known) {
        const SortKey& key = keys_[number];
        auto textOf = [&](const Item& item) { return texts.byPlace[item.place]; };
        auto direction = [&](int order) { return key.descending ? -order : order; };
        const Item* first = std::find_if(items.data(), items.data() + items.size(),
                                         [&](const Item& item) { return !isNull(textOf(item)); });
        if (first == items.data() + items.size()) return sortBy(number + 1, items);
        std::u16string_view start = textOf(*first);
        bool identical = true;
        for (const Item& item : items) {
            std::u16string_view text = textOf(item);
            if (isNull(text)) {
                identical = false;
                continue;
            }
            identical = identical && text == textOf(*first);
            if (!identical) start = start.substr(0, common(key, start, text));
        }
        if (identical) return sortBy(number + 1, items);

        // Nothing more in common than before: what differs are accents, case or letters beyond the simple
        // ones.
        bool compares = items.size() < 16 || (known > 0 && start.size() < known);
        if (compares) {
            auto compare = [&](const Item& a, const Item& b) {
                std::u16string_view x = textOf(a), y = textOf(b);
                if (isNull(x) || isNull(y)) return isNull(y) - isNull(x);
                return direction(key.codeOrder ? x.compare(y) : compareUserOrder(x, y));
            };
            stableSort(items, compare);
            return forEqualRuns(
                items, [&](const Item& a, const Item& b) { return compare(a, b) == 0; },
                [&](Items equal) { sortBy(number + 1, equal); });
        }
        for (Item& item : items) {
            std::u16string_view text = textOf(item);
            if (isNull(text)) {
                item.rank = 0;
                continue;
            }
            std::uint64_t letters =
                key.codeOrder ? codeUnits(text, start.size()) : userOrderLetters(text, start.size());
            item.rank = std::uint64_t{1} << 56 | letters;
            if (key.descending) item.rank = ~item.rank;
        }
        sortByRank(items, [&](Items equal) { sortByText(number, equal, texts, start.size() + 1); });
    }

    static std::size_t common(const SortKey& key, std::u16string_view a, std::u16string_view b) {
        if (!key.codeOrder) return commonLetters(a, b);
        return static_cast<std::size_t>(std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first -
                                        a.begin());
    }
    static std::uint64_t codeUnits(std::u16string_view text, std::size_t skip) {
        std::uint64_t units = 0;
        for (std::size_t at = skip; at < skip + 3; ++at)
            units = units << 17 | (at < text.size() ? text[at] + 1u : 0u);
        return units;
    }

    // --- Decimals

    void sortByDecimal(std::size_t number, Items items, const RVExprNode& tree) {
        std::vector<RVDecimal>& values = decimals_[number];
        values.resize(rows_.size());
        for (const Item& item : items) {
            context_.moveTo(rows_[item.place]);
            values[item.place] = rvExprEvalDecimal(tree, context_);
        }
        auto compareItems = [&](const Item& a, const Item& b) {
            const RVDecimal &x = values[a.place], &y = values[b.place];
            if (x.isNull() || y.isNull()) return y.isNull() - x.isNull();
            return keys_[number].descending ? compare(y, x) : compare(x, y);
        };
        stableSort(items, compareItems);
        forEqualRuns(
            items, [&](const Item& a, const Item& b) { return compareItems(a, b) == 0; },
            [&](Items equal) { sortBy(number + 1, equal); });
    }

    const std::vector<SortKey>& keys_;
    std::vector<std::int32_t>& rows_;
    RVExprEvalContext context_;
    std::vector<std::pair<const RVExprNode*, std::unique_ptr<Texts>>> texts_;
    std::vector<std::vector<RVDecimal>> decimals_;  // for each key, by place
};

}  // namespace

void sortRowNumbers(const RVInstance& instance, const std::vector<SortKey>& keys,
                    std::vector<std::int32_t>& rows) {
    RowSorter(instance, keys, rows).sort();
}

bool rvTableResort(RVInstance& instance) {
    RVTableBlock& table = *instance.table;
    RVDataBuffer& rows = table.rows().primary;
    if (table.source.sort.empty() || rows.empty()) return false;
    std::vector<std::int32_t> order(rows.size());
    std::iota(order.begin(), order.end(), 0);
    sortRowNumbers(instance, table.source.sort, order);
    RVDataBuffer sorted;
    sorted.reserve(rows.size());
    for (std::int32_t row : order) sorted.push_back(rows[static_cast<std::size_t>(row)]);
    rows = std::move(sorted);
    return true;
}

}  // namespace rowvane
