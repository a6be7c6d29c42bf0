#include "layout/layout.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/layout/layout_dump.h"
#include "tests/layout/report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

std::string onPages(RVInstance& instance, int height) {
    return dump(layout(instance, {.medium = LayoutRequest::Medium::Pages, .height = height}));
}
std::string inWindow(RVInstance& instance, int height) {
    return dump(layout(instance, {.height = height}));
}

}  // namespace

TEST(Layout, DividesRowsIntoPages) {
    auto instance = report(7, u"rowvane(units=1) header(height=20) detail(height=10) footer(height=5)");
    EXPECT_EQ(onPages(*instance, 60), "page 1: header 0-20, row 0-2 at 21 by 10, footer 55-60\n"
                                      "page 2: header 0-20, row 3-5 at 21 by 10, footer 55-60\n"
                                      "page 3: header 0-20, row 6 at 21 by 10, footer 55-60\n");
    EXPECT_EQ(onPages(*instance, 0), "page 1: header 0-20, row 0-6 at 21 by 10, footer 21-26\n");
}

TEST(Layout, ARowHigherThanThePageContinuesOnTheNextOnes) {
    auto instance = report(2, u"rowvane(units=1) header(height=0) detail(height=100)");
    EXPECT_EQ(onPages(*instance, 41), "page 1: row 0 at 1 by 100\n"
                                      "page 2: row 0 at -39 by 100\n"
                                      "page 3: row 0 at -79 by 100\n"
                                      "page 4: row 1 at 1 by 100\n"
                                      "page 5: row 1 at -39 by 100\n"
                                      "page 6: row 1 at -79 by 100\n");
}

TEST(Layout, RowsSideBySideShareALine) {
    auto instance = report(7, u"rowvane(units=1 rows_per_detail=3) header(height=0) detail(height=10)");
    RVLayout laidOut = layout(*instance, {.height = 1000});
    EXPECT_EQ(laidOut.height(), 30);
    LayoutLine line = *laidOut.line(4);
    EXPECT_EQ(line.top, 10);
    EXPECT_EQ(line.firstRow, 3);
    EXPECT_EQ(line.lastRow(), 5);
    EXPECT_EQ(laidOut.line(6)->lastRow(), 6);
}

TEST(Layout, GroupHeadersAreRepeatedOnEveryPage) {
    const auto grouped = [](std::u16string_view settings) {
        return report(8, withValues({settings}, uR"(
            rowvane(units=1) header(height=0) detail(height=10)
            group(level=1 by=("a") header.height=20 trailer.height=5 {}))"));
    };
    auto instance = grouped(u"");
    startGroups(*instance, {{0, 0}, {5, 0}});
    EXPECT_EQ(onPages(*instance, 61), "page 1: header.1 1-21, row 0-3 at 21 by 10\n"
                                      "page 2: header.1 1-21, row 4 at 21 by 10, trailer.1 31-36\n"
                                      "page 3: header.1 1-21, row 5-7 at 21 by 10, trailer.1 51-56\n");

    instance = grouped(u"header.suppress=yes");
    startGroups(*instance, {{0, 0}, {5, 0}});
    EXPECT_EQ(onPages(*instance, 51), "page 1: header.1 1-21, row 0-2 at 21 by 10\n"
                                      "page 2: row 3-4 at 1 by 10, trailer.1 21-26\n"
                                      "page 3: header.1 1-21, row 5-6 at 21 by 10\n"
                                      "page 4: row 7 at 1 by 10, trailer.1 11-16\n");
}

TEST(Layout, AWindowWithGroupsHasPagesUnlessTheyWouldLookTheSame) {
    const auto grouped = [](std::u16string_view reportSettings, std::u16string_view groupSettings) {
        return report(4, withValues({reportSettings, groupSettings}, uR"(
            rowvane(units=1 {}) header(height=0) detail(height=20)
            group(level=1 by=("a") header.height=10 trailer.height=0 {}))"));
    };
    auto instance = grouped(u"", u"");
    startGroups(*instance, {{0, 0}, {3, 0}});
    EXPECT_EQ(inWindow(*instance, 66),
              "page 1: header.1 1-11, row 0-1 at 11 by 20\n"
              "page 2: header.1 1-11, row 2 at 11 by 20, header.1 31-41, row 3 at 41 by 20\n");
    instance = grouped(u"hidegrayline=yes", u"header.suppress=yes");
    startGroups(*instance, {{0, 0}, {3, 0}});
    EXPECT_EQ(inWindow(*instance, 101),
              "page 1: header.1 1-11, row 0-2 at 11 by 20, header.1 71-81, row 3 at 81 by 20\n");
}

TEST(Layout, PageNumbersRestartWithTheirGroup) {
    auto instance = report(7, uR"(
        rowvane(units=1) header(height=0) detail(height=10)
        group(level=1 by=("a") header.height=0 trailer.height=0 newpage=yes resetpagecount=yes))");
    startGroups(*instance, {{0, 0}, {3, 0}, {4, 0}});
    RVLayout laidOut = layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 21});
    std::string numbers;
    for (int row = 0; row < 7; ++row)
        numbers += std::to_string(laidOut.page(row)) + "/" + std::to_string(laidOut.pageCount(row)) + "=" +
                   std::to_string(laidOut.absolutePage(row)) + " ";
    EXPECT_EQ(numbers, "1/2=1 1/2=1 2/2=2 1/1=3 1/2=4 1/2=4 2/2=5 ");
}

