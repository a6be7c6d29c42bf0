#pragma once

#include <future>
#include <optional>
#include <string>
#include <vector>

#include "platform/draw/raster_canvas.h"
#include "platform/files.h"
#include "platform/print/page_device.h"

namespace rowvane {

// Writes each page as a picture of its own: report.png, report-2.png, report-3.png. They appear together and
// show what a PDF shows, at a lower resolution.
class PicturePages : public PageDevice {
 public:
    Status open(const std::string& path, std::u16string_view title) override;
    Canvas& beginPage(const PageFormat& format) override;
    Status endPage(int copies) override;
    Status close() override;
    void abandon() override;

 private:
    // One page is drawn while the one before is packed.
    struct Sheet {
        Size size;
        std::optional<RasterCanvas> canvas;
        std::future<Result<std::string>> picture;
    };

    std::string nameOf(std::size_t page) const;
    Status finish(Sheet& sheet);

    std::string path_;
    Sheet sheets_[2];
    std::size_t current_ = 0;
    std::vector<OutputFile> waiting_;  // for the last page
};

}  // namespace rowvane
