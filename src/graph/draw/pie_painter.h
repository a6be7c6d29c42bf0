#pragma once

#include <numbers>
#include <vector>

#include "graph/draw/part_painter.h"

namespace rowvane {

// Pies, with a ring for each series, and the labels around them.
class PiePainter : PartPainter {
 public:
    using PartPainter::PartPainter;

    // False when the region of the chart has no room for one.
    bool layOut();
    void paint();

 private:
    static constexpr double circle = 2 * std::numbers::pi;
    struct Slice {
        int point;
        double from, to;  // angles from the right downwards
        double pulled;    // out of the pie, in radii
        double middle() const { return (from + to) / 2; }
        double size() const { return to - from; }
        bool isCircle() const { return size() >= circle - 1e-9; }
    };
    struct PieLabel {
        Element element;
        double own;       // the angle at which lies what it tells of
        double share;     // how much of the circle that is
        PathPoint start;  // of the line that leads to it
        double z = 0, depth = 0;
        double angle = own;
        Label text = {};
        PathPoint anchor = {};
        Rect box = {};
    };

    double pieRadius() const;
    std::vector<Slice> slicesOf(int series) const;
    void paintFlat();
    void paintBody();
    static std::vector<SpacePoint> faceOf(const Slice&, PathPoint tip, double radius, double z);
    void addWalls(int series, std::vector<Slice>, double radius, double z, double depth);

    // Names are cut there, numbers left out when they are still wider.
    int labelWidth() const { return region(Region::Chart).width / 4; }
    int widestLabel() const { return region(Region::Chart).width * 3 / 8; }
    void addPieLabel(PieLabel);
    // The angle at which a ring, which is a series among others, has its label.
    double ringLabelAngle(int series) const;
    void placeLabel(PieLabel&) const;
    void spreadLabels();
    void paintLabels();
    SpacePoint around(const PieLabel&, double angle, double distance) const;
    PathPoint beside(const PieLabel&, double angle, double distance) const;

    std::vector<PieLabel> labels_;
};

}  // namespace rowvane
