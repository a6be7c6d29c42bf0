#pragma once

#include <string>

class GeneratedReport;

// Sets the appearance of a graph. If the columns of the select leave no choice, also sets its data.
void formatGraph(GeneratedReport&);
// Hides the legend of a pie with one series, because the labels already name its slices.
void hideNeedlessLegend(GeneratedReport&);
// Returns a hint for the user if the graph is empty or shows only some of the rows. Otherwise, returns an
// empty string.
std::string adviceForGraph(const GeneratedReport&);
