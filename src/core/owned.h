#pragma once

#include <memory>
#include <utility>

namespace rowvane {

template <typename T>
struct DeleteWhereMade {
    void (*destroy)(T*) = nullptr;
    void operator()(T* object) const { destroy(object); }
};

// Owns an object whose class is defined in a higher folder. makeOwned, called there, stores the deleter.
template <typename T>
using Owned = std::unique_ptr<T, DeleteWhereMade<T>>;

template <typename T, typename... Args>
Owned<T> makeOwned(Args&&... args) {
    return Owned<T>(new T(std::forward<Args>(args)...), {[](T* object) { delete object; }});
}

}  // namespace rowvane
