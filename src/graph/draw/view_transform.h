#pragma once

#include "platform/draw/path.h"

namespace rowvane {

// Projects the points of a 3D graph onto the picture. x and y are pixels of the flat plot, and z is the
// distance from its front.
class BGRViewTransform {
 public:
    struct Settings {
        double width, height, depth;  // of the plot
        PathPoint center;
        int elevation, rotation;  // degrees
        int perspective;
        bool fitsPlot;  // reduces the scale until the rotated plot fits
    };

    BGRViewTransform() = default;  // changes nothing
    explicit BGRViewTransform(const Settings&);

    PathPoint project(double x, double y, double z) const { return place(x, y, z).point; }
    // Returns the distance from the viewer. Points with smaller values are in front of others.
    double distance(double x, double y, double z) const { return place(x, y, z).depth; }
    double scale() const { return scale_; }
    // Scales the whole picture by this factor, and then moves it.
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
    double halfDepth_ = 0, perspective_ = 0;  // reduction in size per pixel of depth
    double sinA_ = 0, cosA_ = 1, sinB_ = 0, cosB_ = 1;
};

}  // namespace rowvane
