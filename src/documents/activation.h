#pragma once

#include "documents/shown_documents.h"
#include "platform/result.h"
#include "platform/window/window.h"

namespace rowvane {

// Messages that a control posts to itself. documentChanged: the contents of a document have changed (lParam
// is its handle). documentEnds: try again to end the editing of a document (lParam is the window to close
// afterwards).
inline constexpr unsigned documentChanged = 1352, documentEnds = 1360;

// Starts editing the document that an object shows in a row, with the host program's server for such
// documents. `place` is its position in the control's window. An empty cell gets a new document.
Status activateDocument(RVInstance&, RVDocumentGob&, std::int32_t row, const Rect& place);

// Ends the editing. Returns 1 if no document is being edited any more. Returns 0 if none was, or if the
// document can't end now. With AskAgain::Yes, the control then tries again later, and closes the window
// afterwards.
enum class AskAgain : bool { No, Yes };
int endActivation(RVInstance&, AskAgain, WindowHandle toClose = {});

// Notifies the active document of changes of the window that contains its control.
void resizeActive(RVInstance&);
void showBarsOfActive(RVInstance&, bool shown);

// Returns the window that provides space for the toolbars of a document: the parent, or the top-level window.
WindowHandle frameWindow(const RVInstance&);

// Handles a notification or request of a document, see RVDocumentNoticeCode.
int answerNotice(const FoundDocument&, RVDocumentNotice&);

}  // namespace rowvane
