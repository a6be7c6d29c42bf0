#pragma once

#include <vector>

#include "generated/generated_look.h"
#include "generated/generated_report.h"

// Sets the widths of columns in a table, so that their values, headings and totals fit.
void fitColumns(GeneratedReport&, const std::vector<GeneratedObject>&, ShownOn);
