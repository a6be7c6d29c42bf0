#include "platform/storage/container.h"

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/text/text.h"
#include "platform/values/byte_writer.h"

namespace rowvane {

namespace {

namespace fs = std::filesystem;

void addStream(RVStorage& storage, const char16_t* name, std::string_view content) {
    Held<RVStream> stream;
    ASSERT_EQ(storage.CreateStream(name, 0, 0, 0, stream.fill()), RV_STG_OK);
    ASSERT_EQ(stream->Write(content.data(), static_cast<std::uint32_t>(content.size()), nullptr), RV_STG_OK);
}

Held<RVStorage> addStorage(RVStorage& storage, const char16_t* name) {
    Held<RVStorage> added;
    EXPECT_EQ(storage.CreateStorage(name, 0, 0, 0, added.fill()), RV_STG_OK);
    return added;
}

std::string contentOf(RVStream& stream) {
    std::string content;
    char piece[1000];
    for (std::uint32_t count = 1; count > 0; content.append(piece, count))
        if (stream.Read(piece, sizeof piece, &count) != RV_STG_OK) return "unreadable";
    return content;
}

// Returns the contents of a stream, or "missing" if it doesn't exist.
std::string contentOf(RVStorage& storage, const char16_t* name) {
    Held<RVStream> stream;
    const RVStorageResult result = storage.OpenStream(name, nullptr, 0, 0, stream.fill());
    return result == RV_STG_OK ? contentOf(*stream) : "missing";
}

Held<RVStorage> storageIn(RVStorage& storage, const char16_t* name) {
    Held<RVStorage> found;
    EXPECT_EQ(storage.OpenStorage(name, nullptr, 0, nullptr, 0, found.fill()), RV_STG_OK);
    return found;
}

std::vector<std::byte> imageOf(std::initializer_list<std::string_view> parts) {
    ByteWriter writer;
    for (std::string_view part : parts) writer.writeBytes(std::as_bytes(std::span(part)));
    return {writer.bytes().begin(), writer.bytes().end()};
}

class StorageFiles : public testing::Test {
 protected:
    void SetUp() override { fs::create_directories(folder_); }
    void TearDown() override { fs::remove_all(folder_); }
    std::u16string path(const char* name) const { return fromUtf8((folder_ / name).string()); }

