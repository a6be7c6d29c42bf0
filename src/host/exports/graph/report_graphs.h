#pragma once

#include <cstdint>

#include "rowvane/graph.h"

// The graphs of reports by their name, and what both forms of the functions for scripts do with them.

namespace rowvane {

// Null for one that wasn't shown yet.
RVGraphHandle findReportGraph(RVHandle control, const char16_t* name);
void repaintReportGraph(RVHandle control, const char16_t* name);

// What the mouse points at: a BGRElements, or -1. The name is null for a window that shows a graph of its
// own.
std::int32_t elementAtPointer(RVHandle window, const char16_t* name, RVGraphHandle, std::int32_t* series,
                              std::int32_t* item);

// By the kind of colour: foreground, background, shade; anything else is the line.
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

// Functions for scripts answer 1 or -1.
constexpr std::int32_t doneOrRefused(std::int32_t answer) {
    return answer >= 0 ? 1 : -1;
}

}  // namespace rowvane
