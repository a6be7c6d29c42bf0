#include "platform/draw/region.h"

namespace rowvane {
namespace {

TEST(Region, CombinesRectanglesExactly) {
    Region region({0, 0, 10, 10});
    region.add(Rect{5, 5, 15, 15});
    EXPECT_EQ(region.bounds(), (Rect{0, 0, 15, 15}));
    EXPECT_FALSE(region.meets({10, 0, 15, 5}));
    EXPECT_TRUE(region.contains({14, 14}));
    EXPECT_FALSE(region.contains({15, 14}));

    Region copy = region;
    region.remove(Rect{0, 5, 15, 15});
    EXPECT_EQ(region, Region({0, 0, 10, 5}));
    copy.keepWithin(Rect{10, 0, 20, 20});
    copy.moveBy(-10, 0);
    EXPECT_EQ(copy.rectangles(), (std::vector<Rect>{{0, 5, 5, 15}}));
}

TEST(Region, AnEmptyRegionStaysEmpty) {
    Region nothing;
    EXPECT_EQ(nothing, Region({3, 3, 3, 9}));
    nothing.remove(Rect{0, 0, 5, 5});
    nothing.keepWithin(Rect{0, 0, 5, 5});
    nothing.moveBy(1, 1);
    EXPECT_TRUE(nothing.isEmpty());
    EXPECT_EQ(nothing.bounds(), Rect{});
    Region region({0, 0, 5, 5});
    region.keepWithin(nothing);
    EXPECT_TRUE(region.isEmpty());
    region.add(Rect{1, 1, 2, 2});
    EXPECT_EQ(region.bounds(), (Rect{1, 1, 2, 2}));
}

}  // namespace
}  // namespace rowvane
