/*
 * Pairs the codes of graph settings with the names that dialogs show for them, and declares the
 * functions that move such pairs into and out of list controls. A dialog passes one of the tables
 * to fillChoices(), which stores the codes as item data; choose() and chosenCode() then work with
 * codes. The order of a table is thus the order of insertion, and an entry can move without
 * changing the code that its name stands for.
 */
#pragma once

#include <span>
#include <string_view>

#include "graph/model/graph_codes.h"
#include "platform/window/window.h"

namespace rowvane {

// The names of graph constants in dialogs, in the order of the lists.
struct CodeName {
    // Must not be -1, since chosenCode() returns that value if nothing is selected.
    int code;
    // Not owned. The tables point to string literals, which live as long as the program. Other
    // text must be null-terminated and outlive the entry.
    const char16_t* name;

    // Accepts scoped enumerators as well as plain integers, because both convert with static_cast.
    // It isn't explicit, so the tables can use bare braces: {BGRGraphType::Area, u"Area"} and
    // {450, u"45 Degrees Left"} both work.
    template <typename Code>
    constexpr CodeName(Code of, const char16_t* called) : code(static_cast<int>(of)), name(called) {}
};

// The type page draws a picture for each of these items from its code, so a new entry also needs a
// picture in drawTypePicture().
inline constexpr CodeName graphTypes[] = {
    {BGRGraphType::Area, u"Area"},
    {BGRGraphType::Bar, u"Bar"},
    {BGRGraphType::Column, u"Column"},
    {BGRGraphType::Line, u"Line"},
    {BGRGraphType::Pie, u"Pie"},
    {BGRGraphType::Scatter, u"Scatter"},
    {BGRGraphType::Area3D, u"3D Area"},
    {BGRGraphType::Bar3D, u"3D Bar"},
    {BGRGraphType::Column3D, u"3D Column"},
    {BGRGraphType::Line3D, u"3D Line"},
    {BGRGraphType::Pie3D, u"3D Pie"},
    {BGRGraphType::StackedBar, u"Stacked Bar"},
    {BGRGraphType::StackedColumn, u"Stacked Column"},
    {BGRGraphType::SolidBar, u"Solid Bar"},
    {BGRGraphType::SolidColumn, u"Solid Column"},
    {BGRGraphType::SolidStackedBar, u"Solid Stacked Bar"},
    {BGRGraphType::SolidStackedColumn, u"Solid Stacked Column"},
};
inline constexpr CodeName sortModes[] = {
    {BGRSortMode::Unsorted, u"Unsorted"},
    {BGRSortMode::Ascending, u"Ascending"},
    {BGRSortMode::Descending, u"Descending"},
};
// "(None)" is an item like the others: choosing it returns the code of BGRLegendLocation::None.
inline constexpr CodeName legendLocations[] = {
    {BGRLegendLocation::None, u"(None)"}, {BGRLegendLocation::Bottom, u"Bottom"},
    {BGRLegendLocation::Top, u"Top"},     {BGRLegendLocation::Left, u"Left"},
    {BGRLegendLocation::Right, u"Right"},
};
inline constexpr CodeName dataTypes[] = {
    {BGRDataType::String, u"String"}, {BGRDataType::Number, u"Number"},     {BGRDataType::Date, u"Date"},
    {BGRDataType::Time, u"Time"},     {BGRDataType::DateTime, u"DateTime"},
};
inline constexpr CodeName scaleTypes[] = {
    {BGRScaleType::Linear, u"Linear"},
    {BGRScaleType::Log10, u"Log 10"},
    {BGRScaleType::LogE, u"Log e"},
};
inline constexpr CodeName tickStyles[] = {
    {BGRTickStyle::None, u"(None)"},
    {BGRTickStyle::Outside, u"Outside"},
    {BGRTickStyle::Inside, u"Inside"},
    {BGRTickStyle::Straddle, u"Straddle"},
};
inline constexpr CodeName lineStyles[] = {
    {BGRLineStyle::None, u"(None)"},      {BGRLineStyle::Solid, u"Solid"},
    {BGRLineStyle::Dash, u"Dash"},        {BGRLineStyle::Dot, u"Dot"},
    {BGRLineStyle::DashDot, u"Dash-Dot"}, {BGRLineStyle::DashDotDot, u"Dash-Dot-Dot"},
};
// Dates use the units up to days, times the remaining ones.
inline constexpr CodeName momentUnits[] = {
    {BGRRoundToUnit::Years, u"Years"},
    {BGRRoundToUnit::Months, u"Months"},
    {BGRRoundToUnit::Days, u"Days"},
    {BGRRoundToUnit::Hours, u"Hours"},
    {BGRRoundToUnit::Minutes, u"Minutes"},
    {BGRRoundToUnit::Seconds, u"Seconds"},
    {BGRRoundToUnit::Microseconds, u"Microseconds"},
    {BGRRoundToUnit::Default, u"Default"},
};
inline constexpr CodeName numberUnits[] = {{BGRRoundToUnit::Units, u"Units"}};
inline constexpr CodeName textUnits[] = {{BGRRoundToUnit::DefaultOfTexts, u"Default"}};

// The codes are text kinds, which selectorOf() translates to selectors of the property sheet; they
// aren't selectors themselves.
inline constexpr CodeName axisTexts[] = {
    {BGRTextKind::Title, u"Title"},
    {BGRTextKind::Legend, u"Legend"},
    {BGRTextKind::SeriesLabel, u"Series Axis Label"},
    {BGRTextKind::CategoryLabel, u"Category Axis Label"},
    {BGRTextKind::ValueLabel, u"Value Axis Label"},
    {BGRTextKind::SeriesText, u"Series Axis Text"},
    {BGRTextKind::CategoryText, u"Category Axis Text"},
    {BGRTextKind::ValueText, u"Value Axis Text"},
};
// Title and Legend have the same codes as in axisTexts, so choose() finds them again after a list
// changes from one table to the other.
inline constexpr CodeName pieTexts[] = {
    {BGRTextKind::Title, u"Title"},
    {BGRTextKind::Legend, u"Legend"},
    {BGRTextKind::PieLabels, u"Pie Graph Labels"},
};
// A bit mask: bold is 2, italic is 1.
inline constexpr CodeName fontStyles[] = {{0, u"Normal"}, {1, u"Italic"}, {2, u"Bold"}, {3, u"Bold Italic"}};
inline constexpr CodeName alignments[] = {
    {BGRTextAlignment::Center, u"Center"},
    {BGRTextAlignment::Left, u"Left"},
    {BGRTextAlignment::Right, u"Right"},
};
// The one entry has code 0. If fillChoices() gets another code along with this table, the list
// shows no selection.
inline constexpr CodeName automaticAlignment[] = {{0, u"Auto"}};
// In tenths of a degree.
inline constexpr CodeName rotations[] = {
    {0, u"(None)"},
    {450, u"45 Degrees Left"},
    {900, u"90 Degrees Left"},
    {3150, u"45 Degrees Right"},
    {2700, u"90 Degrees Right"},
};

// Fills a list or combo box. The data of each item is its code. An unknown code selects nothing.
void fillChoices(WindowHandle list, std::span<const CodeName> choices, int chosen);
// Relies on the item data that fillChoices() has set, and takes the first item with the code.
// Windows sends no selection notice for a change made this way.
void choose(WindowHandle list, int code);
// Returns the code of the selected item, or -1.
int chosenCode(WindowHandle list);

}  // namespace rowvane
