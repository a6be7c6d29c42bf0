#pragma once

namespace rowvane {

class RVInstance;

// Converts a width at 100 percent to the current zoom and device. Returns at least 1.
int rvZoomPixelsX(const RVInstance&, int pixels);
inline constexpr int treeBoxSize = 9, treeIconSize = 16;

// Returns how far the objects of a level are indented in a tree, in pixels. Returns 0 for reports without a
// tree.
int rvTreeIndentPixels(const RVInstance&, int level);

}  // namespace rowvane
