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

// The pictures and fill patterns of a PDF document. Each is written when it is first used, and has a name by
// which pages refer to it.
class PdfPictures {
 public:
    explicit PdfPictures(PdfFile& file) : file_(file) {}

    std::string image(const Image& image) { return name('I', objectOf(image)); }
    // Uses the original JPEG file if there is one. The caller must then apply its ImageTurn.
    std::string image(const FixedImage& image);
    // `place` is the matrix that converts screen pixels to the units of the paper.
    std::string pattern(const Brush& brush, std::string_view place);

    // Return the entries for the resource dictionary.
    std::string imageEntries() const;
    std::string patternEntries() const;

 private:
    struct Written {
        std::string_view content;
        std::shared_ptr<const void> owner;  // keeps the memory of the content valid
        int object;
    };

    static std::string name(char kind, int object) { return kind + std::to_string(object); }
    int objectOf(const Image& image);
    Written writePixels(std::shared_ptr<const Image> image);
    // Returns the object with this content. Calls `write` to create it if it doesn't exist.
    template <typename Write>
    int find(std::string_view content, Size size, Write write);

    PdfFile& file_;
    std::vector<int> images_;
    std::unordered_map<std::uint64_t, int> fixed_;             // by FixedImage::number
    std::unordered_multimap<std::size_t, Written> byContent_;  // by hash
    std::size_t remembered_ = 0;                               // total size of the content in byContent_
    std::map<std::string, int> patterns_;
};

}  // namespace rowvane
