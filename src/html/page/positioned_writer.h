#pragma once

#include <span>
#include <string>

#include "html/page/object_writer.h"
#include "html/page/page_work.h"
#include "html/report_walk.h"
#include "layout/borders.h"
#include "layout/sliding_object.h"
#include "objects/paint_context.h"
#include "paint/repeated_values.h"

namespace rowvane {

class ElementWriter;
class RVButtonGob;
class RVGroupBoxGob;
class RVLineGob;
class RVRectGob;

// Writes the report with each object at its position in the layout. The bands are below each other.
class PositionedWriter {
 public:
    explicit PositionedWriter(PageWork&);

    void write(ElementWriter&);
    // Writes the detail band of a new row, which scripts copy when the user adds a row.
    void writeEmptyRow(ElementWriter&);
    int width() const { return width_; }

 private:
    void writeBand(ElementWriter&, const BandOnRow&);
    void writeLayer(ElementWriter&, const RVBand*);
    void writeObjects(ElementWriter&, const BandOnRow&, int bandHeight);
    bool canGrow(const RVBand&) const;
    void writeObject(ElementWriter&, const PlacedObject&, const BandOnRow&);
    void writeContent(ElementWriter&, const PlacedObject&, const BandOnRow&);
    void writeShape(ElementWriter&, const RVRectGob&, const Rect&);
    void writeLine(ElementWriter&, const RVLineGob&, const Rect&);
    void writeGroupBox(ElementWriter&, const RVGroupBoxGob&, const Rect&);
    void openWithLook(ElementWriter&, std::u16string_view element);

    PageWork& work_;
    RVInstance& instance_;
    RVPaintContext context_;
    RVSlidingObject places_;
    const RVPaintAccentHelper borders_;
    RepeatedValues repeated_;
    ObjectWriter objects_;
    std::span<const PlacedObject> bandObjects_;
    std::u16string look_;
    int width_ = 0;
};

}  // namespace rowvane
