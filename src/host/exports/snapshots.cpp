#include "rowvane/snapshots.h"

#include "core/instance.h"
#include "core/rows/snapshot_record.h"
#include "core/rows/table_block.h"
#include "host/api_frame.h"
#include "host/exports/host_services.h"
#include "host/exports/lost_message.h"
#include "platform/storage/container.h"
#include "platform/storage/open_element.h"
#include "snapshot/document_streams.h"
#include "snapshot/elements.h"
#include "snapshot/load_snapshot.h"
#include "snapshot/save_snapshot.h"

// Reports in files, storages and blocks of memory.

using namespace rowvane;

namespace {

RVHandle handOutReport(std::unique_ptr<RVInstance> instance, void* host) {
    if (!instance) return nullptr;
    instance->hostContext = reinterpret_cast<std::uintptr_t>(host);
    return handleOf(*instance.release());
}

// Returns 0 or an error code.
int32_t codeOf(const Status& status) {
    return status ? 0 : status.error().code;
}

// Stores the reason why a file couldn't be read or written, for rvGetMessageText.
void keepReason(RVHandle control, const Error& error) {
    RVInstance* instance = findControl(control);
    (instance ? instance->messageText : lostMessage()) = error.text;
}

// Changes an existing storage file and commits the change. Storages that belong to the host program are
// committed by it.
template <typename Change>
int32_t changeFile(const char16_t* fileName, RVHandle control, Change change) {
    if (textOf(fileName).empty()) return RV_ERR_HANDLE;
    return guarded([=]() -> int32_t {
        const Result<Held<RVStorage>> storage = openStorageFile(textOf(fileName));
        int32_t fault = storage ? change(**storage) : RV_ERR_STORAGE;
        if (!fault && (*storage)->Commit(0) != RV_STG_OK) fault = RV_ERR_STORAGE;
        if (fault == RV_ERR_STORAGE)
            keepReason(control, storage ? whyNotWritten(**storage, {fault, u"The file can't be written."})
                                        : storage.error());
        return fault;
    });
}

int32_t saveRows(RVStorage& storage, RVHandle control) {
    if (!control) return codeOf(saveEmptyData(storage));
    return withRows(control, [&](RVInstance& instance) -> int32_t {
        return codeOf(SaveDataToStorage(instance, storage, RowStates::Without));
    });
}

int32_t loadRows(RVStorage& storage, RVHandle control) {
    return withRows(control, [&](RVInstance& instance) -> int32_t {
        const Status status = hasData(storage) ? loadData(instance, storage) : ok();
        if (!status) keepReason(control, status.error());
        return codeOf(status);
    });
}

// Returns 1, 0 if the storage can't be written, or another error code.
int32_t saveText(RVStorage& storage, const char16_t* definition, RVHandle compiled) {
    const Status status = saveDefinition(storage, textOf(definition), findControl(compiled));
    return status ? 1 : status.error().code == RV_ERR_STORAGE ? 0 : status.error().code;
}

bool haveSameColumns(const RVInstance& a, const RVInstance& b) {
    const auto family = [](RVColumnType type) {
        return type == RVColumnType::Date ? RVColumnType::DateTime : type;
    };
    const int count = a.table->columnCount();
    if (count != b.table->columnCount()) return false;
    for (int column = 1; column <= count; ++column)
        if (family(a.table->column(column).type) != family(b.table->column(column).type)) return false;
    return true;
}

}  // namespace

RVHandle rvLoadFile(const char16_t* fileName, void* host) {
    return guarded([=]() -> RVHandle {
        const Result<Held<RVStorage>> storage = openStorageFile(textOf(fileName));
        return storage ? rvLoadStorage(storage->get(), host) : nullptr;
    });
}

RVHandle rvLoadStorage(RVStorage* storage, void* host) {
    return guarded([=]() -> RVHandle {
        return storage ? handOutReport(loadSnapshot(*storage, servicesOf(host)), host) : nullptr;
    });
}

RVHandle rvLoadRV(RVHandle control, const char16_t* name) {
    return guarded([=]() -> RVHandle {
        RVInstance* instance = findControl(control);
        RVSnapshotRecord* snapshot = instance ? snapshotOf(*instance) : nullptr;
        if (!snapshot) return nullptr;
        return handOutReport(snapshot->loadReport(textOf(name)),
                             reinterpret_cast<void*>(instance->hostContext));
    });
}

void rvInfoSetHLXFileName(RVHandle control, const char16_t* fileName, void*) {
    guarded([=]() -> int32_t {
        RVInstance* instance = findControl(control);
        if (!instance || instance->snapshot) return RV_ERR_HANDLE;
        if (const Result<Held<RVStorage>> storage = openStorageFile(textOf(fileName)))
            keepSnapshot(*instance, **storage);
        return 0;
    });
}

int32_t rvLoadData(const char16_t* fileName, RVHandle control) {
    if (textOf(fileName).empty() || !findControl(control)) return RV_ERR_HANDLE;
    return guarded([=]() -> int32_t {
        const Result<Held<RVStorage>> storage = openStorageFile(textOf(fileName));
        if (storage) return loadRows(**storage, control);
        if (storage.error().code == noStorageFile) return 0;  // host programs may load files that don't exist
        keepReason(control, storage.error());
        return RV_ERR_STORAGE;
    });
}

int32_t rvLoadDataProg(const char16_t* fileName, RVHandle control) {
    return rvLoadData(fileName, control);
}

