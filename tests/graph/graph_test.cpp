#include "graph/model/graph.h"

#include <gtest/gtest.h>

namespace rowvane {
namespace {

std::u16string namesOf(const BGRGraph& graph) {
    std::u16string names;
    for (int i = 1; i <= graph.seriesCount(); ++i) names += graph.series(i)->label + u' ';
    return names;
}

// Returns the points in the form "A=1 B=2 …", with "-" for null.
std::string pointsOf(const BGRGraph& graph, int series) {
    std::string text;
    for (int i = 1; i <= graph.series(series)->pointCount(); ++i) {
        const BGRValue* category = graph.categories().at(i);
        text += category && category->text() ? static_cast<char>(category->text()->front()) : '?';
        const BGRItem& item = *graph.series(series)->point(i);
        text += item.isNull() ? "=- " : "=" + std::to_string(static_cast<int>(*item.value.number())) + " ";
    }
    return text;
}

BGRValue text(const char16_t* value) {
    return BGRValue(std::u16string(value));
}

TEST(Graph, ShowsTestDataThatSuitItsType) {
    BGRGraph graph(500, 300);
    graph.setTestData();
    EXPECT_EQ(namesOf(graph), u"Mac Unix Windows ");
    EXPECT_EQ(graph.series(1)->attributes->foreground, 0x0000FFu);
    EXPECT_EQ(graph.series(1)->attributes->shade, 0x00007Fu);
    EXPECT_EQ(graph.series(3)->attributes->foreground, 0xFF0000u);
    EXPECT_EQ(pointsOf(graph, 1), "A=500 B=450 C=300 D=200 E=175 ");
    EXPECT_EQ(pointsOf(graph, 2), "A=250 B=150 C=200 D=130 E=100 ");

    EXPECT_EQ(graph.setType(BGRGraphType::Pie3D), 0);
    EXPECT_EQ(namesOf(graph), u"Unix ");
    EXPECT_EQ(graph.elevation, -60);
    EXPECT_EQ(graph.depth, 0.5);
    EXPECT_TRUE(graph.is3D);
    EXPECT_EQ(graph.legend, BGRLegendLocation::Left);
    EXPECT_EQ(graph.sliceAttributes(*graph.series(1), 3).foreground, 0xFF0000u);

    graph.setType(BGRGraphType::Column);
    EXPECT_EQ(graph.setDataType(BGRAxisKind::Category, BGRDataType::Date), 0);
    EXPECT_EQ(graph.categories().at(5)->moment()->month, 4);
}

TEST(Graph, KeepsCategoriesAndPointsTogether) {
    BGRGraph graph(500, 300);
    graph.createSeries(u"one");
    graph.insertPoint(1, 0, text(u"D"), BGRValue(4));
    graph.insertPoint(1, 0, text(u"B"), BGRValue(2));
    graph.insertPoint(1, 0, text(u"C"), BGRValue());
    EXPECT_EQ(pointsOf(graph, 1), "B=2 C=- D=4 ");
    EXPECT_EQ(graph.addCategory(text(u"D")), 3);
    graph.setCategorySort(BGRSortMode::Descending);
    EXPECT_EQ(pointsOf(graph, 1), "D=4 C=- B=2 ");
    EXPECT_EQ(graph.addCategory(text(u"E")), 1);
    EXPECT_EQ(graph.deleteCategory(text(u"D")), 0);
    EXPECT_EQ(pointsOf(graph, 1), "E=- C=- B=2 ");
    // A new category replaces the name at this position.
    EXPECT_EQ(graph.setPoint(1, 2, text(u"Q"), BGRValue(7)), 2);
    EXPECT_EQ(pointsOf(graph, 1), "E=- Q=7 B=2 ");
}

TEST(Graph, FindsCategoriesThatHaveMoved) {
    BGRGraph graph(500, 300);
    graph.setCategorySort(BGRSortMode::Unsorted);
    for (const char16_t* name : {u"C", u"B", u"A"}) {
        EXPECT_EQ(graph.addCategory(text(name), 1), 1);
        EXPECT_EQ(graph.categories().find(text(u"C")), graph.categoryCount());
    }
    EXPECT_EQ(graph.deleteCategory(text(u"B")), 0);
    EXPECT_EQ(graph.categories().find(text(u"B")), -1);
    EXPECT_EQ(graph.categories().find(text(u"C")), 2);
}

TEST(Graph, FindsDatesWithAndWithoutTimes) {
    BGRGraph graph(500, 300);
    graph.setCategorySort(BGRSortMode::Unsorted);
    const auto moment = [](int day, int hour) {
        return BGRValue(hour < 0 ? shrDateTimeMake(2024, 3, day) : shrDateTimeMake(2024, 3, day, hour, 0, 0));
    };
    for (int hour : {9, 10, 11}) graph.addCategory(moment(1, hour));
    const BGRCategoryList& categories = graph.categories();
    EXPECT_EQ(categories.find(moment(1, 10)), 2);
    EXPECT_EQ(categories.find(moment(1, 12)), -1);
    EXPECT_EQ(categories.find(moment(1, -1)), 1);
    EXPECT_EQ(graph.addCategory(moment(2, -1)), 4);
    EXPECT_EQ(categories.find(moment(2, 10)), 4);
    EXPECT_EQ(categories.find(moment(1, 11)), 3);
    graph.addCategory(BGRValue(makeTime(8, 0, 0)));
    EXPECT_EQ(categories.find(moment(3, -1)), -1);
}

TEST(Graph, CreatesSeriesByName) {
    BGRGraph graph(500, 300);
    EXPECT_EQ(graph.createSeries(u"@overlay\tSales"), 1);
    EXPECT_TRUE(graph.series(1)->isOverlay);
    EXPECT_EQ(graph.createSeries(u"Sales"), 1);
    EXPECT_EQ(graph.createSeries(u"Costs"), 1);
    EXPECT_EQ(namesOf(graph), u"Costs Sales ");
    // Long names are compared completely.
    const std::u16string longName(200, u'x');
    EXPECT_EQ(graph.createSeries(longName + u"1"), 3);
    EXPECT_EQ(graph.createSeries(longName + u"2"), 4);
    graph.setType(BGRGraphType::Line);
    EXPECT_EQ(graph.setOverlay(2, true), 1);
    EXPECT_FALSE(graph.series(2)->isOverlay);
}

TEST(Graph, KeepsItsPointsIfItRefusesADataType) {
    BGRGraph graph(500, 300);
    graph.createSeries(u"one");
    graph.insertPoint(1, 0, text(u"A"), BGRValue(1));
    graph.allowsDataTypeChange = false;
    EXPECT_FALSE(graph.takesDataType(BGRAxisKind::Value, BGRDataType::Date));
    EXPECT_FALSE(graph.takesDataTypes(BGRDataType::Number, BGRDataType::Number));
    EXPECT_EQ(pointsOf(graph, 1), "A=1 ");
    graph.allowsDataTypeChange = true;
    EXPECT_FALSE(graph.takesDataTypes(BGRDataType::Number, BGRDataType::String));
    EXPECT_EQ(pointsOf(graph, 1), "A=1 ");
    EXPECT_TRUE(graph.takesDataType(BGRAxisKind::Value, BGRDataType::Date));
    EXPECT_EQ(pointsOf(graph, 1), "");
}

TEST(Graph, KeepsSettingsWithinTheirBounds) {
    BGRGraph graph(500, 300);
    EXPECT_EQ(graph.setElevation(95), 1);
    EXPECT_EQ(graph.elevation, 90);
    EXPECT_EQ(graph.setGap(1000), 1);
    EXPECT_DOUBLE_EQ(graph.gap, 9.99);
    EXPECT_EQ(graph.set3D(true), -1);
    graph.setType(BGRGraphType::StackedColumn);
    EXPECT_EQ(graph.setOverlap(50), -1);
    BGRAxis& axis = graph.valueAxis();
    EXPECT_EQ(axis.setMinimum(100), -1);
    EXPECT_EQ(axis.setRange(-5, 5), 0);
    EXPECT_EQ(axis.setMaximumMoment(shrDateTimeMake(2001, 1, 1)), -1);
    EXPECT_EQ(axis.setRoundToUnit(BGRRoundToUnit::Days), -1);
}

TEST(GraphValue, MovesDatesWithinTheirMonths) {
    DateTime day = shrDateTimeMake(2001, 8, 31);
    EXPECT_TRUE(addTo(day, BGRRoundToUnit::Months, 6));
    EXPECT_EQ(day.month, 1);
    EXPECT_EQ(day.day, 28);
    DateTime time = makeTime(1, 0, 0);
    EXPECT_TRUE(addTo(time, BGRRoundToUnit::Hours, 29));
    EXPECT_EQ(time.hour, 30);
    EXPECT_FALSE(addTo(time, BGRRoundToUnit::Hours, 100));
    EXPECT_EQ(time.hour, 30);
}

TEST(GraphText, ReadsEscapes) {
    EXPECT_EQ(decodeEscapes(u"a~nb~\"c~065~h41~o101~x"), u"a\nb\"cAAAx");
}

}  // namespace
}  // namespace rowvane
