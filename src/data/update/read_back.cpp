#include "data/update/read_back.h"

#include <algorithm>
#include <deque>
#include <optional>
#include <set>
#include <utility>

#include "core/attributes/text_value.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/current_cell.h"
#include "data/exchange/sharing.h"
#include "data/retrieve/result_columns.h"
#include "data/update/row_keys.h"
#include "data/update/update_context.h"
#include "platform/database/table_facts.h"

namespace rowvane {

namespace {

constexpr std::size_t mostInBlock = 500;

// The items that the statements of an update have written, by row id and column. Column 0 stands for all
// columns of a new row.
using Items = std::set<std::pair<std::uint32_t, int>>;
Items itemsOf(const WrittenRows& run) {
    Items items;
    std::size_t at = 0;
    for (const WrittenRows::Row& row : run.rows) {
        if (row.marks.isNew) items.emplace(row.id, 0);
        for (; at < row.originalsEnd; ++at) items.emplace(row.id, run.originals[at].column);
    }
    return items;
}

class BackReader {
 public:
    // The first columns must be the key columns.
    BackReader(RVUpdateContext& context, const std::vector<int>& columns, std::u16string_view end)
        : context_(context),
          rows_(context.rows),
          columns_(columns),
          keys_(context.columns.keys.size()),
          select_(context.select(columns_) + u" WHERE "),
          end_(end),
          where_(context.table, context.columns, *context.database) {
        where_.useLiterals();
        forAllThatShow(context.instance, [&](RVInstance& control) {
            const RVTableBlock& table = *control.table;
            const RVRowRecord* row = table.row(currentDataRow(control));
            if (control.editing.changed && row) typed_.emplace_back(row->id, table.currentColumn);
        });
    }

    // Reads the rows in blocks. Rows that aren't found are then read one by one with another comparison,
    // because the database may have changed the form of their key.
    bool read(std::span<RVRowRecord* const> rows) {
        std::vector<RVRowRecord*> missing;
        for (std::size_t at = 0; at < rows.size(); at += mostInBlock)
            if (!readBlock(rows.subspan(at, std::min(mostInBlock, rows.size() - at)), missing)) return false;
        keysAre_ = Compared::Written;
        for (RVRowRecord* row : std::exchange(missing, {}))
            if (!readBlock({&row, 1}, missing)) return false;
        return true;
    }

 private:
    struct Difference {
        std::size_t row;
        int column;
        CellValue value;
    };

    bool fail(const Error& error) {
        context_.statement.error = error;
        return false;
    }

    bool appendCondition(const RVRowRecord& row) {
        for (std::size_t i = 0; i < keys_; ++i) {
            if (i > 0) where_.text += u" AND ";
            if (!where_.appendComparison(row, columns_[i], rows_.storedVersion(row, columns_[i]), keysAre_))
                return false;
        }
        return true;
    }

    // Returns whether the keys can be parameters, because they are compared without any conversion.
    bool isPlain(std::span<RVRowRecord* const> rows) {
        const int key = columns_.front();
        const UpdateColumns::Column& use = context_.columns[key];
        UpdateStatement condition(context_.table, context_.columns, *context_.database);
        return keys_ == 1 && keysAre_ == Compared::Key &&
               std::ranges::all_of(rows, [&](const RVRowRecord* row) {
                   const CellVersion stored = rows_.storedVersion(*row, key);
                   if (rows_.isNull(*row, key, stored)) return false;
                   if (row != rows.front() && !use.hasTime) return true;
                   condition.start(u"");
                   return condition.appendComparison(*row, key, stored) &&
                          condition.text == use.name + u" = ?";
               });
    }

    bool openBlock(std::span<RVRowRecord* const> rows) {
        std::vector<DbParameter> keys;
        std::u16string text = select_;
        if (isPlain(rows)) {
            const int key = columns_.front();
            text += context_.columns[key].name + u" IN (";
            for (const RVRowRecord* row : rows) {
                text += keys.empty() ? u"?" : u", ?";
                keys.push_back(where_.parameter(*row, key, rows_.storedVersion(*row, key)));
            }
            text += u')';
        } else {
            where_.start(select_);
            for (RVRowRecord* row : rows) {
                where_.text += row == rows.front() ? u"(" : u" OR (";
                if (!appendCondition(*row)) return fail(where_.error);
                where_.text += u')';
            }
            text = where_.text;
        }
        text += end_;
        const bool isNew = !cursor_ || text != prepared_;
        if (isNew) {
            cursor_ = context_.database->openCursor();
            if (Status s = cursor_->prepare(text); !s) return fail(s.error());
            prepared_ = std::move(text);
        }
        if (!keys.empty())
            if (Status s = cursor_->bind(keys); !s) return fail(s.error());
        if (isNew) {
            if (Status s = cursor_->describe(); !s) return fail(s.error());
            // The select may have converted a column, so that the type in the table doesn't fit.
            isPossible_ = matchColumns(context_.table, columns_, *cursor_);
            if (!isPossible_) return true;
        }
        const auto executed = cursor_->execute();
        return executed ? true : fail(executed.error());
    }

