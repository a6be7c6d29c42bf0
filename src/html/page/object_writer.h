#pragma once

#include <string>

#include "html/cell_content.h"

namespace rowvane {

class ElementWriter;
class RVButtonGob;
class RVComputeGob;
class RVGob;
class RVGraphGob;
class RVInstance;
class RVRectGob;
struct PageSettings;
struct PageWork;

// Writes the content of objects. The caller writes the element around it, which is a cell of a table or has a
// position of its own.
class ObjectWriter {
 public:
    explicit ObjectWriter(PageWork& work) : work_(work) {}

    // Writes the content for the evaluation row. The element around it already has the right appearance.
    void write(ElementWriter&, RVGob&, const CellContent&);

 private:
    void writeText(ElementWriter&, const RVGob&, const CellContent&);
    void writePicture(ElementWriter&, const RVGob&, const CellContent&);
    // Writes a graph of this report or of a nested one, in the size of the object `place`.
    void writeGraph(ElementWriter&, RVInstance&, RVGraphGob&, const RVGob& place);
    void writeButton(ElementWriter&, const RVButtonGob&, const CellContent&);
    void writeTextOnPicture(ElementWriter&, const RVButtonGob&, std::u16string_view text,
                            std::u16string_view picture);
    void writeReport(ElementWriter&, RVGob&);

    PageWork& work_;
};

// Returns the declarations for the element of an object: font, colors, alignment, border.
std::u16string lookOf(const PageSettings&, const CellAppearance&);
// Returns the lines of a hatched brush as an image for style sheets, or an empty string for other brushes.
std::u16string hatchOf(const RVInstance&, const RVRectGob&);
// Returns the nested report that an object shows on the evaluation row, or null if the report has no rows.
RVInstance* reportShown(RVInstance&, RVGob&);
// Returns the graph that pages show instead of the rows of a nested report, or null if they show the rows.
RVGraphGob* graphInPlaceOf(const RVInstance& inside);
// Returns whether pages can contain the object, and it is visible on the evaluation row.
bool isOnPage(const PageWork&, const RVGob&);
// Returns whether a computed field is an input, in which a script shows the new result after a change.
bool isComputedInBrowser(const PageWork&, const RVComputeGob&, const CellContent&);
// Returns whether an object is hidden on the evaluation row because its height is 0. Nested reports are
// always as high as their rows.
bool isWithoutHeight(const RVInstance&, const RVGob&);

}  // namespace rowvane
