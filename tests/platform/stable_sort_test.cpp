#include "platform/stable_sort.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

using namespace rowvane;

TEST(StableSort, KeepsEqualItemsInOrder) {
    std::mt19937 random(1);
    for (std::size_t count : {0, 1, 2, 8, 9, 17, 1000}) {
        std::vector<int> keys(count);
        for (int& key : keys) key = static_cast<int>(random() % 20);
        std::vector<int> order(count);
        std::iota(order.begin(), order.end(), 0);
        std::vector<int> expected = order;
        std::stable_sort(expected.begin(), expected.end(), [&](int a, int b) { return keys[a] < keys[b]; });
        stableSort(order, [&](int a, int b) { return keys[a] - keys[b]; });
        EXPECT_EQ(order, expected);
    }
}

TEST(StableSort, LosesNoItemsWhenComparisonsContradictEachOther) {
    std::mt19937 random(2);
    std::vector<int> items(5000);
    std::iota(items.begin(), items.end(), 0);
    std::vector<int> all = items;
    stableSort(items, [&](int, int) { return static_cast<int>(random() % 3) - 1; });
    std::sort(items.begin(), items.end());
    EXPECT_EQ(items, all);
}

TEST(StableSort, KeepsTheOrderWhenAComparisonThrows) {
    std::vector<int> items = {9, 8, 7, 6, 5, 4, 3, 2, 1, 0};
    std::vector<int> before = items;
    int calls = 0;
    auto compare = [&](int a, int b) { return ++calls == 12 ? throw std::runtime_error("gone") : a - b; };
    EXPECT_THROW(stableSort(items, compare), std::runtime_error);
    EXPECT_EQ(items, before);
}
