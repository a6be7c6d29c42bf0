#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/draw/canvas.h"
#include "platform/print/pdf_file.h"

namespace rowvane {

// The pictures and fill patterns of one PDF. Each is written once, when it is first used, and has a name by
// which pages refer to it.
class PdfPictures {
 public:
    explicit PdfPictures(PdfFile& file) : file_(file) {}

    std::string image(const Image& image) { return name('I', objectOf(image)); }
    // As its file has it, when there is one; then it still has to be turned.
    std::string image(const FixedImage& image);
    // `place` is the matrix that maps screen pixels to the paper.
    std::string pattern(const Brush& brush, std::string_view place);

    // The entries of the directories of pictures and patterns.
    std::string imageEntries() const;
    std::string patternEntries() const;

 private:
    struct Written {
        std::string_view content;
        std::shared_ptr<const void> owner;  // of the content
        int object;
    };

    static std::string name(char kind, int object) { return kind + std::to_string(object); }
    int objectOf(const Image& image);
    Written writePixels(std::shared_ptr<const Image> image);
    // The object with this content; `write` makes it when there is none.
    template <typename Write>
    int find(std::string_view content, Size size, Write write);

    PdfFile& file_;
    std::vector<int> images_;
    std::unordered_map<std::uint64_t, int> fixed_;             // by their number
    std::unordered_multimap<std::size_t, Written> byContent_;  // by its hash
    std::size_t remembered_ = 0;                               // bytes in it
    std::map<std::string, int> patterns_;
};

}  // namespace rowvane
