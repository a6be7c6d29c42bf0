#include "paint/picture_cache.h"

#include <sys/stat.h>

#include <bit>
#include <climits>
#include <utility>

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
    if (const auto& detail = request.detail)
        add(std::bit_cast<std::uint64_t>(detail->scale), detail->isOnPaper, detail->copiesJpeg);
    // The file may have been replaced, so its identity and date are part of the key.
    struct stat file;
    if (!request.content && stat(toUtf8(request.name).c_str(), &file) == 0)
        add(file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec);
    key += request.name;
    const auto known = recent_.find(key);
    if (known != recent_.end()) return known->second;

    const auto older = older_.extract(key);
    auto picture = older ? older.mapped() : shrPictureLoad(request);
    if (!picture) return nullptr;
    constexpr std::size_t mostMemory = 1 << 26;  // more than the pixels of a large screen
    if (memory_ > mostMemory) {
        older_ = std::exchange(recent_, {});
        memory_ = 0;
    }
    memory_ += picture->memory();
    recent_.emplace(std::move(key), picture);
    return picture;
}

}  // namespace rowvane
