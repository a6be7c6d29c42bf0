#pragma once

#include <string>

class GeneratedReport;

// A graph gets its data where the select leaves no choice, and room for them.
void dressGraph(GeneratedReport&);
// The labels of a pie with one series name its slices. A legend would repeat them.
void hideNeedlessLegend(GeneratedReport&);
// What people should know of it once its rows are there; empty if all is well.
std::string adviceForGraph(const GeneratedReport&);
