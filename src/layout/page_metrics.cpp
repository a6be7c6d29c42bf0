#include "layout/page_metrics.h"

#include <algorithm>

#include "core/attributes/units.h"
#include "core/control_styles.h"
#include "core/instance.h"
#include "layout/device_scale.h"

namespace rowvane {

namespace {

DeviceFacts letterOnScreen(const DeviceScale& screen) {
    const int width = screen.dpiX * 17 / 2, height = screen.dpiY * 11;
    return {.dotsPerInchX = screen.dpiX,
            .dotsPerInchY = screen.dpiY,
            .width = width,
            .height = height,
            .physicalWidth = width,
            .physicalHeight = height};
}

int rulerThickness(int dotsPerInch) {
    return dotsPerInch / 4 * 12 / 16;
}

// Returns the zoom in percent, at most 100.
int fitZoom(Size all, Size window) {
    int zoom = 100;
    if (all.width > window.width) zoom = std::min(zoom, window.width * 100 / all.width);
    if (all.height > window.height) zoom = std::min(zoom, window.height * 100 / all.height);
    return std::max(zoom, 1);
}

}  // namespace

PageMetrics rvSetupPrintMetrics(RVInstance& instance, Size window) {
    RVPrinter chosen(instance);
    const std::unique_ptr<Printer> printer = chosen.GetPrinterDC();
    const DeviceScale& screen = instance.screen;
    const DeviceFacts device = printer ? printer->canvas().device() : letterOnScreen(screen);
    auto across = [&](int pixels) { return pixels * screen.dpiX / device.dotsPerInchX; };
    auto down = [&](int pixels) { return pixels * screen.dpiY / device.dotsPerInchY; };

    PageMetrics metrics;
    metrics.sheet = {across(device.physicalWidth), down(device.physicalHeight)};
    if (instance.print.previewRulers && !(instance.windowStyle & controlShowsPlainPages))
        metrics.ruler = {rulerThickness(screen.dpiX), rulerThickness(screen.dpiY)};

    const Size rulers{2 * metrics.ruler.width, 2 * metrics.ruler.height};
    if (instance.print.previewFits)
        instance.print.previewZoom =
            fitZoom({metrics.sheet.width + rulers.width, metrics.sheet.height + rulers.height}, window);
    const int zoom = instance.print.previewZoom > 0 ? instance.print.previewZoom : 100;
    auto zoomed = [zoom](int pixels) { return static_cast<int>(std::int64_t{pixels} * zoom / 100); };
    metrics.extent = {zoomed(metrics.sheet.width) + rulers.width,
                      zoomed(metrics.sheet.height) + rulers.height};

    const PageMargins inside = chosen.ComputePageMargins(device);
    const int right = device.physicalWidth - device.offsetX - device.width;
    const int bottom = device.physicalHeight - device.offsetY - device.height;
    metrics.margins = {.left = zoomed(across(inside.left + device.offsetX)) + metrics.ruler.width,
                       .top = zoomed(down(inside.top + device.offsetY)) + metrics.ruler.height,
                       .right = zoomed(across(inside.right + right)) + metrics.ruler.width,
                       .bottom = zoomed(down(std::max(inside.bottom + bottom, 0))) + metrics.ruler.height};
    metrics.device = device;
    metrics.paperMargins = inside;
    return metrics;
}

bool bandsExceedPage(RVInstance& instance) {
    RVPrinter chosen(instance);
    const std::unique_ptr<Printer> printer = chosen.GetPrinterDC();
    if (!printer) return false;
    const DeviceFacts& device = printer->canvas().device();
    const DeviceScaleScope scale(instance, device.dotsPerInchX, device.dotsPerInchY,
                                 DeviceScaleScope::Zoom::OfReport);
    const PageMargins margins = chosen.ComputePageMargins(device);
    std::int64_t room = std::int64_t{device.height} - margins.top - margins.bottom -
                        rvUnitsToPixelsY(instance, instance.footer->height);
    for (auto& header : instance.headers) room -= rvUnitsToPixelsY(instance, header->height);
    return room <= 0;
}

}  // namespace rowvane
