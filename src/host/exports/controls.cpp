#include <algorithm>
#include <atomic>
#include <cstdlib>

#include "control/button_action.h"
#include "control/control_requests.h"
#include "control/window_procedure.h"
#include "core/attributes/units.h"
#include "core/definition/compile.h"
#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/notify.h"
#include "crosstab/crosstab_requests.h"
#include "data/exchange/sharing.h"
#include "data/query/query_mode.h"
#include "data/report_sources.h"
#include "host/api_frame.h"
#include "host/exports/connections.h"
#include "host/exports/controls.h"
#include "host/exports/graph/window.h"
#include "host/exports/host_services.h"
#include "layout/control_setup.h"
#include "layout/page_metrics.h"
#include "platform/text/code_page.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/input.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "saveas/report_page.h"
#include "saveas/save_as.h"

// Creating, calling and destroying controls.

using namespace rowvane;

namespace {

constexpr std::uint32_t commandMessage = 0x111;

// Controls can be used in any thread.
std::atomic<std::int32_t> dataStoreWindows = 1;

int32_t destroy(RVHandle handle) {
    return guarded([=] {
        const WindowHandle graph = isGraphWindow(windowOf(handle)) ? windowOf(handle) : WindowHandle();
        RVInstance* instance = graph ? nullptr : findControl(handle);
        // A nested report is destroyed together with the report around it.
        if (!graph && (!instance || instance->parent)) return 0;
        if (graph) return int{destroyWindow(graph)};
        // Destroying the window also destroys the instance.
        if (instance->window)
            destroyWindow(WindowHandle(instance->window));
        else
            destroyControl(instance);
        return 1;
    });
}

// Returns whether the request changes nothing.
bool isQuery(std::uint32_t message) {
    switch (message) {
        case RV_MSG_CURRENT_ROW:
        case RV_MSG_CURRENT_COLUMN:
        case RV_MSG_ROW_COUNT:
        case RV_MSG_DELETED_COUNT:
        case RV_MSG_FILTERED_COUNT:
        case RV_MSG_MODIFIED_COUNT:
        case RV_MSG_SELECTED_ROW:
        case RV_MSG_IS_SELECTED:
        case RV_MSG_GET_SELECT:
        case RV_MSG_COLUMN_BORDER:
        case RV_MSG_IS_CHILD_NAMED:
        case RV_MSG_TAB_STOPS:
        case RV_MSG_NESTED_ROW_COUNT:
        case RV_MSG_IS_DROP_DOWN:
        case RV_MSG_SYSTEM_CHARACTER:
        case RV_MSG_LAST_BUTTON:
        case RV_MSG_GRAPH:
            return true;
        default:
            return false;
    }
}

// Moves the mouse pointer to the position in a mouse message. The control later asks what is under the
// pointer.
void followMouse(WindowHandle window, std::uint32_t message, std::intptr_t lParam) {
    if (message < WM_MOUSEMOVE || message > WM_MBUTTONDBLCLK) return;
    const auto place = static_cast<std::uintptr_t>(lParam);
    setMousePosition(clientToScreen(window, {lowWord(place), highWord(place)}));
}

// Some functions accept a window, or an instance if the window is null.
RVHandle firstOf(RVHandle window, RVHandle control) {
    return window ? window : control;
}

}  // namespace

bool rowvane::dataStoresGetWindows() {
    return dataStoreWindows != 0;
}

RVHandle rvCompile(const char16_t* definition, char16_t* error, void* host, void*) {
    return guarded([=]() -> RVHandle {
        std::u16string message;
        auto instance =
            rowvane::compileDefinition(textOf(definition), error ? &message : nullptr, servicesOf(host));
        copyError(message, error);
        if (!instance) return nullptr;
        instance->hostContext = reinterpret_cast<std::uintptr_t>(host);
        return handleOf(*instance.release());  // freed by rvFree
    });
}

