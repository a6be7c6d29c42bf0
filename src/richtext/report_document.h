#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>

#include "core/rows/row_log.h"
#include "layout/rich_text_layout.h"
#include "platform/result.h"
#include "richtext/text_flow.h"

namespace rowvane {

class RVInstance;

// The document of a rich-text report: the parsed text, and the layouts that were computed last.
class ReportDocument {
 public:
    // Returns the document of a report, and creates it if necessary.
    static ReportDocument& of(RVInstance&);

    void begin(RVInstance&, const RichTextSpace&);
    // Returns an error if the document can't be read, or if no value exists for some of its fields.
    Status beginPrinting(RVInstance&);
    // Returns the text of a band, filled with the values of a row. The result is valid until the next call.
    std::shared_ptr<const TextFlow> flow(RVInstance&, const RVBand&, std::int32_t row);
    // Returns the content of the file "richtext.initialfile", or an empty string if the definition contains
    // the document.
    Result<std::u16string> initialText(RVInstance&);
    // The distance between the window and the text.
    int margin() const { return margin_; }

 private:
    struct Text {
        std::u16string source;
        bool isRead = false;
        RichDocument document;
    };
    // The data from which a layout was computed.
    struct Moment {
        RVBandKind band;
        std::int32_t row, pageCount;
        RowLog::Moment rows;
        std::optional<std::u16string> typed;

        bool operator==(const Moment&) const = default;
    };
    struct Set {
        Moment moment;
        std::optional<std::int32_t> page;  // empty if the text is the same on all pages
        std::shared_ptr<const TextFlow> flow;
    };

    Status readInitialFile(RVInstance&);
    const RichText& text(RVInstance&, RVBandKind);
    const RichDocument& read(Text&, const std::u16string& source);

    Text detail_, header_, footer_, initial_;
    FlowSpace flowSpace_;
    int margin_ = 0;
    std::deque<Set> lately_;
};

// Returns the font of the field in which the user edits a column, or null if the document contains no such
// field.
std::shared_ptr<const RealFont> fieldFont(RVInstance&, const RVGob& column, std::int32_t row);

}  // namespace rowvane
