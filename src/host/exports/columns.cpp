#include "core/expression.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "host/api_frame.h"
#include "objects/compute_gob.h"
#include "platform/text.h"

// What hosts may ask and change about columns while a control runs.

using namespace rowvane;

namespace {

constexpr int firstComputedField = 1001;

int columnNumber(const RVInstance& instance, std::u16string_view name) {
    std::u16string lower = toLower(name.substr(0, name.find(u'\t')));
    if (int column = instance.table->findColumn(lower)) return column;
    const RVGob* object = instance.findObject(lower);
    if (!object) return 0;
    if (object->kind() == RVGobKind::Compute) return static_cast<const RVComputeGob*>(object)->number;
    return object->tableColumn();
}

const RVComputeGob* computedField(const RVInstance& instance, int number) {
    for (RVBand* band : instance.bands())
        for (auto& object : band->objects())
            if (auto* field = dynamic_cast<const RVComputeGob*>(object.get());
                field && field->number == number)
                return field;
    return nullptr;
}

int columnType(const RVInstance& instance, int column) {
    if (column >= firstComputedField) {
        const RVComputeGob* field = computedField(instance, column);
        return field && field->expression ? static_cast<int>(field->valueType()) : RV_ERR_COLUMN;
    }
    if (column < 1 || column > instance.table->columnCount()) return RV_ERR_COLUMN;
    RVColumnType type = instance.table->column(column).type;
    if (type == RVColumnType::Timestamp) return RV_TEXT;
    bool isBlob = type == RVColumnType::Blob || type == RVColumnType::LargeValue;
    return isBlob ? RV_ERR_HANDLE : static_cast<int>(type);
}

template <typename Work>
int32_t withColumn(RVHandle control, int32_t column, Work work) {
    return withControl(control, [&](RVInstance& instance) -> int32_t {
        bool exists = column >= 1 && column <= instance.table->columnCount();
        return exists ? work(instance, instance.table->column(column)) : RV_ERR_COLUMN;
    });
}

std::u16string_view sourceOf(const RVAttribute& expression) {
    return expression ? std::u16string_view(expression->source) : std::u16string_view();
}

}  // namespace

int32_t rvGetColumnNumber(RVHandle control, const char16_t* name) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        return name ? columnNumber(instance, textOf(name)) : RV_ERR_HANDLE;
    });
}

int32_t rvGetColumnType(RVHandle control, int32_t column) {
    return withControl(control, [=](RVInstance& instance) { return columnType(instance, column); });
}
int32_t rvGetItemType(RVHandle control, int32_t column) {
    return rvGetColumnType(control, column);
}

int32_t rvGetColumnValidation(RVHandle control, int32_t column, char16_t* text, int32_t length) {
    return withColumn(control, column, [=](RVInstance&, RVColumnDef& definition) {
        return copyText(sourceOf(definition.validation), text, length);
    });
}
int32_t rvGetColumnValidationLength(RVHandle control, int32_t column) {
    return withColumn(control, column, [](RVInstance&, RVColumnDef& definition) {
        return static_cast<int32_t>(sourceOf(definition.validation).size());
    });
}
int32_t rvSetColumnValidation(RVHandle control, int32_t column, const char16_t* rule) {
    return withColumn(control, column, [=](RVInstance& instance, RVColumnDef& definition) -> int32_t {
        if (instance.style == RVPresentationStyle::Crosstab) return RV_ERR_COLUMN;
        RVAttribute compiled;
        if (std::u16string_view text = textOf(rule); !text.empty()) {
            compiled = rvExprCompile(instance, text, RootKind::Boolean, Split::Whole);
            if (!compiled) return RV_ERR_EXPRESSION;
        }
        definition.validation = std::move(compiled);
        return 0;
    });
}
