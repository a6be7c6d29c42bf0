#include "paint/picture_cache.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/draw/image.h"
#include "platform/text/text.h"

using namespace rowvane;

TEST(PictureCache, ReloadsAFileThatWasReplaced) {
    const std::string file = testing::TempDir() + "face-" + std::to_string(getpid()) + ".png";
    const std::u16string name = fromUtf8(file);
    PictureCache pictures;
    const auto shown = [&] { return pictures.load({.name = name, .size = {2, 2}}); };
    const auto save = [&](std::uint32_t color) {
        const Image image{2, 2, {color, color, color, color}};
        std::ofstream(file + ".new", std::ios::binary) << *encodePng(image);
        std::filesystem::rename(file + ".new", file);
    };
    save(0xFF0000FF);
    const auto first = shown();
    ASSERT_TRUE(first);
    EXPECT_EQ(shown(), first);
    save(0xFFFF0000);
    ASSERT_TRUE(shown());
    EXPECT_NE(shown()->image().pixels, first->image().pixels);
    std::filesystem::remove(file);
}
