#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"
#include "rowvane/codes.h"

namespace rowvane {

// The script machine of the program that uses the library. Reports call the functions that its scripts
// define. A host without scripts leaves everything as it is here.
class HostVm {
 public:
    // Without a value: null.
    using Value =
        std::variant<std::monostate, bool, double, rowvane::Decimal, rowvane::DateTime, std::u16string>;

    // As programs name them. Arguments have none of those that stand for a value that another one can hold.
    enum Type : std::uint16_t {
        None = 0,
        Text = RV_TEXT,
        Number = RV_NUMBER,
        DateTime = RV_DATETIME,
        Date = RV_DATE,
        Time = RV_TIME,
        Decimal = RV_DECIMAL,
        Real = RV_REAL,
        Long = RV_LONG,
        ULong = RV_ULONG,
        Boolean = RV_BOOLEAN
    };

    enum class Found : std::uint8_t { Yes, Unknown, OtherArguments };
    struct Function {
        Found found = Found::Unknown;
        Type returnType = None;
        std::uintptr_t id = 0;  // the host's own
    };

    virtual ~HostVm() = default;

    // --- What the program wants of all its reports

    // No questions and no messages.
    virtual bool isSilent() const { return false; }
    // The program shows errors in a way of its own, in place of the error dialog.
    virtual bool showsErrors() const { return false; }
    // Handed to the callbacks of every control.
    virtual std::uintptr_t context() const { return 0; }
    // The title of message boxes for reports without one; empty for the library's own.
    virtual std::u16string vmHostGetText() const { return {}; }
    // Another name for a file that a report names; none to take that one.
    virtual std::optional<std::u16string> resolveResourceName(std::u16string_view /*name*/) const {
        return std::nullopt;
    }
    // Where reports are looked for that other reports name.
    virtual std::vector<std::u16string> vmSessionGetLibraryList() const { return {}; }

    // --- Functions of scripts

    // A global function that takes such arguments; the name is in lower case.
    virtual Function vmFunctionFind(std::u16string_view /*name*/, std::span<const Type> /*arguments*/) {
        return {};
    }
    // Null when the function fails.
    virtual Value vmFunctionInvoke(const Function&, std::span<const Value> /*arguments*/) { return {}; }
};

}  // namespace rowvane
