#include "data/update/update_context.h"

#include <cmath>
#include <cstring>
#include <limits>
#include <unordered_map>
#include <utility>

#include "core/definition/describe_write.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/text_value.h"
#include "data/transaction.h"
#include "platform/database/sql_text.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

using Parameters = DbManners::Parameters;

// Whether a column of single precision may hold the value.
bool fitsSingle(const CellValue& value) {
    const auto* number = std::get_if<double>(&value);
    const double size = number ? std::abs(*number) : 0;
    using Single = std::numeric_limits<float>;
    return size == 0 || (size >= Single::denorm_min() && size <= Single::max());
}

}  // namespace

RVUpdateContext::RVUpdateContext(RVInstance& instance, std::shared_ptr<Database> connection)
    : instance(instance),
      table(*instance.table),
      rows(table.data()),
      database(std::move(connection)),
      style(database->manners.updateParameters),
      generation_(rows.generation()) {
    if (style == Parameters::Literals && database->manners.bindsUnseen &&
        !ownerWants(instance, RVNotifyCode::SqlPreview)) {
        style = Parameters::Marks;
        bindsUnseen = true;
    }
    prepareNames();
}

void RVUpdateContext::prepareNames() {
    const std::u16string& tableName = table.source.updateTable;
    updateTable = database->quotedName(tableName);
    onlyProcedures = tableName.empty() || equalCaseBlind(tableName, u"Stored Procedure");
    names.resize(static_cast<std::size_t>(table.columnCount()));
    for (int column = 1; column <= table.columnCount(); ++column) {
        const RVColumnDef& definition = table.column(column);
        if (definition.compute || definition.destroyed || definition.type == RVColumnType::Blob) continue;
        const std::u16string& name =
            definition.databaseName.empty() ? definition.name : definition.databaseName;
        // The table is named anyway.
        names[static_cast<std::size_t>(column) - 1] = database->quotedName(shrSqlLastPart(name));
        if (definition.key) keys.push_back(column);
        if (definition.identity) identityColumn = column;
        // The one of the written table, when several tables have one.
        bool ofTable = !tableName.empty() && name.size() > tableName.size() && name.starts_with(tableName) &&
                       name.find(u'.', tableName.size()) == tableName.size() &&
                       name.rfind(u'.') == tableName.size();
        if (definition.type == RVColumnType::Timestamp && (timestampColumn == 0 || ofTable))
            timestampColumn = column;
    }
    if (timestampColumn == 0) return;
    std::u16string_view plain = shrSqlLastPart(table.column(timestampColumn).databaseName);
    timestampName = plain.empty() ? u"timestamp" : plain;
}

bool RVUpdateContext::isRowThere() const {
    const RVDataBuffer& all = rows.buffer(buffer);
    auto place = static_cast<std::size_t>(index);
    return rows.generation() == generation_ && place < all.size() && all[place] == row && row->id == rowId;
}

void RVUpdateContext::startStatement(std::u16string_view start) {
    text = start;
    bound_.clear();
    isGenerated = false;
    hasCondition = true;
}

bool RVUpdateContext::isStatementReusable(StatementKind wanted) {
    if (style == Parameters::Literals || !bindsUnseen || timestampColumn != 0) return false;
    bool same = isGenerated && shape_.size() == names.size() + 1;
    shape_.resize(names.size() + 1);
    auto set = [&](std::size_t place, int shape) {
        same &= std::exchange(shape_[place], static_cast<std::uint8_t>(shape)) == shape;
    };
    const RowChanges* changes = rows.changesIfAny(*row);
    const RowChanges::Original *next = nullptr, *end = nullptr;
    if (changes) {
        next = changes->originals.data();
        end = next + changes->originals.size();
    }
    for (int column = 1; column <= table.columnCount(); ++column) {
        const bool isNull = rows.isNull(*row, column), isChanged = next != end && next->column == column;
        const bool wasNull = isChanged ? next++->isNull : isNull;
        const bool isWritten = isChanged && isItemChanged(column);
        set(static_cast<std::size_t>(column) - 1, isChanged | isNull << 1 | wasNull << 2 | isWritten << 3);
    }
    set(names.size(), static_cast<int>(wanted));
    return same;
}

