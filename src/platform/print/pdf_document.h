#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/print/page_device.h"

namespace rowvane {

// Writes a PDF document. Each page is written to the file when it is complete, so the memory use doesn't
// depend on the length of the document.
class PdfDocument : public PageDevice {
 public:
    PdfDocument();
    ~PdfDocument() override;

    Status open(const std::string& path, std::u16string_view title) override;
    Canvas& beginPage(const PageFormat& format) override;
    Status endPage(int copies = 1) override;
    // Adds an empty page if the document has none.
    Status close() override;
    void abandon() override;

 private:
    struct Parts;

    std::unique_ptr<Parts> parts_;  // null if no document is open
};

}  // namespace rowvane
