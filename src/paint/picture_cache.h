#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "platform/draw/picture.h"

namespace rowvane {

// The loaded pictures of a report, so that each file is read only once.
class PictureCache {
 public:
    // Returns null if the picture can't be read. The next call tries again.
    std::shared_ptr<Picture> load(const PictureRequest&);

 private:
    std::unordered_map<std::u16string, std::shared_ptr<Picture>> pictures_;
    std::size_t pixels_ = 0;
};

}  // namespace rowvane
