#include "host/test_automation.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/files.h"
#include "tests/layout/report.h"

using namespace rowvane;

TEST(TestAutomation, ExecutesTheRequestsInAFile) {
    const std::filesystem::path folder = testing::TempDir() + "rowvane_automation" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    setenv("ROWVANE_SETTINGS", (folder / "settings.ini").c_str(), 1);
    const std::string answer = folder / "answer", rows = folder / "rows.txt";
    const auto instance = report({7, 8}, u"rowvane(units=1)");
    auto run = [&](std::int32_t command, const std::string& request) {
        std::filesystem::remove(answer);
        std::ofstream(folder / "hlqarvi.ini") << request << "\n[Output]\nFilename=" << answer << '\n';
        return RunTestAutomation(*instance, command);
    };
    auto written = [&] {
        const auto bytes = readFile(answer);
        return bytes ? *bytes : "none";
    };
    using namespace std::string_literals;
    EXPECT_EQ(run(1, "[Describe]\nCommand=rowvane.units"), 0);
    EXPECT_EQ(written(), "\xFF\xFE"s + "1\0"s);
    EXPECT_EQ(run(2, "[Item]\nRow=2\nColumn=1"), 0);
    EXPECT_EQ(written(), "\xFF\xFE"s + "8\0"s);
    EXPECT_EQ(run(2, "[Item]\nRow=3\nColumn=1"), -1);
    EXPECT_EQ(run(2, "[Item]\nRow=0\nColumn=1"), -5);
    EXPECT_EQ(written(), "none");
    EXPECT_EQ(run(3, "[Save]\nType=1\nHeadings=1\nFilename=" + rows), 0);
    EXPECT_EQ(written(), "\xFF\xFE");
    EXPECT_TRUE(std::filesystem::exists(rows));
    unsetenv("ROWVANE_SETTINGS");
    std::filesystem::remove_all(folder);
}
