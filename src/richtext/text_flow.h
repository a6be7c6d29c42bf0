#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "richtext/document.h"

namespace rowvane {

// The area for which a text is laid out.
struct FlowSpace {
    int width = 0;       // in pixels; 0: no automatic line breaks
    int pageHeight = 0;  // 0: no pages
    double pixelsPerInch = 96;
    FontSource fonts = FontSource::Installed;
    // Whether to show symbols for these invisible characters.
    bool showsTabs = false, showsReturns = false, showsSpaces = false;
    int emptyFieldWidth = 0;  // makes empty fields clickable

    bool operator==(const FlowSpace&) const = default;
};

// The text that replaces a field.
struct FieldValue {
    std::u16string text;
    std::optional<std::uint32_t> color = {};  // from a display format
    bool removesLine = false;                 // an empty value removes a line that contains nothing else
    std::u16string shown = {};                // replaces `text` when the line breaks are known
};
using FieldValues = std::function<FieldValue(const FieldPiece&)>;

// A text after layout. All positions are in pixels from its upper left corner.
struct TextFlow {
    struct Box {
        Rect place;
        std::uint32_t color;
    };
    struct Text {
        Rect place;
        std::u16string text;
        std::shared_ptr<const RealFont> font;
        std::uint32_t color;
        std::optional<std::uint32_t> background;
        bool isRightToLeft = false;
    };
    struct Picture {
        Rect place;
        std::shared_ptr<const std::string> content;
    };
    struct Field {
        Rect place;  // of its part on one line
        std::u16string name;
        std::shared_ptr<const RealFont> font;
        bool isContinued = false;  // the previous element is the part on the line above
    };

    struct Page {
        std::size_t section;  // index of its section
        int top, bottom;      // of the area between header and footer, from the top of the page
    };

    std::vector<Page> pages;  // all have the height of the FlowSpace
    std::vector<Box> boxes;   // backgrounds of paragraphs and cells, and borders
    std::vector<Box> lines;   // tabs that are filled with a line
    std::vector<Text> texts;
    std::vector<Picture> pictures;
    std::vector<Field> fields;  // a field that continues on the next line has several entries
    std::int64_t height = 0;
};

// The space for header and footer on the pages of a section, see PageSection.
struct FlowSection {
    std::size_t start = 0;
    bool startsPage = false;
    int header = 0, footer = 0;
};

TextFlow setText(const RichText&, const FlowSpace&, const FieldValues&,
                 const std::vector<FlowSection>& = {FlowSection()});

}  // namespace rowvane
