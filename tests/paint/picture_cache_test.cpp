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

TEST(PictureCache, KeepsThePicturesThatAreUsedAgain) {
    // Each picture has three megapixels, and a screen can show less than seventeen.
    const std::string content = *encodePng({2000, 1500, Pixels(3'000'000, 0xFF336699)});
    PictureCache pictures;
    const auto shown = [&](int row) {
        return pictures.load({.name = u"photo " + fromUtf8(std::to_string(row)), .content = content});
    };
    const auto logo = shown(0);
    ASSERT_TRUE(logo);
    const std::weak_ptr<Picture> first = shown(1);
    for (int row = 2; row < 16; ++row) {
        shown(row);
        EXPECT_EQ(shown(0), logo) << row;
    }
    EXPECT_TRUE(first.expired());
}
