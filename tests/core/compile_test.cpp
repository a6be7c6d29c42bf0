#include "core/definition/compile.h"

#include <gtest/gtest.h>

#include "core/definition/describe.h"
#include "core/instance.h"
#include "platform/host_vm.h"
#include "platform/text/text.h"
#include "platform/window/user_interface.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

std::u16string errorOf(std::u16string_view definition) {
    std::u16string error;
    EXPECT_EQ(compileDefinition(definition, &error), nullptr);
    return error;
}

constexpr std::u16string_view smallest =
    u"release 7;rowvane(units=1)table(column=(type=long name=id dbname=\"id\"))";

}  // namespace

TEST(Compile, ReadsTheReleaseAfterExportLines) {
    const std::u16string wrongRelease = u"Rowvane syntax has incorrect release number.";
    EXPECT_EQ(errorOf(u"release 9.5;rowvane()"), wrongRelease);
    EXPECT_EQ(errorOf(u"release 7 table()"), wrongRelease);
    EXPECT_EQ(errorOf(u"$QFExport x"), wrongRelease);
    std::u16string exported = u"$QFExport a\r\n$QFExport b\r\nRELEASE 7.0;";
    EXPECT_NE(compileDefinition(exported.append(smallest.substr(10))), nullptr);
}

TEST(Compile, ReportsTheLineAndColumnOfTheFirstError) {
    EXPECT_EQ(errorOf(u"release 7;\nrowvane(units=1)\n  detail[2](height=1)"),
              u"Line 3  Column 12: incorrect syntax. Only 'header' has a number, as in header[2](…).");
    EXPECT_EQ(errorOf(u"release 7;rowvane(units=1)"),
              u"Line 1  Column 27: incorrect syntax. The statement table(…) is missing.");
    EXPECT_EQ(errorOf(u""), u"");
}

TEST(Compile, ReportsTheReasonOfAnError) {
    const std::u16string start = u"release 10.5; rowvane(units=1) ",
                         table = u"table(column=(type=long name=a dbname=\"a\")) ";
    const struct {
        std::u16string definition, reason;
    } cases[] = {
        {uR"(text(band=detail x="0" y="0" width="9" height="9" text="t"))",
         u"The statement table(…) has to stand before 'text'."},
        {table + u"txt()", u"There is no statement 'txt'."},
        {table + u"detail(heigth=9)", u"'heigth' has no place here."},
        {table + u"detail(height=\"9\")", u"'height' doesn't take this value, or not with these quotes."},
        {table + uR"(column(id=1 band=detail x="0" y="0" width="9"))", u"'column' needs 'height'."},
        {table + uR"(column(id=3 band=detail x="0" y="0" width="9" height="9"))",
         u"The table has no column 3."},
        {table + u"text(x=\"0\")", u"'text' needs 'band'."},
        {table + u"group(by=(\"a\"))", u"'group' needs 'level', from 1."},
        {table + uR"(
            tableblob(id=1 table="t" keyclause="a = :a" oleclass="x"
                band=detail x="0" y="0" width="9" height="9"))",
         u"'tableblob' needs 'clientname'."},
        {uR"(table(column=(type=long name=a dbname="a") retrieve="SELECT a FROM t WHERE b = :town"))",
         u"':town' needs arguments=((\"town\", string))."},
        {u"table(column=(type=long name=a))", u"'column' needs 'dbname'."},
        {u"table(column(type=long name=a))", u"Columns of the table are written as column=(…)."},
        {table + u"data(1, \"x\")", u"Column 'a' doesn't take this value."},
        {table + u"detail(height=9", u"'detail' needs a ')' here."},
        {table + u"detail height=9", u"'detail' needs a '('."},
        {table + u"; detail()", u"A statement should begin here."},
    };
    for (const auto& [definition, reason] : cases) {
        const std::u16string error = errorOf(start + definition);
        EXPECT_TRUE(error.ends_with(u": incorrect syntax. " + reason)) << toUtf8(error);
    }
}

