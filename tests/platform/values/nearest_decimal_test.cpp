#include "platform/values/nearest_decimal.h"

#include <gtest/gtest.h>

#include <limits>

using namespace rowvane;

TEST(NearestDecimal, IsANumberWithFewerDigitsNearby) {
    const std::pair<double, double> cases[] = {
        {0.1 + 0.2, 0.3},
        {-(10.1 + 20.2), -30.3},
        {14.78 * 1.25 * 15, 277.125},
        {0.07 * 100, 7},
        {0.7 + 0.1, 0.8},
        {3000000000.1 + 0.2, 3000000000.3},
        {123456789012.34 + 0.01, 123456789012.35},
        {0.1 + 0.2 - 0.3, 0},
        {0.3 - 0.2 - 0.1, 0},
    };
    for (const auto& [value, meant] : cases) {
        EXPECT_NE(value, meant);
        EXPECT_EQ(nearestDecimal(value), meant) << value;
    }
}

TEST(NearestDecimal, IsTheNumberItselfIfThereIsNoShorterOne) {
    using Limits = std::numeric_limits<double>;
    for (const double value :
         {19.99, -0.57, 1.0 / 3, 2.0 / 3, 1.00000000000001, 9.99999999999999, 4503599627370497.0,
          9007199254740991.0, 12345678901230.01, 1766682307.100001, 4102444799.999999, 1.6e-19, 1e-300,
          6.02214076e23, Limits::max(), Limits::infinity()})
        EXPECT_EQ(nearestDecimal(value), value) << value;
}