TEST(Layout, TheSummaryStaysWithTheLastRow) {
    auto instance = report(3, uR"(
        rowvane(units=1) header(height=0) detail(height=10) summary(height=15)
        rectangle(band=summary x="0" y="0" width="5" height="5" brush.hatch="6" brush.color="0" pen.style="0"
            pen.width="1" pen.color="0" background.mode="1" background.color="0"))");
    EXPECT_EQ(onPages(*instance, 41), "page 1: row 0-1 at 1 by 10\n"
                                      "page 2: row 2 at 1 by 10, summary 11-26\n");
}

TEST(Layout, TheEmptyEndOfARowNeedsNoPage) {
    auto instance = report(2, uR"(
        rowvane(units=1) header(height=0) detail(height=60 height.autosize=yes) footer(height=0)
        text(band=detail text="" x="0" y="0" width="10" height="30"))");
    EXPECT_EQ(onPages(*instance, 51), "page 1: row 0 at 1 by 50\npage 2: row 1 at 1 by 50\n");
}

TEST(Layout, ATotalThatDoesNotFitBelowALongRowBeginsAPage) {
    auto pages = [](std::u16string_view trailer, std::u16string_view total) {
        auto instance = report(2, withValues({trailer, total}, uR"(
            rowvane(units=1) header(height=0) detail(height=90)
            group(level=1 by=("a") header.height=0 trailer.height={})
            text(band=trailer.1 text="a" x="0" y="0" width="50" height="{}"))"));
        startGroups(*instance, {{0, 0}});
        RVLayout laidOut = layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 101});
        // The page of the total counts as a page of the last row.
        laidOut.turnTo(laidOut.pages() - 1);
        EXPECT_EQ(laidOut.page(1), laidOut.pages());
        return dump(laidOut);
    };
    EXPECT_EQ(pages(u"20", u"15"),
              "page 1: row 0 at 1 by 90\npage 2: row 1 at 1 by 90\npage 3: trailer.1 1-21\n");
    // The total isn't moved if only its empty end doesn't fit, or if no page is high enough for it.
    EXPECT_EQ(pages(u"20", u"10"), "page 1: row 0 at 1 by 90\npage 2: row 1 at 1 by 90, trailer.1 91-101\n");
    EXPECT_EQ(pages(u"110", u"101"), "page 1: row 0 at 1 by 90\npage 2: row 1 at 1 by 90, trailer.1 91-201\n"
                                     "page 3: trailer.1 -9-101\n");
}

TEST(Layout, AutosizedRowsAreAsHighAsTheirTexts) {
    // Every character is 5 pixels wide: five words of one letter fill a line.
    auto instance = report({1, 5, 6, 0, 11, 1}, uR"=(
        rowvane(units=1) header(height=0) detail(height=14 height.autosize=yes)
        text(band=detail x="0" y="2" width="50" height="10" height.autosize=yes font.height="10"
            text="~tfill('a ', 2 * a)"))=");
    EXPECT_EQ(dump(layout(*instance, {.medium = LayoutRequest::Medium::Pages,
                                      .height = 61,
                                      .fonts = FontSource::MeasuringOnly})),
              "page 1: row 0-1 at 1 by 14, row 2 at 29 by 24\n"
              "page 2: row 3 at 1 by 14, row 4 at 15 by 34\n"
              "page 3: row 5 at 1 by 14\n");
}

TEST(Layout, CollapsedNodesOfATreeHideTheirRows) {
    auto instance = report(6, uR"(
        rowvane(units=1 processing=8) header(height=0) detail(height=10)
        tree(type=1)
        group(level=1 by=("a") header.height=20 trailer.height=0)
        group(level=2 by=("a") header.height=15 trailer.height=0))");
    struct Root : RVRowvane {
        using RVRowvane::RVRowvane;
        // The first inner group and the second outer one are collapsed.
        bool isNodeExpanded(int row, int level) const override {
            return !(row == 0 && level == 1) && !(row == 4 && level == 0);
        }
    };
    instance->root = std::make_unique<Root>(*instance);
    startGroups(*instance, {{0, 0}, {2, 1}, {4, 0}});
    EXPECT_EQ(inWindow(*instance, 0),
              "page 1: header.1 1-21, header.2 21-36, header.2 36-51, row 2-3 at 51 by 10, header.1 71-91\n");
}

