#pragma once

#include <numbers>
#include <vector>

#include "graph/draw/part_painter.h"

namespace rowvane {

// Draws pies, with a ring for each series, and the labels around them.
class PiePainter : PartPainter {
 public:
    using PartPainter::PartPainter;

    // Reserves the space for the pie and its labels. Returns false if the area of the chart is too small.
    bool layOut();
    void paint();

 private:
    static constexpr double circle = 2 * std::numbers::pi;
    struct Slice {
        int point;
        double from, to;  // angles, clockwise from the right
        double pulled;    // distance from the center of the pie, in radii
        double middle() const { return (from + to) / 2; }
        double size() const { return to - from; }
        bool isCircle() const { return size() >= circle - 1e-9; }
    };
    struct PieLabel {
        Element element;
        double targetAngle;  // angle of the slice or ring that it describes
        double targetSize;   // size of this slice, as an angle
        PathPoint start;     // of the line from the slice to the label
        double z = 0, depth = 0;
        double angle = targetAngle;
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

    // Names are truncated to `labelWidth`. Numbers can't be truncated, and are omitted if they exceed
    // `widestLabel`.
    int labelWidth() const { return region(Region::Chart).width / 4; }
    int widestLabel() const { return region(Region::Chart).width * 3 / 8; }
    void addPieLabel(PieLabel);
    // Returns the angle at which the label of a ring is placed, if there are several series.
    double ringLabelAngle(int series) const;
    void placeLabel(PieLabel&) const;
    void spreadLabels();
    void paintLabels();
    SpacePoint around(const PieLabel&, double angle, double distance) const;
    PathPoint beside(const PieLabel&, double angle, double distance) const;

    std::vector<PieLabel> labels_;
};

}  // namespace rowvane
