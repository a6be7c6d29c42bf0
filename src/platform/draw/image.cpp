#include "platform/draw/image_turn.h"

#include <algorithm>
#include <utility>

namespace rowvane {

void makeTransparent(Image& image, Color color) {
    std::ranges::replace(image.pixels, pixelOf(color), 0u);
}

Image turned(const Image& image, ImageTurn turn) {
    if (turn == ImageTurn{}) return image;
    const int right = image.width - 1, bottom = image.height - 1;
    Image result = image;
    if (turn.swapsAxes) std::swap(result.width, result.height);
    for (int y = 0; y < result.height; ++y) {
        for (int x = 0; x < result.width; ++x) {
            const int across = turn.swapsAxes ? y : x, down = turn.swapsAxes ? x : y;
            result.at(x, y) =
                image.at(turn.mirrorsX ? right - across : across, turn.mirrorsY ? bottom - down : down);
        }
    }
    return result;
}

}  // namespace rowvane
