#pragma once

#include <functional>
#include <memory>
#include <span>

#include "platform/storage/container.h"
#include "platform/values/byte_reader.h"

namespace rowvane {

// The whole tree in one piece, for a file or a block of memory. False when a stream can't be read any more,
// or when `write` answers so.
bool writeContainer(const RVStgStorage& root, const std::function<bool(std::span<const std::byte>)>& write);

// Fills an empty root. Only the names are read; the streams stay in the source. False for anything else than
// a whole container.
bool readContainer(RVStgStorage& root, const std::shared_ptr<ByteSource>& source, std::uint64_t size);

}  // namespace rowvane