    bool readBlock(std::span<RVRowRecord* const> rows, std::vector<RVRowRecord*>& missing) {
        if (!isPossible_) return true;
        if (!openBlock(rows)) return false;
        if (!isPossible_) return true;
        RowKeys keys;
        for (std::size_t i = 0; i < rows.size() && rows.size() > 1; ++i) {
            std::vector<CellValue> key;
            for (int column : context_.columns.keys)
                key.push_back(rows_.value(*rows[i], column, rows_.storedVersion(*rows[i], column)));
            keys.add(std::move(key), i);
        }
        std::vector<int> records(rows.size());
        std::vector<Difference> differences;
        std::deque<std::u16string> texts;
        for (;;) {
            const auto fetched = cursor_->fetch();
            if (!fetched) return fail(fetched.error());
            if (*fetched == DbCursor::Fetched::End) break;
            const std::span<const CellValue> record = cursor_->row();
            const auto row = rows.size() == 1 ? 0 : keys.find(record.first(keys_));
            if (!row) continue;
            ++records[*row];
            for (std::size_t i = 0; i < columns_.size(); ++i) {
                if (!differs(*rows[*row], columns_[i], record[i])) continue;
                const auto* text = std::get_if<std::u16string_view>(&record[i]);
                differences.push_back(
                    {*row, columns_[i],
                     text ? CellValue(std::u16string_view(texts.emplace_back(*text))) : record[i]});
            }
        }
        for (const Difference& difference : differences)
            // If several records have the same key, it isn't known which one belongs to the row.
            if (records[difference.row] == 1)
                rows_.storeAnswer(*rows[difference.row], difference.column, difference.value,
                                  *context_.written);
        for (std::size_t i = 0; i < rows.size(); ++i)
            if (records[i] == 0) missing.push_back(rows[i]);
        return true;
    }

    bool wrote(const RVRowRecord& row, int column) {
        if (!items_) items_ = itemsOf(*context_.written);
        return items_->contains({row.id, 0}) || items_->contains({row.id, column});
    }

    // Returns whether the item is part of a statement that the host program has skipped and may send later.
    // Generated keys and default values aren't.
    bool isInSkippedStatement(const RVRowRecord& row, int column) {
        if (!context_.skipped.contains(row.id) || !context_.columns[column].isWritten) return false;
        const bool isNew = wrote(row, 0);
        return wrote(row, column) && !(isNew && rows_.isNull(row, column));
    }

    bool differs(const RVRowRecord& row, int column, const CellValue& value) {
        const CellVersion stored = rows_.storedVersion(row, column);
        if (rows_.isKnown(row, column) && sameValue(value, rows_.value(row, column, stored))) return false;
        if (isInSkippedStatement(row, column)) return false;
        // If the user is changing an item, ignore what other users have written in the meantime. Otherwise,
        // the next update would overwrite their value without noticing it.
        const bool isChanged = stored == CellVersion::Original;
        const bool isTyped = std::ranges::find(typed_, std::pair(row.id, column)) != typed_.end();
        return !(isChanged || isTyped) || wrote(row, column);
    }

    RVUpdateContext& context_;
    RowSet& rows_;
    const std::vector<int>& columns_;
    const std::size_t keys_;  // the number of key columns at the beginning
    const std::u16string select_;
    const std::u16string_view end_;  // see TableFacts::latest and lock
    std::u16string prepared_;
    UpdateStatement where_;
    Compared keysAre_ = Compared::Key;
    std::unique_ptr<DbCursor> cursor_;
    bool isPossible_ = true;
    std::vector<std::pair<std::uint32_t, int>> typed_;  // cells with a pending edit
    std::optional<Items> items_;                        // computed when needed
};

}  // namespace

bool readReplaced(RVUpdateContext& context, std::span<const RowToWrite> toWrite) {
    const UpdateColumns& columns = context.columns;
    std::vector<RVRowRecord*> rows;
    for (const RowToWrite& row : toWrite)
        if (row.kind == StatementKind::Delete && row.part == RowToWrite::Part::First) rows.push_back(row.row);
    if (rows.empty() || columns.timestamp != 0 || !context.mayRead()) return true;
    std::vector<int> unnoticed = columns.toRead;
    std::erase_if(unnoticed, [&](int column) {
        return !context.table.column(column).key && context.table.source.updateWhere == 1 &&
               columns[column].isCompared;
    });
    if (unnoticed.size() == columns.keys.size()) return true;
    const TableFacts& facts = context.database->tableFacts;
    const bool mayLock =
        !facts.lock.empty() &&
        takes(*context.database, context.select(columns.keys) + u" WHERE 1 = 0" + std::u16string(facts.lock));
    // With row-level security, a SELECT that locks omits the records that the user may delete, but not
    // update. So read the values afterwards.
    return (!mayLock || BackReader(context, columns.keys, facts.lock).read(rows)) &&
           BackReader(context, unnoticed, facts.latest).read(rows);
}

bool readBack(RVUpdateContext& context, std::span<const RowToWrite> written) {
    const UpdateColumns& columns = context.columns;
    const bool mayDiffer = context.database->tableFacts.hasChangedMore || context.hasToRead ||
                           columns.hasComputedColumns || columns.timestamp != 0 || !context.followers.empty();
    if (!mayDiffer || !context.mayRead()) return true;
    std::vector<RVRowRecord*> rows;
    rows.reserve(written.size());
    for (const RowToWrite& row : written) {
        if (row.kind == StatementKind::Delete || row.part == RowToWrite::Part::First) continue;
        context.at = row;
        const bool isKnown = context.findRow() && std::ranges::all_of(columns.keys, [&](int key) {
                                 return context.rows.isKnown(*row.row, key);
                             });
        if (isKnown) rows.push_back(row.row);
    }
    for (RVBuffer buffer : {RVBuffer::Primary, RVBuffer::Filter})
        for (RVRowRecord* row : context.rows.buffer(buffer)) {
            if (context.followers.empty()) break;
            const auto follower = context.followers.lower_bound({row->id, 0});
            if (follower != context.followers.end() && follower->first == row->id) rows.push_back(row);
        }
    return BackReader(context, columns.toRead, context.database->tableFacts.latest).read(rows);
}

}  // namespace rowvane
