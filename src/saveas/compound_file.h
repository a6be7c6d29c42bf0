#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// A compound file with one stream, which is how Excel keeps its workbooks.
std::string compoundFile(std::u16string_view streamName, std::string stream);

}  // namespace rowvane
