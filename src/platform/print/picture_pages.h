#pragma once

#include <future>
#include <optional>
#include <string>
#include <vector>

#include "platform/draw/raster_canvas.h"
#include "platform/files.h"
#include "platform/print/page_device.h"

namespace rowvane {

// Writes each page to a separate PNG file: report.png, report-2.png, report-3.png. The files appear together
// when all are complete. The pages look like those of a PDF document, but have a lower resolution.
class PicturePages : public PageDevice {
 public:
    Status open(const std::string& path, std::u16string_view title) override;
    Canvas& beginPage(const PageFormat& format) override;
    Status endPage(int copies) override;
    Status close() override;
    void abandon() override;

 private:
    // A page. While one page is drawn, the previous one is compressed.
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
    std::vector<OutputFile> waiting_;  // complete files that are renamed after the last page
};

}  // namespace rowvane
