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

// Draws a report on a canvas: for a window, paper, a metafile, or to measure it. The view determines the
// positions; the painter lays nothing out.
class RVPainter {
 public:
    RVPainter(ReportView&, Canvas&);

    // Paints the visible part of the report within this area of the canvas.
    void paint(const Rect& update);
    // Scrolls the view to a page, from 0, and paints all of it, or only the foreground, or all the rest. The
    // view must be laid out in pages. Each newspaper column counts as a page.
    enum class Bands : std::uint8_t { All, BehindForeground, Foreground };
    void paintPage(std::int32_t page, Bands = Bands::All);

    // Paints only this object.
    void showOnly(const RVGob& gob) { only_ = &gob; }
    // Returns whether an object was painted.
    bool hasPaintedObject() const { return hasPaintedObject_; }

    // The memory of long texts. The painter of the next page can reuse it.
    struct TextMemory {
        std::u16string shown, measured;
    };
    void exchange(TextMemory& memory) {
        text_.swap(memory.shown);
        context_.buffer().swap(memory.measured);
    }

 private:
    // The appearance of an object, with the colors for selected rows and cells.
    struct TextLook : CellAppearance {
        bool isMarked = false;  // selected: the colors of a format don't apply
    };

    void paintPane(const Rect& update);
    void paintFixedBand(const RVBand*, const PageFrame::Span&, std::int32_t row);
    void paintRows();
    void paintPart(const RVBand&, std::int32_t row, std::int64_t top, std::int32_t height);
    void hideRepeatedValues(std::int32_t row, bool startsPage);
    void fillArea(const Rect&, const RVBand&);
    void drawGrayLine(int y);
    void drawRowFocusIndicator(std::int32_t row);
    bool linesCoverRowFocus() const;
    void drawCellFocus();
    Rect paneRows() const;  // the area of the rows, including the line below the header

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
    // Returns whether the text is rotated, so that it exceeds its rectangle.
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

    // --- Cells with check boxes, radio buttons or arrows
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
    // Returns whether the mouse is over the object, and the user can click it.
    bool isHot(const RVGob&, std::int32_t row) const;
    bool isBeingEdited(const RVColumnGob&, std::int32_t row) const;
    Color cellBackground(const TextLook&) const;
    Color takeCellText(const RVColumnGob&, std::int32_t row);
    void drawGlyph(const CellGlyph&, const TextLook&);
    void drawArrowButton(const ArrowButton&, Color background, bool isHot);
    Rect drawMaskButtons(const RVColumnGob&, Rect, const TextLook&);

    // --- Helper functions
    int number(const RVAttribute&) const;
    std::u16string_view text(const RVAttribute&);  // valid until the next call
    TextLook textLook(const RVGob&);               // including the colors of a selected row
    TextLook markedLook(const RVGob&);             // including the colors of a selected cell
    // Draws a picture. An animated picture in a cell shows its next frame with each painting, all others when
    // it is due.
    void drawPicture(const RVGob&, const std::shared_ptr<Picture>&, Point);
    std::shared_ptr<Picture> picture(std::u16string_view name, Size, const RVAttribute& transparentColor,
                                     const RVAttribute& rotation = {}, const RVAttribute& page = {});
    Pen penOf(const RVPen&, const RVBackground&) const;
    Brush brushOf(const RVBrush&, const RVBackground&) const;
    BorderStyle borderOf(const RVGob&) const;

    unsigned cellFlags(const TextLook&, const Rect&, unsigned flags) const;
    void drawText(const TextLook&, std::u16string_view, const Rect&, unsigned flags);
    void drawInCell(const TextLook&, std::u16string_view, const Rect&, unsigned flags);
    void drawValue(const TextLook&, const Rect&, unsigned flags);  // draws text_, the text of a cell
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
    bool hasPaintedObject_ = false;
    Bands bands_ = Bands::All;
    Pane pane_ = Pane::Left;
    Rect update_;     // the part of the pane that must be painted
    Rect area_;       // the visible area of the current band; nothing is drawn outside
    PagePlace page_;  // the position of the current band on its page
    int bandTop_ = 0;
    bool isHighlighted_ = false;
    bool isFirstColumn_ = true;  // of the newspaper columns on a page
    std::u16string text_;
};

}  // namespace rowvane
