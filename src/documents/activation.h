#pragma once

#include "documents/shown_documents.h"
#include "platform/result.h"
#include "platform/window/window.h"

namespace rowvane {

// Messages that a control sends itself: the contents of a document have changed (lParam: its handle), and a
// document that couldn't end is to be asked again (lParam: the window that waits to be closed).
inline constexpr unsigned documentChanged = 1352, documentEnds = 1360;

// Lets people edit what an object shows on a row, at this place in the control's window, with the program to
// which it belongs. In an empty cell a new document is made.
Status activateDocument(RVInstance&, RVDocumentGob&, std::int32_t row, const Rect& place);

// Ends that. 1 when nobody edits any more, 0 when there was nothing to end or the document can't end now:
// then it is asked again later, and the window is closed afterwards.
enum class AskAgain : bool { No, Yes };
int endActivation(RVInstance&, AskAgain, WindowHandle toClose = {});

// Shows the active document what became of the window around its control.
void resizeActive(RVInstance&);
void showBarsOfActive(RVInstance&, bool shown);

// The window that makes room for the bars of a document: the parent, or the outermost one.
WindowHandle frameWindow(const RVInstance&);

// A document tells its control something or asks for it, see RVDocumentNoticeCode.
int answerNotice(const FoundDocument&, RVDocumentNotice&);

}  // namespace rowvane
