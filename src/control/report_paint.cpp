#include "control/report_paint.h"

#include "control/painter.h"
#include "core/colors.h"
#include "platform/system_table.h"
#include "platform/window_paint.h"

namespace rowvane {

void rvPaintBackground(const ReportView& view, Canvas& canvas, const Rect& area) {
    const RVInstance& instance = view.instance;
    if (isTransparent(instance.color) || area.isEmpty()) return;
    canvas.fillRect(
        area, {.color = instance.print.preview ? GetSysColor(COLOR_BTNFACE) : rvColorToRGB(instance.color)});
}

void paintReport(ReportView& view, Canvas& canvas, const Rect& area) {
    CanvasState state(canvas);
    canvas.clip(area);
    rvPaintBackground(view, canvas, area);
    if (view.instance.printing || view.size.width < 1 || view.size.height < 1) return;
    RVPainter(view, canvas).paint(area);
    if (view.splitX > 0)
        canvas.fillRect({view.splitX, 0, view.splitX + splitBarWidth, view.size.height},
                        {.color = GetSysColor(COLOR_BTNSHADOW)});
}

void paintWindow(ReportView& view) {
    Painting painting(static_cast<WindowHandle>(view.instance.window));
    paintReport(view, painting.canvas(), painting.region().bounds());
}

}  // namespace rowvane
