#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/rows/table_block.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

namespace rowvane {

// Returns a report with one column of numbers, "a".
inline std::unique_ptr<RVInstance> report(const std::vector<double>& values, std::u16string_view statements) {
    auto instance = compileReport(withValues({statements}, uR"(
        release 10.5;
        table(column=(type=long name=a dbname="a"))
        {})"));
    RowSet& rows = instance->table->rows();
    for (double value : values) {
        rows.primary.push_back(rows.newRow());
        rows.storeValue(*rows.primary.back(), 1, value);
    }
    return instance;
}
inline std::unique_ptr<RVInstance> report(int rowCount, std::u16string_view statements) {
    return report(std::vector<double>(static_cast<std::size_t>(rowCount)), statements);
}

// Defines where groups start, independently of the values in the rows.
inline void startGroups(RVInstance& instance, std::vector<GroupBreaks::Start> starts) {
    instance.groupBreaks.starts = std::move(starts);
    instance.groupBreaks.found = instance.table->now();
}

}  // namespace rowvane
