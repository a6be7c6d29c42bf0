#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "platform/stable_sort.h"
#include "platform/text/text.h"

using namespace rowvane;

namespace {

struct Row {
    double amount;
    std::u16string name;
};

const std::vector<Row>& rows() {
    static const std::vector<Row> all = [] {
        std::mt19937 random(7);
        std::vector<Row> made(100'000);
        for (Row& row : made) {
            row.amount = random() % 50'000;
            row.name = u"Customer ";
            for (int i = 0; i < 6; ++i)
                row.name += static_cast<char16_t>((i == 0 ? u'A' : u'a') + random() % 26);
        }
        return made;
    }();
    return all;
}

template <typename Sort>
void sortRows(benchmark::State& state, Sort sort) {
    std::vector<const Row*> start;
    for (const Row& row : rows()) start.push_back(&row);
    for (auto _ : state) {
        std::vector<const Row*> order = start;
        sort(order);
        benchmark::DoNotOptimize(order.data());
    }
    state.SetItemsProcessed(static_cast<std::int64_t>(state.iterations() * start.size()));
}

int byAmount(const Row* a, const Row* b) {
    return a->amount < b->amount ? -1 : a->amount > b->amount;
}
int byName(const Row* a, const Row* b) {
    return compareUserOrder(a->name, b->name);
}

void own(benchmark::State& state, int (*compare)(const Row*, const Row*)) {
    sortRows(state, [=](auto& order) { stableSort(order, compare); });
}
void standard(benchmark::State& state, int (*compare)(const Row*, const Row*)) {
    sortRows(state, [=](auto& order) {
        std::stable_sort(order.begin(), order.end(),
                         [=](const Row* a, const Row* b) { return compare(a, b) < 0; });
    });
}
BENCHMARK_CAPTURE(own, numbers, byAmount);
BENCHMARK_CAPTURE(standard, numbers, byAmount);
BENCHMARK_CAPTURE(own, texts, byName);
BENCHMARK_CAPTURE(standard, texts, byName);

}  // namespace
