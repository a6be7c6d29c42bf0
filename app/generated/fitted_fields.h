#pragma once

#include <vector>

#include "generated/generated_look.h"
#include "generated/generated_report.h"

// Sets the size of fields in forms and labels, so that their longest values fit.
void fitFields(GeneratedReport&, const std::vector<GeneratedObject>&, ShownOn);
