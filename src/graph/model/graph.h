#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "graph/model/graph_axis.h"
#include "graph/model/series.h"

namespace rowvane {

// A business graph: its data, its texts and its settings. It doesn't depend on a device. graph/draw/ creates
// its picture.
//
// Series, categories and points are numbered from 1. Functions that return a status use the values of the C
// interface: 0 if they succeed, 1 if nothing had to change or the value was moved into its range, and a
// negative value if they refuse it.
//
// Functions that change the graph set `dirty`. Code that changes a public member directly has to set it, too.
class BGRGraph {
 public:
    BGRGraph(int width, int height);

    // --- The graph as a whole

    BGRGraphType type() const { return type_; }
    BGRBaseType baseType() const { return factsOf(type_).base; }
    // Also resets the view, the position of the legend and the axes to the defaults of the type.
    int setType(BGRGraphType);
    // Also adjusts the fonts whose size depends on the graph.
    void setSize(int width, int height);
    int width() const { return width_; }
    int height() const { return height_; }
    // Adjusts the fonts whose size depends on the graph.
    void fitFonts();

    int set3D(bool);
    int setElevation(int degrees);
    int setRotation(int degrees);
    int setPerspective(int);
    int setDepth(int percent);
    int setGap(int percent);
    int setOverlap(int percent);

    // Returns null for an invalid kind.
    BGRText* text(BGRTextKind);
    BGRAxis* axis(BGRAxisKind);
    BGRAxis& seriesAxis() { return axes_[0]; }
    BGRAxis& categoryAxis() { return axes_[1]; }
    BGRAxis& valueAxis() { return axes_[2]; }
    const BGRAxis& seriesAxis() const { return axes_[0]; }
    const BGRAxis& categoryAxis() const { return axes_[1]; }
    const BGRAxis& valueAxis() const { return axes_[2]; }
    // In a bar graph, the categories are on the vertical axis.
    BGRAxis& horizontalAxis() { return baseType() == BGRBaseType::Bar ? valueAxis() : categoryAxis(); }
    BGRAxis& verticalAxis() { return baseType() == BGRBaseType::Bar ? categoryAxis() : valueAxis(); }

    // Changes the data type of an axis and deletes its data. Returns 1 if the axis already has this type, and
    // a negative value if it can't have it.
    int setDataType(BGRAxisKind, BGRDataType);
    // Return whether an axis accepts values of a type. If necessary and allowed, they change the data type of
    // the axis, which deletes its data. takesDataTypes changes the axes only if both types are allowed.
    bool takesDataType(BGRAxisKind, BGRDataType);
    bool takesDataTypes(BGRDataType category, BGRDataType value);
    // Returns whether an axis has a scale. Other axes show a list of names.
    bool isMeasuring(BGRAxisKind) const;
    // Returns whether an axis can show a value without a change of its data type. This is always true for
    // null.
    bool hasPlaceFor(BGRAxisKind, const BGRValue&) const;

    // --- Series

    int seriesCount() const { return static_cast<int>(series_.size()); }
    const BGRSeries* series(int number) const {
        return number >= 1 && number <= seriesCount() ? &series_[static_cast<std::size_t>(number) - 1]
                                                      : nullptr;
    }
    BGRSeries* series(int number) { return const_cast<BGRSeries*>(std::as_const(*this).series(number)); }
    // Returns -1 if there is no such series.
    int findSeries(std::u16string_view name) const;
    // Returns the number of the series with this name. If there is none, inserts it at `position`, or appends
    // it if `position` is 0. A sorted list determines the position itself. Returns -1 if `position` is
    // negative.
    int createSeries(std::optional<std::u16string_view> name, int position = 0);
    int deleteSeries(int number);
    int setOverlay(int number, bool);
    BGRSortMode seriesSort() const { return seriesSort_; }
    void setSeriesSort(BGRSortMode);

    // These functions return the colors of an element, or the ones that it inherits.
    const BGRAttributes& attributesOf(const BGRSeries& series) const {
        return series.attributes ? *series.attributes : attributes;
    }
    const BGRAttributes& attributesOf(const BGRSeries& series, const BGRItem& item) const {
        return item.attributes ? *item.attributes : attributesOf(series);
    }
    RVColor lineColorOf(const BGRSeries&) const;
    RVColor lineColorOf(const BGRSeries&, const BGRItem&) const;
    // Returns the attributes of a slice. Its color depends on its number, unless the point has a color of its
    // own.
    BGRAttributes sliceAttributes(const BGRSeries&, int point) const;

