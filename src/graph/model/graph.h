#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "graph/model/graph_axis.h"
#include "graph/model/series.h"

namespace rowvane {

// A business graph: its data, how it is drawn, its texts. It knows nothing of devices; graph/draw/ makes its
// picture.
//
// Series, categories and points have numbers from 1. What programs and dialogs may ask for that doesn't suit
// the graph is refused: the answers of such functions are those of the interface for programs (0 done, 1
// already so or brought into its range, below 0 refused). Everything that changes a graph marks it as dirty;
// whoever sets a member that nothing here guards does that too.
class BGRGraph {
 public:
    BGRGraph(int width, int height);

    // --- The graph as a whole

    BGRGraphType type() const { return type_; }
    BGRBaseType baseType() const { return factsOf(type_).base; }
    // Takes the defaults of the type along: the view, where the legend stands, how the axes are set.
    int setType(BGRGraphType);
    // New sizes bring new fonts where these follow the size.
    void setSize(int width, int height);
    int width() const { return width_; }
    int height() const { return height_; }
    // Gives the texts that follow the size their height.
    void fitFonts();

    int set3D(bool);
    int setElevation(int degrees);
    int setRotation(int degrees);
    int setPerspective(int);
    int setDepth(int percent);
    int setGap(int percent);
    int setOverlap(int percent);

    // The text of a kind; null for a kind that isn't there.
    BGRText* text(BGRTextKind);
    BGRAxis* axis(BGRAxisKind);
    BGRAxis& seriesAxis() { return axes_[0]; }
    BGRAxis& categoryAxis() { return axes_[1]; }
    BGRAxis& valueAxis() { return axes_[2]; }
    const BGRAxis& seriesAxis() const { return axes_[0]; }
    const BGRAxis& categoryAxis() const { return axes_[1]; }
    const BGRAxis& valueAxis() const { return axes_[2]; }
    // Bars lie on their side.
    BGRAxis& horizontalAxis() { return baseType() == BGRBaseType::Bar ? valueAxis() : categoryAxis(); }
    BGRAxis& verticalAxis() { return baseType() == BGRBaseType::Bar ? categoryAxis() : valueAxis(); }

    // Changes what an axis shows; its data go. -1 refused, 1 it is so already.
    int setDataType(BGRAxisKind, BGRDataType);
    // Whether an axis takes values of a type; it changes to it when it has to and may. The second asks for a
    // category and a value that come together: both fit or nothing changes.
    bool takesDataType(BGRAxisKind, BGRDataType);
    bool takesDataTypes(BGRDataType category, BGRDataType value);
    // Whether an axis counts or measures. The others show names in a row: the series, the categories.
    bool isMeasuring(BGRAxisKind) const;
    // Whether an axis has a place for a value as it is now; for none there is one everywhere.
    bool hasPlaceFor(BGRAxisKind, const BGRValue&) const;

    // --- Series

    int seriesCount() const { return static_cast<int>(series_.size()); }
    const BGRSeries* series(int number) const {
        return number >= 1 && number <= seriesCount() ? &series_[static_cast<std::size_t>(number) - 1]
                                                      : nullptr;
    }
    BGRSeries* series(int number) { return const_cast<BGRSeries*>(std::as_const(*this).series(number)); }
    // -1 when there is none.
    int findSeries(std::u16string_view name) const;
    // The number of the series with this name, made at the position (0: at the end) when there is none; -1
    // for a position below 0.
    int createSeries(std::optional<std::u16string_view> name, int position = 0);
    int deleteSeries(int number);
    int setOverlay(int number, bool);
    BGRSortMode seriesSort() const { return seriesSort_; }
    void setSeriesSort(BGRSortMode);

    // The colours with which something is drawn: its own or those that it takes from above.
    const BGRAttributes& attributesOf(const BGRSeries& series) const {
        return series.attributes ? *series.attributes : attributes;
    }
    const BGRAttributes& attributesOf(const BGRSeries& series, const BGRItem& item) const {
        return item.attributes ? *item.attributes : attributesOf(series);
    }
    RVColor lineColorOf(const BGRSeries&) const;
    RVColor lineColorOf(const BGRSeries&, const BGRItem&) const;
    // A slice of a pie has a colour of its own, unless its point was given one.
    BGRAttributes sliceAttributes(const BGRSeries&, int point) const;

    // --- Categories, which all series share

    const BGRCategoryList& categories() const { return categories_; }
    int categoryCount() const { return categories_.count(); }
    // The number of the category, added at the position (0: at the end) when there is none; a sorted list
    // chooses the place. -1 for a position below 0.
    int addCategory(const BGRValue&, int position = 0);
    // Renames one, or adds it behind the last. 0 for a number below 1.
    int setCategory(int number, const BGRValue&);
    // With the points that belong to it; -1 when there is none.
    int deleteCategory(const BGRValue&);
    void setCategorySort(BGRSortMode);
    // How many places for points there are.
    int slotCount() const;

    // --- Points

    // What a point shows. Null when it isn't there, has no value, or has one from the time before the axes
    // measured something else: dates in a graph that became a pie.
    const BGRItem* shownPoint(const BGRSeries&, int number) const;
    // What the slice of a point is worth in a pie, 0 for a point without one, and what all slices of the
    // series are. Only their shares mean something: the largest numbers have a sum, too.
    double sliceValue(const BGRSeries&, int point) const;
    double sumOfSlices(const BGRSeries&) const;

    static constexpr int noPlace = -5;
    // Puts a value where its category is, or at a position. In a scatter graph the category is the point's
    // own X value. Answers the point's number, `noPlace` when the axes have none for such data, or -1.
    int setPoint(int series, int position, const BGRValue& category, const BGRValue& value);
    // The same for a new point, before the one at the position.
    int insertPoint(int series, int position, const BGRValue& category, const BGRValue& value);
    int setNull(int series, int point);
    int deletePoint(int series, int point);

    // Empties the graph: 0 all, 1 the series, 2 all points and the categories, 3 all points.
    int reset(int mode);

    // --- The settings of another graph, such as a copy on which people tried them

    // Its type, view, place of the legend, order of series and categories, title; how title, legend and the
    // labels of pies look.
    void copySettings(const BGRGraph&);
    void copyAxis(const BGRGraph&, BGRAxisKind);
    void copyText(const BGRGraph&, BGRTextKind);

    // --- Data to show while there are no others

    void setTestData();
    void setSampleData(bool threeSeries);
    // Fills it again, after a change that samples follow. False when it shows its own data.
    bool regenerateSamples();

    // --- Totals

    double sum() const;
    double sumOfCategory(int number) const;

    BGRAttributes attributes;
    std::u16string title{noLabel};
    bool border = true;
    BGRLegendLocation legend = BGRLegendLocation::Bottom;
    bool is3D = false;
    bool hasSolids = false;  // flat bars are drawn as bodies
    bool isStacked = false;
    bool plotsNulls = false;  // lines go on over missing values
    bool xIsString = false;
    bool allowsDataTypeChange = true;
    int elevation = 20, rotation = -20, perspective = 2;
    double depth = 1;    // as parts of a bar's width
    double overlap = 0;  // of the series in a category
    double gap = 1;      // between categories

    bool dirty = true;

 private:
    void applyTypeDefaults();
    void applyAxisDefaults();
    void applyTypeDefaults(BGRSeries&, int number);
    void takeDefaultLook(int first);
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
