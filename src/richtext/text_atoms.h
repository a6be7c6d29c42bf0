#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "richtext/text_flow.h"

namespace rowvane {

// The smallest part of a text that a line doesn't break, unless it is wider than the line.
struct TextAtom {
    enum class Kind : std::uint8_t { Word, Blank, Tab, LineEnd, PageEnd, Picture };
    Kind kind = Kind::Word;
    std::u16string text;
    std::u16string shown;            // in its place, once lines are broken
    const TextLook* look = nullptr;  // lent by the document
    std::shared_ptr<const RealFont> font;
    int width = 0, height = 0;  // the height of a picture
    int field = -1;             // which one it belongs to
    bool breaksBefore = false;  // a line may begin here
    bool isRightToLeft = false;
    std::shared_ptr<const std::string> picture;

    bool isSeen() const { return kind != Kind::Blank && width > 0; }
};

int widthOf(const TextAtom&);
// How far a raised or lowered one stands above the line.
int raiseOf(const TextAtom&, const FlowSpace&);
int toPixels(const FlowSpace&, std::int64_t twips);

// Takes the paragraphs of a text apart, with the values in their fields.
class TextAtoms {
 public:
    TextAtoms(const FlowSpace& space, const FieldValues& values) : space_(space), values_(values) {}

    // None when the paragraph has nothing to show and goes.
    std::optional<std::vector<TextAtom>> of(const Paragraph&);
    std::shared_ptr<const RealFont> font(const TextLook&);
    // By the numbers that atoms have.
    const FieldPiece& field(int number) const { return *fields_[static_cast<std::size_t>(number)]; }

 private:
    void addText(std::vector<TextAtom>&, std::u16string_view text, const TextLook&, int field);
    bool addField(std::vector<TextAtom>&, const FieldPiece&, const TextLook&);
    TextAtom pictureAtom(const PicturePiece&, const TextLook&);

    const FlowSpace& space_;
    const FieldValues& values_;
    std::vector<std::pair<TextLook, std::shared_ptr<const RealFont>>> fonts_;
    std::vector<std::unique_ptr<TextLook>> looks_;  // with colours that formats chose
    std::vector<const FieldPiece*> fields_;
    bool breaksNext_ = false;  // the next piece may begin a line
};

}  // namespace rowvane
