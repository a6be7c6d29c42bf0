#include "crosstab/cross_table.h"

#include <algorithm>
#include <array>
#include <bit>
#include <type_traits>
#include <unordered_map>

#include "core/expression.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "data/arrange.h"
#include "data/sort.h"
#include "expr/evaluate.h"
#include "platform/text/lexer.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr std::size_t mostColumns = 300;

std::vector<RVAttribute> compileAll(RVInstance& report, const std::vector<std::u16string>& expressions) {
    std::vector<RVAttribute> compiled;
    for (const std::u16string& expression : expressions) {
        compiled.push_back(rvExprCompile(report, expression, RootKind::Any, Split::Whole));
        if (!compiled.back()) return {};
    }
    return compiled;
}

std::vector<SortKey> ascending(const std::vector<RVAttribute>& expressions) {
    std::vector<SortKey> keys;
    for (const RVAttribute& expression : expressions) keys.push_back({expression});
    return keys;
}

// Rows with the same column and row values stand together then, and are one group. Texts go by their codes:
// the columns have the same order for everybody.
void bringTogether(RVInstance& report, std::vector<RVAttribute> keys) {
    report.table->source.sort = ascending(keys);
    for (SortKey& key : report.table->source.sort) key.codeOrder = true;
    report.groups.front()->by = std::move(keys);
    arrangeRows(report);
}

std::vector<std::u16string> textsOf(RVInstance& report, const std::vector<RVAttribute>& expressions,
                                    std::int32_t row) {
    std::vector<std::u16string> texts;
    for (const RVAttribute& expression : expressions)
        texts.push_back(rvExprEvalText(report, *expression, row));
    return texts;
}

// The same for equal values alone.
std::u16string keyOf(const CellValue& value) {
    std::u16string key(1, static_cast<char16_t>(value.index()));
    auto add = [&](const auto& number) {
        const auto units = std::bit_cast<std::array<char16_t, sizeof number / sizeof(char16_t)>>(number);
        key.append(units.begin(), units.end());
    };
    std::visit(
        [&](const auto& held) {
            using Held = std::decay_t<decltype(held)>;
            if constexpr (std::is_same_v<Held, std::u16string_view>)
                key += held;
            else if constexpr (std::is_same_v<Held, RVDecimal>)
                key += shrDecimalToText(held);
            else if constexpr (std::is_floating_point_v<Held>)
                add(held == 0 ? Held{0} : held);  // -0 as well
            else if constexpr (!std::is_same_v<Held, std::monostate>)
                add(held);
        },
        value);
    return key;
}

// What people see may be the same for several values: an empty text and none, or long numbers.
std::vector<std::u16string> keysOf(RVInstance& report, const std::vector<RVAttribute>& expressions,
                                   std::int32_t row) {
    const RVExprEvalContext context(report, row);
    TextBuffer buffer;
    std::vector<std::u16string> keys;
    for (const RVAttribute& expression : expressions)
        keys.push_back(keyOf(rvExprEvalValue(*expression->tree, context, buffer)));
    return keys;
}

// How many levels around the innermost end between two groups.
int closedBetween(const std::vector<std::u16string>& before, const std::vector<std::u16string>& after) {
    const auto differs = std::ranges::mismatch(before, after).in1;
    return static_cast<int>(before.end() - differs) - 1;
}

// Groups meet their rows in different orders.
void sortRows(RVInstance& report, CrossTable& table) {
    std::vector<std::int32_t> sorted = table.rows;
    sortRowNumbers(report, ascending(table.rowValues), sorted);
    std::unordered_map<std::int32_t, std::int32_t> places;
    for (std::size_t i = 0; i < sorted.size(); ++i) places[sorted[i]] = static_cast<std::int32_t>(i);
    for (CrossTable::Cell& cell : table.cells)
        cell.row = places[table.rows[static_cast<std::size_t>(cell.row)]];
    table.rows = std::move(sorted);
}

}  // namespace

std::vector<std::u16string> splitList(std::u16string_view list) {
    TokenStream tokens(list);
    std::vector<std::u16string> items;
    std::size_t start = 0;
    auto add = [&](std::size_t end) {
        std::u16string_view item = list.substr(start, end - start);
        item.remove_prefix(std::min(item.find_first_not_of(u" \t\r\n"), item.size()));
        items.emplace_back(item.substr(0, item.find_last_not_of(u" \t\r\n") + 1));
    };
    for (int depth = 0; tokens.peek() != TokenKind::End && tokens.peek() != TokenKind::Malformed;) {
        const std::size_t before = tokens.mark();
        if (depth == 0 && tokens.matchOperator(u",")) {
            add(before);
            start = tokens.mark();
            continue;
        }
        depth += tokens.peek() == TokenKind::OpenParen ? 1 : tokens.peek() == TokenKind::CloseParen ? -1 : 0;
        tokens.match(tokens.peek());
    }
    if (!list.empty()) add(list.size());
    return items;
}

std::optional<CrossTable> makeCrossTable(RVInstance& report, const CrossTableLists& lists) {
    CrossTable table;
    const std::vector<RVAttribute> columns = compileAll(report, splitList(lists.columns));
    table.rowValues = compileAll(report, splitList(lists.rows));
    if (columns.empty() || table.rowValues.empty()) return std::nullopt;

    report.groups.clear();
    report.groups.push_back(std::make_unique<RVGroup>());
    report.groups.front()->level = 0;
    table.values = compileAll(report, splitList(lists.values));
    if (table.values.empty()) return std::nullopt;

    std::vector<RVAttribute> together = columns;
    together.insert(together.end(), table.rowValues.begin(), table.rowValues.end());
    bringTogether(report, std::move(together));

    std::unordered_map<std::u16string, std::int32_t> rowNumbers;
    std::vector<std::u16string> lastKeys;  // of the last group
    for (const GroupBreaks::Start& start : report.groupBreaks.starts) {
        if (!table.cells.empty()) table.cells.back().end = start.row;
        std::vector<std::u16string> keys = keysOf(report, columns, start.row);
        if (table.groups.empty() || lastKeys != keys) {
            const std::size_t made = table.rowValues.size() + table.groups.size() * table.values.size();
            if (made + columns.size() * table.values.size() > mostColumns) {
                table.isCut = true;
                break;
            }
            if (!table.groups.empty()) table.groups.back().closes = closedBetween(lastKeys, keys);
            table.groups.push_back({textsOf(report, columns, start.row)});
            // Definitions keep them in a list with tabs between them.
            for (std::u16string& header : table.groups.back().headers)
                std::ranges::replace(header, u'\t', u' ');
            lastKeys = std::move(keys);
        }
        std::u16string key;
        for (const std::u16string& value : keysOf(report, table.rowValues, start.row))
            key.append(1, static_cast<char16_t>(value.size())).append(value);
        const auto [row, isNew] =
            rowNumbers.emplace(std::move(key), static_cast<std::int32_t>(table.rows.size()));
        if (isNew) table.rows.push_back(start.row);
        table.cells.push_back({row->second, static_cast<std::int32_t>(table.groups.size()) - 1, start.row,
                               report.table->rowCount()});
    }
    if (!table.groups.empty()) table.groups.back().closes = static_cast<int>(columns.size()) - 1;
    sortRows(report, table);
    return table;
}

}  // namespace rowvane