    // --- Categories, which all series share

    const BGRCategoryList& categories() const { return categories_; }
    int categoryCount() const { return categories_.count(); }
    // Returns the number of a category. If it doesn't exist, inserts it at `position`, or appends it if
    // `position` is 0. A sorted list determines the position itself. Returns -1 if `position` is negative.
    int addCategory(const BGRValue&, int position = 0);
    // Renames a category, or appends one if `number` is greater than their count. Returns its number, or 0 if
    // `number` is less than 1.
    int setCategory(int number, const BGRValue&);
    // Deletes a category and its points. Returns -1 if it doesn't exist.
    int deleteCategory(const BGRValue&);
    void setCategorySort(BGRSortMode);
    // Returns the number of positions for points, which is that of the categories or of the points in the
    // longest series.
    int slotCount() const;

    // --- Points

    // Returns a point that can be drawn. Returns null if the point doesn't exist, has no value, or if its
    // value no longer fits the axes: a date can't be shown after the graph has become a pie.
    const BGRItem* shownPoint(const BGRSeries&, int number) const;
    // Return the size of a slice, which is 0 for negative and missing values, and the sum of all slices of a
    // series. Only their ratio has a meaning: the values are scaled down, so that their sum can't overflow.
    double sliceValue(const BGRSeries&, int point) const;
    double sumOfSlices(const BGRSeries&) const;

    static constexpr int noPlace = -5;
    // Stores a value at the position of its category. If there is no such category, the one with the number
    // `position` is renamed, or a new one is added if `position` is 0. In a scatter graph, `category` is the
    // X value of the point, and `position` is its number. Returns the number of the point, `noPlace` if the
    // axes don't accept the data, or -1.
    int setPoint(int series, int position, const BGRValue& category, const BGRValue& value);
    // Inserts a new point before the one at `position`. Parameters and results are the same as for setPoint.
    int insertPoint(int series, int position, const BGRValue& category, const BGRValue& value);
    int setNull(int series, int point);
    int deletePoint(int series, int point);

    // Deletes data: 0 everything, 1 the series, 2 all points and the categories, 3 all points.
    int reset(int mode);

    // --- Copying the settings of another graph, such as a copy that the user has edited in a dialog

    // Copies the type, the view, the position of the legend, the sort order, the title, and the style of the
    // title, the legend and the labels of pies.
    void copySettings(const BGRGraph&);
    void copyAxis(const BGRGraph&, BGRAxisKind);
    void copyText(const BGRGraph&, BGRTextKind);

    // --- Sample data for graphs without data

    void setTestData();
    void setSampleData(bool threeSeries);
    // Creates the sample data again after a change that affects it. Returns false if the graph shows its own
    // data.
    bool regenerateSamples();

    // --- Totals

    double sum() const;
    double sumOfCategory(int number) const;

    BGRAttributes attributes;
    std::u16string title{noLabel};
    bool border = true;
    BGRLegendLocation legend = BGRLegendLocation::Bottom;
    bool is3D = false;
    bool hasSolids = false;  // draws the bars of a flat graph as bodies
    bool isStacked = false;
    bool plotsNulls = false;  // continues lines over missing values
    bool xIsString = false;
    bool allowsDataTypeChange = true;
    int elevation = 20, rotation = -20, perspective = 2;
    double depth = 1;    // relative to the width of the plot or the diameter of the pie
    double overlap = 0;  // of the bars in a category, relative to their width
    double gap = 1;      // between categories, relative to the width of a bar

    bool dirty = true;

 private:
    void applyTypeDefaults();
    void applyAxisDefaults();
    void applyTypeDefaults(BGRSeries&, int number);
    void applyDefaultAppearance(int first);
    void fillSamples(int seriesCount, bool test);
    bool suits(BGRAxisKind, BGRDataType) const;
    void sortCategories();
    BGRItem& pointAt(BGRSeries&, int number);

    BGRGraphType type_ = BGRGraphType::Column;
    int width_, height_;
    BGRText titleText_, legendText_, pieText_;
    std::vector<BGRAxis> axes_;
    std::vector<BGRSeries> series_;
    BGRSortMode seriesSort_ = BGRSortMode::Ascending;
    BGRCategoryList categories_;
    BGRSampleMode sampleMode_ = BGRSampleMode::OwnData;
};

}  // namespace rowvane
