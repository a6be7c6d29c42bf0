#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace rowvane {

class RVStgStorage;

// Whether a file that starts so is one.
bool isCompoundFile(std::span<const std::byte> start);

// Fills an empty root with the storages and streams of an OLE compound file. The streams stay in the file.
// False for a damaged one.
bool readCompoundFile(RVStgStorage& root, const std::string& path);

// Such a file with one stream, which is how Excel keeps its workbooks. Empty when there is no memory for it.
std::string writeCompoundFile(std::u16string_view streamName, std::string stream);

}  // namespace rowvane
