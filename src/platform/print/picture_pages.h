#pragma once

#include <optional>
#include <vector>

#include "platform/draw/raster_canvas.h"
#include "platform/files.h"
#include "platform/print/page_device.h"

namespace rowvane {

// Writes each page as a picture of its own: report.png, report-2.png, report-3.png. They appear together.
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
    std::string nameOf(std::size_t page) const;
    Status publish();

    PageFormat page_;
    std::optional<RasterCanvas> canvas_;
    std::string path_;
    std::vector<OutputFile> waiting_;   // for the last page
    std::vector<std::string> written_;  // where there are too many to wait
};

}  // namespace rowvane
