/*
 * Applies the same random insertions and deletions to a LongList and a std::vector and compares
 * them, first when full and then while both shrink to nothing.
 */
#include "platform/long_list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace rowvane {
namespace {

TEST(LongList, BehavesLikeAVector) {
    LongList<int> list;
    std::vector<int> expected;
    // The fixed seed repeats the same sequence in each run, so a failure can be reproduced.
    std::mt19937 random(1);
    auto matches = [&] {
        if (list.size() != expected.size()) return false;
        for (std::size_t i = 0; i < list.size(); ++i)
            if (list[i] != expected[i]) return false;
        return true;
    };
    for (int i = 0; i < 3000; ++i) {
        // The + 1 permits insertion at the end and avoids a remainder by zero while the list is
        // empty.
        const std::size_t place = random() % (expected.size() + 1);
        list.insert(place, i);
        expected.insert(expected.begin() + static_cast<std::ptrdiff_t>(place), i);
    }
    EXPECT_TRUE(matches());
    while (!expected.empty()) {
        const std::size_t place = random() % expected.size();
        list.erase(place);
        expected.erase(expected.begin() + static_cast<std::ptrdiff_t>(place));
        // Comparing takes linear time, so it only happens at sizes such as 1025, 1024, 513, 512, 1
        // and 0.
        if (expected.size() % 512 < 2) EXPECT_TRUE(matches()) << expected.size();
    }
}

}  // namespace
}  // namespace rowvane
