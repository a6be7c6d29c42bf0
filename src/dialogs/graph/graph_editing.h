#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "graph/draw/shown_graph.h"
#include "platform/window/dialogs.h"

namespace rowvane {

// The kinds of display formats for the text of a graph.
enum class FormatKind : std::uint8_t {
    Text = 0x50,
    Number = 0x51,
    Date = 0x52,
    Time = 0x53,
    DateTime = 0x54
};

// A graph whose settings the user changes in a property sheet. The pages change a copy. "Apply" copies the
// settings to the graph, which may have been destroyed in the meantime.
class GraphEditing {
 public:
    explicit GraphEditing(ShownGraph& graph);

    BGRGraph* target() const;

    ShownGraph working;
    const Size size;  // the size of the original graph, which determines the font sizes
    // An optional dialog of the host program for display formats. Returns nothing if the user canceled.
    std::function<std::optional<std::u16string>(WindowHandle owner, const std::u16string& format, FormatKind)>
        chooseFormat;
    std::function<void()> applied;

 private:
    std::uint32_t target_;
};

// The pages: the whole graph, its three axes, its text.
inline constexpr int graphPageCount = 5, firstAxisPage = 1, textPage = 4;
// The selector determines the first page. Values up to 3 are pages. Higher values select a text on the last
// page.
int selectorOf(BGRTextKind);
inline int pageOf(int selector) {
    return selector < textPage ? selector : textPage;
}

// The parameter of a page window.
struct GraphPageStart {
    std::shared_ptr<GraphEditing> editing;
    int selector;
};
LResult QFBGraphDefDlgProc(WindowHandle page, unsigned message, WParam, LParam);
LResult QFBGraphAXDlgProc(WindowHandle page, unsigned message, WParam, LParam);
LResult QFBGraphTextDlgProc(WindowHandle page, unsigned message, WParam, LParam);

struct GraphPageKind {
    const char16_t* title;
    int templateNumber;
    DialogProcedure procedure;
};
const GraphPageKind& graphPageKind(int page);

// Shows all pages, beginning with the one that the selector specifies. Returns true if the user pressed OK.
bool bgrPropertySheetRun(WindowHandle owner, std::shared_ptr<GraphEditing>, int selector);

}  // namespace rowvane
