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

// What a text is set for.
struct FlowSpace {
    int width = 0;       // in pixels; 0: lines end only where the text says so
    int pageHeight = 0;  // 0: there are no pages
    double pixelsPerInch = 96;
    FontSource fonts = FontSource::Installed;
    // What people see of characters that show nothing.
    bool showsTabs = false, showsReturns = false, showsSpaces = false;
    int emptyFieldWidth = 0;  // so that somebody can click into it

    bool operator==(const FlowSpace&) const = default;
};

// What stands in the place of a field.
struct FieldValue {
    std::u16string text;
    std::optional<std::uint32_t> color = {};  // that a format chose
    bool removesLine = false;                 // a line that holds nothing but this, when it is empty
    std::u16string shown = {};                // in place of the text, once it is known where lines end
};
using FieldValues = std::function<FieldValue(const FieldPiece&)>;

// A text set into lines: where everything stands, in pixels from its upper left corner.
struct TextFlow {
    struct Box {  // the background of a cell, or a line around it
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
        Rect place;  // of its part on a line
        std::u16string name;
        std::shared_ptr<const RealFont> font;
    };

    std::vector<Box> boxes;
    std::vector<Text> texts;
    std::vector<Picture> pictures;
    std::vector<Field> fields;  // each line of one by itself
    std::int64_t height = 0;
};

TextFlow setText(const RichText&, const FlowSpace&, const FieldValues&);

}  // namespace rowvane
