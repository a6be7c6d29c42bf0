#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "rowvane/rowvane.h"

namespace rowvane {

class RVInstance;

// Whether arguments can have this RVValueType.
bool isArgumentType(std::int32_t type);
// Arguments as a host gives them for people's texts: null for none.
std::vector<std::optional<std::u16string>> argumentTexts(const char16_t* const* texts, std::int32_t count);
// Retrieves with the arguments of a host; see rvRetrieve in the interface.
std::int32_t retrieve(RVInstance&, const ::RVRetrieveArgs*, bool processMessages);

}  // namespace rowvane
