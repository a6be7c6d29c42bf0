#include "host/exports/tables/blocks.h"

#include <span>
#include <vector>

#include "core/instance.h"
#include "host/exports/tables/slots.h"
#include "platform/storage/container.h"
#include "snapshot/save_snapshot.h"

namespace rowvane {

int32_t saveReportBlock(RVHandle control, void** bytes, int32_t* rows, int64_t* length) {
    if (!findControl(control)) return give(rows, RV_ERR_NO_REPORT), 0;
    give(length, rvSnapshotSaveToBlob(control, bytes, rows));
    return 1;
}

int32_t loadReportBlock(RVHandle control, const void* bytes, int64_t length, void** storage, RVHandle* loaded,
                        int32_t* answer) {
    give(storage, nullptr);
    give(loaded, nullptr);
    give(answer, RV_ERR_FAILED);
    if (!loaded || !bytes) return 0;
    const RVInstance* before = findControl(control);
    void* host = before ? reinterpret_cast<void*>(before->hostContext) : nullptr;
    give(answer, rvSnapshotLoadFromBlob(control, bytes, length, host, loaded));
    return 1;
}

int32_t loadReportBlockInWindow(RVHandle control, RVHandle window, const void* bytes, int64_t length,
                                uint32_t style, int32_t, uintptr_t, uintptr_t, void** storage,
                                RVHandle* loaded, RVHandle* newWindow, int32_t* answer) {
    give(newWindow, nullptr);
    const RVHandle before = findControl(control) ? control : window;
    if (loadReportBlock(before, bytes, length, storage, loaded, answer) == 0) return 0;
    if (!*loaded) return 1;
    return guarded([&]() -> int32_t {
        const WindowHandle old = windowOf(before), parent = old ? parentOf(old) : WindowHandle();
        const Rect place = old ? windowRect(old) : Rect{};
        const Point corner =
            parent ? screenToClient(parent, {place.left, place.top}) : Point{place.left, place.top};
        const RVHandle made =
            rvCreateWindowEx(old ? windowExStyle(old) : 0, u"qfrv105", u"",
                             style | (old ? windowStyle(old) : findControl(*loaded)->windowStyle), corner.x,
                             corner.y, place.width(), place.height(), parent ? handleOf(parent) : nullptr,
                             old ? static_cast<uintptr_t>(windowId(old)) : 0, nullptr, *loaded);
        give(newWindow, made);
        return 1;
    });
}

int32_t saveRowsBlock(RVHandle control, void** bytes, int64_t* length, int32_t* answer) {
    give(bytes, nullptr);
    give(length, 0);
    if (!bytes || !length) return give(answer, RV_ERR_HANDLE), 0;
    if (!findControl(control)) return 0;
    give(answer, withRows(control, [=](RVInstance& instance) -> int32_t {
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
    give(answer, RV_ERR_FAILED);
    if (!bytes || length <= 0 || !findControl(control)) return 0;
    return guarded([=]() -> int32_t {
        const std::span block(static_cast<const std::byte*>(bytes), static_cast<std::size_t>(length));
        const Result<Held<RVStorage>> storage = rvStgOpenFromMemory(block);
        if (!storage) return 0;
        give(answer, rvLoadDataStorage(storage->get(), control, 1));
        return 1;
    });
}

}  // namespace rowvane
