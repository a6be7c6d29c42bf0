#include <algorithm>
#include <utility>
#include <vector>

#include "control/control.h"
#include "control/ink_edit.h"
#include "core/instance.h"
#include "host/api_frame.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"

// The pending edit.

using namespace rowvane;

namespace {

// Calls `work` with the editor over the current cell. Returns RV_ERR_FAILED if there is none.
template <typename Work>
auto withEditor(RVHandle handle, Work work) {
    using Answer = std::invoke_result_t<Work, WindowHandle>;
    return withControl(handle, [=](RVInstance& instance) -> Answer {
        RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
        if (!control) return refusal<Answer>(RV_ERR_FAILED);
        control->placeEditor();
        control->editor().placeForProgram();
        const WindowHandle editor = control->editor().window();
        return isWindow(editor) ? work(editor) : refusal<Answer>(RV_ERR_FAILED);
    });
}
template <typename Work>
int32_t numberOf(RVHandle handle, Work work) {
    return std::max(withEditor(handle, [=](WindowHandle editor) -> int32_t { return work(editor); }),
                    int32_t{RV_ERR_FAILED});
}

struct Selection {
    std::uint32_t start = 0, end = 0;
    int32_t length() const { return static_cast<int32_t>(end - start); }
};
Selection selectionOf(WindowHandle editor) {
    Selection selection;
    sendMessage(editor, EM_GETSEL, reinterpret_cast<WParam>(&selection.start),
                reinterpret_cast<LParam>(&selection.end));
    return selection;
}
void select(WindowHandle editor, std::uint32_t start, std::uint32_t end) {
    sendMessage(editor, EM_SETSEL, start, end);
    sendMessage(editor, EM_SCROLLCARET);
}

int32_t withSelection(RVHandle control, unsigned message) {
    return numberOf(control, [=](WindowHandle editor) {
        const Selection selection = selectionOf(editor);
        sendMessage(editor, message);
        return selection.length();
    });
}

}  // namespace

int32_t RV_Clear(RVHandle control) {
    return withSelection(control, WM_CLEAR);
}
int32_t RV_Copy(RVHandle control) {
    return withSelection(control, WM_COPY);
}
int32_t RV_Cut(RVHandle control) {
    return withSelection(control, WM_CUT);
}

int32_t RV_Paste(RVHandle control) {
    return numberOf(control, [](WindowHandle editor) {
        const Selection before = selectionOf(editor);
        sendMessage(editor, WM_PASTE);
        return static_cast<int32_t>(selectionOf(editor).start - before.start);
    });
}

int32_t RV_ReplaceText(RVHandle control, const char16_t* text) {
    if (!text) return RV_ERR_FAILED;
    return numberOf(control, [=](WindowHandle editor) {
        const WindowHandle window = parentOf(editor);
        sendMessage(editor, EM_REPLACESEL, 0, reinterpret_cast<LParam>(text));
        sendMessage(editor, EM_SETMODIFY, 1);
        invalidateWindow(window, Erase::Yes);
        return static_cast<int32_t>(textOf(text).size());
    });
}

int32_t RV_Undo(RVHandle control) {
    return numberOf(control, [](WindowHandle editor) {
        if (!sendMessage(editor, EM_CANUNDO)) return int32_t{RV_ERR_FAILED};
        sendMessage(editor, EM_UNDO);
        return int32_t{1};
    });
}
int32_t RV_CanUndo(RVHandle control) {
    return std::max(
        numberOf(control, [](WindowHandle editor) { return sendMessage(editor, EM_CANUNDO) != 0; }), 0);
}

int32_t RV_SelectText(RVHandle control, int32_t start, int32_t length) {
    return numberOf(control, [=](WindowHandle editor) {
        const auto first = static_cast<std::uint32_t>(std::max(start, 1) - 1);
        select(editor, first, first + static_cast<std::uint32_t>(std::max(length, 0)));
        return selectionOf(editor).length();
    });
}

char16_t* RV_SelectedText(RVHandle control) {
    return withEditor(control, [](WindowHandle editor) {
        const std::u16string text = windowText(editor);
        const Selection selection = selectionOf(editor);
        const std::size_t start = std::min<std::size_t>(selection.start, text.size());
        return handOut(std::u16string_view(text).substr(start, selection.end - selection.start));
    });
}
int32_t RV_SelectedLength(RVHandle control) {
    return numberOf(control, [](WindowHandle editor) { return selectionOf(editor).length(); });
}
int32_t RV_SelectedStart(RVHandle control) {
    return numberOf(control,
                    [](WindowHandle editor) { return static_cast<int32_t>(selectionOf(editor).start) + 1; });
}
int32_t RV_Position(RVHandle control) {
    return RV_SelectedStart(control);
}

// --- Lines

namespace {

constexpr WParam lineOfCaret = static_cast<WParam>(-1);

int32_t currentLine(WindowHandle editor) {
    return static_cast<int32_t>(sendMessage(editor, EM_LINEFROMCHAR, lineOfCaret));
}

}  // namespace

int32_t RV_SelectedLine(RVHandle control) {
    return numberOf(control, [](WindowHandle editor) { return currentLine(editor) + 1; });
}

char16_t* RV_TextLine(RVHandle control) {
    return withEditor(control, [](WindowHandle editor) {
        const std::uint32_t start = selectionOf(editor).start;
        select(editor, start, start);
        const auto length = static_cast<std::size_t>(sendMessage(editor, EM_LINELENGTH, lineOfCaret));
        std::vector<char16_t> line(length + 1);  // the first character specifies the size for the editor
        line[0] = static_cast<char16_t>(std::min<std::size_t>(line.size(), UINT16_MAX));
        const LResult copied = sendMessage(editor, EM_GETLINE, static_cast<WParam>(currentLine(editor)),
                                           reinterpret_cast<LParam>(line.data()));
        return handOut({line.data(), static_cast<std::size_t>(copied)});
    });
}

int32_t RV_LineCount(RVHandle control) {
    return numberOf(control, [](WindowHandle editor) {
        const bool isEmpty = sendMessage(editor, WM_GETTEXTLENGTH) == 0;
        return isEmpty ? 0 : static_cast<int32_t>(sendMessage(editor, EM_GETLINECOUNT));
    });
}

int32_t RV_Scroll(RVHandle control, int32_t lines) {
    return numberOf(control, [=](WindowHandle editor) {
        if (!(windowStyle(editor) & ES_MULTILINE)) return int32_t{RV_ERR_FAILED};
        sendMessage(editor, EM_LINESCROLL, 0, lines);
        return static_cast<int32_t>(sendMessage(editor, EM_GETFIRSTVISIBLELINE)) + 1;
    });
}

// --- Handwriting

int32_t rvSetInkControl(const RVInkControl* control) {
    return guarded([=] { return InkEdit::use(control) ? 0 : int{RV_ERR_HANDLE}; });
}

int32_t rvInkRecognized(RVHandle window) {
    return withControl(window, [](RVInstance& instance) {
        RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
        return control && control->editor().takeWriting() ? 0 : int{RV_ERR_FAILED};
    });
}
