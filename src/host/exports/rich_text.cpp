#include "rowvane/rich_text.h"

#include <algorithm>
#include <utility>

#include "core/attributes/value_text.h"
#include "core/definition/modify.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rich_text.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/editing/item_text.h"
#include "data/editing/row_edit.h"
#include "data/retrieve/retrieve.h"
#include "expr/compile.h"
#include "host/api_frame.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "platform/text/text.h"
#include "richtext/program_editor.h"

// Functions for an editor of the host program that shows rich-text reports.

using namespace rowvane;

namespace {

template <typename Gob>
constexpr RVGobKind kindOf = std::is_same_v<Gob, RVColumnGob> ? RVGobKind::Column : RVGobKind::Compute;

// Returns a field by its kind and number, from 1, or null. In rich-text reports, all fields are in the detail
// band.
template <typename Gob>
const Gob* fieldOf(const RVInstance& instance, int32_t number) {
    for (const auto& object : instance.detail->objects())
        if (object->kind() == kindOf<Gob> && --number == 0) return static_cast<const Gob*>(object.get());
    return nullptr;
}

bool setWord(RVInstance& instance, int32_t index, NotifyWord word) {
    NotifyWords& words = richTextOf(instance).eventWords;
    if (index < 0 || index >= std::ssize(words)) return false;
    words[static_cast<std::size_t>(index)] = std::move(word);
    return true;
}

template <typename Gob>
int32_t nextField(RVHandle window, int32_t field) {
    const bool hasNext = askControl(window, [=](RVInstance& instance) {
        return field >= 0 && field < INT32_MAX && fieldOf<Gob>(instance, field + 1) != nullptr;
    });
    return hasNext ? field + 1 : 0;
}

const char16_t* sourceOf(const RVAttribute& attribute) {
    return attribute && !attribute->source.empty() ? attribute->source.c_str() : nullptr;
}

template <typename Gob>
RVRichTextField describe(RVInstance& instance, const Gob& gob) {
    const int32_t flags = (rvExprEvalIntAttr(instance, gob.alignment) != 0 ? RV_FIELD_ALIGNED : 0) |
                          (!gob.visible || rvExprEvalIntAttr(instance, gob.visible) ? RV_FIELD_VISIBLE : 0) |
                          (gob.lineRemove ? RV_FIELD_REMOVES_LINE : 0) |
                          (gob.widthAutosize ? 0 : RV_FIELD_FIXED_WIDTH) |
                          (gob.multiLine ? RV_FIELD_MULTILINE : 0);
    return {.name = gob.name.c_str(),
            .format = sourceOf(gob.format),
            .column = itemNumber(gob),
            .flags = flags,
            .width = gob.width(instance)};
}

// Returns the field that shows a column of the data source.
const RVColumnGob* columnField(const RVInstance& instance, int32_t column) {
    const RVGob* object = instance.findColumnObject(column);
    return object && object->kind() == RVGobKind::Column ? static_cast<const RVColumnGob*>(object) : nullptr;
}

const RVColumnDef* columnAt(const RVInstance& instance, int32_t column) {
    return column >= 1 && column <= instance.table->columnCount() ? &instance.table->column(column) : nullptr;
}

// Replaces calls of page() and pageabs() with placeholders, which the editor fills in later.
std::u16string withPageMarks(std::u16string_view expression) {
    std::u16string result;
    for (std::size_t at = 0; at < expression.size();) {
        const auto isName = [&](std::size_t place) {
            return place < expression.size() &&
                   (isLetterOrDigit(expression[place]) || expression[place] == u'_');
        };
        std::size_t end = at;
        while (isName(end)) ++end;
        const std::u16string_view word = expression.substr(at, end - at);
        const auto skipBlanks = [&] {
            end = std::min(expression.find_first_not_of(u" \t\r\n", end), expression.size());
        };
        if (equalCaseBlind(word, u"page") || equalCaseBlind(word, u"pageabs")) {
            const std::size_t wordEnd = end;
            skipBlanks();
            const bool isOpen = end < expression.size() && expression[end] == u'(';
            if (isOpen) ++end;
            skipBlanks();
            if (isOpen && end < expression.size() && expression[end] == u')') {
                result += u"'$$PAGENO$$'";
                at = end + 1;
                continue;
            }
            end = wordEnd;
        }
        end = std::max(end, at + 1);
        result += expression.substr(at, end - at);
        at = end;
    }
    return result;
}

}  // namespace