RVHandle rvCreateWindowEx(uint32_t exStyle, const char16_t* className, const char16_t* title, uint32_t style,
                          int32_t x, int32_t y, int32_t width, int32_t height, RVHandle parent,
                          uintptr_t menu, void*, RVHandle control) {
    return guarded([=]() -> RVHandle {
        if (equalCaseBlind(textOf(className), graphWindowClass()))
            return handleOf(createWindow({.className = graphWindowClass(),
                                          .text = textOf(title),
                                          .style = style,
                                          .exStyle = exStyle,
                                          .x = x,
                                          .y = y,
                                          .width = width,
                                          .height = height,
                                          .parent = windowOf(parent),
                                          .id = static_cast<int>(menu),
                                          .parameter = control}));
        RVInstance* instance = findControl(control);
        if (!instance || instance->window || instance->parent) return nullptr;
        bool rightToLeft = style & RV_STYLE_RIGHT_TO_LEFT;
        if (!rightToLeft && (style & RV_STYLE_DATA_STORE) && !dataStoresGetWindows()) {
            instance->windowStyle = style;
            setUpIfNeeded(*instance);
            return nullptr;
        }
        constexpr std::uint32_t rightToLeftReading = 0x6000, clipped = 0x6000000, splitScrolling = 1,
                                horizontalScrollBar = 0x100000;
        return handleOf(
            createWindow({.className = controlWindowClass(),
                          .text = textOf(title),
                          .style = style | clipped | (style & splitScrolling ? horizontalScrollBar : 0),
                          .exStyle = exStyle | (rightToLeft ? rightToLeftReading : 0),
                          .x = x,
                          .y = y,
                          .width = width,
                          .height = height,
                          .parent = windowOf(parent),
                          .id = static_cast<int>(menu),
                          .parameter = reinterpret_cast<void*>(std::uintptr_t{instance->id})}));
    });
}

RVHandle rvCreateWindow(const char16_t* className, const char16_t* title, uint32_t style, int32_t x,
                        int32_t y, int32_t width, int32_t height, RVHandle parent, uintptr_t menu,
                        void* module, RVHandle control) {
    return rvCreateWindowEx(0, className, title, style, x, y, width, height, parent, menu, module, control);
}

int32_t rvShowWindow(RVHandle window, int32_t show) {
    return guarded([=]() -> int32_t {
        if (!isWindow(windowOf(window))) return RV_ERR_HANDLE;
        showWindow(windowOf(window), show != 0);
        return 0;
    });
}

int32_t rvMoveWindow(RVHandle window, int32_t x, int32_t y, int32_t width, int32_t height) {
    return guarded([=]() -> int32_t {
        if (!isWindow(windowOf(window))) return RV_ERR_HANDLE;
        moveWindow(windowOf(window), x, y, width, height);
        return 0;
    });
}

int32_t rvEnterWindow(RVHandle window) {
    return guarded([=]() -> int32_t {
        if (!isWindow(windowOf(window))) return RV_ERR_HANDLE;
        const WindowHandle top = topLevelOf(windowOf(window)), before = topLevelOf(focusWindow());
        setFocus(windowOf(window));
        if (top != before) bringToTop(top);
        return 0;
    });
}

int32_t rvSetDataStoreHWndBehavior(int32_t value) {
    return dataStoreWindows.exchange(value);
}

int32_t rvFree(RVHandle control) {
    return destroy(control);
}

int32_t DS_Destroy(RVHandle control) {
    return destroy(control);
}

char16_t* rvDescribe(RVHandle control, const char16_t* request) {
    return askControl(
        control, [=](RVInstance& instance) { return handOut(describeReport(instance, textOf(request))); });
}

char16_t* rvModify(RVHandle control, const char16_t* statements) {
    return askControl(control, [=](RVInstance& instance) -> char16_t* {
        if (isInHostCallback(instance)) return handOut(stringOrNotice(text_id::ControlIsEvaluated));
        std::u16string error = modifyReport(instance, textOf(statements));
        return error.empty() ? nullptr : handOut(error);
    });
}

void rvStgFree(RVHandle, void* text) {
    std::free(text);
}
void rvSyntaxFree(RVHandle, void* text) {
    std::free(text);
}

RVHandle rvGetProgram(RVHandle window) {
    return askControl(window, [](RVInstance& instance) { return handleOf(instance); });
}

