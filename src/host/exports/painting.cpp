/*
 * Draws a control into memory, as pixels or as a metafile. rvPaintDC works on a canvas of its own
 * that starts with the host's pixels and writes back the painted region. rvMetaFile returns a
 * header and the metafile's bytes in a single block.
 */
#include <cstdlib>
#include <cstring>
#include <new>

#include "control/control.h"
#include "core/instance.h"
#include "host/api_frame.h"
#include "host/exports/graph/window.h"
#include "host/exports/program_pixels.h"
#include "paint/metafile.h"
#include "platform/draw/raster_canvas.h"

// Functions that paint a control into the memory of a host program.

using namespace rowvane;

intptr_t rvPaintDC(RVHandle window, const RVPixels* device, const RVRect* area) {
    // Graph windows have their own painting, so they are sorted out before the handle is looked up
    // as a control.
    if (isGraphWindow(windowOf(window))) return paintGraphWindow(windowOf(window), device);
    return withControl(window, [=](RVInstance& instance) -> std::intptr_t {
        RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
        if (!control) return 0;
        if (!isDevice(device)) return RV_ERR_HANDLE;
        RasterCanvas canvas({device->width, device->height});
        canvas.drawImage(readPixels(*device), {0, 0});  // visible where the report has no color
        // Stays empty without `area`, so Paint gets no limit. Otherwise it is cut to the device:
        // an area from 0 to 500 on a device 300 wide ends at 300.
        std::optional<Rect> place;
        if (area)
            place = intersect({area->left, area->top, area->right, area->bottom},
                              {0, 0, device->width, device->height});
        const Region painted = control->Paint(canvas, place);
        writePixels(*device, canvas.image(), painted);
        return 0;
    });
}

RVMetafilePicture* rvMetaFile(RVHandle control, int32_t, int32_t width, int32_t height) {
    return withControl(control, [=](RVInstance& instance) -> RVMetafilePicture* {
        const Result<RVMetafile> metafile = reportMetafile(instance, MetafileForm::Windows, {width, height});
        if (!metafile) {
            instance.messageText = metafile.error().text;
            return nullptr;
        }
        const std::string& content = metafile->content;
        // One allocation holds the header and the content, so a single release frees both.
        void* memory = std::malloc(sizeof(RVMetafilePicture) + content.size());
        if (!memory) return nullptr;
        constexpr int anyProportions = 8;
        auto* picture =
            new (memory) RVMetafilePicture{anyProportions, hundredthsOfMillimeter(metafile->size.width),
                                           hundredthsOfMillimeter(metafile->size.height),
                                           static_cast<std::uint32_t>(content.size()), nullptr};
        // The content starts directly behind the header, and `bytes` points into the same block.
        picture->bytes = std::memcpy(picture + 1, content.data(), content.size());
        return picture;
    });
}
