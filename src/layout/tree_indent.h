#pragma once

namespace rowvane {

class RVInstance;

// At 100 percent and at the present zoom.
int rvZoomPixelsX(const RVInstance&, int pixels);
inline constexpr int treeBoxSize = 9, treeIconSize = 16;

// How far the objects of a level stand further in than in a report without a tree.
int rvTreeIndentPixels(const RVInstance&, int level);

}  // namespace rowvane
