/*
 * Holds the dialogs as constant tables and looks them up by number. Each array lists the controls
 * of one dialog or page, and `templates` joins it with a number, a caption and a size.
 * createDialog and addDialogControls turn an entry into windows. The ids are the link to the
 * dialog procedures, and the order of the entries counts too, because a label's access key leads
 * to the control that follows it.
 */
#include "platform/window/dialogs.h"
#include "platform/window/window_messages.h"

// The dialogs of the library. All texts have the 8-point dialog font. Controls with negative ids are texts
// that no code accesses.
namespace rowvane {

namespace {

using enum DialogControl::Kind;

// DialogWindow::add supplies WS_CHILD and WS_VISIBLE, so they are left out here. WS_TABSTOP is
// what lets Tab reach a control.
constexpr std::uint32_t button = BS_PUSHBUTTON | WS_TABSTOP;
// defaultButton finds the button for Enter by this style and takes the first one, so a dialog
// needs only one.
constexpr std::uint32_t okButton = BS_DEFPUSHBUTTON | WS_TABSTOP;
constexpr std::uint32_t checkBox = BS_AUTOCHECKBOX | WS_TABSTOP;
constexpr std::uint32_t field = ES_AUTOHSCROLL | ES_MIDDLE | WS_BORDER | WS_TABSTOP;
// ES_WANTRETURN lets Enter start a new line here. Without it, Enter in a dialog goes to the
// default button.
constexpr std::uint32_t textField =
    ES_MULTILINE | ES_WANTRETURN | ES_AUTOVSCROLL | WS_VSCROLL | WS_BORDER | WS_TABSTOP;
// LBS_NOTIFY makes the list report selections and double-clicks to its parent. Without it, the
// dialog procedure wouldn't hear of them.
constexpr std::uint32_t list = LBS_NOTIFY | WS_VSCROLL | WS_BORDER | WS_TABSTOP;
constexpr std::uint32_t report = WS_BORDER | WS_VSCROLL | WS_TABSTOP;

// Cancel is the only button and has the default style, so Enter leads to command 2 just as Escape
// does. It is centered: (160 - 40) / 2 = 60.
constexpr DialogControl printCancel[] = {
    {Static, 146, u"", 0, 7, 10, 146, 20},
    {Button, 2, u"Cancel", okButton, 60, 38, 40, 14},
};

// The functions are sorted by LBS_SORT, while the columns keep the order in which they are added.
// The ids of the operator buttons don't follow the layout: `<=` is 110 and `>=` is 109, so a
// position can't be computed from an id.
constexpr DialogControl filter[] = {
    {Edit, 103, u"", textField, 7, 7, 286, 87},
    {Button, 1, u"OK", okButton, 300, 9, 40, 14},
    {Button, 2, u"Cancel", button, 300, 28, 40, 14},
    {Button, 104, u"&Verify", button, 300, 48, 40, 14},
    {Button, 114, u"&Help", button, 300, 68, 40, 14},
    {Button, 107, u"<", button, 6, 111, 14, 14},
    {Button, 108, u">", button, 26, 111, 14, 14},
    {Button, 110, u"<=", button, 6, 136, 14, 14},
    {Button, 109, u">=", button, 26, 136, 14, 14},
    {Button, 112, u"(", button, 6, 161, 14, 14},
    {Button, 113, u")", button, 26, 161, 14, 14},
    {Static, -1, u"Functions:", 0, 50, 99, 45, 9},
    {ListBox, 105, u"", list | LBS_SORT, 50, 111, 90, 65},
    {Static, -1, u"Columns:", 0, 153, 99, 45, 10},
    {ListBox, 106, u"", list, 153, 111, 190, 65},
};

// Four rows of five controls each, with consecutive ids. A row, counted from 0, starts at id 110 +
// 5 * row, and its texts are at y 27 + 16 * row. Row 2 therefore has the ids 120 to 124, its texts
// at y 59 and its field 2 units higher, at 57. The scroll bar spans all four fields, from y 25 to
// 85.
constexpr DialogControl retrievalArguments[] = {
    {Button, 132, u"Argument", BS_GROUPBOX, 5, 3, 312, 92},
    {Static, -1, u"Position", 0, 17, 14, 32, 9},
    {Static, -1, u"Name", 0, 57, 14, 60, 9},
    {Static, -1, u"Type", 0, 130, 14, 60, 9},
    {Static, -1, u"Value", 0, 196, 14, 60, 9},
    {Static, 110, u"", 0, 9, 27, 10, 10},
    {Static, 111, u"", ES_RIGHT, 20, 27, 20, 10},
    {Static, 112, u"", 0, 57, 27, 68, 10},
    {Static, 113, u"", 0, 130, 27, 62, 10},
    {Edit, 114, u"", field, 196, 25, 104, 12},
    {Static, 115, u"", 0, 9, 43, 10, 10},
    {Static, 116, u"", ES_RIGHT, 20, 43, 20, 10},
    {Static, 117, u"", 0, 57, 43, 68, 10},
    {Static, 118, u"", 0, 130, 43, 62, 10},
    {Edit, 119, u"", field, 196, 41, 104, 12},
    {Static, 120, u"", 0, 9, 59, 10, 10},
    {Static, 121, u"", ES_RIGHT, 20, 59, 20, 10},
    {Static, 122, u"", 0, 57, 59, 68, 10},
    {Static, 123, u"", 0, 130, 59, 62, 10},
    {Edit, 124, u"", field, 196, 57, 104, 12},
    {Static, 125, u"", 0, 9, 75, 10, 10},
    {Static, 126, u"", ES_RIGHT, 20, 75, 20, 10},
    {Static, 127, u"", 0, 57, 75, 68, 10},
    {Static, 128, u"", 0, 130, 75, 62, 10},
    {Edit, 129, u"", field, 196, 73, 104, 12},
    {Button, 1, u"OK", okButton, 324, 9, 46, 14},
    {Button, 2, u"Cancel", button, 324, 28, 46, 14},
    {Button, 133, u"Cancel All", button, 324, 48, 46, 14},
    {Button, 131, u"&Help", button, 324, 68, 46, 14},
    {ScrollBar, 130, u"", SBS_VERT, 303, 25, 11, 60},
};

// The field and the text cover the same rectangle, and both are created visible, so one must be
// hidden for the other to be seen alone. The field can scroll a long message, and ES_READONLY
// still allows its text to be selected.
constexpr DialogControl error[] = {
    {Edit, 110, u"", textField | ES_READONLY, 7, 7, 246, 74},
    {Static, 111, u"", 0, 7, 7, 246, 74},
    {Button, 1, u"OK", okButton, 110, 88, 40, 14},
};

constexpr DialogControl sort[] = {
    {Static, 113, u"1) Drag and Drop items.", 0, 7, 5, 200, 9},
    {Static, 114, u"2) Double-click column to edit expression.", 0, 7, 15, 200, 9},
    {Static, -1, u"Source Data", 0, 7, 29, 100, 9},
    {Report, 112, u"typ(crosstab)", report, 7, 40, 130, 110},
    {Static, -1, u"Columns", 0, 145, 29, 80, 9},
    {Static, -1, u"Ascending", 0, 240, 29, 45, 9},
    {Report, 111, u"typ(sort_expr)", report, 145, 40, 145, 110},
    {Button, 1, u"OK", okButton, 298, 9, 40, 14},
    {Button, 2, u"Cancel", button, 298, 28, 40, 14},
    {Button, 116, u"&Help", button, 298, 48, 40, 14},
};

constexpr DialogControl criteria[] = {
    {Static, -1, u"Column:", 0, 5, 8, 32, 9},
    {Static, -1, u"Criteria:", 0, 5, 20, 32, 9},
    {Static, -1, u"Or:", 0, 5, 33, 32, 9},
    {Static, 110, u"", SS_BLACKFRAME, 40, 7, 258, 130},
    {Button, 1, u"OK", okButton, 305, 9, 40, 14},
    {Button, 2, u"Cancel", button, 305, 28, 40, 14},
    {Button, 112, u"&Help", button, 305, 48, 40, 14},
};

// The layout is that of `filter`, but the ids are different: 114 is Help there and the plus button
// here, and 112 is `(` there and the column list here. Code for one dialog therefore can't be
// reused for the other without translating the ids.
constexpr DialogControl expression[] = {
    {Static, -1, u"&Expression:", 0, 7, 6, 286, 12},
    {Edit, 110, u"", textField, 7, 24, 286, 70},
    {Button, 1, u"OK", okButton, 300, 9, 40, 14},
    {Button, 2, u"Cancel", button, 300, 28, 40, 14},
    {Button, 111, u"&Verify", button, 300, 48, 40, 14},
    {Button, 122, u"&Help", button, 300, 68, 40, 14},
    {Static, -1, u"Functions:", 0, 50, 99, 45, 9},
    {ListBox, 113, u"", list | LBS_SORT, 50, 111, 90, 65},
    {Static, -1, u"Columns:", 0, 153, 99, 45, 10},
    {ListBox, 112, u"", list | WS_HSCROLL, 153, 111, 190, 65},
    {Button, 114, u"+", button, 6, 111, 14, 14},
    {Button, 115, u"-", button, 26, 111, 14, 14},
    {Button, 117, u"*", button, 6, 136, 14, 14},
    {Button, 118, u"/", button, 26, 136, 14, 14},
    {Button, 116, u"(", button, 6, 161, 14, 14},
    {Button, 119, u")", button, 26, 161, 14, 14},
};

// The reports for columns, rows and values are arranged like a crosstab: the columns above the
// values, the rows to their left. The check box starts disabled, and until it is enabled, neither
// Tab nor its access key reaches it.
constexpr DialogControl crosstab[] = {
    {Static, 115, u"1) Click and Drag items", 0, 7, 5, 200, 9},
    {Static, 116, u"2) Drop over COLUMNS, ROWS, or VALUES", 0, 7, 15, 200, 9},
    {Static, 117, u"3) Double-click to edit item", 0, 7, 25, 200, 9},
    {Static, -1, u"Source Data", 0, 7, 38, 80, 9},
    {Report, 114, u"typ(crosstab)", report, 7, 49, 90, 120},
    {Static, -1, u"Columns", 0, 203, 38, 80, 9},
    {Report, 111, u"typ(crosstab)", report, 203, 49, 90, 50},
    {Static, -1, u"Rows", 0, 105, 108, 80, 9},
    {Report, 112, u"typ(crosstab)", report, 105, 119, 90, 50},
    {Static, -1, u"Values", 0, 203, 108, 80, 9},
    {Report, 113, u"typ(crosstab)", report, 203, 119, 90, 50},
    {Button, 118, u"&Rebuild columns at runtime", checkBox | WS_DISABLED, 7, 174, 150, 10},
    {Button, 1, u"OK", okButton, 300, 9, 40, 14},
    {Button, 2, u"Cancel", button, 300, 28, 40, 14},
    {Button, 110, u"&Help", button, 300, 48, 40, 14},
};

// WS_GROUP on 3112 starts the group of radio buttons and WS_GROUP on 3115 ends it, so that
// choosing one of the three clears the other two. Only 3112 has WS_TABSTOP, but collectStops also
// lists another radio button while it has the focus. The ids 3112 to 3114 must stay consecutive to
// serve as a range for checkRadioButton.
constexpr DialogControl print[] = {
    {Static, -1, u"Printer:", 0, 7, 9, 40, 9},
    {Static, 3110, u"", 0, 50, 9, 170, 9},
    {Static, -1, u"Copies:", 0, 7, 25, 40, 9},
    {Edit, 3111, u"", field, 50, 23, 40, 12},
    {Button, -1, u"Page Range", BS_GROUPBOX, 7, 42, 215, 86},
    {Button, 3112, u"&All", BS_AUTORADIOBUTTON | WS_GROUP | WS_TABSTOP, 14, 54, 80, 10},
    {Button, 3113, u"Curr&ent Page", BS_AUTORADIOBUTTON, 14, 67, 80, 10},
    {Button, 3114, u"Pa&ges:", BS_AUTORADIOBUTTON, 14, 80, 40, 10},
    {Edit, 3115, u"", field | WS_GROUP, 58, 79, 156, 12},
    {Static, -1, u"Enter page numbers and/or page ranges separated by commas. For example, 2,5,8-10 ", 0, 14,
     97, 200, 24},
    {Static, -1, u"P&rint:", 0, 7, 136, 40, 9},
    {ComboBox, 3116, u"", CBS_DROPDOWNLIST | WS_TABSTOP, 50, 134, 172, 12},
    {Button, 1, u"OK", okButton, 230, 9, 46, 14},
    {Button, 2, u"Cancel", button, 230, 28, 46, 14},
    {Button, 3117, u"Prin&ter...", button, 230, 48, 46, 14},
    {Button, 3119, u"Print to Fi&le", checkBox, 230, 80, 70, 10},
    {Button, 3120, u"Collate Cop&ies", checkBox, 230, 95, 70, 10},
};

constexpr std::uint32_t combo = CBS_DROPDOWNLIST | WS_TABSTOP;
// The parent draws the items of these lists, which are used for line styles and colors.
constexpr std::uint32_t drawnCombo = combo | CBS_OWNERDRAW;
constexpr std::uint32_t typedCombo = CBS_DROPDOWN | WS_TABSTOP;

// The pages are shown between the tabs and the buttons.
constexpr DialogControl propertySheet[] = {
    {Tabs, 12320, u"", WS_TABSTOP, 7, 6, 440, 14},
    {Button, 1, u"OK", okButton, 219, 244, 54, 14},
    {Button, 2, u"Cancel", button, 277, 244, 54, 14},
    {Button, 12321, u"&Apply", button | WS_DISABLED, 335, 244, 54, 14},
    {Button, 9, u"&Help", button, 393, 244, 54, 14},
};

// Each of the three scroll bars at x 422 touches the right edge of a field (400 + 22) and has the
// same height, so the pair looks like a number field with arrows. The scroll bars lack WS_TABSTOP,
// so Tab skips them, but the access key of a label right before one still reaches it, for example
// from Elevation to 1614.
constexpr DialogControl graphPage[] = {
    {Static, -1, u"Graph T&ype", 0, 8, 7, 100, 9},
    {ListBox, 1557, u"", LBS_NOTIFY | LBS_OWNERDRAW | WS_BORDER | WS_TABSTOP, 8, 18, 194, 193},
    {Static, 1547, u"", 0, 210, 18, 138, 98},
    {Static, -1, u"&Elevation", 0, 354, 7, 34, 9},
    {ScrollBar, 1614, u"", SBS_VERT, 364, 18, 11, 98},
    {Static, -1, u"&Perspective", 0, 391, 7, 42, 9},
    {ScrollBar, 1616, u"", SBS_VERT, 405, 18, 11, 98},
    {Static, -1, u"&Rotation", 0, 210, 122, 34, 9},
    {ScrollBar, 1615, u"", 0, 246, 121, 102, 10},
    {Static, -1, u"&Title:", 0, 210, 142, 58, 9},
    {Edit, 1529, u"", field, 270, 140, 162, 12},
    {Static, -1, u"&Series Sort:", 0, 210, 160, 58, 9},
    {ComboBox, 1554, u"", combo, 270, 158, 50, 12},
    {Static, -1, u"&Category Sort:", 0, 210, 178, 58, 9},
    {ComboBox, 1555, u"", combo, 270, 176, 50, 12},
    {Static, 1560, u"&Legend Location:", 0, 210, 196, 60, 9},
    {ComboBox, 1517, u"", combo, 270, 194, 50, 12},
    {Static, -1, u"&Overlap (% of width):", 0, 326, 160, 74, 9},
    {Edit, 1527, u"", field, 400, 158, 22, 12},
    {ScrollBar, 1558, u"", SBS_VERT, 422, 158, 10, 12},
    {Static, -1, u"Spacin&g (% of width):", 0, 326, 178, 74, 9},
    {Edit, 1528, u"", field, 400, 176, 22, 12},
    {ScrollBar, 1559, u"", SBS_VERT, 422, 176, 10, 12},
    {Static, -1, u"&Depth (% width):", 0, 326, 196, 74, 9},
    {Edit, 1619, u"", field, 400, 194, 22, 12},
    {ScrollBar, 1622, u"", SBS_VERT, 422, 194, 10, 12},
};

// No access key occurs twice on this page, because pressAccessKey stops at the first control that
// matches. That is why equal labels use different letters: Number has M in the major and B in the
// minor divisions, Ticks has K and C, and Grid has G and I. The label of Round Maximum To leads to
// the field 1717, not to the combo box beside it.
constexpr DialogControl axisPage[] = {
    {Static, -1, u"&Label:", 0, 8, 11, 30, 9},
    {Edit, 1710, u"", field, 90, 9, 342, 12},
    {Button, -1, u"Scale", BS_GROUPBOX, 8, 26, 206, 106},
    {Button, 1712, u"A&utoscale", checkBox, 90, 37, 90, 10},
    {Static, -1, u"Data &Type:", 0, 16, 53, 64, 9},
    {ComboBox, 1796, u"", combo, 90, 51, 114, 12},
    {Static, -1, u"&Scale:", 0, 16, 69, 64, 9},
    {ComboBox, 1713, u"", combo, 90, 67, 114, 12},
    {Static, -1, u"Mi&nimum:", 0, 16, 85, 64, 9},
    {Edit, 1716, u"", field, 90, 83, 114, 12},
    {Static, -1, u"Ma&ximum:", 0, 16, 101, 64, 9},
    {Edit, 1715, u"", field, 90, 99, 114, 12},
    {Static, -1, u"&Round Maximum To:", 0, 16, 117, 72, 9},
    {Edit, 1717, u"", field, 90, 115, 46, 12},
    {ComboBox, 1795, u"", combo, 140, 115, 64, 12},
    {Button, -1, u"Line Style", BS_GROUPBOX, 8, 136, 206, 74},
    {Static, -1, u"&Primary:", 0, 16, 149, 34, 9},
    {ComboBox, 1741, u"", drawnCombo, 52, 147, 52, 12},
    {Static, -1, u"Secondar&y:", 0, 112, 149, 40, 9},
    {ComboBox, 1742, u"", drawnCombo, 154, 147, 50, 12},
    {Static, -1, u"&Origin:", 0, 16, 167, 34, 9},
    {ComboBox, 1744, u"", drawnCombo, 52, 165, 52, 12},
    {Static, -1, u"&Frame:", 0, 112, 167, 40, 9},
    {ComboBox, 1743, u"", drawnCombo, 154, 165, 50, 12},
    {Button, 1745, u"Shade Back &Edge", checkBox, 52, 186, 100, 10},
    {Button, -1, u"Major Divisions", BS_GROUPBOX, 222, 26, 210, 106},
    {Static, -1, u"Nu&mber:", 0, 230, 39, 60, 9},
    {Edit, 1721, u"", field, 296, 37, 40, 12},
    {Static, -1, u"Tic&ks:", 0, 230, 57, 60, 9},
    {ComboBox, 1722, u"", combo, 296, 55, 126, 12},
    {Static, -1, u"&Grid:", 0, 230, 75, 60, 9},
    {ComboBox, 1724, u"", drawnCombo, 296, 73, 126, 12},
    {Static, -1, u"&Drop Lines:", 0, 230, 93, 60, 9},
    {ComboBox, 1723, u"", drawnCombo, 296, 91, 126, 12},
    {Static, -1, u"Label E&very:", 0, 230, 111, 60, 9},
    {Edit, 1797, u"", field, 296, 109, 40, 12},
    {Button, -1, u"Minor Divisions", BS_GROUPBOX, 222, 136, 210, 74},
    {Static, -1, u"Num&ber:", 0, 230, 149, 60, 9},
    {Edit, 1731, u"", field, 296, 147, 40, 12},
    {Static, -1, u"Ti&cks:", 0, 230, 167, 60, 9},
    {ComboBox, 1732, u"", combo, 296, 165, 126, 12},
    {Static, -1, u"Gr&id:", 0, 230, 185, 60, 9},
    {ComboBox, 1734, u"", drawnCombo, 296, 183, 126, 12},
};

// The group box 1930 frames the text 1916, which keeps 6 units of distance on both sides: it
// starts at 332 + 6 = 338 and ends at 338 + 88 = 426, and the frame ends at 432.
constexpr DialogControl textPage[] = {
    {Static, -1, u"&Text Object:", 0, 8, 7, 100, 9},
    {ListBox, 1921, u"", LBS_NOTIFY | WS_BORDER | WS_TABSTOP, 8, 18, 100, 96},
    {Static, -1, u"Fo&nt:", 0, 116, 7, 100, 9},
    {ComboBox, 1923, u"", combo, 116, 18, 100, 12},
    {Static, -1, u"Font St&yle:", 0, 224, 7, 100, 9},
    {ComboBox, 1924, u"", combo, 224, 18, 100, 12},
    {Static, 1928, u"&Height", 0, 332, 7, 44, 9},
    {ComboBox, 1925, u"", typedCombo, 332, 18, 42, 12},
    {Button, 1914, u"Auto&size", checkBox, 382, 19, 50, 10},
    {Static, -1, u"A&lignment:", 0, 116, 35, 100, 9},
    {ComboBox, 1912, u"", combo, 116, 46, 100, 12},
    {Static, -1, u"&Rotation:", 0, 224, 35, 100, 9},
    {ComboBox, 1913, u"", combo, 224, 46, 100, 12},
    {Button, 1929, u"&Underline", checkBox, 382, 35, 50, 10},
    {Static, -1, u"Text &Color:", 0, 116, 63, 100, 9},
    {ComboBox, 1910, u"", drawnCombo, 116, 74, 100, 12},
    {Static, -1, u"&Background Color:", 0, 224, 63, 100, 9},
    {ComboBox, 1911, u"", drawnCombo, 224, 74, 100, 12},
    {Static, -1, u"Display &Expression:", 0, 8, 122, 200, 9},
    {Edit, 1919, u"", field, 8, 133, 264, 12},
    {Button, 1920, u"&More...", button, 278, 132, 46, 14},
    {Static, -1, u"&Display Format:", 0, 8, 152, 200, 9},
    {ComboBox, 1915, u"", typedCombo, 8, 163, 264, 12},
    {Button, 1902, u"&Formats...", button, 278, 162, 46, 14},
    {Button, 1930, u"Sample", BS_GROUPBOX, 332, 50, 100, 160},
    {Static, 1916, u"", 0, 338, 61, 88, 143},
};

// The numbers must be unique, because the search returns the first match. The pages 1500, 1700 and
// 1900 have no caption or size, which suits addDialogControls: it uses only the number and the
// controls. In the property sheet, a page has room from y 20, below the tabs, to the buttons at
// 244, and the controls of the pages need 211 units at most.
constexpr DialogTemplate templates[] = {
    {6, u"", 160, 60, printCancel},
    {7, u"Specify Filter", 350, 181, filter},
    {9, u"Specify Retrieval Arguments", 376, 101, retrievalArguments},
    {11, u"Rowvane Error", 260, 108, error},
    {14, u"Specify Sort Columns", 344, 158, sort},
    {16, u"Specify Retrieval Criteria", 350, 144, criteria},
    {18, u"Modify Expression", 350, 181, expression},
    {19, u"Crosstab Definition", 346, 190, crosstab},
    {1500, u"", 0, 0, graphPage},
    {1700, u"", 0, 0, axisPage},
    {1900, u"", 0, 0, textPage},
    {3502, u"Print", 306, 156, print},
    {3600, u"", 454, 264, propertySheet},
};

}  // namespace

// Returns null for an unknown number. The result points into the static table and stays valid for
// the whole run, so callers neither copy nor free it.
const DialogTemplate* findDialogTemplate(int number) {
    for (const DialogTemplate& entry : templates) {
        if (entry.number == number) return &entry;
    }
    return nullptr;
}

}  // namespace rowvane