int32_t rvLoadDataStorage(RVStorage* storage, RVHandle control, int32_t) {
    return storage ? loadRows(*storage, control) : RV_ERR_HANDLE;
}

int32_t rvSaveFile(const char16_t* fileName, const char16_t* definition, RVHandle compiled, void*, void*) {
    if (textOf(fileName).empty()) return RV_ERR_HANDLE;
    return guarded([=]() -> int32_t {
        const Result<Held<RVStorage>> storage = createStorageFile(textOf(fileName));
        if (!storage) return RV_ERR_FAILED;
        const int32_t answer = saveText(**storage, definition, compiled);
        return answer == 1 && (*storage)->Commit(0) != RV_STG_OK ? 0 : answer;
    });
}

int32_t rvSaveStorage(RVStorage* storage, const char16_t* definition, RVHandle compiled, void*, void*) {
    if (!storage) return RV_ERR_HANDLE;
    return guarded([=]() -> int32_t { return saveText(*storage, definition, compiled); });
}

int32_t rvSaveObjects(const char16_t* fileName, RVHandle control) {
    return changeFile(fileName, control, [=](RVStorage& storage) {
        return withControl(control, [&](RVInstance& instance) -> int32_t {
            return codeOf(saveInnerReports(instance, storage));
        });
    });
}

int32_t rvSaveOle(const char16_t* fileName, RVHandle control) {
    return changeFile(fileName, control, [=](RVStorage& storage) {
        return withControl(control, [&](RVInstance& instance) -> int32_t {
            const Held<RVStorage> documents = storageIn(storage, element::documents);
            return documents ? codeOf(saveDocuments(*documents, instance)) : RV_ERR_STORAGE;
        });
    });
}

void rvLoadDataOle(const char16_t* fileName, RVHandle control) {
    withControl(control, [&](RVInstance& instance) -> int32_t {
        const Result<Held<RVStorage>> storage = openStorageFile(textOf(fileName));
        const Held<RVStorage> documents =
            storage ? storageIn(**storage, element::documents) : Held<RVStorage>();
        if (documents) loadDocuments(*documents, instance);
        return 0;
    });
}

int32_t rvSaveData(const char16_t* fileName, RVHandle control) {
    return changeFile(fileName, control, [=](RVStorage& storage) { return saveRows(storage, control); });
}

int32_t rvSaveDataStorage(RVStorage* storage, RVHandle control) {
    return storage ? guarded([=]() -> int32_t { return saveRows(*storage, control); }) : RV_ERR_HANDLE;
}

int32_t rvSaveDataCopy(const char16_t* target, const char16_t* source) {
    if (textOf(source).empty()) return RV_ERR_HANDLE;
    return changeFile(target, nullptr, [=](RVStorage& storage) -> int32_t {
        const Result<Held<RVStorage>> from = openStorageFile(textOf(source));
        return from ? codeOf(copyData(storage, **from, CopiedParts::Rows)) : RV_ERR_STORAGE;
    });
}

int32_t rvSaveDataCopyStorage(RVStorage* target, RVStorage* source) {
    if (!target || !source) return RV_ERR_HANDLE;
    return guarded([=]() -> int32_t { return codeOf(copyData(*target, *source, CopiedParts::All)); });
}

int32_t rvGetHlxDataVersion(const char16_t* fileName) {
    return guarded(
        [=]() -> int32_t { return rowvane::snapshotDataVersion(textOf(fileName)).value_or(RV_ERR_FAILED); });
}

int64_t rvSnapshotSaveToBlob(RVHandle control, void** bytes, int32_t* rows) {
    if (!bytes) return RV_ERR_HANDLE;
    *bytes = nullptr;
    if (rows) *rows = 0;
    return withRows(control, [=](RVInstance& instance) -> int64_t {
        const std::vector<std::byte> blob = saveSnapshotToMemory(instance);
        if (blob.empty()) return RV_ERR_FAILED;
        *bytes = handOutBytes(blob);
        if (rows) *rows = instance.table->rowCount();
        return static_cast<int64_t>(blob.size());
    });
}

int32_t rvSnapshotLoadFromBlob(RVHandle before, const void* bytes, int64_t length, void* host,
                               RVHandle* control) {
    if (!control) return RV_ERR_HANDLE;
    *control = nullptr;
    if (!bytes || length <= 0) return RV_ERR_FAILED;
    return guarded([=]() -> int32_t {
        const std::span blob(static_cast<const std::byte*>(bytes), static_cast<std::size_t>(length));
        auto instance = loadSnapshotFromMemory(blob, servicesOf(host));
        if (!instance) return RV_ERR_FAILED;
        int32_t answer = RV_SNAPSHOT_NEW_REPORT;
        if (const RVInstance* old = findControl(before)) {
            const bool isSame = haveSameColumns(*old, *instance) && old->style == instance->style;
            const bool becomesComposite =
                old->style != instance->style && instance->style == RVPresentationStyle::Composite;
            answer = isSame             ? RV_SNAPSHOT_SAME_REPORT
                     : becomesComposite ? RV_SNAPSHOT_NEW_REPORT
                                        : RV_SNAPSHOT_OTHER_REPORT;
            instance->windowStyle = old->windowStyle;
            if (isSame) {
                instance->owner.listener = old->owner.listener;
                instance->dataStoreWidth = old->dataStoreWidth;
                instance->dataStoreHeight = old->dataStoreHeight;
                instance->zoom = old->zoom;
            }
        }
        *control = handOutReport(std::move(instance), host);
        return answer;
    });
}
