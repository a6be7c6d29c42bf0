#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "rowvane/rowvane.h"

namespace rowvane {

class RVInstance;
struct RetrieveArguments;

// Returns whether retrieval arguments can have this RVValueType.
bool isArgumentType(std::int32_t type);
// Converts texts that a host program passes as arguments. A null pointer stands for no value.
std::vector<std::optional<std::u16string>> argumentTexts(const char16_t* const* texts, std::int32_t count);
// Retrieves rows with the arguments of a host program; see rvRetrieve.
std::int32_t retrieve(RVInstance&, const ::RVRetrieveArgs*, std::int32_t options);
std::int32_t retrieve(RVInstance&, const RetrieveArguments*, std::int32_t options);

}  // namespace rowvane
