#pragma once

#include <vector>

#include "generated/generated_look.h"
#include "generated/generated_report.h"

// Makes columns that stand side by side as wide as their rows, headings and totals need.
void fitColumns(GeneratedReport&, const std::vector<GeneratedObject>&, ShownOn);
