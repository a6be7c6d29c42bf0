#include <algorithm>

#include "core/attributes/code_table.h"
#include "core/control_view.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "expr/compile.h"
#include "host/api_frame.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "platform/text/text.h"

// Properties of columns that a host program can read and change while a control is running.

using namespace rowvane;

namespace {

int columnType(const RVInstance& instance, int column) {
    if (column >= firstComputedField) {
        const RVComputeGob* field = rvComputeItemFind(instance, column);
        return field && field->expression ? static_cast<int>(field->valueType()) : RV_ERR_COLUMN;
    }
    if (column < 1 || column > instance.table->columnCount()) return RV_ERR_COLUMN;
    RVColumnType type = instance.table->column(column).type;
    if (type == RVColumnType::Timestamp) return RV_TEXT;
    bool isBlob = type == RVColumnType::Blob || type == RVColumnType::LargeValue;
    return isBlob ? RV_ERR_HANDLE : static_cast<int>(type);
}

template <typename Work>
auto onColumn(int32_t column, Work work) {
    return [=](RVInstance& instance) -> int32_t {
        bool exists = column >= 1 && column <= instance.table->columnCount();
        return exists ? work(instance, instance.table->column(column)) : RV_ERR_COLUMN;
    };
}
template <typename Work>
int32_t askColumn(RVHandle control, int32_t column, Work work) {
    return askControl(control, onColumn(column, work));
}
template <typename Work>
int32_t withColumn(RVHandle control, int32_t column, Work work) {
    return withControl(control, onColumn(column, work));
}

template <typename Work>
auto onObject(int32_t column, Work work) {
    return [=](RVInstance& instance, RVColumnDef&) -> int32_t {
        RVColumnGob* object = findColumnObject(instance, column);
        return object ? work(instance, *object) : RV_ERR_NO_COLUMN_OBJECT;
    };
}
template <typename Work>
int32_t askColumnObject(RVHandle control, int32_t column, Work work) {
    return askColumn(control, column, onObject(column, work));
}
template <typename Work>
int32_t withColumnObject(RVHandle control, int32_t column, Work work) {
    return withColumn(control, column, onObject(column, work));
}

// Returns whether the report is rich text. Its fields have no lists from which the user selects.
bool isDocument(const RVInstance& instance) {
    return instance.style == RVPresentationStyle::RichText;
}

int columnValue(const RVInstance& instance, int column, int entry, std::u16string& joined) {
    if (isDocument(instance)) return RV_ERR_HANDLE;
    auto& entries = instance.table->codeTable(column).entries();
    if (entries.empty()) return RV_ERR_NO_COLUMN_OBJECT;
    if (entry < 1 || static_cast<std::size_t>(entry) > entries.size()) return RV_ERR_NO_CODE;
    const RVCodeTable::Entry& found = entries[static_cast<std::size_t>(entry) - 1];
    joined = found.display + u'\t' + found.data;
    return 0;
}

// Stores the entries of a list in the form of definitions: "Open\to/Closed\tc", with "//" for "/".
void setValues(RVInstance& instance, int column, RVColumnDef& definition,
               const std::vector<std::u16string>& entries) {
    definition.values.clear();
    for (const std::u16string& entry : entries) {
        appendCodeText(definition.values, entry);
        definition.values += u'/';
    }
    if (instance.view && findColumnObject(instance, column))
        instance.view->definitionChanged(Effect::Editor | Effect::Repaint);
}

std::u16string_view sourceOf(const RVAttribute& expression) {
    return expression ? std::u16string_view(expression->source) : std::u16string_view();
}

}  // namespace

int32_t rvGetColumnNumber(RVHandle control, const char16_t* name) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        return name ? columnNumber(instance, textOf(name)) : RV_ERR_HANDLE;
    });
}

int32_t rvGetColumnType(RVHandle control, int32_t column) {
    return askControl(control, [=](RVInstance& instance) { return columnType(instance, column); });
}
int32_t rvGetItemType(RVHandle control, int32_t column) {
    return askControl(control, [=](RVInstance& instance) {
        const bool isColumn = column >= 1 && column <= instance.table->columnCount();
        return isColumn ? static_cast<int>(instance.table->column(column).type)
                        : columnType(instance, column);
    });
}

