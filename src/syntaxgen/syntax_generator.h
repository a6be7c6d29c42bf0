#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/table_source.h"
#include "platform/database/database.h"

namespace rowvane {

// Writes a definition that shows what a select returns: its columns, a way to write changes back where the
// rows can be told apart, and objects in the style that the description asks for (see style_description.h).
Result<std::u16string> rvSyntaxFromSQL(const std::shared_ptr<Database>&, std::u16string_view select,
                                       std::vector<RVArgument> arguments, std::u16string_view style);

}  // namespace rowvane
