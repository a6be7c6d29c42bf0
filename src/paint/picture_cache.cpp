#include "paint/picture_cache.h"

#include <sys/stat.h>

#include <climits>

#include "platform/text/text.h"

namespace rowvane {

std::shared_ptr<Picture> PictureCache::load(const PictureRequest& request) {
    std::u16string key;
    const auto add = [&key](auto... parts) {
        for (const std::uint64_t part : {static_cast<std::uint64_t>(parts)...})
            for (int unit = 0; unit < 4; ++unit) key += static_cast<char16_t>(part >> 16 * unit);
    };
    add(request.size.width, request.size.height, request.transparentColor.value_or(~0u),
        request.rotation.value_or(INT_MAX), request.page, request.keepsShape);
    // The file may have been replaced, so its identity and date are part of the key.
    struct stat file;
    if (!request.content && stat(toUtf8(request.name).c_str(), &file) == 0)
        add(file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec);
    key += request.name;
    auto known = pictures_.find(key);
    if (known != pictures_.end()) return known->second;

    auto picture = shrPictureLoad(request);
    if (!picture) return nullptr;
    // Limits the memory, because each row can have another picture.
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
