#include "graph/model/graph.h"

namespace rowvane {

namespace {

constexpr int sampleSeries = 3, samplePoints = 5;
constexpr double xNumbers[sampleSeries][samplePoints] = {
    {10, 20, 30, 40, 50}, {10, 45, 30, 62, 17}, {82, 52, 12, 61, 32}};
constexpr double yNumbers[sampleSeries][samplePoints] = {
    {250, 150, 200, 130, 100}, {500, 450, 300, 200, 175}, {689, 721, 823, 893, 949}};

// Returns a value of this type, or null for strings.
BGRValue sampleValue(BGRDataType type, double number, int row, int column) {
    if (!isMoment(type)) return type == BGRDataType::Number ? BGRValue(number) : BGRValue();
    DateTime moment = shrDateTimeMake(1995 + row, column + 1, 1, 8 + row + column, 0, 0);
    if (type == BGRDataType::Date) moment.hour = DateTime::noTime;
    if (type == BGRDataType::Time) moment.year = DateTime::noDate;
    return BGRValue(moment);
}

}  // namespace

void BGRGraph::fillSamples(int count, bool test) {
    constexpr std::u16string_view testNames[] = {u"Unix", u"Mac", u"Windows"};
    constexpr std::u16string_view sampleNames[] = {u"Series 1", u"Series 2", u"Series 3"};
    if (seriesCount() > 0) reset(0);
    for (int row = 0; row < count; ++row) {
        const int made = createSeries((test ? testNames : sampleNames)[row]);
        for (int column = 0; column < samplePoints; ++column) {
            const int categoryRow = baseType() == BGRBaseType::Scatter ? row : 0;
            BGRValue category =
                sampleValue(categoryAxis().dataType, xNumbers[categoryRow][column], categoryRow, column);
            if (category.isNull())
                category = BGRValue(std::u16string(1, static_cast<char16_t>(u'A' + column)));
            BGRValue value = sampleValue(valueAxis().dataType, yNumbers[row][column], row, column);
            insertPoint(made, 0, category, value);
        }
    }
    dirty = true;
}

void BGRGraph::setTestData() {
    fillSamples(baseType() == BGRBaseType::Pie ? 1 : sampleSeries, true);
    sampleMode_ = BGRSampleMode::TestData;
}

void BGRGraph::setSampleData(bool threeSeries) {
    fillSamples(threeSeries ? sampleSeries : 1, false);
    sampleMode_ = threeSeries ? BGRSampleMode::ThreeSeries : BGRSampleMode::OneSeries;
}

// Creates the sample data again, so that it fits the settings. Returns false if the graph shows its own data.
bool BGRGraph::regenerateSamples() {
    if (sampleMode_ == BGRSampleMode::OwnData) return false;
    if (sampleMode_ == BGRSampleMode::TestData)
        setTestData();
    else
        setSampleData(sampleMode_ == BGRSampleMode::ThreeSeries);
    return true;
}

}  // namespace rowvane
