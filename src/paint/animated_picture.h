#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/draw/picture.h"

namespace rowvane {

class RVGob;
class RVInstance;
struct ReportView;

// An animated picture in an object and row. A timer of the window requests the next frame.
struct RVAnimatedPicture {
    const RVGob* object = nullptr;
    std::int32_t row = -1;  // -1 if all rows share the picture
    std::shared_ptr<Picture> picture;
    std::size_t frame = 0;
    bool isDue = false;  // the next painting shows the next frame
    bool starts = true;  // the timer starts after this painting
};

inline constexpr std::uintptr_t firstAnimationTimer = 100;

struct PicturePlace {
    const RVGob* object;
    std::int32_t row;
};
enum class Advance : bool { WhenDue, EveryPaint };
// Returns the number of the frame to paint now.
std::size_t nextFrame(ReportView&, PicturePlace, const std::shared_ptr<Picture>&, Advance);
// Starts the timers for the next frames. Must be called after each painting.
void startAnimationTimers(ReportView&);
// Returns the picture that this timer belongs to, or null if there is none.
const RVAnimatedPicture* animationDue(ReportView&, std::uintptr_t timer);

}  // namespace rowvane
