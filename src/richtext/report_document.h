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

// The document of a report in the rich-text style: its texts as they were read, and as they were set lately.
class ReportDocument {
 public:
    // Made when it is asked for.
    static ReportDocument& of(RVInstance&);

    void begin(RVInstance&, const RichTextSpace&);
    // Fails when the document isn't there. Tells which fields nobody can fill.
    Status beginPrinting(RVInstance&);
    // The text of a band with the values of a row. Good until the next one is asked for.
    std::shared_ptr<const TextFlow> flow(RVInstance&, const RVBand&, std::int32_t row);
    // How far the text lies inside the window.
    int margin() const { return margin_; }

 private:
    struct Text {
        std::u16string source;
        bool isRead = false;
        RichDocument document;
    };
    // What a text was set for.
    struct Moment {
        RVBandKind band;
        std::int32_t row, pageCount;
        RowLog::Moment rows;
        std::optional<std::u16string> typed;

        bool operator==(const Moment&) const = default;
    };
    struct Set {
        Moment moment;
        std::optional<std::int32_t> page;  // none where all pages have the same text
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

// That of the field in which people type a column; null when the document of the row has none.
std::shared_ptr<const RealFont> fieldFont(RVInstance&, const RVGob& column, std::int32_t row);

}  // namespace rowvane
