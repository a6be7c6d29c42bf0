#pragma once

#include "core/gob.h"
#include "core/owned.h"
#include "objects/shared_attributes.h"

namespace rowvane {

class DropDownReport;  // data/editing/drop_down_report.h

// Determines how a cell is shown and edited. Definitions contain these numbers.
enum class RVEditStyleKind : std::uint8_t {
    Edit = 1,
    DropDownList = 2,
    CheckBox = 4,
    RadioButtons = 8,
    DropDownReport = 16,
    EditMask = 32,
    InkEdit = 64,
};

enum class TextCase : std::uint8_t { Any, Upper, Lower };

// The settings of each edit style. RVColumnGob() initializes them with the defaults for definitions. If
// `modify` changes the edit style of a column, setEditStyle() initializes them.
struct EditStyle {
    bool autoHScroll = false, autoSelect = false, autoVScroll = false, codeTable = false, displayOnly = false,
         hScrollBar = false, nilIsNull = false, password = false, required = false, vScrollBar = false,
         validateCode = false, focusRectangle = false;
    TextCase textCase = TextCase::Any;
    RVAttribute format;
};
struct DropDownListStyle {
    bool allowEdit = false, autoHScroll = false, nilIsNull = false, required = false, showList = false,
         sorted = false, useAsBorder = false, vScrollBar = false;
    TextCase textCase = TextCase::Any;
};
struct CheckBoxStyle {
    bool leftText = false, scale = false, threeD = false;
    std::u16string text, on, off, other;
};
struct RadioButtonsStyle {
    bool leftText = false, scale = false, threeD = false;
    std::int32_t columns = 0;
};
struct DropDownReportStyle {
    bool allowEdit = false, autoHScroll = false, autoRetrieve = false, hScrollBar = false,
         hSplitScroll = false, nilIsNull = false, required = false, showList = false, useAsBorder = false,
         vScrollBar = false;
    TextCase textCase = TextCase::Any;
    std::u16string name, displayColumn, dataColumn;
    std::int32_t percentWidth = 0, lines = 0;
};
struct EditMaskStyle {
    bool autoSkip = false, codeTable = false, calendar = false, readOnly = false, required = false,
         spin = false, useFormat = false, focusRectangle = false, calendarRight = false;
    RVAttribute mask;
    std::int32_t spinIncrement = 0;
    std::u16string spinRange;
    RVColor textColor = 0, titleTextColor = 0, trailingTextColor = 0, backColor = 0,
            titleBackColor = 0;  // of the calendar
    bool operator==(const EditMaskStyle&) const = default;
};
struct InkEditStyle {
    bool autoHScroll = false, autoSelect = false, autoVScroll = false, displayOnly = false,
         hScrollBar = false, nilIsNull = false, required = false, vScrollBar = false, editBar = false,
         useMouse = false, focusRectangle = false, insertAsText = false;
    TextCase textCase = TextCase::Any;
    std::u16string factoid;
    std::int32_t inkMode = 0, recognitionTimer = 0, zoomFactor = 0;
};
struct InkAttributes {
    bool antialiased = true, fitToCurve = false, ignorePressure = false;
    std::int32_t color = 0, height = 0, width = 0, penTip = 0, transparency = 0, rasterOperation = 0;
};

// An object that shows a column of the data source. The user edits the values in it.
class RVColumnGob : public RVGob {
 public:
    RVColumnGob();

    std::u16string_view keyword() const override { return u"column"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    bool read(RVSyntaxContext&) override;
    std::vector<std::u16string_view> neededAttributes() const override {
        return {u"x", u"y", u"width", u"height", u"id"};
    }
    bool complete(RVSyntaxContext&) override;
    int autoHeight(RVInstance&, RVPaintContext&, int row) override;
    int displayWidth(RVInstance&, RVPaintContext&, int row) override;

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;

    int tableColumn() const override { return column; }

    // Changes the edit style, and turns all its settings off. Exceptions are the number of columns of radio
    // buttons, and ddrv.autoretrieve: without the rows of the other report, the cells would show codes.
    void setEditStyle(RVEditStyleKind);

    std::int32_t column = 0;  // of the data source, from 1
    // Returns false for a check box without texts or a drop-down report without a report. Such a column shows
    // its plain values.
    bool isStyleComplete() const;
    // Returns whether the value must never be shown.
    bool isPassword() const { return editStyle == RVEditStyleKind::Edit && edit.password; }

    // The expression of a computed column; the object is then replaced with a computed field.
    RVAttribute compute;
    std::int32_t rowInDetail = 1;                        // which of several rows in one detail band, from 1
    std::int32_t tabSequence = 0;                        // 0: not reached with the tab key
    static constexpr std::int32_t neverReached = 32766;  // has the same meaning as 0
    bool isTabStop() const { return tabSequence > 0 && tabSequence < neverReached; }

    RVAttribute color, alignment, format, protect;
    RVFont font;
    RVBackground background;
    RVHtmlLink htmlLink;
    HtmlValue htmlValue;
    std::u16string accelerator;  // one character
    std::u16string editName;
    bool bitmapName = false;  // the value is the name of a picture
    bool criteriaRequired = false, criteriaOverrideEdit = false, crosstabRepeat = false;
    bool multiLine = false, lineRemove = false;  // for fields in rich text
    bool useInternalLeading = false;

    RVEditStyleKind editStyle = RVEditStyleKind::Edit;
    std::int32_t limit = 0;  // maximum number of characters that the user can type; 0: no limit
    std::int32_t imeMode = 0;
    EditStyle edit;
    DropDownListStyle dropDownList;
    CheckBoxStyle checkBox;
    RadioButtonsStyle radioButtons;
    DropDownReportStyle dropDownReport;
    mutable Owned<DropDownReport> dropDownRows;  // created when a cell needs it
    EditMaskStyle editMask;
    InkEditStyle inkEdit;
    bool hasInk = false;
    InkAttributes ink;

 private:
    void chooseSpinOrCalendar(std::u16string_view changed);
};

// Returns whether the user of a web page can change the column on the evaluation row.
bool isEditableField(const RVInstance&, const RVColumnGob&);
// Returns the first object that shows this column of the data source, or null.
RVColumnGob* findColumnObject(const RVInstance&, int column);

}  // namespace rowvane
