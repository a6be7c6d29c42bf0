#include "host/exports/tables/blocks.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <span>
#include <vector>

#include "core/control_styles.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "host/exports/controls.h"
#include "host/exports/tables/slots.h"
#include "platform/storage/container.h"
#include "platform/window/window_messages.h"
#include "snapshot/save_snapshot.h"

namespace rowvane {

namespace {

// Returns an array of strings. The array and its strings are one block of memory.
const char16_t** handOutNames(const ::RVCrosstabNames& names) {
    const std::span<const char16_t* const> texts(names.names, static_cast<std::size_t>(names.count));
    std::size_t size = texts.size_bytes() + 1;
    for (const char16_t* text : texts) size += (textOf(text).size() + 1) * sizeof *text;
    auto** block = static_cast<const char16_t**>(std::malloc(size));
    if (!block) throw std::bad_alloc();
    auto* place = reinterpret_cast<char16_t*>(block + texts.size());
    for (std::size_t i = 0; i < texts.size(); ++i) {
        block[i] = place;
        place = std::ranges::copy(textOf(texts[i]), place).out;
        *place++ = u'\0';
    }
    return block;
}

// Returns whether the report gets no window. If the caller specifies a style, all reports except rich text
// are treated as data stores.
bool staysWithoutWindow(const RVInstance& loaded, uint32_t style) {
    return !dataStoresGetWindows() && loaded.style != RVPresentationStyle::RichText &&
           (style != 0 || (loaded.windowStyle & controlIsDataStore));
}

// Puts a window directly below a sibling, or on top if there is none.
void placeBelow(WindowHandle window, WindowHandle sibling) {
    const bool isInside = windowStyle(window) & WS_CHILD;
    const std::vector<WindowHandle> siblings = childrenOf(isInside ? parentOf(window) : WindowHandle());
    const auto last = std::ranges::find(siblings, sibling);
    bringToTop(window);
    if (last == siblings.end()) return;
    for (auto above = last + 1; above != siblings.begin();)
        if (*--above != window) bringToTop(*above);
}

// Opens a window for a report in place of the control's window, or else of the other one. The new window has
// the same visibility, and the same position among its siblings.
RVHandle openInPlaceOf(WindowHandle ofControl, WindowHandle other, const RVInstance& report,
                       RVHandle handle) {
    const std::uint32_t id = report.id, own = report.windowStyle;
    const WindowHandle old = ofControl ? ofControl : other;
    std::uint32_t style = old ? windowStyle(old) : 0;
    if (ofControl) style = (own & ~std::uint32_t{WS_VISIBLE}) | (style & WS_VISIBLE);
    const WindowHandle parent = old ? parentOf(old) : WindowHandle(), above = previousSibling(old);
    Rect place;
    if (own & controlIsDataStore) {
        style |= controlIsDataStore;
    } else if (old) {
        place = windowRect(old);
        const Point corner = parent ? screenToClient(parent, {place.left, place.top}) : Point{};
        if (parent) place = place.movedBy(corner.x - place.left, corner.y - place.top);
    }
    const RVHandle made =
        rvCreateWindowEx(old ? windowExStyle(old) : 0, u"qfrv105", u"", style, place.left, place.top,
                         place.width(), place.height(), parent ? handleOf(parent) : nullptr,
                         old ? static_cast<uintptr_t>(windowId(old)) : 0, nullptr, handle);
    if (RVInstance* shown = findInstance(id)) shown->windowStyle |= own;
    if (made) placeBelow(windowOf(made), above);
    return made;
}

}  // namespace

int32_t saveReportBlock(RVHandle control, void** bytes, int32_t* rows, int64_t* length) {
    if (!findControl(control)) return storeIn(rows, RV_ERR_NO_REPORT), 0;
    storeIn(length, rvSnapshotSaveToBlob(control, bytes, rows));
    return 1;
}

int32_t loadReportBlock(RVHandle control, const void* bytes, int64_t length, void** storage, RVHandle* loaded,
                        int32_t* answer) {
    storeIn(storage, nullptr);
    storeIn(loaded, nullptr);
    storeIn(answer, RV_ERR_FAILED);
    if (!loaded || !bytes) return 0;
    const RVInstance* before = findControl(control);
    void* host = before ? reinterpret_cast<void*>(before->hostContext) : nullptr;
    storeIn(answer, rvSnapshotLoadFromBlob(control, bytes, length, host, loaded));
    return 1;
}

int32_t loadReportBlockInWindow(RVHandle control, RVHandle window, const void* bytes, int64_t length,
                                uint32_t style, int32_t, uintptr_t, uintptr_t, void** storage,
                                RVHandle* loaded, RVHandle* newWindow, int32_t* answer) {
    storeIn(newWindow, nullptr);
    const bool hasControl = findControl(control) != nullptr;
    if (loadReportBlock(hasControl ? control : window, bytes, length, storage, loaded, answer) == 0) return 0;
    if (!*loaded) return 1;
    return guarded([&]() -> int32_t {
        RVInstance& report = *findControl(*loaded);
        if (staysWithoutWindow(report, style)) {
            setUpIfNeeded(report);
            report.windowStyle |= style;
            return 1;
        }
        const RVHandle made =
            openInPlaceOf(hasControl ? windowOf(control) : WindowHandle(), windowOf(window), report, *loaded);
        storeIn(newWindow, made);
        return 1;
    });
}

int32_t saveRowsBlock(RVHandle control, void** bytes, int64_t* length, int32_t* answer) {
    storeIn(bytes, nullptr);
    storeIn(length, 0);
    if (!bytes || !length) return storeIn(answer, RV_ERR_HANDLE), 0;
    if (!findControl(control)) return 0;
    storeIn(answer, withRows(control, [=](RVInstance& instance) -> int32_t {
                const Held<RVStgStorage> storage = rvStgCreateInMemory();
                if (const Status status = SaveDataToStorage(instance, *storage, RowStates::With); !status)
                    return status.error().code;
                const std::vector<std::byte> block = rvStgSaveToMemory(*storage);
                *bytes = handOutBytes(block);
                *length = static_cast<int64_t>(block.size());
                return 0;
            }));
    return 1;
}

int32_t loadRowsBlock(RVHandle control, const void* bytes, int64_t length, int32_t* answer) {
    storeIn(answer, RV_ERR_FAILED);
    if (!bytes || length <= 0 || !findControl(control)) return 0;
    return guarded([=]() -> int32_t {
        const std::span block(static_cast<const std::byte*>(bytes), static_cast<std::size_t>(length));
        const Result<Held<RVStorage>> storage = rvStgOpenFromMemory(block);
        if (!storage) return 0;
        storeIn(answer, rvLoadDataStorage(storage->get(), control, 1));
        return 1;
    });
}

int32_t crosstabLists(RVHandle control, const char16_t*** source, int32_t* sourceCount,
                      const char16_t*** columns, int32_t* columnCount, const char16_t*** rows,
                      int32_t* rowCount, const char16_t*** values, int32_t* valueCount, int32_t* answer) {
    if (!findControl(control)) return 0;
    ::RVCrosstabNames* lists[4] = {};
    const int32_t found = rvCrosstabNameLists(control, &lists[0], &lists[1], &lists[2], &lists[3]);
    storeIn(answer, found);
    if (found <= 0) return 1;
    return guarded([&]() -> int32_t {
        const auto hand = [&](::RVCrosstabNames* list, const char16_t*** names, int32_t* count) {
            storeIn(names, handOutNames(*list));
            storeIn(count, list->count);
            rvDeleteCrosstabSourceList(control, list);
        };
        hand(lists[0], source, sourceCount);
        hand(lists[1], columns, columnCount);
        hand(lists[2], rows, rowCount);
        hand(lists[3], values, valueCount);
        return 1;
    });
}

}  // namespace rowvane
