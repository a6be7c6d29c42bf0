#pragma once

#include <optional>
#include <vector>

#include "platform/page_device.h"
#include "platform/raster_canvas.h"

namespace rowvane {

// Writes each page as a picture of its own: report.png, report-2.png, report-3.png.
class PicturePages : public PageDevice {
 public:
    PicturePages() { setPage({}); }

    Canvas& canvas() override { return *canvas_; }
    int resolution() const override { return 144; }
    void setPage(const PageFormat& page) override;

    Status open(const std::string& path, std::u16string_view title) override;
    Status beginPage() override;
    Status endPage(int copies) override;
    Status close() override;
    void abandon() override;

 private:
    PageFormat page_;
    std::optional<RasterCanvas> canvas_;
    std::string path_;
    std::vector<std::string> written_;
};

}  // namespace rowvane
