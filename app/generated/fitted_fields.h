#pragma once

#include <vector>

#include "generated/generated_look.h"
#include "generated/generated_report.h"

// Gives fields that stand one below the other, as in forms and labels, room for their longest texts.
void fitFields(GeneratedReport&, const std::vector<GeneratedObject>&, ShownOn);
