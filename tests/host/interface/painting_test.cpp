#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>
#include <string_view>
#include <vector>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

namespace {

constexpr std::uint32_t visible = 0x10000000;

// A control in a window, and a picture into which the host program paints it.
class PaintedReport : public testing::Test {
 protected:
    void show(const char16_t* definition) {
        control = compileControl(definition);
        window = rvCreateWindow(nullptr, u"", visible, 0, 0, width, height, nullptr, 0, nullptr, control);
        ASSERT_NE(window, nullptr);
    }
    void TearDown() override { rvFree(control); }

    void paint(const RVRect* area = nullptr) {
        const RVPixels device{pixels.data(), width, height, stride};
        EXPECT_EQ(rvPaintDC(window, &device, area), 0);
    }
    std::uint32_t at(int x, int y) const { return pixels[static_cast<std::size_t>(y * stride + x)]; }

    static constexpr int width = 200, height = 150, stride = 210;
    static constexpr std::uint32_t untouched = 0x12345678, black = 0xFF000000, red = 0xFFFF0000,
                                   white = 0xFFFFFFFF;
    std::vector<std::uint32_t> pixels = std::vector<std::uint32_t>(stride * height, untouched);
    RVHandle control = nullptr, window = nullptr;
};

constexpr const char16_t* redBox = uR"(
    release 10.5; rowvane(units=1 processing=0) header(height=100) detail(height=20) footer(height=0)
    summary(height=0)
    table(column=(type=char(10) name=a dbname="a") column=(type=number name=n dbname="n"))
    data("x1",1,"x2",2,"x3",3)
    rectangle(band=header name=r x="10" y="10" width="50" height="20" brush.hatch="6" brush.color="255"
        pen.style="0" pen.width="1" pen.color="0" background.mode="1" background.color="0"))";

}  // namespace

TEST_F(PaintedReport, ShowsShapesToThePixel) {
    show(redBox);
    paint();
    for (auto [x, y, color] : {std::tuple{10, 10, black},
                               {59, 29, black},
                               {11, 11, red},
                               {58, 28, red},
                               {60, 29, white},
                               {59, 30, white},
                               {9, 10, white}})
        EXPECT_EQ(at(x, y), color) << x << "," << y;
    EXPECT_EQ(at(width, 0), untouched);  // outside the picture
}

TEST_F(PaintedReport, RepaintsOnlyChangedOrRequestedAreas) {
    show(redBox);
    const RVRect half{0, 0, 100, 500};
    paint(&half);
    EXPECT_EQ(at(99, 0), white);
    EXPECT_EQ(at(100, 0), untouched);
    paint();
    EXPECT_EQ(at(199, 149), white);

    pixels.assign(pixels.size(), untouched);
    paint();
    EXPECT_EQ(at(20, 20), untouched);
    rvStgFree(control, rvModify(control, u"r.brush.color=0"));
    paint();
    EXPECT_EQ(at(20, 20), black);
}

TEST_F(PaintedReport, LooksTheSameWhenOnlyChangesArePainted) {
    show(uR"=(
        release 10.5; rowvane(units=1) header(height=20) footer(height=18)
        detail(height=20 color="0~tif(currentrow() = getrow() or n > 6, 65535, 16777215)")
        table(column=(type=char(10) name=s dbname="s") column=(type=number name=n dbname="n"))
        data("a",1,"a",2,"b",3,"b",4,"c",5,"c",6,"d",7)
        compute(band=header name=top x="0" y="0" width="90" height="18" expression="currentrow()")
        column(band=detail id=2 name=n x="0" y="0" width="40" height="18" tabsequence=10
            color="0~tif(n > n[-1], 255, 0)")
        compute(band=detail name=share x="45" y="0" width="60" height="18" expression="percent(n)")
        compute(band=detail name=marks x="110" y="0" width="80" height="18"
            expression="isrowmodified() + '/' + isrownew()")
        compute(band=footer name=end x="0" y="0" width="90" height="18" expression="max(s)"))=");
    constexpr void (*steps[])(RVHandle, int) = {
        [](RVHandle report, int row) {
            const double value = row * 7 % 10;
            rvSetItemDouble(report, row, 2, &value);
        },
        [](RVHandle report, int row) { rvInsertRow(report, row); },
        [](RVHandle report, int row) { rvDeleteRow(report, row); },
        [](RVHandle report, int row) { rvSetRow(report, row); },
        [](RVHandle report, int row) { rvSelectRow(report, row, row % 2); },
        [](RVHandle report, int row) { rvScroll(report, RV_MSG_GO_TO_ROW, row); },
        [](RVHandle report, int row) { rvSetItemStatus(report, row, 0, RV_PRIMARY, row % 4); },
        [](RVHandle report, int) { rvClearOriginalValues(report); },
        [](RVHandle report, int row) {
            rvSetSort(report, row % 2 ? u"n A" : u"s D");
            rvSort(report);
        },
    };
    const RVRect everything{0, 0, width, height};
    std::minstd_rand random(1);
    for (int i = 0; i < 300; ++i) {
        const std::size_t step = random() % std::size(steps);
        steps[step](control, static_cast<int>(random() % 9) + 1);
        paint();
        const std::vector<std::uint32_t> changed = pixels;
        paint(&everything);
        ASSERT_TRUE(changed == pixels) << "after step " << step;
    }
}

