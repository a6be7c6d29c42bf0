#pragma once

#include <functional>
#include <memory>
#include <span>

#include "platform/storage/container.h"
#include "platform/values/byte_reader.h"

namespace rowvane {

// Return the position of the first stream in a new container, and the size of the header of a stream.
std::uint64_t startOfStreams(const RVStgStorage& root);
std::uint64_t streamHeadSize(std::u16string_view name);

// Writes the complete tree, to a file or to memory. Streams of the root that are already stored in `target`
// are skipped, so they must be at their correct position there. Returns false if a stream can't be read, or
// if `write` returns false.
bool writeContainer(const RVStgStorage& root, const ByteSource* target,
                    const std::function<bool(std::uint64_t position, std::span<const std::byte>)>& write);
// Ensures these positions: loads streams into memory that are at another position in `target`. Returns false
// if a stream can't be read.
bool leaveWrongPlaces(RVStgStorage& root, const ByteSource& target);

// Adds the content of a container to an empty root. Only the names are read; the streams are read from the
// source when they are needed. Returns false if the data isn't a complete container.
bool readContainer(RVStgStorage& root, const std::shared_ptr<ByteSource>& source, std::uint64_t size);

}  // namespace rowvane