    fs::path folder_ = fs::temp_directory_path() / ("rowvane-storage-" + std::to_string(getpid()));
};

}  // namespace

TEST(Container, ContainsAHeaderARecordForEachElementAndAnEndMark) {
    Held<RVStgStorage> root = rvStgCreateInMemory();
    std::vector<std::byte> empty = rvStgSaveToMemory(*root);
    ASSERT_EQ(empty.size(), 160u);
    ByteReader end(std::span{empty}.last(26));
    EXPECT_EQ(end.readULong(), 3u);
    EXPECT_EQ(end.readULong(), 10u);
    EXPECT_EQ(wideText(end.readBytes(10)), u"Temp");
    EXPECT_EQ(end.readULong(), 0u);
    EXPECT_EQ(end.readULong(), 0xE100F17E);

    addStream(*root, u"a", "xyz");
    using namespace std::literals;
    const auto record = imageOf({"\2\0\0\0\4\0\0\0a\0\0\0\3\0\0\0xyz\x7e\xf1\0\xe1"sv});
    std::vector<std::byte> image = rvStgSaveToMemory(*root);
    ASSERT_EQ(image.size(), 179u);
    EXPECT_TRUE(std::equal(record.begin(), record.end(), image.end() - 23));
    EXPECT_TRUE(rvStgSaveToMemory(*Held<RVStgStorage>::taken(new RVStgStorage(u"", RVStgStorage::Root::None)))
                    .empty());
    EXPECT_EQ(root->Commit(0), RV_STG_NOT_IMPLEMENTED);
}

TEST(Container, KeepsOrderAndNestingAndReplacesByName) {
    Held<RVStgStorage> root = rvStgCreateInMemory();
    addStream(*root, u"first", "old");
    addStream(*root, u"second", "");
    addStream(*root, u"first", "new");
    Held<RVStorage> inner = addStorage(*root, u"inner"), other = addStorage(*root, u"other");
    addStream(*addStorage(*inner, u"deep"), u"x", std::string(3'000'000, 'x'));
    addStream(*other, u"y", "Y");

    Result<Held<RVStorage>> opened = rvStgOpenFromMemory(rvStgSaveToMemory(*root));
    ASSERT_TRUE(opened);
    auto& read = static_cast<RVStgStorage&>(**opened);
    std::u16string names;
    for (const auto& stream : read.streams) names += stream->name() + u" ";
    EXPECT_EQ(names, u"second first ");
    EXPECT_EQ(contentOf(read, u"first"), "new");
    EXPECT_EQ(contentOf(read, u"First"), "missing");
    EXPECT_EQ(contentOf(*storageIn(*storageIn(read, u"inner"), u"deep"), u"x"), std::string(3'000'000, 'x'));
    EXPECT_EQ(contentOf(*storageIn(read, u"other"), u"y"), "Y");
}

TEST(Container, ReadsTheOlderFormatWithSingleByteNames) {
    using namespace std::literals;
    const std::string head = "\x41\0\0\0"s + std::string(65, 'h');
    const auto image = imageOf(
        {head, "\1\0\0\0\2\0\0\0r\0\0\0\0\0"sv, "\2\0\0\0\3\0\0\0\xe4z\0\1\0\0\0v"sv, "\x7e\xf1\0\xe1"sv});
    Result<Held<RVStorage>> opened = rvStgOpenFromMemory(image);
    ASSERT_TRUE(opened);
    EXPECT_EQ(contentOf(**opened, u"\u00E4z"), "v");
}

TEST(Container, RefusesTruncatedAndDamagedData) {
    Held<RVStgStorage> root = rvStgCreateInMemory();
    addStream(*addStorage(*root, u"in"), u"a", "xyz");
    const std::vector<std::byte> image = rvStgSaveToMemory(*root);
    for (std::size_t size = 0; size < image.size(); ++size)
        EXPECT_FALSE(rvStgOpenFromMemory(std::span(image).first(size))) << size;
    // Each number in the records is damaged separately: kinds, lengths and counts.
    for (std::size_t place = 134 + 4; place + 4 <= image.size(); ++place) {
        std::vector<std::byte> damaged = image;
        std::fill_n(damaged.begin() + static_cast<std::ptrdiff_t>(place), 4, std::byte{0xFF});
        if (Result<Held<RVStorage>> opened = rvStgOpenFromMemory(damaged)) (*opened)->Commit(0);
    }
    Held<RVStorage> level(root.get());
    for (int depth = 0; depth < mostStorageLevels; ++depth) level = addStorage(*level, u"s");
    Held<RVStorage> tooDeep;
    EXPECT_EQ(level->CreateStorage(u"s", 0, 0, 0, tooDeep.fill()), RV_STG_FAILED);
    EXPECT_TRUE(rvStgOpenFromMemory(rvStgSaveToMemory(*root)));
}

TEST(Container, CopiesStreamsAndStoragesButNotIntoThemselves) {
    Held<RVStgStorage> root = rvStgCreateInMemory(), target = rvStgCreateInMemory();
    Held<RVStorage> inner = addStorage(*root, u"inner");
    addStream(*inner, u"a", "abcdef");
    EXPECT_EQ(root->CopyTo(0, nullptr, nullptr, target.get()), RV_STG_OK);
    EXPECT_EQ(contentOf(*storageIn(*target, u"inner"), u"a"), "abcdef");
    EXPECT_EQ(root->CopyTo(0, nullptr, nullptr, root.get()), RV_STG_FAILED);
    EXPECT_EQ(root->CopyTo(0, nullptr, nullptr, inner.get()), RV_STG_FAILED);

    Held<RVStream> stream, copy;
    inner->OpenStream(u"a", nullptr, 0, 0, stream.fill());
    target->CreateStream(u"b", 0, 0, 0, copy.fill());
    char start[2];
    std::uint64_t read = 0, written = 0;
    stream->Read(start, 2, nullptr);
    EXPECT_EQ(stream->CopyTo(copy.get(), 3, &read, &written), RV_STG_OK);
    EXPECT_EQ(contentOf(*target, u"b"), "cde");
    EXPECT_EQ(read, 3u);
    EXPECT_EQ(written, 3u);
    EXPECT_EQ(copy->SetSize(2), RV_STG_OK);
    EXPECT_EQ(copy->SetSize(4), RV_STG_OK);
    EXPECT_EQ(contentOf(*target, u"b"), std::string("cd\0\0", 4));
}

TEST(Container, ExistsWhileAnyPartIsReferenced) {
    Held<RVStgStorage> root = rvStgCreateInMemory();
    addStream(*root, u"a", "old");
    Held<RVStream> stream;
    root->OpenStream(u"a", nullptr, 0, 0, stream.fill());
    Held<RVStorage> inner = addStorage(*root, u"inner");
    addStream(*root, u"a", "new");
    addStorage(*root, u"inner");
    root = {};
    EXPECT_EQ(contentOf(*stream), "old");
    addStream(*inner, u"b", "b");
    EXPECT_EQ(contentOf(*inner, u"b"), "b");
}

TEST_F(StorageFiles, AreReplacedOnlyByACommit) {
    const std::u16string file = path("a.hlx");
    std::ofstream(toUtf8(file)) << "old";
    {
        Result<Held<RVStorage>> storage = createStorageFile(file);
        ASSERT_TRUE(storage);
        addStream(**storage, u"a", "1");
    }
    EXPECT_EQ(*readFile(toUtf8(file)), "old");
    Result<Held<RVStorage>> storage = createStorageFile(file);
    ASSERT_TRUE(storage);
    addStream(**storage, u"a", "1");
    EXPECT_EQ(addStorage(**storage, u"inner")->Commit(0), RV_STG_FAILED);
    EXPECT_EQ((*storage)->Commit(0), RV_STG_OK);

    // The old file can still be read while it is being replaced.
    Result<Held<RVStorage>> before = openStorageFile(file), again = openStorageFile(file);
    ASSERT_TRUE(before && again);
    addStream(**again, u"b", "2");
    EXPECT_EQ((*again)->Commit(0), RV_STG_OK);
    EXPECT_EQ(contentOf(**before, u"a"), "1");
    Result<Held<RVStorage>> after = openStorageFile(file);
    ASSERT_TRUE(after);
    EXPECT_EQ(contentOf(**after, u"a") + contentOf(**after, u"b"), "12");

    EXPECT_FALSE(createStorageFile(path("nowhere/a.hlx")));
    EXPECT_FALSE(openStorageFile(path("nowhere")));
    EXPECT_FALSE(openStorageFile(path(".")));
}

// Long streams are written to the file immediately, at their final position.
TEST_F(StorageFiles, StoreLongStreamsThatGrowInAnyOrder) {
    const auto letters = [](char letter, int thousands) { return std::string(1000 * thousands, letter); };
    const auto write = [](RVStream& stream, const std::string& text) {
        std::uint32_t written = 0;
        EXPECT_EQ(stream.Write(text.data(), static_cast<std::uint32_t>(text.size()), &written), RV_STG_OK);
    };
    Result<Held<RVStorage>> made = createStorageFile(path("long"));
    ASSERT_TRUE(made);
    RVStorage& root = **made;
    addStream(root, u"short", "s");
    Held<RVStream> first, second, late;
    ASSERT_EQ(root.CreateStream(u"first", 0, 0, 0, first.fill()), RV_STG_OK);
    write(*first, letters('a', 1500));
    write(*first, letters('b', 100));
    EXPECT_EQ(contentOf(root, u"first"), letters('a', 1500) + letters('b', 100));
    ASSERT_EQ(root.CreateStream(u"late", 0, 0, 0, late.fill()), RV_STG_OK);
    ASSERT_EQ(root.CreateStream(u"second", 0, 0, 0, second.fill()), RV_STG_OK);
    write(*second, letters('c', 2000));
    write(*first, letters('d', 100));
    write(*late, letters('e', 1200));
    addStream(root, u"cut", letters('f', 3000));
    Held<RVStream> cut;
    ASSERT_EQ(root.OpenStream(u"cut", nullptr, 0, 0, cut.fill()), RV_STG_OK);
    ASSERT_EQ(cut->SetSize(1100'000), RV_STG_OK);

    const std::pair<const char16_t*, std::string> expected[] = {
        {u"short", "s"},
        {u"first", letters('a', 1500) + letters('b', 100) + letters('d', 100)},
        {u"late", letters('e', 1200)},
        {u"second", letters('c', 2000)},
        {u"cut", letters('f', 1100)}};
    std::uintmax_t sizes[2] = {};
    for (int time = 0; time < 2; ++time) {
        ASSERT_EQ(root.Commit(0), RV_STG_OK);
        Result<Held<RVStorage>> opened = openStorageFile(path("long"));
        ASSERT_TRUE(opened);
        for (const auto& [name, text] : expected) {
            EXPECT_TRUE(contentOf(**opened, name) == text) << toUtf8(name);
            EXPECT_TRUE(contentOf(root, name) == text) << toUtf8(name);
        }
        // The file contains no remains of shortened streams, so it is as long as a new one.
        sizes[time] = fs::file_size(toUtf8(path("long")));
        write(*second, "");  // this changes nothing
    }
    EXPECT_EQ(sizes[0], sizes[1]);
}

TEST_F(StorageFiles, AcceptLongStreamsAfterACommit) {
    Result<Held<RVStorage>> root = createStorageFile(path("late"));
    ASSERT_TRUE(root);
    Held<RVStream> stream;
    ASSERT_EQ((*root)->CreateStream(u"a", 0, 0, 0, stream.fill()), RV_STG_OK);
    ASSERT_EQ((*root)->Commit(0), RV_STG_OK);
    const std::string text(2'000'000, 'a');
    EXPECT_EQ(stream->Write(text.data(), static_cast<std::uint32_t>(text.size()), nullptr), RV_STG_OK);
    ASSERT_EQ((*root)->Commit(0), RV_STG_OK);
    Result<Held<RVStorage>> opened = openStorageFile(path("late"));
    ASSERT_TRUE(opened);
    EXPECT_TRUE(contentOf(**opened, u"a") == text);
}

TEST_F(StorageFiles, WithoutANameAreTemporary) {
    Result<Held<RVStorage>> storage = createStorageFile(u"");
    ASSERT_TRUE(storage);
    RVStorageElement element{};
    EXPECT_EQ((*storage)->Stat(&element, 0), RV_STG_OK);
    const std::string name = toUtf8(element.name);
    EXPECT_TRUE(fs::exists(name));
    *storage = {};
    EXPECT_FALSE(fs::exists(name));
}

TEST_F(StorageFiles, CanBeCompoundFiles) {
    const std::string folder = toUtf8(path("parts")), file = toUtf8(path("ole"));
    fs::create_directories(folder + "/inner");
    std::ofstream(folder + "/small") << "s";
    std::ofstream(folder + "/inner/large") << std::string(70'000, 'L');
    ASSERT_EQ(std::system(("cd " + folder + " && gsf createole " + file + " small inner").c_str()), 0);
    Result<Held<RVStorage>> storage = openStorageFile(fromUtf8(file));
    ASSERT_TRUE(storage);
    EXPECT_EQ(contentOf(**storage, u"small"), "s");
    EXPECT_EQ(contentOf(*storageIn(**storage, u"inner"), u"large"), std::string(70'000, 'L'));
    fs::resize_file(file, 3000);
    Result<Held<RVStorage>> damaged = openStorageFile(fromUtf8(file));
    if (damaged) EXPECT_NE(contentOf(**damaged, u"small"), "s");
}

}  // namespace rowvane
