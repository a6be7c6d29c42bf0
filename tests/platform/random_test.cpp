#include "platform/random.h"

#include <gtest/gtest.h>

using namespace rowvane;

TEST(Random, RepeatsWithItsSeedAndUsesTheWholeRange) {
    Random numbers, again;
    numbers.seed(5);
    again.seed(5);
    int lowest = 32768, highest = -1;
    for (int i = 0; i < 100'000; ++i) {
        int number = numbers.next();
        ASSERT_EQ(number, again.next());
        lowest = std::min(lowest, number);
        highest = std::max(highest, number);
    }
    EXPECT_GE(lowest, 0);
    EXPECT_LT(lowest, 10);
    EXPECT_GT(highest, 32757);
    EXPECT_LE(highest, 32767);
}
