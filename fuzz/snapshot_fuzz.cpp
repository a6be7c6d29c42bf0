#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "core/compile.h"
#include "core/describe.h"
#include "core/table_block.h"
#include "data/change_blob.h"
#include "fuzz/fuzz_input.h"
#include "layout/nested_report.h"
#include "objects/report_gob.h"
#include "platform/storage/container.h"
#include "snapshot/load_snapshot.h"
#include "snapshot/save_snapshot.h"

// Snapshots from anywhere are opened or refused: any bytes as a whole container, or as one stream of a good
// one.

using namespace rowvane;

namespace {

std::unique_ptr<RVInstance> report() {
    auto instance = rvCompile(
        u"release 10.5; rowvane(units=1) detail(height=20) table(column=(type=long name=id dbname=\"id\" "
        u"key=yes) "
        u"column=(type=char(20) name=nm dbname=\"nm\" update=yes) column=(type=decimal(2) name=amt "
        u"dbname=\"amt\") "
        u"column=(type=datetime name=d dbname=\"d\") column=(type=number name=n dbname=\"n\") "
        u"column=(type=blob name=doc dbname=\"doc\") update=\"t\") "
        u"data(1,\"a\",1.5,2026-01-02 03:04:05,2.5,2,\"b\",null,null,null) "
        u"tableblob(band=detail id=6 x=\"0\" y=\"0\" width=\"9\" height=\"9\" table=\"t\" keyclause=\"id = "
        u":id\") "
        u"report(band=detail name=r dataobject=\"inner\" x=\"0\" y=\"0\" width=\"9\" height=\"9\")");
    if (!instance) std::abort();
    instance->noUserPrompt = true;
    return instance;
}

void use(RVStorage& storage) {
    auto loaded = loadSnapshot(storage, nullptr);
    if (!loaded) return;
    loaded->noUserPrompt = true;
    if (!loadData(*loaded, storage)) return;
    rvDescribe(*loaded, u"rowvane.data rowvane.syntax.data");
    if (RVGob* object = loaded->findObject(u"r"); object && object->kind() == RVGobKind::Report)
        for (std::int32_t row = 0; row < std::min(loaded->table->rowCount(), 3); ++row)
            RVNestedReport::of(*loaded, static_cast<RVReportGob&>(*object)).showRow(row);
    rvWriteChangeBlob(*loaded);
    saveSnapshotToMemory(*loaded);
}

void replace(RVStorage& storage, const char16_t* name, const std::uint8_t* data, std::size_t size) {
    Held<RVStream> stream;
    if (storage.CreateStream(name, 0, 0, 0, stream.fill()) == RV_STG_OK)
        stream->Write(data, static_cast<std::uint32_t>(size), nullptr);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const std::vector<std::byte> good = [] {
        auto instance = report();
        return saveSnapshotToMemory(*instance);
    }();
    constexpr std::size_t optionBytes = 2;
    if (size < optionBytes) return 0;
    FuzzInput options(data, optionBytes);
    data += optionBytes;
    size -= optionBytes;
    // The head of a container takes long to guess.
    constexpr std::size_t headSize = 134;
    constexpr const char16_t* streams[] = {nullptr,         u"data",          u"data",   u"data_filtered",
                                           u"data_deleted", u"RSM",           u"FSInfo", u"original_data",
                                           u"rvlookup",     u"datanest_2_1_1"};
    const char16_t* name = options.oneOf(streams);
    if (!name) {
        std::vector<std::byte> bytes(good.begin(), good.begin() + headSize);
        const auto* first = reinterpret_cast<const std::byte*>(data);
        bytes.insert(bytes.end(), first, first + size);
        if (Result<Held<RVStorage>> storage = rvStgOpenFromMemory(bytes)) use(**storage);
        return 0;
    }
    Result<Held<RVStorage>> storage = rvStgOpenFromMemory(good);
    if (!storage) std::abort();
    Held<RVStorage> inner(storage->get());
    const std::u16string_view which = name;
    if (which == u"rvlookup") (*storage)->OpenStorage(u"rvstg", nullptr, 0, nullptr, 0, inner.fill());
    if (which.starts_with(u"datanest"))
        (*storage)->OpenStorage(u"neststg", nullptr, 0, nullptr, 0, inner.fill());
    // Rows begin with a good head and good columns.
    std::vector<std::uint8_t> bytes;
    if (options.flag() && which.starts_with(u"data")) {
        Held<RVStream> stream;
        (*storage)->OpenStream(u"data", nullptr, 0, 0, stream.fill());
        constexpr std::size_t headAndColumns = 12 + 7 * 530;
        bytes.resize(which == u"data" ? headAndColumns : 12);
        stream->Read(bytes.data(), static_cast<std::uint32_t>(bytes.size()), nullptr);
    }
    bytes.insert(bytes.end(), data, data + size);
    replace(*inner, name, bytes.data(), bytes.size());
    use(**storage);
    return 0;
}
