#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <vector>

#include "rowvane/desktop.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

// Queries about pages return the same results before and after the window is painted.

namespace {

std::string asked(RVHandle control, const std::u16string& property) {
    char16_t* answer = rvDescribe(control, property.c_str());
    std::string ascii;
    for (const char16_t* sign = answer; sign && *sign; ++sign) ascii += static_cast<char>(*sign);
    rvStgFree(control, answer);
    return ascii;
}

std::string pagesOf(RVHandle control) {
    std::string all;
    for (const char16_t* what :
         {u"pagecount()", u"page()", u"pageabs()", u"rowheight()", u"sum(n for page)", u"sum(n for group 1)"})
        all += asked(control, std::u16string(u"evaluate('") + what + u"',90)") + " ";
    return all + asked(control, u"rowvane.firstrowonpage");
}

void paint(RVHandle control) {
    std::vector<uint32_t> pixels(600 * 300);
    const RVPixels device{pixels.data(), 600, 300, 600};
    const RVRect all{0, 0, 600, 300};
    rvPaintDC(control, &device, &all);
}

// Returns a control with 200 rows in groups of 50.
RVHandle make(uint32_t style, bool hasWindow = true) {
    std::u16string rows;
    for (int i = 1; i <= 200; ++i) rows += (i == 1 ? u"" : u",") + std::u16string(1, u'0' + i % 10);
    RVHandle control = compileControl(withValues({rows}, uR"=(
        release 10.5; rowvane(units=1 print.paper.size=9) detail(height=20 height.autosize=yes)
        table(column=(type=number name=n dbname="n"))
        group(level=1 header.height=0 trailer.height=0 by=("int((getrow() - 1) / 50)"))
        data({})
        column(id=1 name=t band=detail x="0" y="0" width="50" height="18"
            height.autosize=yes tabsequence=10))="));
    return hasWindow ? rvCreateWindow(nullptr, u"", style, 0, 0, 600, 300, nullptr, 0, nullptr, control)
                     : control;
}

}  // namespace

TEST(PageQueries, ReturnThePagesThatAreShownNext) {
    struct Change {
        const char* what;
        void (*make)(RVHandle);
    } changes[] = {
        {"nothing", [](RVHandle) {}},
        {"preview", [](RVHandle control) { rvModify(control, u"rowvane.print.preview=yes"); }},
        {"another sheet",
         [](RVHandle control) {
             rvStgFree(control, rvModify(control, u"rowvane.verticalscrollposition=2000"));
             rvGroupCalc(control);
         }},
        {"deleted rows", [](RVHandle control) { rvRowsDiscard(control, 1, 60, RV_PRIMARY); }},
        {"margin", [](RVHandle control) { rvModify(control, u"rowvane.print.margin.top=300"); }},
        {"screen", [](RVHandle control) { rvModify(control, u"rowvane.print.preview=no"); }},
        {"filter", [](RVHandle control) { rvSetFilter(control, u"n > 1"), rvFilter(control); }},
        {"height", [](RVHandle control) { rvModify(control, u"rowvane.detail.height=40"); }},
        {"zoom", [](RVHandle control) { rvModify(control, u"rowvane.zoom=50"); }},
    };
    RVHandle seen = make(RV_STYLE_VISIBLE), unseen = make(0);
    paint(seen);
    for (const auto& [what, change] : changes) {
        const std::string old = pagesOf(seen);
        for (RVHandle control : {seen, unseen}) change(control);
        const std::string before = pagesOf(seen);
        paint(seen);
        EXPECT_EQ(before, pagesOf(seen)) << what;
        EXPECT_EQ(before, pagesOf(unseen)) << what;
        if (change != changes[0].make) EXPECT_NE(before, old) << what;
    }
    rvFree(seen);
    rvFree(unseen);
}

TEST(PageQueries, AllowForScrollBars) {
    const RVDesktop desktop{.size = sizeof desktop};
    const RVDesktopInput* people = rvSetDesktop(&desktop);
    RVHandle control = make(RV_STYLE_VISIBLE | RV_STYLE_SCROLL_DOWN | RV_STYLE_SCROLL_ACROSS);
    for (int width : {600, 30}) {  // all columns fit, or only a part of one
        people->resize(control, width, 310);
        const std::string before = pagesOf(control);
        people->work();
        EXPECT_EQ(before, pagesOf(control)) << width;
    }
    rvFree(control);
    rvSetDesktop(nullptr);
}

TEST(PageQueries, ReturnThePagesOfPaperInAPreviewWithoutAWindow) {
    RVHandle store = make(0, false), window = make(RV_STYLE_VISIBLE);
    EXPECT_EQ(asked(store, u"evaluate('pagecount()',1)"), "1");
    for (RVHandle control : {store, window}) rvModify(control, u"rowvane.print.preview=yes");
    const std::string pages = asked(store, u"evaluate('pagecount()',1)");
    EXPECT_NE(pages, "1");
    EXPECT_EQ(pages, asked(window, u"evaluate('pagecount()',1)"));
    EXPECT_EQ(asked(store, u"evaluate('page()',200)"), pages);
    const std::string rows = asked(store, u"rowvane.lastrowonpage");
    EXPECT_EQ(rows, asked(window, u"rowvane.lastrowonpage"));
    EXPECT_EQ(rows, asked(store, u"evaluate('count(n for page)',1)"));
    for (RVHandle control : {store, window}) rvModify(control, u"rowvane.print.preview=no");
    rvModify(store, u"rowvane.datastorewidth=600 rowvane.datastoreheight=300");
    const std::string onScreen = asked(store, u"evaluate('count(n for page)',1)");
    EXPECT_EQ(onScreen, asked(window, u"evaluate('count(n for page)',1)"));
    EXPECT_EQ(onScreen, asked(store, u"rowvane.lastrowonpage"));
    rvRowsDiscard(store, 2, 200, RV_PRIMARY);
    EXPECT_EQ(asked(store, u"evaluate('pagecount()',1)"), "1");
    rvFree(store);
    rvFree(window);
}

// Before the layout is complete, rows have no heights and page numbers.
TEST(PageQueries, ReturnNothingWhileTheColumnsOfAGridArePositioned) {
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("rowvane-asked-" + std::to_string(getpid()) + ".pdf");
    for (const char16_t* place : {uR"=(x="60~tif(rowheight()>20,40,60)" width="50" height="18")=",
                                  uR"=(x="60" width="50~tif(page()=1,50,60)" height="18")=",
                                  uR"(x="60" width="50~tpagecount()*30" height="18")",
                                  uR"=(x="60" width="50" height="18~trowheight()")="})
        for (const char16_t* style : {u"0", u"1"}) {
            RVHandle control = compileControl(withValues({style, place}, uR"(
                release 10.5; rowvane(units=1 processing={}) detail(height=20)
                table(column=(type=number name=n dbname="n") column=(type=number name=m dbname="m"))
                data(1,2)
                column(name=n band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=20)
                column(name=m band=detail id=2 y="0" tabsequence=10 {}))"));
            control =
                rvCreateWindow(nullptr, u"", RV_STYLE_VISIBLE, 0, 0, 600, 300, nullptr, 0, nullptr, control);
            paint(control);
            rvSendMessage(control, 0x7, 0, 0);  // the focus
            rvSetCurrentRowCol(control, 1, 2);
            EXPECT_EQ(rvSaveAs(control, RV_SAVE_PDF, file.u16string().c_str(), 0), 1);
            rvStgFree(control,
                      rvModify(control, (u"rowvane.print.filename=\"" + file.u16string() + u"\"").c_str()));
            rvPrint(control, 0);
            for (const char16_t* change : {u"rowvane.print.preview=yes", u"n.width=\"70\"", u"n.visible=0"}) {
                rvStgFree(control, rvModify(control, change));
                paint(control);
            }
            EXPECT_EQ(asked(control, u"evaluate('page()',1)"), "1");
            rvFree(control);
        }
    std::filesystem::remove(file);
}
