#include "platform/window/dialogs.h"
#include "platform/window/window_messages.h"

// The library's dialogs. Everything stands in the 8-point dialog font; ids below 0 belong to texts that
// nobody asks for.
namespace rowvane {

namespace {

using enum DialogControl::Kind;

constexpr std::uint32_t button = BS_PUSHBUTTON | WS_TABSTOP;
constexpr std::uint32_t okButton = BS_DEFPUSHBUTTON | WS_TABSTOP;
constexpr std::uint32_t checkBox = BS_AUTOCHECKBOX | WS_TABSTOP;
constexpr std::uint32_t field = ES_AUTOHSCROLL | WS_BORDER | WS_TABSTOP;
constexpr std::uint32_t textField = ES_MULTILINE | ES_AUTOVSCROLL | WS_VSCROLL | WS_BORDER | WS_TABSTOP;
constexpr std::uint32_t list = LBS_NOTIFY | WS_VSCROLL | WS_BORDER | WS_TABSTOP;
constexpr std::uint32_t report = WS_BORDER | WS_VSCROLL | WS_TABSTOP;

constexpr DialogControl printCancel[] = {
    {Static, 146, u"", 0, 7, 10, 146, 20},
    {Button, 2, u"Cancel", okButton, 60, 38, 40, 14},
};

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

constexpr std::uint32_t argumentField = ES_AUTOHSCROLL | WS_BORDER | WS_TABSTOP;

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
    {Edit, 114, u"", argumentField, 196, 25, 104, 12},
    {Static, 115, u"", 0, 9, 43, 10, 10},
    {Static, 116, u"", ES_RIGHT, 20, 43, 20, 10},
    {Static, 117, u"", 0, 57, 43, 68, 10},
    {Static, 118, u"", 0, 130, 43, 62, 10},
    {Edit, 119, u"", argumentField, 196, 41, 104, 12},
    {Static, 120, u"", 0, 9, 59, 10, 10},
    {Static, 121, u"", ES_RIGHT, 20, 59, 20, 10},
    {Static, 122, u"", 0, 57, 59, 68, 10},
    {Static, 123, u"", 0, 130, 59, 62, 10},
    {Edit, 124, u"", argumentField, 196, 57, 104, 12},
    {Static, 125, u"", 0, 9, 75, 10, 10},
    {Static, 126, u"", ES_RIGHT, 20, 75, 20, 10},
    {Static, 127, u"", 0, 57, 75, 68, 10},
    {Static, 128, u"", 0, 130, 75, 62, 10},
    {Edit, 129, u"", argumentField, 196, 73, 104, 12},
    {Button, 1, u"OK", okButton, 324, 9, 46, 14},
    {Button, 2, u"Cancel", button, 324, 28, 46, 14},
    {Button, 133, u"Cancel All", button, 324, 48, 46, 14},
    {Button, 131, u"&Help", button, 324, 68, 46, 14},
    {ScrollBar, 130, u"", SBS_VERT, 303, 25, 11, 60},
};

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

constexpr DialogTemplate templates[] = {
    {6, u"", 160, 60, printCancel},
    {7, u"Specify Filter", 350, 181, filter},
    {9, u"Specify Retrieval Arguments", 376, 101, retrievalArguments},
    {11, u"Rowvane Error", 260, 108, error},
    {14, u"Specify Sort Columns", 344, 158, sort},
    {16, u"Specify Retrieval Criteria", 350, 144, criteria},
    {18, u"Modify Expression", 350, 181, expression},
    {19, u"Crosstab Definition", 346, 190, crosstab},
    {3502, u"Print", 306, 156, print},
};

}  // namespace

const DialogTemplate* findDialogTemplate(int number) {
    for (const DialogTemplate& entry : templates) {
        if (entry.number == number) return &entry;
    }
    return nullptr;
}

}  // namespace rowvane
