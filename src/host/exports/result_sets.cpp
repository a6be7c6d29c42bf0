#include <algorithm>
#include <bit>
#include <memory>
#include <optional>
#include <utility>

#include "control/window_procedure.h"
#include "core/definition/compile.h"
#include "core/definition/describe_write.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/exchange/sharing.h"
#include "data/retrieve/table_statement.h"
#include "host/api_frame.h"
#include "layout/control_setup.h"
#include "platform/text/text.h"
#include "platform/window/window_messages.h"
#include "rowvane/result_set.h"

// Result sets that contain the rows of a control, and controls that are created from result sets.

using namespace rowvane;

namespace {

// --- The rows of a control as a result set

struct ControlRows : RVResultSet {
    RVHandle control;
    int32_t buffer;
    std::u16string text;
};

template <typename Work>
int32_t readRows(RVResultSet* set, int32_t gone, Work work) {
    const auto& rows = static_cast<const ControlRows&>(*set);
    const int32_t answer =
        askRows(rows.control, [&](RVInstance& instance) -> int32_t { return work(instance, rows); });
    return answer == RV_ERR_HANDLE ? gone : answer;
}

// Reads an item if its column has one of these types. Otherwise, `given` doesn't change.
template <typename Value, typename Given>
int32_t getItem(RVResultSet* set, const ItemPlace& place, std::initializer_list<RVColumnType> types,
                Given* given, int32_t* isNull, int (*get)(RVInstance&, const ItemPlace&, Value&)) {
    return readRows(set, RV_ERR_HANDLE, [&](RVInstance& instance, const ControlRows& rows) -> int32_t {
        if (!given || !isNull || place.column < 1 || place.column > instance.table->columnCount())
            return RV_ERR_HANDLE;
        if (std::ranges::find(types, instance.table->column(place.column).type) == types.end()) return 0;
        Value value{};
        const int answer = get(instance, {place.row, place.column, rows.buffer}, value);
        if (answer != 0 && answer != RV_ERR_NULL) return RV_ERR_HANDLE;
        *isNull = answer == RV_ERR_NULL;
        *given = *isNull ? Given{} : std::bit_cast<Given>(value);
        return 0;
    });
}
template <RVColumnType type>
int32_t getMoment(RVResultSet* set, int32_t row, int32_t column, ::RVDateTime* value, int32_t* isNull) {
    return getItem(set, {row, column}, {type}, value, isNull, rvItemGetDateTime);
}
constexpr std::initializer_list<RVColumnType> numbers = {
    RVColumnType::Number, RVColumnType::Decimal, RVColumnType::Real, RVColumnType::Long, RVColumnType::ULong};

int32_t rowCount(RVResultSet* set, int32_t* count) {
    return readRows(set, RV_ERR_FAILED, [=](RVInstance& instance, const ControlRows& rows) -> int32_t {
        *count =
            static_cast<int32_t>(instance.table->data().buffer(static_cast<RVBuffer>(rows.buffer)).size());
        return 0;
    });
}
int32_t columnCount(RVResultSet* set, int32_t* count) {
    return readRows(set, RV_ERR_FAILED, [=](RVInstance& instance, const ControlRows&) -> int32_t {
        *count = instance.table->columnCount();
        return 0;
    });
}
int32_t columnMetadata(RVResultSet* set, int32_t column, const char16_t** name, int32_t* type,
                       int32_t* width) {
    return readRows(set, RV_ERR_HANDLE, [=](RVInstance& instance, const ControlRows&) -> int32_t {
        if (column < 1 || column > instance.table->columnCount()) return RV_ERR_HANDLE;
        const RVColumnDef& definition = instance.table->column(column);
        *name = definition.name.empty() ? nullptr : definition.name.c_str();
        *type = static_cast<int32_t>(definition.type);
        const int size = valueSize(definition.type);
        *width = definition.type == RVColumnType::Decimal || size == 0 ? definition.length : size;
        return 0;
    });
}
int32_t getString(RVResultSet* set, int32_t row, int32_t column, const char16_t** text) {
    return readRows(set, RV_ERR_HANDLE, [=](RVInstance& instance, const ControlRows& rows) -> int32_t {
        const bool isText = column >= 1 && column <= instance.table->columnCount() &&
                            instance.table->column(column).type == RVColumnType::Char;
        std::u16string& found = static_cast<ControlRows*>(set)->text;
        const int answer =
            isText ? rvItemGetText(instance, {row, column, rows.buffer}, found) : int{RV_ERR_HANDLE};
        if (answer != 0 && answer != RV_ERR_NULL) return RV_ERR_HANDLE;
        *text = answer == 0 ? found.c_str() : nullptr;
        return 0;
    });
}

constexpr RVResultSet ownFunctions = {
    .size = sizeof(RVResultSet),
    .Release = [](RVResultSet* set) { delete static_cast<ControlRows*>(set); },
    .GetRowCount = rowCount,
    .GetColumnCount = columnCount,
    .GetColumnMetadata = columnMetadata,
    .GetString = getString,
    .GetDateTime = getMoment<RVColumnType::DateTime>,
    .GetDate = getMoment<RVColumnType::Date>,
    .GetTime = getMoment<RVColumnType::Time>,
    .GetDouble =
        [](RVResultSet* set, int32_t row, int32_t column, double* value, int32_t* isNull) {
            return getItem(set, {row, column}, numbers, value, isNull, rvItemGetDouble);
        },
    .GetDecimal =
        [](RVResultSet* set, int32_t row, int32_t column, ::RVDecimal* value, int32_t* isNull) {
            return getItem(set, {row, column}, numbers, value, isNull, rvItemGetDecimal);
        },
};

// --- Result sets of host programs

// Returns a valid name for definitions: the name without its table, with letters, digits, "_" and "$".
std::u16string columnName(std::u16string_view given, int number) {
    if (given.empty()) return u"col" + numberText(number);
    if (const std::size_t dot = given.find(u'.'); dot != given.npos) given.remove_prefix(dot + 1);
    std::u16string name = toLower(given);
    for (char16_t& sign : name)
        if (!isLetterOrDigit(sign) && sign != u'$') sign = u'_';
    if (name.empty() || !isLetter(name[0])) name.replace(0, 1, u"c");
    return name == u"column" ? name + u"_c" : name;
}

RVColumnType columnType(int32_t type) {
    const bool isKnown = (type >= RV_TEXT && type <= RV_TIME) ||
                         type == static_cast<int32_t>(RVColumnType::Blob) ||
                         (type >= RV_DECIMAL && type <= RV_ULONG);
    if (type == RV_BOOLEAN) return RVColumnType::Number;
    return isKnown ? static_cast<RVColumnType>(type) : RVColumnType::None;
}

bool isComplete(const RVResultSet* set) {
    return set && set->size >= sizeof *set && set->GetRowCount && set->GetColumnCount &&
           set->GetColumnMetadata && set->GetString && set->GetDateTime && set->GetDate && set->GetTime &&
           set->GetDouble && set->GetDecimal;
}

// Creates a report without objects that has the columns of the result set. Returns 0 or an error code.
int describeColumns(RVResultSet& set, std::unique_ptr<RVInstance>& report, HostVm* host) {
    int32_t count = 0;
    if (set.GetColumnCount(&set, &count) < 0 || count < 1) return RV_ERR_HANDLE;
    RVInstance columns;
    columns.table = makeOwned<RVTableBlock>();
    for (int32_t number = 1; number <= count; ++number) {
        const char16_t* name = nullptr;
        int32_t type = 0, width = 0;
        if (set.GetColumnMetadata(&set, number, &name, &type, &width) < 0) return RV_ERR_HANDLE;
        RVColumnDef column{.name = columnName(textOf(name), number),
                           .databaseName = std::u16string(textOf(name))};
        column.type = columnType(type);
        if (column.type == RVColumnType::None) return RV_ERR_TYPE;
        const bool hasWidth = column.type == RVColumnType::Char || column.type == RVColumnType::Decimal;
        column.length = hasWidth ? std::max(width, 0) : 0;
        columns.table->addColumn(std::move(column));
    }
    RVDescribeContext context(columns);
    context.output = u"release 10.5;\r\nrowvane()\r\nheader()\r\nsummary()\r\nfooter()\r\ndetail()\r\n";
    RVTable().writeSyntax(context);
    std::u16string error;
    report = compileDefinition(context.output, &error, host);
    return report ? 0 : int{RV_ERR_HANDLE};
}

// Returns an item, or nothing if it can't be read.
std::optional<CellValue> valueOf(RVResultSet& set, int row, int column, RVColumnType type) {
    int32_t isNull = 0;
    const auto moment = [&](auto get) -> std::optional<CellValue> {
        ::RVDateTime value{};
        if (get(&set, row, column, &value, &isNull) < 0) return std::nullopt;
        return isNull ? CellValue() : CellValue(std::bit_cast<rowvane::DateTime>(value));
    };
    switch (type) {
        case RVColumnType::Char: {
            const char16_t* text = nullptr;
            if (set.GetString(&set, row, column, &text) < 0) return std::nullopt;
            return text ? CellValue(std::u16string_view(text)) : CellValue();
        }
        case RVColumnType::Decimal: {
            ::RVDecimal value{};
            if (set.GetDecimal(&set, row, column, &value, &isNull) < 0) return std::nullopt;
            return isNull ? CellValue() : CellValue(std::bit_cast<rowvane::Decimal>(value));
        }
        case RVColumnType::DateTime:
            return moment(set.GetDateTime);
        case RVColumnType::Date:
            return moment(set.GetDate);
        case RVColumnType::Time:
            return moment(set.GetTime);
        case RVColumnType::Blob:
            return CellValue();
        default: {
            double value = 0;
            if (set.GetDouble(&set, row, column, &value, &isNull) < 0) return std::nullopt;
            return isNull ? CellValue() : CellValue(value);
        }
    }
}

int copyRows(RVResultSet& set, RVInstance& report) {
    int32_t count = 0;
    if (set.GetRowCount(&set, &count) < 0) return RV_ERR_HANDLE;
    RowSet& rows = report.table->data();
    for (int32_t number = 1; number <= count; ++number) {
        RVRowRecord& row = *rows.primary.emplace_back(rows.newRow());
        rows.setMarks(row, {.isNew = true});
        for (int column = 1; column <= report.table->columnCount(); ++column) {
            const RVColumnType type = report.table->column(column).type;
            const auto value = valueOf(set, number, column, type);
            if (!value) return RV_ERR_HANDLE;
            if (type != RVColumnType::Blob && !rows.changeItem(row, column, *value)) return RV_ERR_TYPE;
        }
    }
    return 0;
}

// Replaces a control with a report, and returns its handle.
RVHandle replaceControl(RVInstance* before, std::unique_ptr<RVInstance> report) {
    const WindowHandle window = before ? WindowHandle(before->window) : WindowHandle();
    if (before) {
        report->hostContext = before->hostContext;
        report->windowStyle = before->windowStyle;
        report->owner.eventWords[0] = before->owner.eventWords[0];
        report->owner.eventWords[1] = before->owner.eventWords[1];
        report->owner.listener = std::move(before->owner.listener);
        destroyControl(before);
    }
    if (!window) {
        setUpDataStore(*report);
        return handleOf(*report.release());
    }
    for (WindowHandle child : childrenOf(window)) destroyWindow(child);
    const WindowCreation creation{.style = report->windowStyle,
                                  .parameter = reinterpret_cast<void*>(std::uintptr_t{report->id})};
    report.release();  // the window owns it now
    sendMessage(window, WM_CREATE, 0, reinterpret_cast<LParam>(&creation));
    return handleOf(window);
}

}  // namespace

int32_t rvResultSetCreate(RVHandle control, int32_t buffer, RVResultSet** rows) {
    if (rows) *rows = nullptr;
    return askControl(control, [=](RVInstance&) -> int32_t {
        if (!rows || buffer < RV_PRIMARY || buffer > RV_FILTERED) return RV_ERR_HANDLE;
        *rows = new ControlRows{ownFunctions, control, buffer, {}};
        return 0;
    });
}

int32_t rvResultSetSyntaxWrite(RVHandle control, RVResultSet* rows, RVHandle* made) {
    if (made) *made = nullptr;
    return guarded([=]() -> int32_t {
        RVInstance* before = findControl(control);
        if ((control && (!before || before->parent || isInHostCallback(*before))) || !made ||
            !isComplete(rows))
            return RV_ERR_HANDLE;
        std::unique_ptr<RVInstance> report;
        if (const int fault = describeColumns(*rows, report, before ? before->host : nullptr)) return fault;
        if (const int fault = copyRows(*rows, *report)) return fault;
        before = findControl(control);  // the result set may have destroyed the control
        if (control && !before) return RV_ERR_HANDLE;
        *made = replaceControl(before, std::move(report));
        return 0;
    });
}
