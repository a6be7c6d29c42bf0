#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "platform/draw/picture.h"

namespace rowvane {

// The pictures that a report shows, so that a file isn't read again for every paint and row.
class PictureCache {
 public:
    // Null when there is no such picture; it is looked for again the next time.
    std::shared_ptr<Picture> load(const PictureRequest&);

 private:
    std::unordered_map<std::u16string, std::shared_ptr<Picture>> pictures_;
    std::size_t pixels_ = 0;
};

}  // namespace rowvane
