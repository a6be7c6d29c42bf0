/*
 * Finds out what lies at a point of a shown report, and moves, sizes or marks its parts. Questions
 * about points need a window: withWindow supplies the control, onReport turns a window position
 * into one on the report, and the hit test names the band, row or object. Changes go through
 * withControl, because they also work without a window. Rows count from 0 inside and from 1 for
 * the host.
 */
#include <algorithm>

#include "control/control.h"
#include "core/definition/describe_write.h"
#include "core/definition/modify.h"
#include "core/definition/report_lists.h"
#include "core/definition/resource_name.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_requests.h"
#include "host/api_frame.h"
#include "html/page/page_settings.h"
#include "layout/fit_column.h"
#include "objects/column_gob.h"
#include "paint/hit_test.h"
#include "platform/text/text.h"
#include "platform/window/input.h"
#include "xml/web_settings.h"

// The positions of bands, rows and objects, and functions that move objects.

using namespace rowvane;

namespace {

// Calls `work` with a control that has a window.
template <typename Work>
int32_t withWindow(RVHandle handle, Work work) {
    return withControl(handle, [&](RVInstance& instance) -> int32_t {
        RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
        return control ? work(*control) : RV_ERR_HANDLE;
    });
}

HitPlace placeUnderMouse(RVRowvaneCtrl& control) {
    const WindowHandle window(control.view().instance.window);
    const std::optional<Point> at = control.onReport(screenToClient(window, mousePosition()));
    // Outside the report, the result is an empty HitPlace, which has no band and no object.
    return at ? rvHitTest(control.view(), *at) : HitPlace();
}

// Returns the name of a band, almost as in definitions. The second page header has the name header[1] here.
std::u16string bandText(const RVInstance& instance, const RVBand* band) {
    // Also reached when the mouse isn't on the report, so the host then reads "background" too.
    if (!band) return u"background";
    if (band->kind() == RVBandKind::Header)
        return band->headerIndex == 0 ? u"header" : u"header[" + numberText(band->headerIndex) + u"]";
    return bandName(instance, *band);
}

}  // namespace

int32_t rvGetBandUnderMouse(RVHandle control, char16_t* text, int32_t length) {
    return withWindow(control, [=](RVRowvaneCtrl& shown) -> int32_t {
        const HitPlace place = placeUnderMouse(shown);
        // The host gets the name and the row separated by a tab: row index 4 gives the band's
        // name, a tab and "5".
        const std::u16string found =
            bandText(shown.view().instance, place.band) + u'\t' + numberText(place.row + 1);
        return copyText(found, text, length) == 0 ? RV_DONE : RV_ERR_HANDLE;
    });
}

int32_t rvGetObjectUnderMouse(RVHandle control, char16_t* text, int32_t length) {
    return withWindow(control, [=](RVRowvaneCtrl& shown) -> int32_t {
        const HitPlace place = placeUnderMouse(shown);
        std::u16string found;
        // With no object under the mouse, or one without a name, the text stays empty and the call
        // still succeeds.
        if (place.gob && !place.gob->name.empty())
            found = place.gob->name + u'\t' + numberText(place.row + 1);
        return copyText(found, text, length) == 0 ? RV_DONE : RV_ERR_HANDLE;
    });
}

int32_t rvSetRowFocusIndicator(RVHandle control, const char16_t* picture, int32_t x, int32_t y) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        // Only an outermost report can have an indicator; one that has a parent is refused.
        if (instance.parent) return RV_ERR_HANDLE;
        if (RVRowvaneCtrl* shown = rvInstanceGetCtrl(instance)) {
            const auto loaded = shrPictureLoad({.name = resolveResourceName(instance, textOf(picture))});
            // Returns before anything is changed, so a picture that can't be loaded leaves the
            // previous indicator in place, on the screen and for HTML.
            if (!loaded) return RV_ERR_FAILED;
            shown->SetRowFocusIndicator(loaded->image(), {x, y});
        }
        // Kept even if there is no window, so that HTML gets the same indicator.
        rvHtmlGen(instance).rowIndicator = {.picture = std::u16string(textOf(picture)), .x = x, .y = y};
        return RV_DONE;
    });
}

