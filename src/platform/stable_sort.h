#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <span>
#include <vector>

namespace rowvane {

namespace stable_sort_detail {

// Up to this number, items are sorted by insertion.
constexpr std::size_t few = 8;

// Sorts the items from `source` into `target`. Both must contain the same items at the start.
template <typename T, typename Compare>
void sortInto(T* source, T* target, std::size_t count, Compare& compare) {
    if (count <= few) {
        for (std::size_t i = 1; i < count; ++i) {
            T item = target[i];
            std::size_t at = i;
            for (; at > 0 && compare(item, target[at - 1]) < 0; --at) target[at] = target[at - 1];
            target[at] = item;
        }
        return;
    }
    std::size_t half = count / 2;
    sortInto(target, source, half, compare);
    sortInto(target + half, source + half, count - half, compare);

    const T* left = source;
    const T* const leftEnd = source + half;
    const T* right = leftEnd;
    const T* const rightEnd = source + count;
    if (compare(*right, leftEnd[-1]) >= 0) {
        while (left != rightEnd) *target++ = *left++;
        return;
    }
    while (left != leftEnd && right != rightEnd) {
        // Use a branch, so that the processor can load the data for the next comparison in advance.
        if (compare(*right, *left) < 0) {
            *target++ = *right++;
        } else {
            *target++ = *left++;
        }
    }
    while (left != leftEnd) *target++ = *left++;
    while (right != rightEnd) *target++ = *right++;
}

}  // namespace stable_sort_detail

// Sorts pointers, indexes or other small items, and keeps the order of equal items. `compare(a, b)` returns a
// negative number, 0 or a positive number. Comparisons can evaluate expressions of a report, which may be
// inconsistent: then the order is undefined, but no item is lost or duplicated. If a comparison throws, the
// items aren't changed.
template <typename T, typename Compare>
void stableSort(std::span<T> items, Compare compare) {
    using namespace stable_sort_detail;
    if (items.size() < 2) return;
    if (items.size() <= few) {
        // Don't allocate memory here, because sorting by several keys leads to many short sequences.
        std::array<T, few> sorted;
        std::copy(items.begin(), items.end(), sorted.begin());
        sortInto<T>(nullptr, sorted.data(), items.size(), compare);
        std::copy_n(sorted.begin(), items.size(), items.begin());
        return;
    }
    std::vector<T> source(items.begin(), items.end());
    std::vector<T> target(source);
    sortInto(source.data(), target.data(), target.size(), compare);
    std::copy(target.begin(), target.end(), items.begin());
}

template <typename T, typename Compare>
void stableSort(std::vector<T>& items, Compare compare) {
    stableSort(std::span<T>(items), compare);
}

}  // namespace rowvane
