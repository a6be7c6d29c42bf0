#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>

#include "core/rows/snapshot_record.h"
#include "core/types.h"
#include "platform/storage/held.h"
#include "rowvane/storage.h"
#include "snapshot/definition_stream.h"
#include "snapshot/elements.h"
#include "snapshot/row_stream.h"

namespace rowvane {

// The snapshot from which a report was loaded. Keeps its file open.
class KeptSnapshot final : public RVSnapshotRecord {
 public:
    KeptSnapshot(RVStorage& storage, TextForm form, HostVm* host)
        : storage_(&storage), form_(form), host_(host) {}

    std::unique_ptr<RVInstance> loadReport(std::u16string_view name) override;
    Rows readNestedRows(RVInstance& nested, const RVGob& object, std::int32_t row) override;
    bool containsRowsOf(const RVInstance& report) const override;
    Rows readDropDownRows(RVInstance& list, const RVGob& column) override;

    // Remembers where the nested reports of these rows are stored.
    void rowsWereRead(const RVInstance&, RVStorage&, RowStates);

 private:
    // The position of a row in the snapshot.
    struct Place {
        RVStorage* nestedRows;
        std::uint32_t number;  // identifies its nested reports
        std::uint32_t place;   // its position in the buffer, from 1
    };
    // The rows of one report.
    struct KnownRows {
        ReportPath path;
        Held<RVStorage> nestedRows, ofHiddenRows;
        std::unordered_map<std::uint32_t, Place> places;  // by id
    };
    KnownRows* find(const RVInstance& around);
    KnownRows* findForGood(const RVInstance& around, const RVInstance& nested);

    const Held<RVStorage> storage_;
    const TextForm form_;
    HostVm* const host_;
    std::optional<std::unordered_map<std::u16string, int>> reports_;
    std::unordered_map<std::uint64_t, KnownRows> rows_;  // the key is their generation
    std::uint64_t outermost_ = 0;                        // the generation of the outermost rows
};

}  // namespace rowvane