bool RVUpdateContext::isItemChanged(int column) const {
    if (!rows.hasOriginal(*row, column)) return false;
    return !table.column(column).key ||
           !sameValue(rows.value(*row, column), rows.value(*row, column, CellVersion::Original));
}

bool RVUpdateContext::canStore(int column, CellVersion version, const CellValue& value) {
    const auto* decimal = std::get_if<Decimal>(&value);
    if (!decimal || version == CellVersion::Original) return true;
    const RVColumnDef& definition = table.column(column);
    return database->keepsDecimal(
        table.source.updateTable,
        shrSqlLastPart(definition.databaseName.empty() ? definition.name : definition.databaseName),
        *decimal);
}

bool RVUpdateContext::storeAnswer(int column, const CellValue& value) {
    Replaced replaced{row->id, column, rows.value(*row, column), {}};
    if (auto* old = std::get_if<std::u16string_view>(&replaced.value)) replaced.text = *old;
    replaced_.push_back(std::move(replaced));
    return rows.storeValue(*row, column, value);
}

void RVUpdateContext::takeBackAnswers() {
    if (replaced_.empty() || rows.generation() != generation_) return;
    std::unordered_map<std::uint32_t, RVRowRecord*> byId;
    for (RVBuffer code : {RVBuffer::Primary, RVBuffer::Delete, RVBuffer::Filter})
        for (RVRowRecord* record : rows.buffer(code)) byId[record->id] = record;
    // The first value of a cell comes last.
    for (auto old = replaced_.rbegin(); old != replaced_.rend(); ++old) {
        auto found = byId.find(old->row);
        if (found == byId.end()) continue;
        bool isText = std::holds_alternative<std::u16string_view>(old->value);
        rows.storeValue(*found->second, old->column,
                        isText ? CellValue(std::u16string_view(old->text)) : old->value);
    }
    replaced_.clear();
}

Error noKeyError() {
    return {-3, u"The row can't be told apart in the database: no key column is defined."};
}

Error valueError(const RVColumnDef& column) {
    return {-3, u"The column \"" + column.name + u"\" holds a value that can't be written to the database."};
}

bool rvUpdateWriteComparison(RVUpdateContext& context, int column, CellVersion version) {
    const RVColumnDef& definition = context.table.column(column);
    const std::u16string& name = context.names[static_cast<std::size_t>(column) - 1];
    if (context.rows.isNull(*context.row, column, version)) {
        context.text += name + u" IS NULL";
        return true;
    }
    const bool isExact = definition.key || !fitsSingle(context.rows.value(*context.row, column, version));
    const std::u16string form =
        context.database->comparison(databaseType(definition.type), definition.length, isExact);
    for (char16_t unit : form.empty() ? std::u16string_view(u"$ = ?") : form) {
        if (unit == u'$')
            context.text += name;
        else if (unit != u'?')
            context.text += unit;
        else if (!rvUpdateWriteValue(context, column, version))
            return false;
    }
    return true;
}

bool rvUpdateWriteValue(RVUpdateContext& context, int column, CellVersion version) {
    std::u16string& text = context.text;
    if (context.style != Parameters::Literals) {
        context.bound_.push_back({column, version});
        if (context.style == Parameters::Marks) {
            text += u'?';
            return true;
        }
        text += u':';
        writeNumber(text, static_cast<std::int64_t>(context.bound_.size()));
        return true;
    }
    CellValue value = context.rows.value(*context.row, column, version);
    auto* digits = std::get_if<std::u16string_view>(&value);
    std::optional<std::u16string> literal = digits && context.table.column(column).binaryHex
                                                ? context.database->binaryLiteral(*digits)
                                                : context.database->literal(value);
    if (literal && context.canStore(column, version, value)) {
        text += *literal;
        return true;
    }
    context.error = valueError(context.table.column(column));
    return false;
}

