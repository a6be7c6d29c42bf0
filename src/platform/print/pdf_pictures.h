#pragma once

#include <map>
#include <string>
#include <tuple>

#include "platform/draw/canvas.h"
#include "platform/print/pdf_file.h"

namespace rowvane {

// The pictures and fill patterns of one PDF. Each is written once, when it is first used, and has a name by
// which pages refer to it.
class PdfPictures {
 public:
    explicit PdfPictures(PdfFile& file) : file_(file) {}

    std::string image(const Image& image);
    // `place` is the matrix that maps screen pixels to the paper.
    std::string pattern(const Brush& brush, std::string_view place);

    // The entries of the directories of pictures and patterns.
    std::string imageEntries() const;
    std::string patternEntries() const;

 private:
    using ImageKey = std::tuple<int, int, std::size_t>;

    PdfFile& file_;
    std::map<ImageKey, int> images_;
    std::map<std::string, int> patterns_;
};

}  // namespace rowvane
