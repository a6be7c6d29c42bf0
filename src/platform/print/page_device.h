#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/draw/canvas.h"
#include "platform/result.h"

namespace rowvane {

// The paper of a page in its own pixels.
struct PageFormat {
    int resolution = 600;  // pixels to the inch of the drawing
    double scale = 1;      // of the drawing on the paper
    int width = 5100;
    int height = 6600;
    int border = 150;  // on all sides; the canvas begins inside it
};

// Takes the pages of a document one after another.
class PageDevice {
 public:
    virtual ~PageDevice() = default;

    // At any time, to measure; what is drawn outside of a page is lost.
    virtual Canvas& canvas() = 0;
    // How many pixels to the inch its pages have.
    virtual int resolution() const = 0;
    // For the pages that begin from now on.
    virtual void setPage(const PageFormat&) = 0;

    virtual Status open(const std::string& path, std::u16string_view title) = 0;
    virtual Status beginPage() = 0;
    virtual Status endPage(int copies = 1) = 0;
    // The document takes its name here.
    virtual Status close() = 0;
    // Leaves no file.
    virtual void abandon() = 0;
};

}  // namespace rowvane
