#pragma once

#include <string>
#include <string_view>

#include "platform/draw/canvas.h"
#include "platform/print/papers.h"
#include "platform/result.h"

namespace rowvane {

// The size and margins of a page in its own pixels.
struct PageFormat {
    int resolution = 600;  // pixels per inch of the drawing
    double scale = 1;      // scale of the drawing on the paper
    int width = 5100;
    int height = 6600;
    PaperBorder border;     // the canvas is inside this border
    int usualMargin = 150;  // margin of reports that don't specify one

    DeviceFacts facts() const {
        return {.technology = DeviceFacts::Technology::Printer,
                .dotsPerInchX = resolution,
                .dotsPerInchY = resolution,
                .width = width - border.left - border.right,
                .height = height - border.top - border.bottom,
                .physicalWidth = width,
                .physicalHeight = height,
                .offsetX = border.left,
                .offsetY = border.top,
                .usualMargin = usualMargin};
    }
};

// Receives the pages of a document. Call open(), then beginPage() and endPage() for each page, and close().
class PageDevice {
 public:
    virtual ~PageDevice() = default;

    virtual Status open(const std::string& path, std::u16string_view title) = 0;
    // Returns the canvas on which the page is drawn until endPage().
    virtual Canvas& beginPage(const PageFormat& format) = 0;
    virtual Status endPage(int copies = 1) = 0;
    // Completes the document, and renames it to its final name.
    virtual Status close() = 0;
    // Cancels the document, and deletes the file.
    virtual void abandon() = 0;
};

}  // namespace rowvane
