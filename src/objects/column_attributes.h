#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rowvane {

struct Attribute;
enum class RVEditStyleKind : std::uint8_t;

// Returns the edit style to which an attribute belongs: `DropDownList` for "ddlb.sorted". Returns nothing for
// attributes that don't belong to an edit style.
std::optional<RVEditStyleKind> styleOf(std::u16string_view keyword);
// Returns whether an attribute belongs to the column of the data source and not to the object, such as
// "dbname".
bool isOfDataSource(const Attribute&);

}  // namespace rowvane
