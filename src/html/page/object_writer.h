#pragma once

#include <string>

#include "html/cell_content.h"

namespace rowvane {

class ElementWriter;
class RVButtonGob;
class RVGob;
class RVGraphGob;
class RVInstance;
class RVRectGob;
struct PageSettings;
struct PageWork;

// Writes what stands in the element of an object, whether that is a cell of a table or has a place of its
// own.
class ObjectWriter {
 public:
    explicit ObjectWriter(PageWork& work) : work_(work) {}

    // For the evaluation row. The element around it has the look of the content.
    void write(ElementWriter&, RVGob&, const CellContent&);

 private:
    void writeText(ElementWriter&, const RVGob&, const CellContent&);
    void writePicture(ElementWriter&, const RVGob&, const CellContent&);
    // Of this report or one inside it, in the place of an object.
    void writeGraph(ElementWriter&, RVInstance&, RVGraphGob&, const RVGob& place);
    void writeButton(ElementWriter&, const RVButtonGob&, const CellContent&);
    void writeReport(ElementWriter&, RVGob&);

    PageWork& work_;
};

// Declarations for the element of an object: font, colours, alignment, border.
std::u16string lookOf(const PageSettings&, const CellLook&);
// The lines of a hatched brush, as an image over the colour of the shape; empty for other brushes.
std::u16string hatchOf(const RVInstance&, const RVRectGob&);
// The report inside that an object shows on the evaluation row; null when it has no rows.
RVInstance* reportShown(RVInstance&, RVGob&);
// The graph that pages show instead of the rows of a report inside; null when they show these.
RVGraphGob* graphInPlaceOf(const RVInstance& inside);
// Whether the page has such an object, and people see it on the evaluation row.
bool isOnPage(const PageWork&, const RVGob&);

}  // namespace rowvane