int32_t rvGetRowColUnderPoint(RVHandle control, int32_t x, int32_t y, int32_t* row, int32_t* column) {
    // Both outputs are needed. They are set to 0 before the search, so they have defined values
    // even if the control has no window.
    if (!row || !column) return 0;
    *row = *column = 0;
    const int32_t found = withWindow(control, [=](RVRowvaneCtrl& shown) {
        const std::optional<Point> at = shown.onReport({x, y});
        const CellPlace place = at ? rvHitTestRowColumn(shown.view(), *at) : CellPlace();
        *row = place.row + 1;
        *column = place.column ? place.column->column : 0;
        // Success depends on the row alone, so a hit in a row without a column still returns 1 and
        // leaves the column at 0.
        return place.row >= 0 ? 1 : 0;
    });
    // The host expects yes or no, so a negative error becomes 0.
    return std::max(found, 0);
}

int32_t rvIsPointOutsideEditCol(RVHandle control, int32_t x, int32_t y) {
    const int32_t isOutside = withWindow(control, [=](RVRowvaneCtrl& shown) {
        const std::optional<Point> at = shown.onReport({x, y});
        // A point that isn't on the report counts as outside as well.
        return at && rvHitTestItem(shown.view(), *at) ? 0 : 1;
    });
    return std::max(isOutside, 0);
}

int32_t rvClientToObject(RVHandle control, const char16_t* object, RVPoint* point, int32_t row) {
    return withWindow(control, [=](RVRowvaneCtrl& shown) -> int32_t {
        if (!object || !point) return RV_ERR_HANDLE;
        const ReportView& view = shown.view();
        const RVGob* gob = view.instance.findObject(toLower(textOf(object)));
        if (!gob) return RV_ERR_NAME;
        // A point that isn't on the report is used with its window coordinates, so the host still
        // gets an offset.
        const Point inWindow{point->x, point->y}, at = shown.onReport(inWindow).value_or(inWindow);
        // Brings the row into range and makes it count from 0. With 10 rows, row 0 gives index 0
        // and row 25 gives index 9. The inner max keeps the range valid for an empty table, where
        // every row gives index 0.
        const int32_t inRow = std::clamp(row, 1, std::max(view.instance.table->rowCount(), 1)) - 1;
        // The object's rectangle is taken in the pane under the point. With its left edge at 100,
        // a point at 120 becomes 20.
        const Rect place = rvGobRect(view, *gob, inRow, paneAt(view, at.x));
        *point = {at.x - place.left, at.y - place.top};
        return 0;
    });
}

int32_t rvPosition(RVHandle control, const char16_t* object, const char16_t* band, int32_t inFront) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        RVGob* gob = instance.findObject(toLower(textOf(object)));
        if (!gob) return RV_ERR_HANDLE;
        RVBand* target = findBand(instance, toLower(textOf(band)));
        // An unknown band isn't an error: the object stays in its own band and only its place in
        // the order changes.
        if (!target) target = gob->band;
        // The name is withdrawn before the object leaves its band and entered again once it is in
        // its new place.
        instance.forgetName(*gob);
        // `taken` keeps the object alive while no band holds it, so `gob` can still be used
        // afterwards. Objects at the end of the band's list are the ones in front.
        std::shared_ptr<RVGob> taken = gob->band->take(*gob);
        if (inFront)
            target->append(std::move(taken));
        else
            target->insertFirst(std::move(taken));
        instance.enterName(*gob);
        // Dropped before the views are told, so that they don't work with dependencies from before
        // the move.
        instance.dependencies.reset();
        notifyViews(instance, [](ControlView& view) {
            view.definitionChanged(Effect::Relayout | Effect::Dependencies);
        });
        return 0;
    });
}

int32_t rvFitColumn(RVHandle control, int32_t column, int32_t rows, int32_t forPrinter,
                    const char16_t* extraText) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        const FontsOf fonts = forPrinter ? FontsOf::Printer : FontsOf::Screen;
        const auto width = fittingWidth(instance, column, rows, fonts, textOf(extraText));
        // No width means that nothing is changed.
        if (!width) return RV_ERR_COLUMN;
        // Column 3 with a width of 250 gives #3.width="250". It is tried on the definition first,
        // and a returned error text leads to the change in the control itself.
        const std::u16string change = u"#" + numberText(column) + u".width=\"" + numberText(*width) + u"\"";
        // In a crosstab, this changes the definition from which the columns are generated. Columns that were
        // generated from the rows only exist in the control itself.
        if (!modifyReport(instance, change).empty()) modifyProperties(instance, change);
        return 0;
    });
}
