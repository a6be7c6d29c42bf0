#include "core/compile.h"

#include <gtest/gtest.h>

#include "core/describe.h"
#include "core/instance.h"
#include "platform/host_vm.h"

using namespace rowvane;

namespace {

std::u16string errorOf(std::u16string_view definition) {
    std::u16string error;
    EXPECT_EQ(rvCompile(definition, &error), nullptr);
    return error;
}

constexpr std::u16string_view smallest =
    u"release 7;rowvane(units=1)table(column=(type=long name=id dbname=\"id\"))";

}  // namespace

TEST(Compile, ReadsTheReleaseBehindExportLines) {
    const std::u16string wrongRelease = u"Rowvane syntax has incorrect release number.";
    EXPECT_EQ(errorOf(u"release 9.5;rowvane()"), wrongRelease);
    EXPECT_EQ(errorOf(u"release 7 table()"), wrongRelease);
    EXPECT_EQ(errorOf(u"$QFExport x"), wrongRelease);
    std::u16string exported = u"$QFExport a\r\n$QFExport b\r\nRELEASE 7.0;";
    EXPECT_NE(rvCompile(exported.append(smallest.substr(10))), nullptr);
}

TEST(Compile, NamesThePlaceOfTheFirstError) {
    EXPECT_EQ(errorOf(u"release 7;\nrowvane(units=1)\n  detail[2](height=1)"),
              u"Line 3  Column 12: incorrect syntax.");
    EXPECT_EQ(errorOf(u"release 7;rowvane(units=1)"), u"Line 1  Column 27: incorrect syntax.");
    EXPECT_EQ(errorOf(u""), u"");
}

TEST(Compile, WrittenSyntaxCompilesToTheSame) {
    auto instance = rvCompile(smallest);
    ASSERT_NE(instance, nullptr);
    std::u16string written = rvDescribe(*instance, u"rowvane.syntax");
    EXPECT_EQ(written,
              u"release 10.5;\r\n"
              u"rowvane ( units=1 timer_interval=0 color=1073741824 processing=0 print.orientation=0 "
              u"print.margin.left=0 print.margin.right=0 print.margin.top=0 print.margin.bottom=0 "
              u"print.paper.size=0 print.paper.source=0 selected.mouse=no)\r\n"
              u"header(height=0 )\r\nsummary(height=0 )\r\nfooter(height=0 )\r\ndetail(height=0 )\r\n"
              u"table(column=(type=long updatewhereclause=yes name=id dbname=\"id\"  )\r\n)\r\n");
    auto again = rvCompile(written);
    ASSERT_NE(again, nullptr);
    EXPECT_EQ(rvDescribe(*again, u"rowvane.syntax"), written);
}

TEST(Compile, FollowsTheHost) {
    struct Host : HostVm {
        bool isSilent() const override { return true; }
        std::u16string vmHostGetText() const override { return u"Stock"; }
    } host;
    auto instance = rvCompile(smallest, nullptr, &host);
    ASSERT_NE(instance, nullptr);
    EXPECT_TRUE(instance->noUserPrompt);
    EXPECT_EQ(instance->messageTitle, u"Stock");
    EXPECT_EQ(rvDescribe(*instance, u"rowvane.syntax"), rvDescribe(*rvCompile(smallest), u"rowvane.syntax"));
}
