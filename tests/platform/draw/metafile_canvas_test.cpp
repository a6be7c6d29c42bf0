#include "platform/draw/metafile_canvas.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "platform/draw/text_layout.h"
#include "platform/text/text.h"

namespace rowvane {
namespace {

std::string hex(std::string_view bytes) {
    std::string text;
    for (char byte : bytes) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", static_cast<unsigned char>(byte));
        text += digits;
    }
    return text;
}

// Converts a metafile to SVG with another program.
std::string converted(const std::string& metafile, const char* command) {
    const auto file =
        std::filesystem::temp_directory_path() / ("rowvane-metafile-" + std::to_string(getpid()));
    std::ofstream(file, std::ios::binary) << metafile;
    std::FILE* pipe = popen((command + (" '" + file.string() + "'")).c_str(), "r");
    std::string drawing;
    for (int c; (c = std::fgetc(pipe)) != EOF;) drawing += static_cast<char>(c);
    pclose(pipe);
    std::filesystem::remove(file);
    return drawing;
}

TEST(Metafile, ContainsItsSizeInTheHeader) {
    EXPECT_EQ(hex(placeableHeader({20000, 10000})), "d7cdc69a0000000000002"
                                                    "04e1027e80300000000c93d");
    EXPECT_EQ(hex(placeableHeader({300000, 1})).substr(20, 4), "ff7f");
}

TEST(Metafile, KeepsTextsAsTexts) {
    const auto draw = [](MetafileForm form) {
        MetafileCanvas canvas(form, {300, 200});
        const auto font = shrFontCreate({.height = -16, .face = u"Arial"});
        Rect place{10, 10, 60, 40};
        shrDrawText(canvas, {.font = font.get(), .color = 0xFF}, u"Total \u0416", place, 0);
        canvas.rectangle({10, 50, 100, 90}, {.width = 3}, {.color = 0x00FF00});
        canvas.line({10, 100}, {200, 100}, {.style = Pen::Style::Dash});
        canvas.drawImage({2, 1, {0xFF0000FF, 0}}, {0, 0, 2, 1}, {10, 110, 50, 130});
        return canvas.finish();
    };
    const std::string enhanced = draw(MetafileForm::Enhanced);
    EXPECT_EQ(enhanced.substr(40, 4), " EMF");
    const std::string drawing = converted(enhanced, "emf2svg-conv -o /dev/stdout -i");
    EXPECT_NE(drawing.find("Total"), drawing.npos) << drawing;
    EXPECT_NE(drawing.find("#00FF00"), drawing.npos) << drawing;

    // Each letter is written in a character set that contains it.
    const std::string windows = draw(MetafileForm::Windows);
    EXPECT_NE(windows.find("Total "), windows.npos);
    EXPECT_NE(windows.find("\xC6"), windows.npos);
}

}  // namespace
}  // namespace rowvane
