#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "graph/draw/shown_graph.h"
#include "platform/window/dialogs.h"

namespace rowvane {

// Which formats a text can have.
enum class FormatKind : std::uint8_t {
    Text = 0x50,
    Number = 0x51,
    Date = 0x52,
    Time = 0x53,
    DateTime = 0x54
};

// A graph whose settings people change in the pages of a property sheet. They do so on a copy; the graph
// itself, which may be gone by then, gets what they apply.
class GraphEditing {
 public:
    explicit GraphEditing(ShownGraph& graph);

    BGRGraph* target() const;

    ShownGraph working;
    const Size size;  // of the graph itself: its texts follow it
    // A dialog of the program for display formats, that answers another one or none. Not every program has
    // it.
    std::function<std::optional<std::u16string>(WindowHandle owner, const std::u16string& format, FormatKind)>
        chooseFormat;
    std::function<void()> applied;

 private:
    std::uint32_t target_;
};

// The pages: the graph as a whole, its three axes, its texts.
inline constexpr int graphPageCount = 5, firstAxisPage = 1, textPage = 4;
// The pages that say where the editing begins: up to 3 a page, behind it the page of texts with one of them.
int selectorOf(BGRTextKind);
inline int pageOf(int selector) {
    return selector < textPage ? selector : textPage;
}

// What a page is opened with, as the record of its window.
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

// Shows all pages, beginning at a selector. True when people ended it with OK.
bool bgrPropertySheetRun(WindowHandle owner, std::shared_ptr<GraphEditing>, int selector);

}  // namespace rowvane
