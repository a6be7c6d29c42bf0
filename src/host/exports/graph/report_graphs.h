#pragma once

#include <cstdint>

#include "rowvane/graph.h"

// Functions for the graphs of reports, which are found by their names. Both interfaces for scripts use them.

namespace rowvane {

// Returns null if the graph hasn't been drawn yet.
RVGraphHandle findReportGraph(RVHandle control, const char16_t* name);
void repaintReportGraph(RVHandle control, const char16_t* name);

// Returns the element under the mouse pointer, a BGRElements, or -1. `name` is null if the window only shows
// a graph.
std::int32_t elementAtPointer(RVHandle window, const char16_t* name, RVGraphHandle, std::int32_t* series,
                              std::int32_t* item);

// The functions for each kind of color: foreground, background, shade. All other kinds stand for the line.
inline constexpr decltype(&BGR_GetItemColor) getItemColor[] = {BGR_GetItemColor, BGR_GetItemBkColor,
                                                               BGR_GetItemShadeColor, BGR_GetItemLineColor};
inline constexpr decltype(&BGR_SetItemColor) setItemColor[] = {BGR_SetItemColor, BGR_SetItemBkColor,
                                                               BGR_SetItemShadeColor, BGR_SetItemLineColor};
inline constexpr decltype(&BGR_GetSeriesColor) getSeriesColor[] = {
    BGR_GetSeriesColor, BGR_GetSeriesBkColor, BGR_GetSeriesShadeColor, BGR_GetSeriesLineColor};
inline constexpr decltype(&BGR_SetSeriesColor) setSeriesColor[] = {
    BGR_SetSeriesColor, BGR_SetSeriesBkColor, BGR_SetSeriesShadeColor, BGR_SetSeriesLineColor};
constexpr int colorKind(std::int32_t kind) {
    return kind >= 0 && kind < 3 ? kind : 3;
}

// Functions for scripts return 1 or -1.
constexpr std::int32_t doneOrRefused(std::int32_t answer) {
    return answer >= 0 ? 1 : -1;
}

}  // namespace rowvane
