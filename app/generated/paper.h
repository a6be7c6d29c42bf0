#pragma once

class GeneratedReport;

// The page size of a generated report. It must fit on both A4 and letter paper. Widths are pixels of the
// report.
class Paper {
 public:
    // Most printers can't print on the last 4 mm of the paper.
    static constexpr double border = 16;

    explicit Paper(const GeneratedReport&);

    // Return the maximum width of a report in portrait and in landscape orientation, if it is only slightly
    // scaled down.
    double roomUpright() const;
    double roomAcross() const;
    // Returns the maximum width in landscape orientation, with small text.
    double mostRoom() const;
    // Returns the first position, from `x` on, where a column isn't cut by the edge of a page.
    double placeWhole(double x, double width) const;
    // Sets orientation, scale and margins. `Grow` means that other rows can need additional columns.
    enum class Columns { Keep, Grow };
    void choose(GeneratedReport&, Columns) const;

 private:
    bool isSpecified(const GeneratedReport&, const char* side) const;

    double margins_ = 0;
    int freeMargins_ = 0;  // the number of margins that the user hasn't specified
    bool hasFixedOrientation_, isAcross_;
};

// Centers labels whose size the user has specified, because the opposite margins of a sheet are equal. Moves
// their text away from the edge of the paper.
void centerLabels(GeneratedReport&);