bool RVUpdateContext::bindValues() {
    const std::size_t first = waiting_.size() * bound_.size();
    parameters_.resize(first + bound_.size());
    for (std::size_t i = 0; i < bound_.size(); ++i) {
        const RVColumnDef& definition = table.column(bound_[i].column);
        DbParameter& parameter = parameters_[first + i];
        if (parameter.name.empty()) {
            parameter.name = u":";
            writeNumber(parameter.name, static_cast<std::int64_t>(i) + 1);
        }
        parameter.value = rows.value(*row, bound_[i].column, bound_[i].version);
        if (!canStore(bound_[i].column, bound_[i].version, parameter.value)) {
            error = valueError(definition);
            return false;
        }
        parameter.type = definition.binaryHex ? DbType::Binary : databaseType(definition.type);
    }
    return true;
}

bool RVUpdateContext::sendWaiting() {
    if (waiting_.empty()) return true;
    const std::vector<Waiting> sent = std::exchange(waiting_, {});
    std::size_t done = 0;
    DbCursor& cursor = *prepared_[static_cast<std::size_t>(StatementKind::Insert)].cursor;
    const Status status = cursor.executeForAll(parameters_, sent.size(), done);
    if (status) return true;
    error = status.error();
    row = sent[done].row;
    rowId = row->id;
    index = sent[done].index;
    table.transaction.updatedRow = index + 1;
    kind = StatementKind::Insert;
    return false;
}

Sent rvUpdateShowOwner(RVUpdateContext& context, StatementKind kind) {
    RVInstance& instance = context.instance;
    if (!ownerWants(instance, RVNotifyCode::SqlPreview)) return Sent::Done;
    std::u16string& shown = context.table.transaction.statement;
    shown = context.text;
    std::int32_t answer = notifyOwner(instance, RVNotifyCode::SqlPreview,
                                      {3, kind, context.text, context.buffer, context.index + 1});
    if (shown != context.text) context.hasCondition = true;  // the owner's own business
    context.text = std::exchange(shown, {});
    if (answer == 1) {
        context.error = {-1, {}};
        return Sent::Failed;
    }
    if (!context.isRowThere()) {
        context.error = {-3, u"The row was moved or removed while it was written."};
        return Sent::Failed;
    }
    return answer == 2 ? Sent::Skipped : Sent::Done;
}

Sent rvUpdateExecute(RVUpdateContext& context, StatementKind kind, std::int64_t& touched) {
    if (Sent shown = rvUpdateShowOwner(context, kind); shown != Sent::Done) return shown;
    auto fail = [&](Error error) {
        context.error = std::move(error);
        return Sent::Failed;
    };
    if (!context.hasCondition) return fail(noKeyError());

    RVUpdateContext::Prepared& prepared = context.prepared_[static_cast<std::size_t>(kind)];
    if (!prepared.cursor) prepared.cursor = context.database->openCursor();
    DbCursor& cursor = *prepared.cursor;
    // As bytes: == would compare unit by unit, for every row.
    const bool isPrepared =
        prepared.text.size() == context.text.size() &&
        std::memcmp(prepared.text.data(), context.text.data(), context.text.size() * sizeof(char16_t)) == 0;
    constexpr std::size_t mostWaiting = 100;
    const bool waits = kind == StatementKind::Insert && context.insertsTogether && !context.bound_.empty();
    if ((!isPrepared || !waits || context.waiting_.size() == mostWaiting) && !context.sendWaiting())
        return Sent::Failed;
    if (!isPrepared) {
        prepared.text.clear();
        if (Status status = cursor.prepare(context.text); !status) return fail(status.error());
        prepared.text = context.text;
    }
    if (!context.bound_.empty()) {
        if (!context.bindValues()) return Sent::Failed;
        if (waits) {
            context.waiting_.push_back({context.row, context.index});
            return Sent::Done;
        }
        if (Status status = cursor.bind(context.parameters_); !status) return fail(status.error());
    }
    auto executed = cursor.execute();
    if (!executed) return fail(executed.error());
    touched = *executed;
    return Sent::Done;
}

}  // namespace rowvane