TEST(Layout, AfterAChangeOnlyTheChangedRowsAreMeasured) {
    auto afterChange = [](std::u16string_view words) {
        auto instance = report({1, 1, 6, 1}, withValues({words}, uR"=(
            rowvane(units=1) header(height=0) detail(height=10 height.autosize=yes)
            group(level=1 by=("a") header.height=5 trailer.height=0)
            text(band=detail x="0" y="0" width="50" height="10" height.autosize=yes font.height="10"
                text="~tfill('a ', 2 * ({}))"))="));
        startGroups(*instance, {{0, 0}, {2, 0}});
        LayoutRequest request{.fonts = FontSource::MeasuringOnly};
        RVLayout before = layout(*instance, request);
        // Row 1 is replaced by two rows. Row 3 changes without a notification.
        RowSet& rows = instance->table->rows();
        rows.storeValue(*rows.primary[1], 1, 11.0);
        rows.primary.insert(rows.primary.begin() + 2, rows.newRow());
        rows.storeValue(*rows.primary[2], 1, 6.0);
        rows.storeValue(*rows.primary[4], 1, 30.0);
        startGroups(*instance, {{0, 0}, {3, 0}});
        request.previous = &before;
        request.changed = {.first = 1, .before = 1, .now = 2};
        return dump(layout(*instance, request));
    };
    EXPECT_EQ(afterChange(u"a"),
              "page 1: header.1 1-6, row 0 at 6 by 10, row 1 at 16 by 30, row 2 at 46 by 20, "
              "header.1 66-71, row 3 at 71 by 20, row 4 at 91 by 10\n");
    // If a text depends on other rows, all rows are measured.
    EXPECT_EQ(afterChange(u"a + 0 * a[-1]"),
              "page 1: header.1 1-6, row 0 at 6 by 10, row 1 at 16 by 30, row 2 at 46 by 20, "
              "header.1 66-71, row 3 at 71 by 20, row 4 at 91 by 60\n");
}

TEST(Layout, SingleRowsCanHaveTheirOwnHeight) {
    auto instance = report(4, u"rowvane(units=1) header(height=0) detail(height=10)");
    instance->table->rowHeights[instance->table->row(1)->id] = 25;
    EXPECT_EQ(inWindow(*instance, 100), "page 1: row 0 at 1 by 10, row 1 at 11 by 25, row 2-3 at 36 by 10\n");
    RVLayout laidOut = layout(*instance, {.height = 100});
    EXPECT_EQ(laidOut.rowHeight(1), 25);
    EXPECT_EQ(laidOut.rowHeight(2), std::nullopt);
}

// Every row has a position, whatever the definition contains. The rows are in order, and those that fit on a
// page aren't divided.
TEST(Layout, PlacesEveryRowOfAnyDefinition) {
    std::mt19937 random(1);
    auto oneOf = [&](std::initializer_list<int> values) { return values.begin()[random() % values.size()]; };
    constexpr int most = INT32_MAX;
    for (int round = 0; round < 500; ++round) {
        SCOPED_TRACE(round);
        auto instance = report(oneOf({1, 2, 7, 40}), u"rowvane(units=1)");
        instance->rowsPerDetail = oneOf({1, 1, 3, -1});
        for (int level = 0; level < oneOf({0, 0, 1, 2}); ++level) {
            auto& group = *instance->groups.emplace_back(std::make_unique<RVGroup>());
            group.header->height = oneOf({0, 5, 300, most});
            group.trailer->height = oneOf({0, 5, -20, most});
            group.newPage = oneOf({0, 1});
            group.suppressHeader = oneOf({0, 1});
        }
        std::vector<GroupBreaks::Start> starts;
        for (int row = 0; row < 50; row += oneOf({1, 4, 9})) starts.push_back({row, oneOf({0, 1, 5})});
        startGroups(*instance, starts);
        for (RVBand* band : {instance->headers[0].get(), instance->detail.get(), instance->footer.get()})
            band->height = oneOf({0, 1, 30, 99, 100, 1000, most});
        RVLayout laidOut = layout(*instance, {.medium = oneOf({0, 1}) ? LayoutRequest::Medium::Pages
                                                                      : LayoutRequest::Medium::Window,
                                              .height = oneOf({-5, 0, 1, 100, 131, 5000, most})});

        std::int64_t above = 0;
        for (int row = 0; row < laidOut.rowCount(); ++row) {
            LayoutLine line = *laidOut.line(row);
            ASSERT_LE(line.firstRow, row);
            ASSERT_GE(line.lastRow(), row);
            ASSERT_GE(line.top, above);
            ASSERT_LE(line.bottom(), laidOut.height());
            ASSERT_LE(laidOut.page(row), laidOut.pageCount(row));
            if (line.height > 0) {
                ASSERT_EQ(laidOut.lineAt(line.top).firstRow, line.firstRow);
            }
            if (line.height > 0 && line.height <= laidOut.pageHeight() && instance->groups.empty()) {
                ASSERT_EQ(laidOut.pageAt(line.top), laidOut.pageAt(line.bottom() - 1));
            }
            if (row == line.lastRow()) above = line.bottom();
        }
    }
}
