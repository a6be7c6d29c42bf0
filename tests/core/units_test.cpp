#include "core/attributes/units.h"

#include <gtest/gtest.h>

#include "core/instance.h"

using namespace rowvane;

TEST(Units, ConvertToPixelsAtResolutionAndZoom) {
    struct Case {
        RVUnits units;
        Axis axis;
        int length, zoom, pixels;
    };
    const Case cases[] = {
        {RVUnits::ReportUnits, Axis::Horizontal, 100, 100, 22},
        {RVUnits::ReportUnits, Axis::Vertical, 100, 100, 25},
        {RVUnits::ReportUnits, Axis::Horizontal, -100, 100, -22},
        {RVUnits::ThousandthInch, Axis::Horizontal, 1000, 100, 96},
        {RVUnits::ThousandthInch, Axis::Horizontal, 5, 100, 0},
        {RVUnits::ThousandthCentimetre, Axis::Vertical, 2540, 100, 96},
        {RVUnits::Pixels, Axis::Horizontal, 7, 150, 11},
        {RVUnits::Pixels, Axis::Horizontal, -2, 50, 0},
    };
    for (const Case& c : cases) {
        RVInstance instance;
        instance.units = c.units;
        instance.zoom = c.zoom;
        EXPECT_EQ(rvUnitsToPixels(instance, c.axis, c.length), c.pixels) << c.length;
    }
}

TEST(Units, ConvertBackAndScaleForAPrinter) {
    RVInstance instance;
    instance.units = RVUnits::ThousandthInch;
    EXPECT_EQ(rvPixelsToUnitsX(instance, 1), 10);
    instance.device.dpiX = 600;
    instance.scalesForDevice = true;
    EXPECT_EQ(rvUnitsToPixelsX(instance, 1000), 600);
    EXPECT_EQ(rvPixelsToUnitsX(instance, 600), 1000);
}