int32_t rvSetRichTextEditor(const RVRichTextEditor* editor) {
    return guarded([=] { return ProgramEditor::use(editor) ? 0 : int{RV_ERR_HANDLE}; });
}

// --- Fields

int32_t rvrte_next_column(RVHandle window, int32_t field) {
    return nextField<RVColumnGob>(window, field);
}
int32_t rvrte_next_compute(RVHandle window, int32_t field) {
    return nextField<RVComputeGob>(window, field);
}

int32_t rvrte_column(RVHandle window, int32_t field, RVRichTextField* record) {
    return askControl(window, [=](RVInstance& instance) {
        const auto* gob = fieldOf<RVColumnGob>(instance, field);
        if (!gob || !record) return false;
        *record = describe(instance, *gob);
        if (gob->isTabStop()) record->flags |= RV_FIELD_EDITABLE;
        return true;
    });
}
int32_t rvrte_compute(RVHandle window, int32_t field, RVRichTextField* record) {
    return askControl(window, [=](RVInstance& instance) {
        const auto* gob = fieldOf<RVComputeGob>(instance, field);
        if (!gob || !record) return false;
        *record = describe(instance, *gob);
        record->expression = sourceOf(gob->expression);
        return true;
    });
}
int32_t rvrte_check_gobcol_update(RVHandle window, int32_t field) {
    return askControl(window, [=](RVInstance& instance) {
        const auto* gob = fieldOf<RVColumnGob>(instance, field);
        return gob && gob->isTabStop();
    });
}

const char16_t* rvrte_column_name(RVHandle window, int32_t column) {
    return askControl(window, [=](RVInstance& instance) -> const char16_t* {
        const RVColumnGob* gob = columnField(instance, column);
        return gob ? gob->name.c_str() : nullptr;
    });
}
int32_t rvrte_column_updateable(RVHandle window, int32_t column) {
    return askControl(window, [=](RVInstance& instance) {
        const RVColumnGob* gob = columnField(instance, column);
        return gob && gob->isTabStop();
    });
}
int32_t rvrte_check_tblcol_compute(RVHandle window, int32_t column) {
    return askControl(window, [=](RVInstance& instance) {
        const RVColumnDef* definition = columnAt(instance, column);
        return definition && definition->compute;
    });
}
const char16_t* rvrte_get_initial_value(RVHandle window, int32_t column) {
    return askControl(window, [=](RVInstance& instance) -> const char16_t* {
        const RVColumnDef* definition = columnAt(instance, column);
        return definition ? definition->initial.c_str() : nullptr;
    });
}

// --- Values

char16_t* rvrte_format_column(RVHandle window, const char16_t* format, int32_t column, int32_t row) {
    return askControl(window, [=](RVInstance& instance) -> char16_t* {
        const RVColumnDef* definition = columnAt(instance, column);
        const RVRowRecord* record = instance.table->row(countedFrom0(row));
        if (!definition || !record) return nullptr;
        std::u16string text;
        const CellValue value = instance.table->data().value(*record, column);
        if (isNull(value))
            rvNullFormatText(text, definition->type, textOf(format));
        else
            rvValueFormatText(text, value, definition->type, textOf(format));
        return handOut(text);
    });
}

char16_t* rvrte_expr_compute(RVHandle window, int32_t field, int32_t row, int32_t forPages) {
    return askControl(window, [=](RVInstance& instance) -> char16_t* {
        const auto* gob = fieldOf<RVComputeGob>(instance, field);
        if (!gob) return nullptr;
        if (forPages && gob->expression) {
            const std::u16string marked = withPageMarks(gob->expression->source);
            const RVAttribute root = marked == gob->expression->source
                                         ? nullptr
                                         : rvExprForRequest(instance, marked, RootKind::Text);
            if (root) return handOut(rvExprEvalText(instance, *root, countedFrom0(row)));
        }
        std::u16string text;
        rvComputeItemGetString(instance, itemNumber(*gob), countedFrom0(row), text);
        return handOut(text);
    });
}

int32_t rvrte_update_inputfield(RVHandle window, int32_t row, int32_t column, const char16_t* text,
                                int32_t asks, int32_t resets) {
    return withRows(window, [=](RVInstance& instance) -> int32_t {
        const ItemPlace place{row, column};
        RVRowRecord* record = nullptr;
        if (const int missing = findItem(instance, place, record)) return missing;
        const RVColumnType type = instance.table->column(column).type;
        if (resets) rvItemSetNull(instance, place, type);
        if (!text) return resets ? 0 : rvItemSetNull(instance, place, type);
        const std::uint32_t moves = instance.table->rowMoves;
        const CheckedText checked =
            rvItemSetFromText(instance, textOf(text), row - 1, column, TextChecks::WithoutEditRules);
        if (checked.refused) return 1;
        if (asks && askHostAboutItem(instance, row - 1, column, textOf(text)) != HostConsent::Given) return 1;
        if (checked.value && moves == instance.table->rowMoves)
            rvItemSetTyped(instance, place, *checked.value);
        return 0;
    });
}

