#pragma once

#include <string>

#include "platform/storage/held.h"
#include "rowvane/storage.h"

namespace rowvane {

// Return null if there is no element with this name.
inline Held<RVStream> streamIn(RVStorage& storage, const std::u16string& name) {
    Held<RVStream> found;
    if (storage.OpenStream(name.c_str(), nullptr, 0, 0, found.fill()) != RV_STG_OK) found = {};
    return found;
}

inline Held<RVStorage> storageIn(RVStorage& storage, const std::u16string& name) {
    Held<RVStorage> found;
    if (storage.OpenStorage(name.c_str(), nullptr, 0, nullptr, 0, found.fill()) != RV_STG_OK) found = {};
    return found;
}

}  // namespace rowvane
