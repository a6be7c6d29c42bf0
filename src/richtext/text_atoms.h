#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "richtext/text_flow.h"

namespace rowvane {

// A part of a text that stays on one line, unless it is wider than the line.
struct TextAtom {
    enum class Kind : std::uint8_t { Word, Blank, Tab, LineEnd, PageEnd, Picture };
    Kind kind = Kind::Word;
    std::u16string text;
    std::u16string shown;            // replaces `text` when the line breaks are known
    const TextLook* look = nullptr;  // points into the document
    std::shared_ptr<const RealFont> font;
    int width = 0, height = 0;  // the height of a picture
    int field = -1;             // index of its field, or -1
    bool isRightToLeft = false;
    TabStop::Leader leader = TabStop::Leader::None;  // fills a tab
    std::shared_ptr<const std::string> picture;

    bool isSeen() const { return kind != Kind::Blank && width > 0; }
};

int widthOf(const TextAtom&);
// Returns the distance of superscript or subscript text from the line.
int raiseOf(const TextAtom&, const FlowSpace&);
int toPixels(const FlowSpace&, std::int64_t twips);

// Splits paragraphs into atoms, and fills in their fields.
class TextAtoms {
 public:
    TextAtoms(const FlowSpace& space, const FieldValues& values) : space_(space), values_(values) {}

    // Returns nothing if the paragraph has to be removed because its fields are empty.
    std::optional<std::vector<TextAtom>> of(const Paragraph&);
    std::shared_ptr<const RealFont> font(const TextLook&);
    // Returns the field with this index, see TextAtom::field.
    const FieldPiece& field(int number) const { return *fields_[static_cast<std::size_t>(number)]; }

 private:
    void addText(std::vector<TextAtom>&, std::u16string_view text, const TextLook&, int field);
    bool addField(std::vector<TextAtom>&, const FieldPiece&, const TextLook&);
    TextAtom pictureAtom(const PicturePiece&, const TextLook&);

    const FlowSpace& space_;
    const FieldValues& values_;
    std::vector<std::pair<TextLook, std::shared_ptr<const RealFont>>> fonts_;
    std::vector<std::unique_ptr<TextLook>> looks_;  // styles with colors from display formats
    std::vector<const FieldPiece*> fields_;
};

}  // namespace rowvane
