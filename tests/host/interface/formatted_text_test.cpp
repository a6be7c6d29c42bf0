#include <gtest/gtest.h>

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

// The text files that a host program gets, with the layout of the report.

namespace {

class FormattedText : public testing::Test {
 protected:
    void TearDown() override {
        rvFree(control_);
        std::filesystem::remove(path_);
    }
    std::string save(const char16_t* separator, const char16_t* qualifier, int keepLineBreaks = 0) {
        EXPECT_EQ(
            rvSaveAsAscii(control_, path_.u16string().c_str(), separator, qualifier, u"\n", keepLineBreaks),
            1);
        std::ifstream file(path_, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    const std::filesystem::path path_ =
        std::filesystem::temp_directory_path() / ("rowvane-formatted-" + std::to_string(getpid()));
    RVHandle control_ = nullptr;
};

const std::u16string table =
    uR"(table(column=(type=char(20) name=a dbname="a") column=(type=long name=n dbname="n")) )";

}  // namespace

TEST_F(FormattedText, HasALineForEachLineOfTheReport) {
    control_ = compileControl(withValues({table}, uR"=(
        release 10.5; rowvane(units=1) header(height=20) detail(height=20) summary(height=20)
        {}
        data("one~r~ntwo",1,"b",20)
        text(band=header text="Number" x="120" y="0" width="60" height="16")
        column(band=detail id=1 x="0" y="0" width="100" height="16")
        column(band=detail id=2 x="110" y="0" width="80" height="16" format="0.0")
        compute(band=summary expression="sum(n for all)" x="110" y="0" width="80" height="16"))="));
    EXPECT_EQ(save(u";", u"'"), "'';'Number';\n'one two';'1.0';\n'b';'20.0';\n'';'21';\n");
    EXPECT_EQ(save(nullptr, nullptr, 1), "Number\none\r\ntwo1.0\nb20.0\n21\n");
}

// Pages omit a value if the previous row shows the same one. Text files contain it, whatever was written
// before.
TEST_F(FormattedText, ContainsRepeatedValuesThatPagesOmit) {
    control_ = compileControl(withValues({table}, uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        {}
        sparse(names="a")
        data("x",1,"x",2)
        column(name=a band=detail id=1 x="0" y="0" width="100" height="16"))"));
    char16_t* document = rvDescribe(control_, u"rowvane.data.xslfo");
    const std::u16string text = document;
    rvStgFree(control_, document);
    EXPECT_NE(text.find(u">x<"), text.npos);
    EXPECT_EQ(text.find(u">x<"), text.rfind(u">x<"));
    EXPECT_EQ(save(nullptr, nullptr), "x\nx\n");
}

// Two texts above one column are written side by side. Empty positions in a row are omitted.
TEST_F(FormattedText, KeepsTextsThatShareAColumn) {
    control_ = compileControl(withValues({table}, uR"(
        release 10.5; rowvane(units=1) header(height=40) detail(height=40)
        {}
        data("x",1)
        text(band=header text="left" x="0" y="0" width="40" height="16")
        text(band=header text="right" x="50" y="0" width="40" height="16")
        text(band=header text="far" x="210" y="20" width="40" height="16")
        column(band=detail id=1 x="0" y="0" width="200" height="16")
        column(band=detail id=2 x="210" y="20" width="80" height="16"))"));
    EXPECT_EQ(save(u"|", nullptr), "left|right||\n||far|\nx|\n1|\n");
}

TEST_F(FormattedText, ContainsTheDataInQueryMode) {
    control_ = compileControl(uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=char(20) name=a dbname="a") retrieve="SELECT a FROM t")
        data("x","y")
        column(band=detail id=1 x="0" y="0" width="100" height="16"))");
    rvCreateWindow(nullptr, u"", 0x10000000, 0, 0, 100, 100, nullptr, 0, nullptr, control_);
    EXPECT_EQ(rvModify(control_, u"rowvane.querymode=yes"), nullptr);
    EXPECT_EQ(save(nullptr, nullptr), "x\ny\n");
    char16_t* page = rvDescribe(control_, u"rowvane.data.htmltable rowvane.querymode");
    const std::u16string text = page;
    rvStgFree(control_, page);
    EXPECT_NE(text.find(u">x</td>"), text.npos);
    EXPECT_TRUE(text.ends_with(u"yes"));
}

TEST_F(FormattedText, LeavesNoFileWhenItFails) {
    control_ = compileControl(withValues({table}, uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        {}
        data("Σ",1)
        column(band=detail id=1 x="0" y="0" width="100" height="16"))"));
    const std::u16string path = path_.u16string();
    EXPECT_EQ(rvSaveAsAscii(control_, path.c_str(), u",", u"", u"\n", 0), -1);
    EXPECT_FALSE(std::filesystem::exists(path_));
    EXPECT_EQ(rvSaveAsAscii(control_, nullptr, u",", u"", u"\n", 0), -1);
    EXPECT_EQ(rvSaveAsAscii(nullptr, path.c_str(), u",", u"", u"\n", 0), -1);
}