TEST_F(PaintedReport, RefusesInvalidHandles) {
    show(redBox);
    const RVPixels device{pixels.data(), width, height, stride}, narrow{pixels.data(), width, height, 1};
    int stranger = 0;
    for (auto other :
         {reinterpret_cast<RVHandle>(&stranger), RVHandle(), reinterpret_cast<RVHandle>(~0ull)}) {
        EXPECT_EQ(rvPaintDC(other, &device, nullptr), RV_ERR_HANDLE);
        EXPECT_EQ(rvSendMessage(other, RV_MSG_ROW_COUNT, 0, 0), RV_ERR_HANDLE);
        EXPECT_EQ(rvWinProc(other, RV_MSG_ROW_COUNT, 0, 0), RV_ERR_HANDLE);
    }
    EXPECT_EQ(rvPaintDC(window, &narrow, nullptr), RV_ERR_HANDLE);
    EXPECT_EQ(rvWinProc(window, RV_MSG_ROW_COUNT, 0, 0), 3);
    EXPECT_EQ(rvSendMessage(window, RV_MSG_ROW_COUNT, 0, 0), 3);
}

TEST_F(PaintedReport, AGraphThatFillsTheReportGivesItsMetafileASize) {
    show(uR"(
        release 10.5; rowvane(units=1 processing=3) detail(height=0)
        table(column=(type=long name=a dbname="a"))
        data(1,2)
        graph(band=background name=g x="0" y="0" width="960" height="96" sizetodisplay=1 graphtype="7"
            category="a" values="a"))");
    RVMetafilePicture* picture = rvMetaFile(window, 0, 0, 0);
    ASSERT_NE(picture, nullptr);
    EXPECT_EQ(picture->width, 25400);
    EXPECT_EQ(picture->height, 2540);
    rvStgFree(control, picture);
}

TEST_F(PaintedReport, BecomesAMetafileWithAllRows) {
    show(redBox);
    RVMetafilePicture* picture = rvMetaFile(window, 0, 0, 500);  // a height without a width is ignored
    ASSERT_NE(picture, nullptr);
    EXPECT_EQ(picture->mappingMode, 8);
    EXPECT_EQ(picture->height, std::lround((101 + 3 * 20) * 25.4 / 96 * 100));  // a pixel below the header
    const std::string_view content(static_cast<const char*>(picture->bytes), picture->size);
    EXPECT_TRUE(content.starts_with(std::string_view("\1\0\11\0", 4)));
    std::uint32_t words = 0;  // the size that the file contains
    std::memcpy(&words, content.data() + 6, sizeof words);
    EXPECT_EQ(words * 2, picture->size);
    rvStgFree(control, picture);

    picture = rvMetaFile(window, 0, 960, 96);
    ASSERT_NE(picture, nullptr);
    EXPECT_EQ(picture->width, 25400);
    EXPECT_EQ(picture->height, 2540);
    rvStgFree(control, picture);

    rvStgFree(control, rvModify(control, u"rowvane.header.height=40000"));
    EXPECT_EQ(rvMetaFile(window, 0, 0, 0), nullptr);
    EXPECT_NE(std::u16string_view(rvGetMessageText(control)).find(u"32768"), std::u16string_view::npos);
    EXPECT_EQ(rvSendMessage(window, RV_MSG_ROW_COUNT, 0, 0), 3);
    EXPECT_EQ(rvMetaFile(nullptr, 0, 0, 0), nullptr);
}
