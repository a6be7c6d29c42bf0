#pragma once

#include <cstdint>

// The codes of the graph engine. Host programs, dialogs and definitions use them, so their numbers are fixed.
// Host programs can store any number in a setting. The code that reads a setting decides what unknown numbers
// mean.

namespace rowvane {

enum class BGRGraphType : std::int32_t {
    Area,
    Bar,
    Bar3D,
    SolidBar,
    StackedBar,
    SolidStackedBar,
    Column,
    Column3D,
    SolidColumn,
    StackedColumn,
    SolidStackedColumn,
    Line,
    Pie,
    Scatter,
    Pie3D,
    Area3D,
    Line3D,
};
inline constexpr int graphTypeCount = 17;

// The basic type of a graph, which determines how its data is drawn.
enum class BGRBaseType : std::int32_t { Area = 0, Bar = 1, Column = 6, Line = 11, Pie = 12, Scatter = 13 };

struct GraphTypeFacts {
    BGRBaseType base;
    bool isStacked;
    bool hasSolids;           // flat, but with bars that are drawn as bodies
    bool is3D;                // can be switched between flat and 3D
    int numberInExpressions;  // the value of `graphtype` in the expressions of texts
};
const GraphTypeFacts& factsOf(BGRGraphType);

enum class BGRAxisKind : std::int32_t { Series, Category, Value };

// The texts of a graph. Graph and Legend refer to the same text.
enum class BGRTextKind : std::int32_t {
    Graph,
    Title,
    SeriesLabel,
    CategoryLabel,
    ValueLabel,
    SeriesText,
    CategoryText,
    ValueText,
    Legend,
    PieLabels,
};
inline constexpr int textKindCount = 10;

// The element at a point of the picture.
enum class BGRElementKind : std::int32_t {
    Graph,
    Series,
    Item,
    Category,
    Title,
    SeriesLabel,
    CategoryLabel,
    ValueLabel,
    Legend,
    SeriesAxis,
    CategoryAxis,
    ValueAxis,
    PieLabel,
    DisplayDefinition = 50,
    Owner,
    None,
    Invalid,
};

enum class BGRLegendLocation : std::int32_t { None, Left, Right, Top, Bottom };
enum class BGRSortMode : std::int32_t { Unsorted, Ascending, Descending };
enum class BGRDataType : std::int32_t { None, String, Number, DateTime, Date, Time };
enum class BGRScaleType : std::int32_t { Linear, Log10, LogE };
enum class BGRTickStyle : std::int32_t { None, Inside, Outside, Straddle };
enum class BGRRoundToUnit : std::int32_t {
    Default,
    Years,
    Months,
    Days,
    Hours,
    Minutes,
    Seconds,
    Microseconds,
    Units,
    DefaultOfTexts,
};
enum class BGRAxisValueType : std::int32_t { Actual, Cumulative, Percentage, CumulativePercent };
enum class BGRTextAlignment : std::int32_t { Left, Center, Right };
// The data that the graph shows: its own, or one of the samples.
enum class BGRSampleMode : std::int32_t { OwnData, TestData, OneSeries, ThreeSeries };

// The style and the width of a line are stored in one number: the style in the lowest byte, the width above
// it.
enum class BGRLineStyle : std::int32_t {
    Solid,
    Dash,
    Dot,
    DashDot,
    DashDotDot,
    None,
    OfSeries = 88,
    Invalid = 99,
};
using BGRLineWord = std::int32_t;
constexpr BGRLineStyle styleOf(BGRLineWord word) {
    return static_cast<BGRLineStyle>(word & 0xFF);
}
constexpr int widthOf(BGRLineWord word) {
    return word >> 8 & 0xFFFF;
}
// Styles that draw no line of their own have no width.
constexpr BGRLineWord lineWord(BGRLineStyle style, int width = 0) {
    const bool isDrawn =
        style != BGRLineStyle::None && style != BGRLineStyle::OfSeries && style != BGRLineStyle::Invalid;
    return static_cast<BGRLineWord>(style) | (isDrawn ? (width & 0xFFFF) << 8 : 0);
}
constexpr bool isDrawn(BGRLineWord word) {
    return lineWord(styleOf(word), 1) > 0xFF;
}

// The mark of a data point. 0 is none, 1 to 13 are shapes.
using BGRSymbol = std::int32_t;
inline constexpr BGRSymbol noSymbol = 0, lastSymbol = 13, symbolOfSeries = 88, invalidSymbol = 99;
// Returns the default shape of a series. The shapes repeat.
constexpr BGRSymbol symbolForSeries(int number) {
    return number < 1 ? noSymbol : (number - 1) % lastSymbol + 1;
}

}  // namespace rowvane
