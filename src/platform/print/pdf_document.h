#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/print/page_device.h"

namespace rowvane {

// Writes pages into a PDF. Each goes to the file when it ends, so memory doesn't grow with the document.
class PdfDocument : public PageDevice {
 public:
    PdfDocument();
    ~PdfDocument() override;

    Status open(const std::string& path, std::u16string_view title) override;
    Canvas& beginPage(const PageFormat& format) override;
    Status endPage(int copies = 1) override;
    // A document without any page gets an empty one.
    Status close() override;
    void abandon() override;

 private:
    struct Parts;

    std::unique_ptr<Parts> parts_;  // while it is open
};

}  // namespace rowvane
