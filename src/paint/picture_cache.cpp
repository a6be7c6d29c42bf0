#include "paint/picture_cache.h"

#include <climits>

namespace rowvane {

std::shared_ptr<Picture> PictureCache::load(const PictureRequest& request) {
    std::u16string key;
    for (std::uint32_t part :
         {static_cast<std::uint32_t>(request.size.width), static_cast<std::uint32_t>(request.size.height),
          request.transparentColor.value_or(~0u),
          static_cast<std::uint32_t>(request.rotation.value_or(INT_MAX)),
          static_cast<std::uint32_t>(request.page), std::uint32_t{request.keepsShape}}) {
        key += static_cast<char16_t>(part);
        key += static_cast<char16_t>(part >> 16);
    }
    key += request.name;
    auto known = pictures_.find(key);
    if (known != pictures_.end()) return known->second;

    auto picture = shrPictureLoad(request);
    if (!picture) return nullptr;
    // A report may have a picture on each of its rows.
    constexpr std::size_t mostPixels = 1 << 24;
    if (pixels_ > mostPixels) {
        pictures_.clear();
        pixels_ = 0;
    }
    pixels_ += picture->image().pixels.size();
    pictures_.emplace(std::move(key), picture);
    return picture;
}

}  // namespace rowvane
