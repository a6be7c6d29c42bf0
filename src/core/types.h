#pragma once

#include <cstdint>
#include <limits>
#include <string_view>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"

// Codes that are used in definitions and stored files, in addition to those in the public headers. Their
// numbers must not change.

namespace rowvane {

// A null number is the largest finite double.
inline constexpr double nullNumber = std::numeric_limits<double>::max();
inline constexpr bool isNull(double number) {
    return number == nullNumber;
}

// Colors have the form 0x00bbggrr. If a flag bit is set, they are system colors: see attributes/colors.h.
using RVColor = std::uint32_t;
inline constexpr RVColor windowColor = 0x40000000;

enum class RVPresentationStyle : std::uint8_t {
    Tabular,  // also form and group
    Grid,
    Label,
    Graph,
    Crosstab,
    Composite,
    Ole,
    RichText,
    Tree,
    GridTree,
};

enum class RVUnits : std::uint8_t { ReportUnits, Pixels, ThousandthInch, ThousandthCentimetre };

enum class RVBandKind : std::uint8_t {
    Background,
    Detail,
    Footer,
    Foreground,
    GroupHeader,
    GroupTrailer,
    Header,
    Summary,
};

enum class RVGobKind : std::uint8_t {
    Bitmap,
    Column,
    Compute,
    Ellipse,
    Line,
    Rectangle,
    RoundRectangle,
    Text,
    TableBlob,
    Graph,
    Crosstab,
    Report,
    Ole,
    Button,
    GroupBox,
    InkPicture,
};
inline constexpr int gobKindCount = 16;

enum class RVColumnType : std::uint8_t {
    None = 0,
    Char = 1,
    Number = 2,
    DateTime = 3,
    Date = 4,
    Time = 5,
    Timestamp = 6,
    Blob = 7,
    LargeValue = 8,
    Decimal = 10,
    Real = 11,
    Long = 12,
    ULong = 13,
};
constexpr bool isNumber(RVColumnType type) {
    return type == RVColumnType::Number || type >= RVColumnType::Decimal;
}

// The type of an expression, known when it is compiled.
enum class RVExprType : std::uint8_t {
    String = 0,
    Number = 1,
    Boolean = 3,
    Time = 5,
    DateTime = 6,  // also for dates
    Bitmap = 7,
    Unknown = 8,
    Decimal = 9,
};

enum class RVBuffer : std::uint8_t { Primary, Delete, Filter };

// The result of a request to read or change a property. NotMine: the object has no such property.
enum class Answer : std::uint8_t { Done, Failed, NotMine };

// Specifies where a property of a crosstab is stored: in the report that the user sees, in the definition
// from which its columns are generated, or in both. Other reports are their own definition.
enum class Whose : std::uint8_t { Report, Definition, Both };

}  // namespace rowvane