int32_t rvStyleChange(RVHandle control, uint32_t style) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        const WindowHandle window(instance.window);
        if (!window) return RV_ERR_HANDLE;
        instance.windowStyle = style;
        const Size before = clientSize(window);
        setWindowStyle(window, style);
        const Size now = clientSize(window);  // without the scroll bars of the new style
        if (now != before)
            sendMessage(window, WM_SIZE, 0, static_cast<LParam>(packWords(now.width, now.height)));
        else
            invalidateWindow(window, Erase::Yes);
        return 0;
    });
}

char16_t* rvGetExceedPageMessage(RVHandle control) {
    return askControl(control, [](RVInstance& instance) -> char16_t* {
        return bandsExceedPage(instance) ? handOut(stringOrNotice(text_id::BandsExceedPage)) : nullptr;
    });
}

int32_t rvInfoProcessType(RVHandle control) {
    const int32_t style =
        askControl(control, [](RVInstance& instance) { return static_cast<int32_t>(instance.style); });
    return std::max(style, 0);
}

int32_t rvInfoGetRVWidth(RVHandle control) {
    return askControl(control, [](RVInstance& instance) {
        const bool isLabels = instance.style == RVPresentationStyle::Label && instance.label.columns > 1;
        const std::int64_t width =
            isLabels ? std::int64_t{instance.label.columns} * instance.label.width : instance.designWidth;
        return rvUnitsToPixelsX(instance,
                                static_cast<std::int32_t>(std::min<std::int64_t>(width, INT32_MAX)));
    });
}

int32_t rvGDICacheControl(RVHandle control, int32_t) {
    return findControl(control) ? 0 : int32_t{RV_ERR_HANDLE};
}
int32_t rvStorageDump(RVHandle control, uintptr_t) {
    return findControl(control) ? 0 : int32_t{RV_ERR_HANDLE};
}

int32_t rvSetWebLoadCallback(RVHandle, void (*)()) {
    return RV_ERR_HANDLE;
}

void WEP(int32_t) {}

int32_t rvSetLibrary(RVHandle control, const char16_t* const* names, int32_t count) {
    return withControl(control, [=](RVInstance& instance) {
        if (instance.parent || count < 0 || (count > 0 && !names)) return int{RV_ERR_HANDLE};
        std::vector<std::u16string> libraries;
        for (std::int32_t i = 0; i < count; ++i) libraries.emplace_back(textOf(names[i]));
        instance.libraries = std::move(libraries);
        sourcesChanged(instance);
        return 0;
    });
}

intptr_t rvSendMessage(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    // These requests contain pointers of the host program, which the window can't interpret.
    if (message == RV_MSG_RESET_TRANSACTION)
        return resetTransaction(control, reinterpret_cast<RVTransactionHandle>(lParam));
    if (message == RV_MSG_SET_CALLBACK)
        return DS_SetNotifyFunc(control, reinterpret_cast<RVOwnerCallback>(lParam));
    auto send = [=](RVInstance& instance) {
        if (WindowHandle window(instance.window); window) {
            followMouse(window, message, lParam);
            return sendMessage(window, message, wParam, lParam);
        }
        return answerRequest(instance, message, wParam, lParam).value_or(RV_ERR_HANDLE);
    };
    return isQuery(message) ? askControl(control, send) : withControl(control, send);
}

intptr_t rvWinProc(RVHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    auto send = [=](RVInstance& instance) -> LResult {
        if (!instance.window) return RV_ERR_HANDLE;
        const WindowHandle own(instance.window);
        followMouse(own, message, lParam);
        return rowvane::windowProcedure(own, message, wParam, lParam);
    };
    return isQuery(message) ? askControl(window, send) : withControl(window, send);
}

int32_t rvPrintObject(RVHandle control, int32_t showProgress, void*) {
    return control ? static_cast<int32_t>(rvSendMessage(control, RV_MSG_PRINT, showProgress != 0, 0)) : 0;
}

int32_t rvSaveAsAscii(RVHandle control, const char16_t* fileName, const char16_t* separator,
                      const char16_t* qualifier, const char16_t* lineEnd, int32_t keepLineBreaks) {
    return rvSaveAsAsciiEx(control, fileName, separator, qualifier, lineEnd, keepLineBreaks, RV_ANSI);
}

