#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rowvane {

struct Attribute;
enum class RVEditStyleKind : std::uint8_t;

// The edit style whose keyword this is: "ddlb.sorted". None for those of the column itself.
std::optional<RVEditStyleKind> styleOf(std::u16string_view keyword);
// Whether the data source answers it, not the object: "dbname".
bool isOfDataSource(const Attribute&);

}  // namespace rowvane
