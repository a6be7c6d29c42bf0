#pragma once

#include <cstddef>
#include <span>
#include <string>

namespace rowvane {

class RVStgStorage;

// Whether a file that starts so is one.
bool isCompoundFile(std::span<const std::byte> start);

// Fills an empty root with the storages and streams of an OLE compound file. The streams stay in the file.
// False for a damaged one.
bool readCompoundFile(RVStgStorage& root, const std::string& path);

}  // namespace rowvane
