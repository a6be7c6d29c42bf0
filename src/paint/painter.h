#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "layout/borders.h"
#include "layout/sliding_object.h"
#include "objects/paint_context.h"
#include "paint/cell_look.h"
#include "paint/repeated_values.h"
#include "paint/report_view.h"
#include "platform/draw/canvas.h"
#include "platform/draw/text_layout.h"
#include "platform/window/button_glyphs.h"

namespace rowvane {

class RVBitmapGob;
class RVButtonGob;
class RVColumnGob;
class RVComputeGob;
class RVGroupBoxGob;
class RVLineGob;
class RVRectGob;
class RVTextGob;
struct ArrowButton;  // paint/cell_buttons.h
struct RVBackground;
struct RVBrush;
struct RVPen;
struct TreeNode;  // paint/tree_nodes.h

// Draws a report where its view places it: in a window, on paper, into a record of the calls. It never lays
// anything out. One painter serves a whole print job, so that fonts are looked up once.
class RVPainter {
 public:
    RVPainter(ReportView&, Canvas&);

    // What the view shows now, as far as it meets this part of the canvas.
    void paint(const Rect& update);
    // Turns the view to a page, from 0, and paints all of it, or what stands behind or in the foreground. The
    // layout has to be one for pages; newspaper columns are pages to it.
    enum class Bands : std::uint8_t { All, BehindForeground, Foreground };
    void paintPage(std::int32_t page, Bands = Bands::All);

    // Leaves everything else out. Afterwards hasShownIt tells whether it came to paint the object.
    void showOnly(const RVGob& gob) { only_ = &gob; }
    bool hasShownIt() const { return hasShownIt_; }

    // The memory for texts, which the painter of the next page can take over: very long ones come on each.
    struct TextMemory {
        std::u16string shown, measured;
    };
    void exchange(TextMemory& memory) {
        text_.swap(memory.shown);
        context_.buffer().swap(memory.measured);
    }

 private:
    // The same, as the row and the cell are marked.
    struct TextLook : CellLook {
        bool isMarked = false;  // the colours say so, whatever the format wants
    };

    void paintPane(const Rect& update);
    void paintFixedBand(const RVBand*, const PageFrame::Span&, std::int32_t row);
    void paintRows();
    void paintPart(const RVBand&, std::int32_t row, std::int64_t top, std::int32_t height);
    void leaveOutRepeatedValues(std::int32_t row, bool startsPage);
    void fillArea(const Rect&, const RVBand&);
    void drawGrayLine(int y);
    void drawRowFocusIndicator(std::int32_t row);
    bool linesCoverRowFocus() const;
    void drawCellFocus();
    Rect paneRows() const;  // where the rows are shown, with the line that parts them from the header

    bool isEmptyCrosstab() const;
    Color rowColor() const;
    bool showsGridLines() const;
    Color gridLineColor() const;
    void paintGridLines();
    struct GridColumn {
        const RVGob* key;
        int left, right;
    };
    std::vector<GridColumn> shownGridColumns() const;
    bool crossesTitle(std::size_t header, int x, int thickness) const;

    void paintTree();
    void paintTreeNode(const TreeNode&);
    void drawTreeLine(Point from, Point to);
    bool isSelected(std::int32_t row) const;
    bool isSelectedNode(const RVBand&, std::int32_t row) const;
    // Whether the object's text runs at an angle, out of its rectangle.
    bool isTurned(const RVGob&) const;

    void paintObjects(const RVBand&, const LayoutLine&, Point corner);
    void paintObject(RVGob&, const Rect&);
    Rect areaFor(const RVGob&, const Rect& object, const Rect& withBorder) const;
    Rect displayArea() const;
    void paintText(const RVTextGob&, const Rect&);
    void paintColumn(const RVColumnGob&, const Rect&);
    void paintCell(const RVColumnGob&, const Rect&, std::int32_t row, TextLook, bool isPlain, bool hasArrow);
    void paintCompute(const RVComputeGob&, const Rect&);
    void paintButton(const RVButtonGob&, const Rect&);
    void paintBitmap(const RVBitmapGob&, const Rect&);
    void paintGroupBox(const RVGroupBoxGob&, const Rect&);
    void paintShape(const RVRectGob&, const Rect&);
    void paintLine(const RVLineGob&, const Rect&);

    // --- Cells with signs and buttons
    struct CellGlyph {
        ButtonGlyph kind;
        GlyphState state;
        Point corner;
        int size;
        Color background;
        bool isSunken, scales, isHot;
    };
    void paintCheckBox(const RVColumnGob&, const Rect&, std::int32_t row, TextLook);
    void paintRadioButtons(const RVColumnGob&, const Rect&, std::int32_t row, TextLook);
    void paintDropDown(const RVColumnGob&, const Rect&, std::int32_t row, TextLook);
    // The mouse is there, and people may use it.
    bool isHot(const RVGob&, std::int32_t row) const;
    bool isBeingEdited(const RVColumnGob&, std::int32_t row) const;
    Color cellBackground(const TextLook&) const;
    Color takeCellText(const RVColumnGob&, std::int32_t row);
    void drawGlyph(const CellGlyph&, const TextLook&);
    void drawArrowButton(const ArrowButton&, Color background, bool isHot);
    Rect drawMaskButtons(const RVColumnGob&, Rect, const TextLook&);

    // --- What they share
    int number(const RVAttribute&) const;
    std::u16string_view text(const RVAttribute&);  // good until the next call
    TextLook textLook(const RVGob&);               // also where a row is highlighted
    TextLook markedLook(const RVGob&);
    // An animated one moves on when its time has come, in a cell with every paint.
    void drawPicture(const RVGob&, const std::shared_ptr<Picture>&, Point);
    std::shared_ptr<Picture> picture(std::u16string_view name, Size, const RVAttribute& transparentColor,
                                     const RVAttribute& rotation = {}, const RVAttribute& page = {});
    Pen penOf(const RVPen&, const RVBackground&) const;
    Brush brushOf(const RVBrush&, const RVBackground&) const;
    BorderStyle borderOf(const RVGob&) const;

    unsigned cellFlags(const TextLook&, const Rect&, unsigned flags) const;
    void drawText(const TextLook&, std::u16string_view, const Rect&, unsigned flags);
    void drawInCell(const TextLook&, std::u16string_view, const Rect&, unsigned flags);
    void drawValue(const TextLook&, const Rect&, unsigned flags);  // that of a cell, in text_
    void fitDigits(const RVGob&, const TextLook&, const Rect& place, unsigned& flags);
    void drawBorder(const RVGob&, BorderStyle, const Rect&, Color);

    bool showsOneRow() const { return view_.layout.rowsPerLine() <= 1; }
    bool isOnScreen() const { return !instance_.printRun.active && !instance_.print.preview; }

    ReportView& view_;
    RVInstance& instance_;
    Canvas& canvas_;
    RVPaintContext context_;
    RVSlidingObject objects_;
    RVPaintAccentHelper borders_;
    RepeatedValues repeated_;

    const RVGob* only_ = nullptr;
    bool hasShownIt_ = false;
    Bands bands_ = Bands::All;
    Pane pane_ = Pane::Left;
    Rect update_;     // what has to be painted in this pane
    Rect area_;       // of the band that is being painted; nothing is drawn outside
    PagePlace page_;  // where that band begins on its page, and in the window
    int bandTop_ = 0;
    bool isHighlighted_ = false;
    bool isFirstColumn_ = true;  // of a page in newspaper columns
    std::u16string text_;
};

}  // namespace rowvane
