#pragma once

#include <string>

class GeneratedReport;

// A graph gets its data where the select leaves no choice, and room for them.
void dressGraph(GeneratedReport&);
// What people should know of it once its rows are there; empty if all is well.
std::string adviceForGraph(const GeneratedReport&);
