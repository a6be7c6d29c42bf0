#pragma once

#include <string>
#include <string_view>

#include "platform/draw/canvas.h"
#include "platform/print/papers.h"
#include "platform/result.h"

namespace rowvane {

// The paper of a page in its own pixels.
struct PageFormat {
    int resolution = 600;  // pixels to the inch of the drawing
    double scale = 1;      // of the drawing on the paper
    int width = 5100;
    int height = 6600;
    PaperBorder border;     // the canvas begins inside it
    int usualMargin = 150;  // for reports without any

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

// Takes the pages of a document one after another: open, pages that begin and end, close.
class PageDevice {
 public:
    virtual ~PageDevice() = default;

    virtual Status open(const std::string& path, std::u16string_view title) = 0;
    // To draw on until the page ends.
    virtual Canvas& beginPage(const PageFormat& format) = 0;
    virtual Status endPage(int copies = 1) = 0;
    // The document takes its name here.
    virtual Status close() = 0;
    // Leaves no file.
    virtual void abandon() = 0;
};

}  // namespace rowvane
