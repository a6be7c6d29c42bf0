#include <cstdlib>
#include <limits>
#include <vector>

#include "fuzz/fuzz_input.h"
#include "rowvane/graph.h"

// Creates graphs with random functions of the C interface, and draws them.

namespace {

constexpr const char16_t* words[] = {u"a",
                                     u"b",
                                     u"North",
                                     u"12",
                                     u"-3.5",
                                     u"",
                                     u"2026-01-02",
                                     u"03:04",
                                     u"@OVERLAY\tx",
                                     u"\xD800",
                                     u"[general]",
                                     u"A\nB",
                                     u"long names that need several lines"};

// Mostly returns a small number, which is often a valid constant.
int number(FuzzInput& input) {
    constexpr int special[] = {INT32_MIN, -90, -1,  33,  45,    88,    90,
                               100,       360, 500, 999, 0x301, 70000, INT32_MAX};
    return input.below(4) == 0 ? input.oneOf(special) : static_cast<int>(input.below(18));
}
double real(FuzzInput& input) {
    constexpr double special[] = {0,
                                  1e-300,
                                  1e300,
                                  -1e300,
                                  1e15,
                                  0.1,
                                  std::numeric_limits<double>::infinity(),
                                  std::numeric_limits<double>::quiet_NaN()};
    return input.below(4) == 0 ? input.oneOf(special) : static_cast<std::int16_t>(input.word()) / 8.0;
}

constexpr int32_t (*settings[])(RVGraphHandle, int32_t) = {BGR_SetGraphType,
                                                           BGR_SetGraphType,
                                                           BGR_SetGraphType,
                                                           BGR_SetLegend,
                                                           BGR_SetBorder,
                                                           BGR_SetStacked,
                                                           BGR_SetXisString,
                                                           BGR_SetNullDataPlotOption,
                                                           BGR_Set3D,
                                                           BGR_Set3DObjects,
                                                           BGR_SetElevation,
                                                           BGR_SetRotation,
                                                           BGR_SetPerspective,
                                                           BGR_SetDepth,
                                                           BGR_SetGap,
                                                           BGR_SetOverlap,
                                                           BGR_SetFill,
                                                           BGR_SetSeriesDataType,
                                                           BGR_SetValueDataType,
                                                           BGR_SetCategoryDataType,
                                                           BGR_SetSeriesSort,
                                                           BGR_SetCategorySort,
                                                           BGR_Reset,
                                                           BGR_CreateSampleData,
                                                           BGR_DestroySeries,
                                                           BGR_SetAllowDataTypeChange};
constexpr int32_t (*partSettings[])(RVGraphHandle, int32_t, int32_t) = {
    BGR_SetFontHeight,        BGR_ValidItemDataType, BGR_SetSeriesFill,        BGR_SetSeriesLineType,
    BGR_SetSeriesBitmapEnum,  BGR_SetSeriesOverlay,  BGR_SetItemNull,          BGR_DeleteItem,
    BGR_SetAxisAutoScale,     BGR_SetAxisDropLines,  BGR_SetAxisFrame,         BGR_SetAxisPrimaryLine,
    BGR_SetAxisSecondaryLine, BGR_SetAxisOriginLine, BGR_SetAxisMajorGridLine, BGR_SetAxisMinorGridLine,
    BGR_SetAxisMajorTic,      BGR_SetAxisMinorTic,   BGR_SetAxisMajorDivs,     BGR_SetAxisMinorDivs,
    BGR_SetAxisScaleType,     BGR_SetAxisValueType,  BGR_SetAxisShadeBackEdge, BGR_SetAxisLabelEveryN,
    BGR_SetAxisRoundToUnit};
constexpr int32_t (*pointSettings[])(RVGraphHandle, int32_t, int32_t, int32_t) = {
    BGR_SetItemFill, BGR_SetItemLineType, BGR_SetItemBitmapEnum, BGR_SetItemPieExplodePercent,
    BGR_SetSeriesLineTypeEx};

void show(RVGraphHandle graph, FuzzInput& input) {
    constexpr int width = 240, height = 160;
    std::vector<std::uint32_t> picture(std::size_t{width} * height);
    const RVPixels pixels{picture.data(), width, height, width};
    const int part = static_cast<int>(input.below(width)) + 1;
    BGR_ShowGraph(graph, &pixels, 0, 0, input.flag() ? width : part, input.flag() ? height : part);
    const RVPoint point{static_cast<int32_t>(input.below(width)), static_cast<int32_t>(input.below(height))};
    int32_t kind = 0, series = 0, item = 0;
    BGR_GetClickedObject(graph, &point, &kind, &series, &item);
    BGR_InvertPainterObject(graph, &pixels, 0, 0, kind);
}

void step(RVGraphHandle graph, FuzzInput& input) {
    const int first = number(input), second = number(input);
    switch (input.below(12)) {
        case 0:
        case 1:
            input.oneOf(settings)(graph, first);
            break;
        case 2:
        case 3:
            input.oneOf(partSettings)(graph, first, second);
            break;
        case 4:
            input.oneOf(pointSettings)(graph, first, second, number(input));
            break;
        case 5:
            BGR_CreateSeries(graph, input.text(words).c_str(), first);
            break;
        case 6:
        case 7: {
            const auto put = input.flag() ? BGR_InsertItem : BGR_SetItem;
            const double value = real(input);
            put(graph, first, second, value, input.flag() ? input.text(words).c_str() : nullptr);
            break;
        }
        case 8: {
            const double x = real(input), values[] = {x, real(input)};
            BGR_InsertItemDouble(graph, first, second, values, 2);
            break;
        }
        case 9: {
            const double minimum = real(input), maximum = real(input);
            BGR_SetAxisMinMaxVal(graph, first, &minimum, &maximum);
            BGR_SetAxisRoundTo(graph, first, real(input));
            break;
        }
        case 10:
            BGR_SetAxisLabel(graph, first, input.text(words).c_str());
            BGR_SetTitle(graph, input.text(words).c_str());
            BGR_SetAxisMinMaxValString(graph, first, input.text(words).c_str(), input.text(words).c_str());
            BGR_DeleteCategory(graph, input.text(words).c_str());
            break;
        default:
            show(graph, input);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    FuzzInput input(data, size);
    const RVGraphHandle graph = BGR_CreateGraph(nullptr, nullptr, nullptr, 240, 160);
    if (!graph) std::abort();
    if (input.flag()) BGR_CreateTestData(graph);
    while (!input.isEmpty()) step(graph, input);
    const RVGraphHandle copy = BGR_CopyGraph(graph);
    BGR_DestroyGraph(graph);
    show(copy, input);
    BGR_DestroyGraph(copy);
    return 0;
}