int32_t rvSaveAsAsciiEx(RVHandle control, const char16_t* fileName, const char16_t* separator,
                        const char16_t* qualifier, const char16_t* lineEnd, int32_t keepLineBreaks,
                        int32_t encoding) {
    const int32_t saved = withControl(control, [=](RVInstance& instance) -> int32_t {
        const TextLayout layout{std::u16string(textOf(separator)), std::u16string(textOf(qualifier)),
                                std::u16string(textOf(lineEnd)), keepLineBreaks != 0};
        Status status = saveFormattedText(instance, toUtf8(textOf(fileName)), layout,
                                          static_cast<TextEncoding>(encoding));
        if (!status) instance.messageText = status.error().text;
        return status ? RV_DONE : RV_ERR_FAILED;
    });
    return saved == RV_DONE ? RV_DONE : RV_ERR_FAILED;
}

char16_t* rvTextOfFile(const char* bytes, size_t length) {
    return guarded([=] { return handOut(decodeText({bytes, length})); });
}

int32_t rvSaveText(const char16_t* fileName, const char16_t* text, int32_t encoding, char16_t* error) {
    const int32_t answer = guarded([=]() -> int32_t {
        Result<OutputFile> file = OutputFile::create(toUtf8(textOf(fileName)));
        if (file) file->writeText(textOf(text), encodingOf(encoding));
        const Status saved = file ? file->close() : file.error();
        if (!saved) copyError(saved.error().text, error);
        return saved ? 0 : RV_ERR_FAILED;
    });
    return answer == 0 ? 0 : RV_ERR_FAILED;
}

int32_t rvCanChangeQryMode(RVHandle window, RVHandle control) {
    return askControl(firstOf(control, window),
                      [](RVInstance& instance) -> int32_t { return rowvane::canChangeQueryMode(instance); });
}

int32_t rvControlInfo() {
    return 0;
}
int32_t rvControlStyle(void*, void*, void*, void*) {
    return 0;
}
int32_t rvControlFlags(uint32_t, char16_t*, uint32_t) {
    return 0;
}
int32_t rvControlStyleDlgProc(void*, uint32_t, uintptr_t, intptr_t) {
    return 1;
}

// --- Event handlers

int32_t DS_SetNotifyFunc(RVHandle control, RVOwnerCallback callback) {
    return withControl(control, [=](RVInstance& instance) {
        instance.owner.listener = nullptr;
        if (callback)
            instance.owner.listener = [callback](RVInstance& teller, RVNotifyCode code) {
                RVHandle handle = handleOf(teller);
                const auto id = static_cast<std::uint16_t>(windowId(WindowHandle(teller.window)));
                callback(handle, commandMessage, static_cast<std::uintptr_t>(code) << 16 | id,
                         reinterpret_cast<std::intptr_t>(handle),
                         reinterpret_cast<void*>(teller.hostContext));
            };
        return 0;
    });
}

const intptr_t* rvGetNotifyArgs(RVHandle window, RVHandle control) {
    return askControl(firstOf(window, control),
                      [](RVInstance& instance) -> const intptr_t* { return instance.owner.words(); });
}

intptr_t rvRunAction(RVHandle control, int32_t action) {
    return withControl(control, [=](RVInstance& instance) -> std::intptr_t {
        return instance.window ? runAction(instance, action) : std::intptr_t{RV_ERR_HANDLE};
    });
}

intptr_t rvReload(RVHandle control) {
    return withControl(control, [=](RVInstance& instance) -> std::intptr_t {
        return instance.window ? reload(instance) : std::intptr_t{RV_ERR_HANDLE};
    });
}

int32_t rvSetEventFlags(RVHandle window, uint32_t word1, uint32_t word2, RVHandle control) {
    return withControl(firstOf(window, control), [=](RVInstance& instance) {
        instance.owner.eventWords[0] = word1;
        instance.owner.eventWords[1] = word2;
        return 0;
    });
}

int32_t rvSetRC(RVHandle window, int32_t code, RVHandle control) {
    return askControl(firstOf(window, control), [=](RVInstance& instance) {
        instance.owner.answer(code);
        return 0;
    });
}
