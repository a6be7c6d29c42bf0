#include "core/rows/spill_file.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <vector>

using namespace rowvane;

TEST(SpillFile, IsNotSharedWithForkedProcesses) {
    const auto file = RVSpillFile::open();
    ASSERT_TRUE(file);
    const std::span<std::byte> first = file->extend(1);
    first[0] = std::byte{1};
    const pid_t child = fork();
    if (child == 0) {
        first[0] = std::byte{2};
        file->extend(1)[0] = std::byte{2};
        file->truncate();
        _exit(file->extend(1)[0] == std::byte{0} ? 0 : 1);
    }
    const std::span<std::byte> second = file->extend(1);
    second[0] = std::byte{1};
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(first[0], std::byte{1});
    EXPECT_EQ(second[0], std::byte{1});
}

// A report can contain thousands of nested reports with a few rows each.
TEST(SpillFile, ManySmallOnesShareFewFiles) {
    const auto openFiles = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    };
    const auto before = openFiles();
    std::vector<std::unique_ptr<RVSpillFile>> files;
    for (int i = 0; i < 1000; ++i) {
        files.push_back(RVSpillFile::open());
        ASSERT_TRUE(files.back());
        files.back()->extend(2000)[0] = static_cast<std::byte>(i);
    }
    EXPECT_LT(openFiles(), before + 10);
    files.erase(files.begin() + 1, files.end());
    files[0]->truncate();
    EXPECT_LE(openFiles(), before + 1);
}
