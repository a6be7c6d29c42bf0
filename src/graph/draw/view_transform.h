#pragma once

#include "platform/draw/path.h"

namespace rowvane {

// How people look at a 3D graph. In its space x and y are pixels of the flat plot and z runs from its front
// (0) to its back.
class BGRViewTransform {
 public:
    struct Settings {
        double width, height, depth;  // of the plot
        PathPoint center;
        int elevation, rotation;  // degrees
        int perspective;
        bool fitsPlot;  // shrinks until the turned plot fits
    };

    BGRViewTransform() = default;  // leaves everything where it is
    explicit BGRViewTransform(const Settings&);

    PathPoint project(double x, double y, double z) const { return place(x, y, z).point; }
    // How far away a place is; those with less stand in front.
    double distance(double x, double y, double z) const { return place(x, y, z).depth; }
    double scale() const { return scale_; }
    // From now on everything is shown so much smaller, and then moved.
    void shrink(double scale, PathPoint distance) {
        shown_ = scale;
        moved_ = distance;
    }

 private:
    struct Placed {
        PathPoint point;
        double depth;
    };
    Placed place(double x, double y, double z) const;

    bool isFlat_ = true;
    double scale_ = 1;
    double shown_ = 1;
    PathPoint center_, moved_;
    double halfDepth_ = 0, perspective_ = 0;  // per pixel of depth
    double sinA_ = 0, cosA_ = 1, sinB_ = 0, cosB_ = 1;
};

}  // namespace rowvane
