#pragma once

class GeneratedReport;

// The sheets on which a written report is printed, which may be A4 or letter paper. Widths are pixels of the
// report.
class Paper {
 public:
    explicit Paper(const GeneratedReport&);

    // How wide a report may be, first in letters that are hardly smaller than it has them.
    double roomUpright() const;
    double roomAcross() const;
    double mostRoom() const;  // in small letters
    // Where a column begins that stands whole on a sheet, the first one or one beside it.
    double placeWhole(double x, double width) const;
    // Turns the sheets, and tells how small the letters are and what the margins get.
    enum class Columns { Stay, Come };  // with other rows, and need their room then
    void choose(GeneratedReport&, Columns) const;

 private:
    bool isSaid(const GeneratedReport&, const char* side) const;

    double margins_ = 0;
    int ours_ = 0;               // how many of them nobody else has chosen
    bool isPeoples_, isAcross_;  // how the sheets lie
};
