#include "documents/activation.h"

#include "core/expression.h"
#include "core/notify.h"
#include "core/program_structs.h"
#include "core/rows/at_row.h"
#include "data/editing/accept_text.h"
#include "objects/inkpic_gob.h"
#include "objects/tableblob_gob.h"
#include "platform/text/text.h"
#include "platform/window/message_queue.h"
#include "platform/window/update_region.h"

namespace rowvane {

namespace {

WindowHandle windowOf(const RVInstance& instance) {
    return WindowHandle(instance.window);
}

RVRect frameOf(const RVInstance& instance) {
    const Size size = clientSize(frameWindow(instance));
    return {0, 0, size.width, size.height};
}

std::optional<FoundDocument> activeDocument(const RVInstance& instance) {
    return instance.documentState ? findDocument(instance.documentState->active) : std::nullopt;
}

// Creates a document for an empty cell. Returns null if no server can create one.
ProgramDocumentPointer newDocument(const DocumentCell& cell, ShownDocument& shown) {
    auto& [instance, gob, row] = cell;
    const bool isDrawing = gob.kind() == RVGobKind::InkPicture;
    std::u16string className, file;
    if (gob.kind() == RVGobKind::TableBlob) {
        const auto& blob = static_cast<const RVTableBlobGob&>(gob);
        className = rvExprEvalStringAttr(instance, blob.oleClass);
        if (className.empty()) file = rvExprEvalStringAttr(instance, blob.templateFile);
    }
    shown.isBusy = true;
    ProgramDocumentPointer made = makeDocument(instance, isDrawing ? RV_DRAWING : RV_DOCUMENT,
                                               handleOf(instance, shown), className, file);
    shown.program = made;
    if (made) {
        nameDocument(cell, shown);
        configureDocument(cell, *made);
    }
    shown.isBusy = false;
    return made;
}

}  // namespace

WindowHandle frameWindow(const RVInstance& instance) {
    const bool isTop = instance.documentState && instance.documentState->isTop;
    return isTop ? topLevelOf(windowOf(instance)) : parentOf(windowOf(instance));
}

Status activateDocument(RVInstance& instance, RVDocumentGob& gob, std::int32_t row, const Rect& place) {
    const Error nobody{-1, u"No program is registered that could show this document."};
    if (instance.parent) return Error{-1, u"A report inside another one is only shown."};
    const std::uint64_t names = instance.namesGeneration;
    const bool isOle = gob.kind() == RVGobKind::Ole;
    if (!acceptText(instance)) return Error{-1, u"The text in the current cell is refused."};
    if (isOle) notifyHost(instance, RVNotifyCode::OleActivating);
    if (instance.documentState && instance.documentState->active &&
        endActivation(instance, AskAgain::No) == 0)
        return Error{-1, u"The document that is being edited can't end now."};
    // The host program may have changed the definition.
    if (instance.namesGeneration != names) return nobody;

    const AtRow at(instance, row);
    const auto cell = documentCell(instance, gob, row);
    if (!cell) return Error{-1, u"There is no such row."};
    // Without the content, a new document would replace it.
    if (Status came = cell->fetch(); !came) return came;
    ShownDocument& shown = openDocument(*cell);
    ProgramDocumentPointer document = shown.program;
    if (!document && shown.content == 0) document = newDocument(*cell, shown);
    if (!document) return nobody;
    const RVDocumentHandle handle = handleOf(instance, shown);
    if (gob.kind() == RVGobKind::InkPicture)
        if (const std::int32_t mode = static_cast<const RVInkPicGob&>(gob).editMode)
            document->ask(instance, document->server().set, int{RV_INK_EDIT_MODE}, std::intptr_t{mode});
    if (shown.place.isEmpty()) shown.place = place;
    shown.isActive = true;
    instance.documentState->active = handle;
    instance.documentState->control = instance.documentState->window =
        reinterpret_cast<RVHandle>(instance.window);
    const RVRect rect = toProgram(place);
    const bool isActivated = document->call(instance, document->server().activate,
                                            reinterpret_cast<RVHandle>(instance.window), &rect) == 1;
    if (!isActivated) {
        if (const auto found = findDocument(handle)) found->shown.isActive = false;
        instance.documentState->active = nullptr;
        return Error{-1, u"The program of this document can't edit it."};
    }
    invalidateWindow(windowOf(instance), Erase::No);
    return ok();
}

int endActivation(RVInstance& instance, AskAgain askAgain, WindowHandle toClose) {
    if (!instance.documentState || !instance.documentState->active) return 0;
    const RVDocumentHandle handle = instance.documentState->active;
    const auto found = activeDocument(instance);
    if (!found || !found->shown.program) {
        instance.documentState->active = nullptr;
        return 1;
    }
    const ProgramDocumentPointer document = found->shown.program;
    const auto deactivate = document->server().deactivate;
    const int answer = deactivate ? document->call(instance, deactivate) : 1;
    if (answer == 0) {
        if (askAgain == AskAgain::Yes) postMessage(windowOf(instance), documentEnds, 0, toClose.lParam());
        return 0;
    }
    if (answer != 1) return 1;
    if (const auto ended = findDocument(handle)) ended->shown.isActive = false;
    instance.documentState->active = nullptr;
    setFocus(frameWindow(instance));
    return 1;
}

void resizeActive(RVInstance& instance) {
    const auto found = activeDocument(instance);
    if (!found || !found->shown.program) return;
    const ProgramDocumentPointer document = found->shown.program;
    const Size parent = clientSize(parentOf(windowOf(instance)));
    const RVRect frame{0, 0, parent.width, parent.height};
    document->call(instance, document->server().resize, &frame, int{instance.documentState->isTop});
}

void showBarsOfActive(RVInstance& instance, bool shown) {
    const auto found = activeDocument(instance);
    if (!found || !found->shown.program) return;
    const ProgramDocumentPointer document = found->shown.program;
    document->call(instance, document->server().set, int{RV_SET_SHOWS_BARS}, std::intptr_t{shown});
}

// --- Notifications

namespace {

Rect fromParent(const RVInstance& instance, const Rect& place) {
    const Point corner =
        screenToClient(parentOf(windowOf(instance)), clientToScreen(windowOf(instance), {0, 0}));
    return place.movedBy(corner.x, corner.y);
}

// Finds space for toolbars of these widths around the control. If the document fills the whole frame window,
// makes it smaller. Returns 0 if there is enough space, otherwise 1.
int findBorderSpace(const RVInstance& instance, const RVRect& border) {
    const WindowHandle frame = frameWindow(instance);
    const Size room = clientSize(frame);
    const RVOleState& state = *instance.documentState;
    if (state.isTop) {
        moveWindow(WindowHandle(reinterpret_cast<std::uintptr_t>(state.child)), border.left, border.top,
                   room.width - border.left - border.right, room.height - border.top - border.bottom);
        return 0;
    }
    const Size own = clientSize(windowOf(instance));
    const Rect control = fromParent(instance, {0, 0, own.width, own.height});
    return control.left < border.left || control.top < border.top ||
           room.width - control.right < border.right || room.height - control.bottom < border.bottom;
}

// Handles the notifications that all documents can send. Returns nothing for codes that are only valid for
// OLE objects.
std::optional<int> answerAny(const FoundDocument& found, RVDocumentNotice& notice) {
    RVInstance& instance = found.cell.instance;
    const RVGobKind kind = found.cell.gob.kind();
    switch (notice.code) {
        case RV_NOTICE_LOOK_CHANGED:
        case 2:
        case 3:
        case 4:
        case 5:
        case 6:
        case 7:
        case 8:
        case 9:
            if (!found.shown.isBusy) invalidateWindow(windowOf(instance), Erase::No);
            return 0;
        case RV_NOTICE_CONTENTS_CHANGED:
        case RV_NOTICE_INK_CHANGED:
            // The rows must not change while the control is being evaluated.
            if (isInHostCallback(instance))
                postMessage(windowOf(instance), documentChanged, 0,
                            reinterpret_cast<LParam>(handleOf(instance, found.shown)));
            else
                takeContents(found);
            return 0;
        case RV_NOTICE_GET_WINDOW:
            notice.window = reinterpret_cast<RVHandle>(instance.window);
            return 0;
        case RV_NOTICE_IS_THERE:
            notice.value = 1;
            return 0;
        case RV_NOTICE_GET_PARENT:
            if (kind == RVGobKind::Ole) return std::nullopt;
            notice.window = reinterpret_cast<RVHandle>(instance.window);
            return 0;
        case RV_NOTICE_GET_PLACE:
        case RV_NOTICE_GET_PLACE + 1:
            notice.rect = toProgram(found.shown.place);
            return 0;
        default:
            return std::nullopt;
    }
}

}  // namespace

int answerNotice(const FoundDocument& found, RVDocumentNotice& notice) {
    if (const auto answer = answerAny(found, notice)) return *answer;
    RVInstance& instance = found.cell.instance;
    const RVGobKind kind = found.cell.gob.kind();
    RVOleState& state = *instance.documentState;
    switch (notice.code) {
        case RV_NOTICE_ACTIVATED:
            if (kind == RVGobKind::Ole) notifyHost(instance, RVNotifyCode::OleActivated);
            return 0;
        case RV_NOTICE_DEACTIVATE:
            return endActivation(instance, AskAgain::Yes);
        default:
            break;
    }
    if (kind == RVGobKind::TableBlob) return 0;
    switch (notice.code) {
        case RV_NOTICE_EDITED:
            notifyHost(instance, RVNotifyCode::OleUiActivated);
            return 0;
        case RV_NOTICE_SHOWN:
            notice.value = state.shown;
            notifyHost(instance, RVNotifyCode::OleShown);
            return 0;
        case RV_NOTICE_RESIZED:
            state.resized = notice.value;
            notifyHost(instance, RVNotifyCode::OleResized);
            return 0;
        case 60:
        case 61:
        case 62:
        case 63:
            return 1;
        default:
            break;
    }
    if (kind != RVGobKind::Ole) return 0;
    switch (notice.code) {
        case RV_NOTICE_GET_PARENT:
            notice.window = reinterpret_cast<RVHandle>(parentOf(windowOf(instance)).value());
            return 0;
        case RV_NOTICE_GET_FRAME:
            notice.window = reinterpret_cast<RVHandle>(frameWindow(instance).value());
            return 0;
        case RV_NOTICE_GET_CLIP: {
            const Size room = clientSize(parentOf(windowOf(instance)));
            notice.rect = {0, 0, room.width, room.height};
            return 0;
        }
        case RV_NOTICE_GET_IS_TOP:
            notice.value = state.isTop;
            return 0;
        case RV_NOTICE_GET_FRAME_SIZE:
        case RV_NOTICE_GET_FRAME_SIZE + 1:
            notice.rect = frameOf(instance);
            return 0;
        case RV_NOTICE_BORDER_SPACE:
            return findBorderSpace(instance, notice.rect);
        case RV_NOTICE_CAN_ACTIVATE:
        case RV_NOTICE_CAN_ACTIVATE + 2:
            notice.value = !found.cell.gob.sizeToDisplay;
            return 0;
        default:
            return 0;
    }
}

}  // namespace rowvane
