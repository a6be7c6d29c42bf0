#pragma once

#include <utility>

namespace rowvane {

// Holds a reference to an object that counts them, or nothing.
template <typename Object>
class Held {
 public:
    Held() = default;
    // Takes over the reference that its maker handed out.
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
    // Hands the reference out.
    Object* release() { return std::exchange(object_, nullptr); }
    // For calls that fill in a new object.
    Object** fill() {
        *this = Held();
        return &object_;
    }

 private:
    Object* object_ = nullptr;
};

}  // namespace rowvane
