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

// The interface to the scripts of the host program. Expressions in reports can call the functions of these
// scripts. The default implementation is for host programs without scripts.
class HostVm {
 public:
    // monostate is null.
    using Value =
        std::variant<std::monostate, bool, double, rowvane::Decimal, rowvane::DateTime, std::u16string>;

    // The types with the numbers that host programs use. Arguments only have the
    // types Text, Number, DateTime, Time, Decimal and Boolean.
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
        std::uintptr_t id = 0;  // chosen by the host program
    };

    virtual ~HostVm() = default;

    // --- Settings for all reports

    // Returns true if the library must not show questions and messages.
    virtual bool isSilent() const { return false; }
    // Returns true if the host program displays errors itself. Then the library shows no error dialog.
    virtual bool showsErrors() const { return false; }
    // Returns a value that is passed to the callbacks of all controls.
    virtual std::uintptr_t context() const { return 0; }
    // Returns the title of message boxes for reports that have none. If it is empty, the library uses its own
    // title.
    virtual std::u16string vmHostGetText() const { return {}; }
    // Returns the name of the file to open for a file name in a report, or nullopt to use this name
    // unchanged.
    virtual std::optional<std::u16string> resolveResourceName(std::u16string_view /*name*/) const {
        return std::nullopt;
    }
    // Returns the libraries in which nested reports are searched.
    virtual std::vector<std::u16string> vmSessionGetLibraryList() const { return {}; }

    // --- Functions in scripts

    // Returns the global function that accepts these arguments. The name is in lowercase.
    virtual Function vmFunctionFind(std::u16string_view /*name*/, std::span<const Type> /*arguments*/) {
        return {};
    }
    // Returns null if the function fails.
    virtual Value vmFunctionInvoke(const Function&, std::span<const Value> /*arguments*/) { return {}; }
};

}  // namespace rowvane
