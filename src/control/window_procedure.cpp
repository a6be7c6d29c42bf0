#include "control/window_procedure.h"

#include <algorithm>
#include <array>
#include <utility>

#include "control/control.h"
#include "core/control_styles.h"
#include "core/definition/load_library.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/library_call.h"
#include "core/notify.h"
#include "data/editing/current_cell.h"
#include "data/exchange/sharing.h"
#include "layout/control_setup.h"
#include "platform/draw/system_table.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

// Loads the report that a string such as "library(entry)" names. Returns null if there is none.
std::unique_ptr<RVInstance> loadReport(std::u16string_view name) {
    const std::size_t open = std::min(name.find(u'('), name.size());
    std::array libraries{std::u16string(name.substr(0, open))};
    if (libraries[0] == u"rvo") libraries[0] = u"qfrvo105.dll";
    if (libraries[0] == u"typ") libraries[0] = u"qfvm105.dll";
    std::u16string_view entry = name.substr(std::min(open + 1, name.size()));
    return loadFromLibrary(libraries, entry.substr(0, entry.find(u')')));
}

// Sends a notification to the parent of the window, or to the window that its property "rvprop" contains.
void tellParent(RVInstance& instance, RVNotifyCode code) {
    constexpr std::uint32_t hasOtherOwner = 0x80000000;
    constexpr int otherId = 10;
    const auto window = static_cast<WindowHandle>(instance.window);
    const bool isOther = instance.windowStyle & hasOtherOwner;
    const WindowHandle owner = isOther ? WindowHandle(windowProperty(window, u"rvprop")) : parentOf(window);
    const WParam id = static_cast<std::uint16_t>(isOther ? otherId : windowId(window));
    sendMessage(owner, WM_COMMAND, id | WParam{static_cast<std::uint16_t>(code)} << 16, window.lParam());
}

void attach(RVInstance& instance, WindowHandle window, std::uint32_t style) {
    linkWindow(instance, window);
    // Send no events while the control is being set up.
    const bool isDataStore = style & controlIsDataStore;
    auto owner = std::exchange(instance.owner.listener, nullptr);
    if (!isDataStore && parentOf(window) && (!owner || style & controlIsDropDown)) owner = tellParent;
    if (style & controlIsDropDown) style |= controlIsPassive;
    instance.windowStyle = style;
    if (style & (controlIsPassive | controlIgnoresMouse)) instance.selectedMouse = false;
    if (isDataStore)
        setUpDataStore(instance);
    else
        setUpControl(instance);
    instance.view = std::make_unique<RVRowvaneCtrl>(instance);
    if (!isDataStore) rvSetEditCell(instance, 0);
    instance.owner.listener = std::move(owner);
}

LResult create(WindowHandle window, const WindowCreation& creation) {
    auto id = reinterpret_cast<std::uintptr_t>(creation.parameter);
    RVInstance* instance = id <= UINT32_MAX ? findInstance(static_cast<std::uint32_t>(id)) : nullptr;
    if (instance && instance->window != 0) return -1;  // the instance already has a window
    if (!instance || creation.style & controlLoadsFromText) {
        std::unique_ptr<RVInstance> loaded = loadReport(creation.text);
        if (!loaded) return 0;
        attach(*loaded, window, creation.style);
        loaded.release();  // the window owns it now
        return 0;
    }
    attach(*instance, window, creation.style);
    return 0;
}

}  // namespace

bool ignoresMessage(const RVInstance& instance, unsigned message) {
    const bool isUserInput = (message >= WM_KEYDOWN && message <= WM_VSCROLL) ||
                             (message >= WM_MOUSEMOVE && message <= WM_MOUSEWHEEL);
    return isUserInput && isInHostCallback(instance);
}

std::u16string_view controlWindowClass() {
    constexpr std::u16string_view name = u"qfrv105";
    static const bool isRegistered = registerWindowClass({.name = std::u16string(name),
                                                          .style = CS_VREDRAW | CS_HREDRAW | CS_DBLCLKS,
                                                          .procedure = windowProcedure,
                                                          .background = COLOR_WINDOW});
    (void)isRegistered;
    return name;
}

LResult windowProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    const LibraryCall call;
    RVInstance* instance = instanceOfWindow(window);
    RVRowvaneCtrl* control = instance ? rvInstanceGetCtrl(*instance) : nullptr;
    if (!instance && message == WM_CREATE)
        return create(window, *reinterpret_cast<const WindowCreation*>(lParam));
    if (instance && message == WM_DESTROY) destroyControl(instance);
    if (!control || message == WM_DESTROY) return defaultWindowProcedure(window, message, wParam, lParam);
    if (ignoresMessage(*instance, message)) return 0;
    try {
        return control->HandleMessage(message, wParam, lParam);
    } catch (const InstanceDestroyed&) {
        return -1;
    }
}

}  // namespace rowvane
