#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/draw/picture.h"

namespace rowvane {

class RVGob;
class RVInstance;
struct ReportView;

// A picture that moves, in an object on a row. A timer of the window tells when its next frame is due.
struct RVAnimatedPicture {
    const RVGob* object = nullptr;
    std::int32_t row = -1;  // -1: the same on all rows
    std::shared_ptr<Picture> picture;
    std::size_t frame = 0;
    bool isDue = false;  // the next frame, at the next paint
    bool starts = true;  // its timer, behind this paint
};

inline constexpr std::uintptr_t firstAnimationTimer = 100;

struct PicturePlace {
    const RVGob* object;
    std::int32_t row;
};
enum class Advance : bool { WhenDue, EveryPaint };
// The frame of a picture that is painted now.
std::size_t nextFrame(ReportView&, PicturePlace, const std::shared_ptr<Picture>&, Advance);
// Behind each paint.
void startAnimationTimers(ReportView&);
// The picture whose timer this was; null when there is none.
const RVAnimatedPicture* animationDue(ReportView&, std::uintptr_t timer);

}  // namespace rowvane