int32_t rvGetColumnValidation(RVHandle control, int32_t column, char16_t* text, int32_t length) {
    return askColumn(control, column, [=](RVInstance&, RVColumnDef& definition) {
        return copyText(sourceOf(definition.validation), text, length);
    });
}
int32_t rvGetColumnValidationLength(RVHandle control, int32_t column) {
    return askColumn(control, column, [](RVInstance&, RVColumnDef& definition) {
        return static_cast<int32_t>(sourceOf(definition.validation).size());
    });
}
int32_t rvSetColumnValidation(RVHandle control, int32_t column, const char16_t* rule) {
    return withColumn(control, column, [=](RVInstance& instance, RVColumnDef& definition) -> int32_t {
        if (instance.style == RVPresentationStyle::Crosstab) return RV_ERR_COLUMN;
        RVAttribute compiled;
        if (std::u16string_view text = textOf(rule); !text.empty()) {
            compiled = rvExprCompileReport(instance, text, RootKind::Boolean);
            if (!compiled) return RV_ERR_EXPRESSION;
        }
        definition.validation = std::move(compiled);
        return 0;
    });
}

int32_t rvGetTabOrder(RVHandle control, const char16_t* object) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        const RVGob* found = instance.findObject(toLower(textOf(object)));
        if (!found || found->kind() != RVGobKind::Column) return RV_ERR_HANDLE;
        const auto& column = static_cast<const RVColumnGob&>(*found);
        return column.isTabStop() ? column.tabSequence : 0;
    });
}

// --- Display formats

int32_t rvGetColumnFormat(RVHandle control, int32_t column, char16_t* text, int32_t length) {
    return askColumnObject(control, column, [=](RVInstance&, RVColumnGob& object) {
        return copyText(sourceOf(object.format), text, length);
    });
}
int32_t rvGetColumnFormatLength(RVHandle control, int32_t column) {
    return askColumnObject(control, column, [](RVInstance&, RVColumnGob& object) {
        return static_cast<int32_t>(sourceOf(object.format).size());
    });
}
int32_t rvSetColumnFormat(RVHandle control, int32_t column, const char16_t* format) {
    const int32_t answer =
        withColumnObject(control, column, [=](RVInstance& instance, RVColumnGob& object) -> int32_t {
            if (!format) return RV_ERR_HANDLE;
            RVAttribute compiled =
                rvExprCompile(instance, textOf(format), RootKind::Format, Split::LiteralOrExpression);
            if (!compiled) return RV_ERR_EXPRESSION;
            object.format = std::move(compiled);
            instance.dependencies.reset();
            if (instance.view) instance.view->objectChanged(object, -1);
            return 0;
        });
    return answer == RV_ERR_NO_COLUMN_OBJECT ? int32_t{RV_ERR_COLUMN} : answer;
}

// --- The list of values of a column

int32_t rvGetColumnValue(RVHandle control, int32_t column, char16_t* text, int32_t length, int32_t entry) {
    return askColumn(control, column, [=](RVInstance& instance, RVColumnDef& definition) {
        if (definition.values.empty()) copyText(u"", text, length);
        std::u16string joined;
        int answer = columnValue(instance, column, entry, joined);
        return answer == 0 ? copyText(joined, text, length) : answer;
    });
}
int32_t rvGetColumnValueLength(RVHandle control, int32_t column, int32_t entry) {
    return askColumn(control, column, [=](RVInstance& instance, RVColumnDef&) {
        std::u16string joined;
        int answer = columnValue(instance, column, entry, joined);
        return answer == 0 ? static_cast<int32_t>(joined.size()) : answer;
    });
}

int32_t rvSetColumnValue(RVHandle control, int32_t column, const char16_t* text, int32_t entry) {
    return withColumn(control, column, [=](RVInstance& instance, RVColumnDef& definition) -> int32_t {
        if (instance.style == RVPresentationStyle::Crosstab) return RV_ERR_COLUMN;
        if (isDocument(instance)) return RV_ERR_HANDLE;
        if (entry < 1) return RV_ERR_NO_CODE;
        std::vector<std::u16string> entries;
        for (const RVCodeTable::Entry& known : instance.table->codeTable(column).entries())
            entries.push_back(known.display + u'\t' + known.data);
        const std::size_t place = std::min(static_cast<std::size_t>(entry) - 1, entries.size());
        if (place < entries.size()) entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(place));
        if (const std::u16string_view given = textOf(text); !given.empty())
            entries.emplace(entries.begin() + static_cast<std::ptrdiff_t>(place), given);
        setValues(instance, column, definition, entries);
        return 0;
    });
}
int32_t rvResetColumnValues(RVHandle control, int32_t column) {
    return withColumn(control, column, [=](RVInstance& instance, RVColumnDef& definition) -> int32_t {
        if (instance.style == RVPresentationStyle::Crosstab || isDocument(instance)) return RV_ERR_HANDLE;
        if (definition.values.empty()) return RV_ERR_NO_COLUMN_OBJECT;
        setValues(instance, column, definition, {});
        return 0;
    });
}
