#include "crosstab/cross_table.h"

#include <algorithm>
#include <unordered_map>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/sort.h"
#include "expr/evaluate.h"
#include "platform/settings.h"
#include "platform/text/lexer.h"
#include "platform/text/text.h"
#include "platform/values/saved_value.h"
#include "platform/values/value_key.h"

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

// Adds a group of columns for the column values of this row.
void addGroup(CrossTable& table, RVInstance& report, const std::vector<RVAttribute>& columns,
              std::int32_t row) {
    const RVExprEvalContext context(report, row);
    TextBuffer buffer;
    CrossTable::Group& group = table.groups.emplace_back();
    for (const RVAttribute& column : columns) {
        std::u16string header = rvExprEvalText(report, *column, row), key = header;
        const SavedValue value(rvExprEvalValue(*column->tree, context, buffer));
        if (value.form == SavedValue::Form::Moment) {
            key = fromUtf8(value.momentText());
            constexpr std::u16string_view midnight = u" 00:00:00";  // the same as the date alone
            if (key.ends_with(midnight)) key.resize(key.size() - midnight.size());
            table.isRegional = true;
        } else if (value.form == SavedValue::Form::Number) {
            std::ranges::replace(key, settings().regional().decimalMark, u'.');
            table.isRegional |= key.find(u'.') != key.npos;
        } else if (value.form == SavedValue::Form::Text && key.empty()) {
            key = looksAlike;  // distinguishes an empty string from null
        }
        // Definitions store the values in lists that are separated by tabs.
        std::ranges::replace(header, u'\t', u' ');
        std::ranges::replace(key, u'\t', u' ');
        group.headers.push_back(std::move(header));
        group.keys.push_back(std::move(key));
    }
}

// Returns keys that distinguish all values. Their displayed texts can be equal, such as those of an empty
// string and null, or of long numbers.
std::vector<std::u16string> keysOf(RVInstance& report, const std::vector<RVAttribute>& expressions,
                                   std::int32_t row) {
    const RVExprEvalContext context(report, row);
    TextBuffer buffer;
    std::vector<std::u16string> keys;
    for (const RVAttribute& expression : expressions)
        keys.push_back(valueKey(rvExprEvalValue(*expression->tree, context, buffer)));
    return keys;
}

// Sorts the rows by these expressions, so that rows with the same values are next to each other. They keep
// their original order. Strings are compared by character code, so that the columns have the same order for
// all users. Returns the indexes at which the groups of equal rows begin.
std::vector<std::int32_t> sortIntoGroups(RVInstance& report, const std::vector<RVAttribute>& expressions,
                                         std::vector<std::int32_t>& order) {
    const RVDataBuffer& rows = report.table->rows().primary;
    // Only sort the first row of each group.
    std::unordered_map<std::u16string, std::int32_t> groups;
    std::vector<std::int32_t> groupOf(rows.size()), firstRows, starts;
    RVExprEvalContext context(report, 0);
    TextBuffer buffer;
    std::u16string key;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        context.moveTo(static_cast<std::int32_t>(row));
        key.clear();
        for (const RVAttribute& expression : expressions)
            appendValueKey(key, rvExprEvalValue(*expression->tree, context, buffer));
        const auto [group, isNew] = groups.try_emplace(key, static_cast<std::int32_t>(firstRows.size()));
        if (isNew) {
            firstRows.push_back(static_cast<std::int32_t>(row));
            starts.push_back(0);
        }
        groupOf[row] = group->second;
        ++starts[static_cast<std::size_t>(group->second)];  // contains the number of rows first
    }
    std::vector<SortKey> keys = ascending(expressions);
    for (SortKey& sorted : keys) sorted.codeOrder = true;
    sortRowNumbers(report, keys, firstRows);

    std::vector<std::int32_t> begins;
    std::int32_t next = 0;
    for (const std::int32_t row : firstRows) {
        std::int32_t& start = starts[static_cast<std::size_t>(groupOf[static_cast<std::size_t>(row)])];
        begins.push_back(next);
        next += std::exchange(start, next);
    }
    order.resize(rows.size());
    for (std::size_t row = 0; row < rows.size(); ++row)
        order[static_cast<std::size_t>(starts[static_cast<std::size_t>(groupOf[row])]++)] =
            static_cast<std::int32_t>(row);
    return begins;
}

// Makes the headers of two adjacent groups different if their values differ, but look the same. `changed` is
// the first level that differs. This is only necessary for outer levels, because each innermost value has its
// own columns.
void markLookAlikes(const CrossTable::Group& before, CrossTable::Group& group, std::size_t changed) {
    std::copy_n(before.headers.begin(), changed, group.headers.begin());
    if (changed + 1 == group.headers.size()) return;
    std::u16string_view last = before.headers[changed];
    const std::size_t marks = last.size() - (last.find_last_not_of(looksAlike) + 1);
    last.remove_suffix(marks);
    if (last == group.headers[changed]) group.headers[changed].append(marks + 1, looksAlike);
}

// Sorts the rows of the table. They were created in the order in which the groups contain them.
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

bool CrossTable::fills(std::size_t columns) const {
    return !groups.empty() && columns + groups.front().headers.size() * values.size() > mostColumns;
}

std::optional<CrossTable> makeCrossTable(RVInstance& report, const CrosstabLists& lists, Groups wanted) {
    CrossTable table;
    const std::vector<RVAttribute> columns = compileAll(report, splitList(lists.columns));
    table.rowValues = compileAll(report, splitList(lists.rows));
    if (columns.empty() || table.rowValues.empty()) return std::nullopt;

    table.values = compileAll(report, splitList(lists.values));
    if (table.values.empty()) return std::nullopt;

    std::vector<RVAttribute> together = columns;
    together.insert(together.end(), table.rowValues.begin(), table.rowValues.end());

    std::unordered_map<std::u16string, std::int32_t> rowNumbers;
    std::vector<std::u16string> lastKeys;  // of the last group
    for (const std::int32_t start : sortIntoGroups(report, together, table.order)) {
        const std::int32_t first = table.order[static_cast<std::size_t>(start)];
        if (!table.cells.empty()) table.cells.back().end = start;
        std::vector<std::u16string> keys = keysOf(report, columns, first);
        if (table.groups.empty() || lastKeys != keys) {
            const std::size_t made = table.rowValues.size() + table.groups.size() * table.values.size();
            if (wanted == Groups::WithRoom && table.fills(made)) {
                table.isCut = true;
                break;
            }
            addGroup(table, report, columns, first);
            if (table.groups.size() > 1) {
                const auto changed = std::ranges::mismatch(lastKeys, keys).in1 - lastKeys.begin();
                markLookAlikes(table.groups.end()[-2], table.groups.back(),
                               static_cast<std::size_t>(changed));
            }
            lastKeys = std::move(keys);
        }
        std::u16string key;
        for (const std::u16string& value : keysOf(report, table.rowValues, first)) key += value;
        const auto [row, isNew] =
            rowNumbers.emplace(std::move(key), static_cast<std::int32_t>(table.rows.size()));
        if (isNew) table.rows.push_back(first);
        table.cells.push_back({row->second, static_cast<std::int32_t>(table.groups.size()) - 1, start,
                               report.table->rowCount()});
    }
    sortRows(report, table);
    return table;
}

}  // namespace rowvane
