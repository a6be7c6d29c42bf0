#include "data/exchange/change_blob.h"

#include <cstdlib>
#include <new>

#include "core/instance.h"
#include "core/rows/blob_bytes.h"
#include "host/api_frame.h"

// Copying changed rows from one control to another.

using namespace rowvane;

int64_t rvWriteChangeBlob(RVHandle control, void** bytes, int32_t* rows) {
    if (!bytes) return RV_ERR_HANDLE;
    *bytes = nullptr;
    if (rows) *rows = 0;
    return withRows(control, [=](RVInstance& instance) -> int64_t {
        try {
            const ChangeBlob blob = rowvane::writeChangeBlob(instance);
            if (blob.rows == 0) return RV_ERR_FAILED;
            *bytes = handOutBytes(blob.bytes);
            if (rows) *rows = blob.rows;
            return static_cast<int64_t>(blob.bytes.size());
        } catch (const DocumentLost&) {
            instance.messageText = DocumentLost::message;
            return RV_ERR_STORAGE;
        } catch (const std::bad_alloc&) {  // must not look like "no changes"
            return RV_ERR_STORAGE;
        }
    });
}

int32_t rvApplyChangeBlob(RVHandle control, const void* bytes, int64_t length) {
    return withRows(control, [=](RVInstance& instance) -> int32_t {
        if (!bytes) return RV_ERR_HANDLE;
        if (length <= 0) return RV_APPLY_DAMAGED;
        return rowvane::applyChangeBlob(
            instance, {static_cast<const std::byte*>(bytes), static_cast<std::size_t>(length)});
    });
}

int32_t rvFreeBlob(RVHandle control, void* bytes) {
    std::free(bytes);
    return guarded([=]() -> int32_t { return findControl(control) ? 0 : RV_ERR_HANDLE; });
}
