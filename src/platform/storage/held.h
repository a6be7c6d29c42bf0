#pragma once

#include <utility>

namespace rowvane {

// A smart pointer to an object with a reference counter.
template <typename Object>
class Held {
 public:
    Held() = default;
    // Takes over a reference without increasing the counter.
    static Held taken(Object* object) {
        Held held;
        held.object_ = object;
        return held;
    }
    explicit Held(Object* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    Held(const Held& other) : Held(other.object_) {}
    Held(Held&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    Held& operator=(Held other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Held() {
        if (object_) object_->Release();
    }

    explicit operator bool() const { return object_ != nullptr; }
    Object* operator->() const { return object_; }
    Object& operator*() const { return *object_; }
    Object* get() const { return object_; }
    // Returns the object and gives up the reference, which the caller must release.
    Object* release() { return std::exchange(object_, nullptr); }
    // Returns the address for a function that stores a new object there.
    Object** fill() {
        *this = Held();
        return &object_;
    }

 private:
    Object* object_ = nullptr;
};

}  // namespace rowvane