int32_t rvrte_insert_row(RVHandle window, int32_t row) {
    return withRows(window,
                    [=](RVInstance& instance) { return rvTableInsertRow(instance, row, RVBuffer::Primary); });
}
int32_t rvrte_delete_row(RVHandle window, int32_t row) {
    return withRows(window, [=](RVInstance& instance) {
        return rvTableDeleteRow(instance, row, RVBuffer::Primary) == 1;
    });
}

int32_t rvrte_retrieve_as_required(RVHandle window) {
    return askControl(window, [](RVInstance& instance) { return instance.table->source.retrieveAsNeeded; });
}
int32_t rvrte_retrieve_pending(RVHandle window) {
    return withControl(window, [](RVInstance& instance) {
        if (!instance.table->transaction.moreRows) return false;
        rvRetrieveContinue(instance, MoreRows::Some);
        return true;
    });
}

// --- Events and printing

int32_t rvrte_set_notifyarg(RVHandle window, int32_t index, intptr_t value) {
    return askControl(window, [=](RVInstance& instance) { return setWord(instance, index, value); });
}
int32_t rvrte_set_notifyarg_rvo(RVHandle window, int32_t index, int32_t column) {
    return askControl(window, [=](RVInstance& instance) {
        return setWord(instance, index, instance.findColumnObject(column));
    });
}
int32_t rvrte_notify(RVHandle window, int32_t event) {
    return withControl(window, [=](RVInstance& instance) {
        const NotifyWords words = std::exchange(richTextOf(instance).eventWords, {});
        return notifyHost(instance, static_cast<RVNotifyCode>(event), words);
    });
}

int32_t rvrte_print_info(RVHandle window, RVRichTextPrint* settings) {
    return askControl(window, [=](RVInstance& instance) {
        if (!settings) return false;
        const PrintSettings& own = instance.print;
        *settings = {.pageRange = own.pageRange.c_str(),
                     .documentName = own.documentName.c_str(),
                     .printerName = own.printerName.c_str(),
                     .fileName = own.fileName.c_str(),
                     .marginLeft = own.marginLeft,
                     .marginRight = own.marginRight,
                     .marginTop = own.marginTop,
                     .marginBottom = own.marginBottom,
                     .copies = own.copies,
                     .pageRangeInclude = own.pageRangeInclude,
                     .paperSize = own.paperSize,
                     .paperSource = own.paperSource,
                     .orientation = own.orientation,
                     .collate = own.collate,
                     .prompt = own.prompt,
                     .noUserPrompt = instance.noUserPrompt};
        return true;
    });
}
int32_t rvrte_print_info_set(RVHandle window, const RVRichTextPrint* settings) {
    return withControl(window, [=](RVInstance& instance) {
        if (!settings) return false;
        instance.print.orientation = settings->orientation;
        instance.print.paperSize = settings->paperSize;
        instance.print.paperSource = settings->paperSource;
        instance.print.prompt = settings->prompt != 0;
        instance.print.documentName = textOf(settings->documentName);
        return true;
    });
}
int32_t rvrte_print_info_set_margins(RVHandle window, int32_t left, int32_t right, int32_t top,
                                     int32_t bottom) {
    return withControl(window, [=](RVInstance& instance) {
        instance.print.marginLeft = left;
        instance.print.marginRight = right;
        instance.print.marginTop = top;
        instance.print.marginBottom = bottom;
        return true;
    });
}
int32_t rvrte_print_preview_set(RVHandle window, int32_t isPreview) {
    return withControl(window, [=](RVInstance& instance) {
        return modifyProperties(instance,
                                isPreview ? u"rowvane.print.preview=yes" : u"rowvane.print.preview=no")
            .empty();
    });
}
int32_t rvrte_set_units(RVHandle window, int32_t measuringBase) {
    return withControl(window, [=](RVInstance& instance) {
        instance.units = measuringBase == 1000 ? RVUnits::ThousandthInch : RVUnits::ThousandthCentimetre;
        ++instance.scaleGeneration;
        return true;
    });
}