TEST(Compile, RefusesContradictoryDefinitions) {
    const struct {
        std::u16string report, rest;
        bool compiles = false;
    } cases[] = {
        {u"print.copies=-1", u""},
        {u"print.copies=0 print.orientation=3", u"", true},
        {u"print.orientation=4", u""},
        {u"processing=10", u""},
        {u"print.quality=5", u""},
        {u"rows_per_detail=0", u""},
        {u"label.shape=circle", u""},
        {u"label.shape=ellipse crosstab.dynamic=yes crosstab.ignorenew=yes", u"", true},
        {u"printer= units=1", u"", true},
        {u"nosuch=1", u""},
        {u"", u"detail(text=\"x\")"},
        {u"", u"summary(text=\"x\")"},
        {u"", u"header[2](height=5) header(height=-5)", true},
        {u"", u"header[2(height=5)"},
        // The bands of a rich-text report contain text, except for the summary.
        {u"processing=7", u"detail(text=\"x\" height=5)", true},
        {u"processing=7", u"detail(color=\"0\")"},
        {u"processing=7", u"footer(height.autosize=no)"},
        {u"processing=7", u"summary(color=\"0\" height=5)", true},
        {u"processing=7", u"summary(height.autosize=yes)"},
        {u"", u"combine()", true},
        {u"", u"combine(a=1)"},
        {u"", u"tablecolumn()"},
        {u"", u"sparse()"},
        {u"", u"sparse(names=id)"},
        {u"", u"sparse(names=\"\")", true},
        {u"", uR"(sparse(names="id" names="nm" other="x"))"},
        {u"", uR"(data(1,"a" null "b" -2,null))", true},
        {u"", u"data(\"a\")"},
        {u"", u"data(none)"},
        {u"", u"data(-\"a\")"},
        {u"", uR"(text(band=detail[1] x="1" y="1" width="9" height="9" text="t"))"},
        {u"",
         uR"(group(level=1 by=("id")) text(band=header.1[2] x="1" y="1" width="9" height="9" text="t"))"},
        {u"", uR"(text(band=header[2] x="1" y="1" width="9" height="9" text="t"))"},
        {u"", uR"(text(band=header, x="1" y="1" width="9" height="9" text="t"))", true},
    };
    for (const auto& [report, rest, compiles] : cases) {
        const std::u16string definition = withValues({report, rest}, uR"(
            release 7; rowvane({})
            table(column=(type=long name=id dbname="id") column=(type=char(9) name=nm dbname="nm"))
            {})");
        std::u16string error;
        const bool compiled = compileDefinition(definition, &error) != nullptr;
        EXPECT_EQ(compiled, compiles) << toUtf8(report + u" / " + rest);
        EXPECT_EQ(error.find(u": incorrect syntax.") != error.npos, !compiles);
    }
}

TEST(Compile, KeepsOnlyTheDateInADateColumn) {
    auto instance = compileReport(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=date name=a dbname="a"))
        data(2004-01-31 10:20:30))");
    EXPECT_EQ(describeProperties(*instance, u"rowvane.syntax.data"), u"data(2004-01-31,) ");
}

TEST(Compile, ShowsErrorsToTheUserUnlessPromptsAreDisabled) {
    const std::u16string broken = u"release 7; rowvane(nouserprompt=";
    forgetShown();
    EXPECT_EQ(compileDefinition(broken + u"yes) nosuch()"), nullptr);
    EXPECT_TRUE(shownToUser().empty());
    EXPECT_EQ(compileDefinition(broken + u"no) nosuch()"), nullptr);
    ASSERT_EQ(shownToUser().size(), 1u);
    EXPECT_EQ(shownToUser()[0].caption, u"Rowvane Error");
    EXPECT_EQ(shownToUser()[0].text, u"Line 1  Column 43: incorrect syntax. There is no statement 'nosuch'.");
}

TEST(Compile, WrittenSyntaxCompilesToTheSame) {
    auto instance = compileReport(smallest);
    std::u16string written = describeProperties(*instance, u"rowvane.syntax");
    EXPECT_EQ(written,
              u"release 10.5;\r\n"
              u"rowvane ( units=1 timer_interval=0 color=1073741824 processing=0 print.orientation=0 "
              u"print.margin.left=0 print.margin.right=0 print.margin.top=0 print.margin.bottom=0 "
              u"print.paper.size=0 print.paper.source=0 selected.mouse=no)\r\n"
              u"header(height=0 )\r\nsummary(height=0 )\r\nfooter(height=0 )\r\ndetail(height=0 )\r\n"
              u"table(column=(type=long updatewhereclause=yes name=id dbname=\"id\"  )\r\n)\r\n");
    EXPECT_EQ(describeProperties(*compileReport(written), u"rowvane.syntax"), written);
}

TEST(Compile, AppliesTheSettingsOfTheHost) {
    struct Host : HostVm {
        bool isSilent() const override { return true; }
        std::u16string vmHostGetText() const override { return u"Stock"; }
        std::uintptr_t context() const override { return 7; }
    } host;
    auto instance = compileReport(&host, smallest);
    EXPECT_TRUE(instance->noUserPrompt);
    EXPECT_EQ(instance->messageTitle, u"Stock");
    EXPECT_EQ(instance->hostContext, 7u);
    EXPECT_EQ(describeProperties(*instance, u"rowvane.syntax"),
              describeProperties(*compileReport(smallest), u"rowvane.syntax"));
}
