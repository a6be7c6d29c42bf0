#include "paint/cell_focus.h"

#include <algorithm>

#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/editing/cell_text.h"
#include "data/editing/current_cell.h"
#include "layout/control_setup.h"
#include "objects/column_data.h"
#include "objects/column_gob.h"
#include "objects/paint_context.h"
#include "paint/cell_buttons.h"
#include "platform/draw/text_layout.h"
#include "platform/window/window.h"

namespace rowvane {

namespace {

// Reduces the place of a label to the width of its text.
Rect fitLabel(const RVColumnGob& gob, Rect label, int width) {
    width = std::min(width, label.width());
    (gob.rightToLeft ? label.left : label.right) = gob.rightToLeft ? label.right - width : label.left + width;
    return label;
}

bool asksForFocusRectangle(const RVColumnGob& gob) {
    switch (gob.editStyle) {
        case RVEditStyleKind::Edit:
            return gob.edit.focusRectangle;
        case RVEditStyleKind::EditMask:
            return gob.editMask.focusRectangle;
        case RVEditStyleKind::InkEdit:
            return gob.inkEdit.focusRectangle;
        default:
            return false;
    }
}

}  // namespace

bool hasFocus(const RVInstance& instance) {
    return instance.window != 0 && instanceAround(focusWindow()) == &instance;
}

std::optional<Rect> currentCellFocusRect(const ReportView& view, RVPaintContext& context, Pane pane) {
    RVInstance& instance = view.instance;
    if (!instance.table || instance.table->currentColumn <= 0 || instance.scalesForDevice ||
        instance.print.preview || !hasFocus(instance))
        return std::nullopt;
    const RVTableBlock& table = *instance.table;
    const RVColumnGob* gob = currentColumnObject(instance);
    const std::int32_t row = currentDataRow(instance);
    if (!gob || !table.row(row)) return std::nullopt;
    auto cell = rvColumnCellRect(view, *gob, row, pane);
    if (!cell) return std::nullopt;

    const AtRow at(instance, row);
    const RealFont& font = context.font(gob->font);
    const int line = lineHeight(font, DT_EXTERNALLEADING);
    auto width = [&](std::u16string_view text) {
        return measureText({.font = &font}, text, 0, DT_SINGLELINE).width;
    };
    Rect rect = *cell;
    const bool isPlain = hasPlainCriteria(instance, *gob, row);
    switch (isPlain ? RVEditStyleKind::Edit : gob->editStyle) {
        case RVEditStyleKind::CheckBox: {
            if (gob->checkBox.text.empty()) return std::nullopt;
            const int size = buttonGlyphSize(instance, *gob, line);
            rect = fitLabel(*gob, checkBoxParts(*gob, *cell, size, false).caption, width(gob->checkBox.text));
            rect.bottom = rect.top + line;
            break;
        }
        case RVEditStyleKind::RadioButtons: {
            const auto& entries = table.codeTable(gob->column).entries();
            const int count = static_cast<int>(entries.size());
            const RadioButtonGrid grid(*gob, *cell, count);
            if (count < 2 || grid.isEmpty()) return std::nullopt;
            const int chosen = chosenRadioButton(instance, *gob, row) % count;
            const int size = buttonGlyphSize(instance, *gob, line);
            rect = fitLabel(*gob, radioButtonParts(*gob, grid.button(chosen, line), size).label,
                            width(entries[static_cast<std::size_t>(chosen)].display));
            break;
        }
        case RVEditStyleKind::DropDownList:
        case RVEditStyleKind::DropDownReport: {
            const DropDownStyle style = dropDownStyle(*gob);
            if (style.allowEdit) rect.bottom = std::max(rect.bottom, rect.top + line + 2);
            if (!style.showList)
                (gob->rightToLeft ? rect.left : rect.right) =
                    arrowButton(RVPaintAccentHelper(instance), *gob, rect).textEdge;
            break;
        }
        default:
            if (instance.isGridLike() || (!isPlain && !asksForFocusRectangle(*gob))) return std::nullopt;
            rect.bottom = std::max(rect.bottom, rect.top + std::max(line, view.fieldHeight));
    }
    return Rect{rect.left - 1, rect.top - 1, rect.right + 1, rect.bottom + 1};
}

}  // namespace rowvane
