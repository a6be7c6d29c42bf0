#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

// The header of a stored definition contains a signature, the release, the byte order and the number of
// blocks. Each block is preceded by its length.

namespace rowvane {

inline constexpr std::string_view imageSignature = "QRV";
inline constexpr std::string_view imageRelease = "1050";
inline constexpr int oldestImageRelease = 1050;
inline constexpr std::size_t imageHeadSize = 12, imageOrderOffset = 7, imageCountOffset = 8;
inline constexpr std::size_t instanceRecordSize = 1004;

}  // namespace rowvane
