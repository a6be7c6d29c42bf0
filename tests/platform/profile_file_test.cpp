#include "platform/profile_file.h"

#include <unistd.h>

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/settings.h"
#include "platform/text/text.h"

using namespace rowvane;

TEST(ProfileFile, ReturnsValuesAndDefaults) {
    std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("rowvane_profile_file_test_" + std::to_string(getpid()));
    std::ofstream(file)
        << "lost=1\r\n[ Other ]\r\nname=no\n[Report]\n;name=remark\n = \nName = \" caf\xE9 \" \r\n"
           "rows=12 or so\nword=many\n[broken\nx=5\n[";
    std::u16string path = fromUtf8(file.string());
    EXPECT_EQ(profileText(path, u"REPORT", u"name", u"?"), u" caf\u00E9 ");
    EXPECT_EQ(profileText(path, u"Report", u"lost", u"?"), u"?");
    EXPECT_EQ(profileNumber(path, u"report", u"rows", 7), 12);
    EXPECT_EQ(profileNumber(path, u"report", u"word", 7), 0);
    EXPECT_EQ(profileNumber(path, u"broken", u"x", 7), 5);
    EXPECT_EQ(profileNumber(path, u"report", u"absent", 7), 7);
    std::filesystem::remove(file);
    EXPECT_EQ(profileText(path, u"Report", u"name", u"?"), u"?");
    EXPECT_EQ(profileText(u"/dev/zero", u"Report", u"name", u"?"), u"?");
}

TEST(EnvironmentSwitch, NeedsAShortNumberOtherThanZero) {
    const char* name = "ROWVANE_SWITCH_TEST";
    unsetenv(name);
    EXPECT_FALSE(environmentSwitch(name));
    for (auto [value, on] :
         {std::pair("1", true), {"-20", true}, {"0", false}, {"yes", false}, {"1234567890", false}}) {
        setenv(name, value, 1);
        EXPECT_EQ(environmentSwitch(name), on) << value;
    }
    unsetenv(name);
}
