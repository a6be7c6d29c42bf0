#pragma once

#include <functional>
#include <memory>
#include <span>

#include "platform/storage/container.h"
#include "platform/values/byte_reader.h"

namespace rowvane {

// Where the streams of a new container begin, and how many bytes stand before those of each.
std::uint64_t startOfStreams(const RVStgStorage& root);
std::uint64_t streamHeadSize(std::u16string_view name);

// The whole tree in one piece, for a file or a block of memory. Streams of the root that lie in `target` have to
// stand in their places there, and are passed over. False when a stream can't be read any more, or when
// `write` answers so.
bool writeContainer(const RVStgStorage& root, const ByteSource* target,
                    const std::function<bool(std::uint64_t position, std::span<const std::byte>)>& write);
// Sees to these places. False when a stream can't be read any more.
bool leaveWrongPlaces(RVStgStorage& root, const ByteSource& target);

// Fills an empty root. Only the names are read; the streams stay in the source. False for anything else than
// a whole container.
bool readContainer(RVStgStorage& root, const std::shared_ptr<ByteSource>& source, std::uint64_t size);

}  // namespace rowvane
