#include "control/ink_edit.h"

#include <algorithm>
#include <utility>

#include "control/cell_editor.h"
#include "core/attributes/colors.h"
#include "core/expression.h"
#include "core/instance_registry.h"
#include "core/library_call.h"
#include "core/program_structs.h"
#include "data/editing/current_cell.h"
#include "objects/column_gob.h"

namespace rowvane {

namespace {

ProgramFunctions<RVInkControl> chosen;

std::u16string factoidOf(const InkEditStyle& style) {
    std::u16string factoid = style.factoid.empty() ? u"DEFAULT" : style.factoid;
    if (factoid.size() >= 3) std::ranges::replace(factoid, u'+', u'|');
    return factoid;
}

// The settings refer to `factoid`, which the caller must keep.
RVInkSettings settingsOf(RVInstance& instance, const RVColumnGob& column, const std::u16string& factoid) {
    const InkEditStyle& style = column.inkEdit;
    const ControlColors colors = cellColors(instance, column);
    RVInkSettings settings{.factoid = factoid.c_str(),
                           .recognitionTimer = style.recognitionTimer,
                           .inkMode = style.inkMode,
                           .useMouseForInput = style.useMouse,
                           .displayOnly = style.displayOnly,
                           .autoHScroll = style.autoHScroll,
                           .autoVScroll = style.autoVScroll,
                           .hScrollBar = style.hScrollBar,
                           .vScrollBar = style.vScrollBar,
                           .rightToLeft = column.rightToLeft,
                           .alignment = rvExprEvalIntAttr(instance, column.alignment),
                           .color = colors.text,
                           .backColor = colors.background.value_or(0xFFFFFF),
                           .hasPen = column.hasInk};
    if (!column.hasInk) return settings;
    const InkAttributes& pen = column.ink;
    settings.penColor = rvColorToRGB(static_cast<RVColor>(pen.color));
    settings.penWidth = pen.width;
    settings.penHeight = pen.height;
    settings.penTip = pen.penTip;
    settings.transparency = pen.transparency;
    settings.antialiased = pen.antialiased;
    settings.ignorePressure = pen.ignorePressure;
    return settings;
}

}  // namespace

bool InkEdit::use(const RVInkControl* functions) {
    std::shared_ptr<const RVInkControl> own;
    if (functions) {
        own = std::make_shared<const RVInkControl>(knownPart(*functions));
        if (!own->open || !own->close || !own->setText || !own->text) return false;
    }
    chosen.set(std::move(own));
    return true;
}

std::shared_ptr<InkEdit> InkEdit::open(RVInstance& instance, const RVColumnGob& column, const Rect& cell) {
    const auto functions = chosen.get();
    if (!functions) return nullptr;
    const std::u16string factoid = factoidOf(column.inkEdit);
    const RVInkSettings settings = settingsOf(instance, column, factoid);
    const RVRect place = toProgram(cell);
    const HostCallback call(instance);
    void* ink =
        functions->open(functions->context, reinterpret_cast<RVHandle>(instance.window), &place, &settings);
    auto edit = ink ? std::make_shared<InkEdit>(*functions, ink) : nullptr;
    call.throwIfDestroyed();
    if (!edit) return nullptr;
    edit->cell_ = cell;
    edit->row_ = currentDataRow(instance);
    return edit;
}

void InkEdit::follow(RVInstance& instance, const RVColumnGob& column, const Rect& cell) {
    const int row = currentDataRow(instance);
    const bool isElsewhere = cell != cell_ || row != row_;
    cell_ = cell;
    row_ = row;
    if (!isElsewhere || !functions_.change) return;
    const std::u16string factoid = factoidOf(column.inkEdit);
    const RVInkSettings settings = settingsOf(instance, column, factoid);
    const RVRect place = toProgram(cell);
    const HostCallback call(instance);
    functions_.change(ink_, &place, &settings);
    call.throwIfDestroyed();
}

void InkEdit::setText(const RVInstance& instance, const std::u16string& text) {
    if (text == std::exchange(text_, text)) return;
    const HostCallback call(instance);
    functions_.setText(ink_, text.c_str());
    call.throwIfDestroyed();
}

const std::u16string& InkEdit::text(const RVInstance& instance) {
    const HostCallback call(instance);
    const char16_t* text = functions_.text(ink_);
    text_ = text ? text : u"";
    call.throwIfDestroyed();
    return *text_;
}

int InkEdit::status(const RVInstance& instance) {
    if (!functions_.status) return 0;
    const HostCallback call(instance);
    const int status = functions_.status(ink_);
    call.throwIfDestroyed();
    return status;
}

void InkEdit::recognize(const RVInstance& instance) {
    if (!functions_.recognize) return;
    const HostCallback call(instance);
    functions_.recognize(ink_);
    call.throwIfDestroyed();
}

}  // namespace rowvane
