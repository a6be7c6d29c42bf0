#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace rowvane {

class RVStgStorage;

// Returns true if the first bytes of a file are those of an OLE compound file.
bool isCompoundFile(std::span<const std::byte> start);

// Adds the storages and streams of an OLE compound file to an empty root. Their content is read from the file
// when it is needed. Returns false if the file is damaged.
bool readCompoundFile(RVStgStorage& root, const std::string& path);

// Returns an OLE compound file with a single stream, as Excel workbooks have it. Returns an empty string if
// there isn't enough memory.
std::string writeCompoundFile(std::u16string_view streamName, std::string stream);

}  // namespace rowvane
