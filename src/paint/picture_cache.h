#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "platform/draw/picture.h"

namespace rowvane {

// The loaded pictures of a report, so that files aren't read at each paint. Each row can have another
// picture, so the cache only keeps those that were used recently.
class PictureCache {
 public:
    // Returns null if the picture can't be read. The next call tries again.
    std::shared_ptr<Picture> load(const PictureRequest&);

 private:
    using Pictures = std::unordered_map<std::u16string, std::shared_ptr<Picture>>;

    // When `recent_` is full, it replaces `older_`. Pictures that are used again return to `recent_`.
    Pictures recent_, older_;
    std::size_t memory_ = 0;  // of the recent pictures, in bytes
};

}  // namespace rowvane
