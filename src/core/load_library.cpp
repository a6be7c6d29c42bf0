#include "core/load_library.h"

#include "core/compile.h"
#include "core/snapshot_record.h"
#include "platform/host_vm.h"
#include "platform/library_file.h"
#include "platform/text/text.h"

namespace rowvane {

std::unique_ptr<RVInstance> rvLoadLibrary(std::span<const std::u16string> libraries,
                                          std::u16string_view entry, std::u16string* error, HostVm* host) {
    Result<std::string> definition = readLibraryEntry(libraries, entry);
    if (!definition) {
        if (error) *error = definition.error().text;
        return nullptr;
    }
    auto instance = rvCompile(fromUtf8(*definition), error, host);
    if (!instance) return nullptr;
    instance->libraries.assign(libraries.begin(), libraries.end());
    instance->libraryEntry = entry;
    return instance;
}

std::unique_ptr<RVInstance> loadNamedReport(const RVInstance& from, std::u16string_view entry) {
    // Reports inside each other without an end would take all memory.
    constexpr int mostLevels = 32;
    int level = 1;
    for (const RVInstance* around = from.parent; around; around = around->parent) ++level;
    if (level > mostLevels) return nullptr;
    if (RVSnapshotRecord* snapshot = snapshotOf(from))
        if (auto report = snapshot->loadReport(entry)) return report;
    std::vector<std::u16string> libraries = from.libraries;
    if (libraries.empty() && from.host) libraries = from.host->vmSessionGetLibraryList();
    std::u16string error;  // whoever shows the report tells in its own words
    return rvLoadLibrary(libraries, entry, &error, from.host);
}

}  // namespace rowvane
