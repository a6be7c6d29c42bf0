#include "host/api_frame.h"
#include "platform/storage/container.h"

// Storages for host programs.

using namespace rowvane;

namespace {

// Creates a storage, or returns the reason why this failed.
template <typename Make>
RVStorageResult handOutStorage(RVStorage** storage, Make make) {
    if (!storage) return RV_STG_INVALID_POINTER;
    *storage = nullptr;
    try {
        Result<Held<RVStorage>> made = make();
        if (!made) return RV_STG_FAILED;
        *storage = made->release();
        return RV_STG_OK;
    } catch (...) {
        return RV_STG_NO_MEMORY;
    }
}

}  // namespace

RVStorageResult QFStgCreateDocfile(const char16_t* name, uint32_t, uint32_t, RVStorage** storage) {
    return handOutStorage(storage, [=] { return createStorageFile(textOf(name)); });
}

RVStorageResult QFStgOpenStorage(const char16_t* name, RVStorage*, uint32_t, void*, uint32_t,
                                 RVStorage** storage) {
    return handOutStorage(storage, [=] { return openStorageFile(textOf(name)); });
}
