#pragma once

#include <cstdint>
#include <limits>
#include <string_view>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"

// The codes that definitions and stored files use, beside those of hosts. Their numbers are fixed.

namespace rowvane {

// A null number is the largest finite double.
inline constexpr double nullNumber = std::numeric_limits<double>::max();
inline constexpr bool isNull(double number) {
    return number == nullNumber;
}

// Colours are 0x00bbggrr; a high flag bit names a system colour instead.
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

// The static type of an expression.
enum class RVExprType : std::uint8_t {
    String = 0,
    Number = 1,
    Boolean = 3,
    Time = 5,
    DateTime = 6,  // dates as well
    Bitmap = 7,
    Unknown = 8,
    Decimal = 9,
};

enum class RVBuffer : std::uint8_t { Primary, Delete, Filter };

// How work on one named thing ended: done, refused, or the name belongs to somebody else.
enum class Answer : std::uint8_t { Done, Failed, NotMine };

// Who answers for a property of a crosstab: the report that people see, the definition after which its
// columns are made, or that for both, with every change copied. Other reports are their own definition.
enum class Whose : std::uint8_t { Report, Definition, Both };

}  // namespace rowvane