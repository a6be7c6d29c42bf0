#pragma once

#include <cassert>
#include <string>
#include <utility>
#include <variant>

namespace rowvane {

// An error outside the library, such as a database, file or printer error: a code that depends on its source,
// and a message for the user.
struct Error {
    int code = -1;
    std::u16string text;
};

// A value, or an error if there is none. Check for an error before you use the value.
template <typename T>
class [[nodiscard]] Result {
 public:
    Result(T value) : content_(std::in_place_index<0>, std::move(value)) {}
    Result(Error error) : content_(std::in_place_index<1>, std::move(error)) {}

    explicit operator bool() const { return content_.index() == 0; }

    T& operator*() { return value(); }
    const T& operator*() const { return const_cast<Result*>(this)->value(); }
    T* operator->() { return &value(); }
    const T* operator->() const { return &const_cast<Result*>(this)->value(); }

    const Error& error() const {
        assert(!*this && "there is a value, not an error");
        return *std::get_if<1>(&content_);
    }

 private:
    T& value() {
        assert(*this && "there is an error, not a value");
        return *std::get_if<0>(&content_);
    }

    std::variant<T, Error> content_;
};

// The result of a function that returns no value.
using Status = Result<std::monostate>;
inline Status ok() {
    return std::monostate{};
}

}  // namespace rowvane
