#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>

#include "rowvane/storage.h"

// Storages as host programs use them.

TEST(Storages, KeepTheStreamsOfAProgram) {
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("rowvane-storages-" + std::to_string(getpid()) + ".hlx");
    RVStorage* storage = nullptr;
    EXPECT_EQ(QFStgCreateDocfile((path / "nowhere").u16string().c_str(), 0, 0, &storage), RV_STG_FAILED);
    EXPECT_EQ(storage, nullptr);
    ASSERT_EQ(QFStgCreateDocfile(path.u16string().c_str(), 0, 0, &storage), RV_STG_OK);
    RVStream* stream = nullptr;
    ASSERT_EQ(storage->CreateStream(u"a", 0, 0, 0, &stream), RV_STG_OK);
    EXPECT_EQ(stream->Write("xyz", 3, nullptr), RV_STG_OK);
    stream->Release();
    EXPECT_EQ(storage->Commit(0), RV_STG_OK);
    storage->Release();

    ASSERT_EQ(QFStgOpenStorage(path.u16string().c_str(), nullptr, 0, nullptr, 0, &storage), RV_STG_OK);
    ASSERT_EQ(storage->OpenStream(u"a", nullptr, 0, 0, &stream), RV_STG_OK);
    storage->Release();
    char content[4] = {};
    EXPECT_EQ(stream->Read(content, 3, nullptr), RV_STG_OK);
    EXPECT_STREQ(content, "xyz");
    EXPECT_EQ(stream->Release(), 0u);
    std::filesystem::remove(path);
}
