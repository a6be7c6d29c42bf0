#include "platform/draw/font.h"

#include <cairo.h>

namespace rowvane {

namespace {

Font font(std::u16string face, int height) {
    Font result;
    result.face = std::move(face);
    result.height = height;
    return result;
}

}  // namespace

TEST(Font, HasExactlyTheRequestedSize) {
    for (int em : {1, 7, 11, 13, 16, 83, 600}) {
        const FontMetrics& metrics = shrFontCreate(font(u"Tahoma", -em))->metrics();
        EXPECT_EQ(metrics.height - metrics.internalLeading, em);
        EXPECT_EQ(metrics.ascent + metrics.descent, metrics.height);
    }
    for (int cell : {2, 12, 13, 16, 100})
        EXPECT_EQ(shrFontCreate(font(u"Arial", cell))->metrics().height, cell);
    EXPECT_EQ(shrFontCreate(font(u"Arial", 0))->em(), 12);
    EXPECT_EQ(shrFontPointSize(font(u"Arial", -11), 96), 8);
}

TEST(Font, IsTheSameObjectForTheSameDescription) {
    EXPECT_EQ(shrFontCreate(font(u"Arial", -11)).get(), shrFontCreate(font(u"Arial", -11)).get());
    EXPECT_NE(shrFontCreate(font(u"Arial", -11)).get(), shrFontCreate(font(u"Arial", -12)).get());
}

TEST(Font, ReplacesMissingFontsBySimilarOnes) {
    auto width = [](const Font& font, char16_t unit) { return shrFontCreate(font)->glyph(unit).advance; };
    const int sans = width(font(u"Arial", -100), u'n');
    const int serif = width(font(u"Times New Roman", -100), u'n');
    const int mono = width(font(u"courier new", -100), u'n');
    EXPECT_NE(sans, serif);
    EXPECT_EQ(mono, width(font(u"Courier New", -100), u'i'));

    Font unknown = font(u"No such face", -100);
    EXPECT_EQ(width(unknown, u'n'), sans);
    unknown.pitchAndFamily = 0x12;
    EXPECT_EQ(width(unknown, u'n'), serif);
    unknown.pitchAndFamily = 0x01;
    EXPECT_EQ(width(unknown, u'n'), mono);
}

TEST(Font, StretchesToAnAverageWidth) {
    Font wide = font(u"Arial", -20);
    const int natural = shrFontCreate(wide)->metrics().averageWidth;
    wide.width = 2 * natural;
    const RealFont& stretched = *shrFontCreate(wide);
    EXPECT_EQ(stretched.metrics().averageWidth, 2 * natural);
    EXPECT_NEAR(stretched.glyph(u'n').advance, 2 * shrFontCreate(font(u"Arial", -20))->glyph(u'n').advance,
                3);
}

TEST(Font, IdentifiesCharactersThatNeedShaping) {
    const RealFont& arial = *shrFontCreate(font(u"Arial", -20));
    for (char16_t unit : u"Aé-9€Жλ ") EXPECT_NE(arial.glyph(unit).kind, CharGlyph::Kind::Shaped) << int(unit);
    // Hebrew, Arabic, a combining accent, half of a surrogate pair, and a Chinese character of another font.
    for (char16_t unit : {0x5D0, 0x628, 0x301, 0xD83D, 0x4E2D})
        EXPECT_EQ(arial.glyph(unit).kind, CharGlyph::Kind::Shaped) << int(unit);
    EXPECT_EQ(arial.glyph(u'\t').kind, CharGlyph::Kind::Control);
}

TEST(Font, FindsMissingCharactersInOtherFonts) {
    const RealFont& arial = *shrFontCreate(font(u"Arial", -20));
    EXPECT_EQ(&arial.fallbackFor(u'A'), &arial);
    const RealFont& chinese = arial.fallbackFor(0x4E2D);
    EXPECT_NE(&chinese, &arial);
    EXPECT_EQ(chinese.em(), 20);
    EXPECT_EQ(chinese.glyph(0x4E2D).advance, 20);
    EXPECT_EQ(&arial.fallbackFor(0x10FFFD), &arial);
}

TEST(Font, DrawsTheCharactersOfTheSymbolFont) {
    const RealFont& symbols = *shrFontCreate(font(u"Wingdings", -20));
    EXPECT_NE(symbols.glyph(0xFC).index, 0);
    EXPECT_NE(symbols.glyph(0xFC).index, shrFontCreate(font(u"DejaVu Sans", -20))->glyph(0xFC).index);
}

TEST(Font, MeasuresOnlyByTheEmWithoutOutlines) {
    const RealFont& measuring = *shrFontCreate(font(u"Arial", -11), FontSource::MeasuringOnly);
    EXPECT_EQ(measuring.glyph(u'i').advance, 6);
    EXPECT_EQ(measuring.glyph(u'W').advance, 6);
    EXPECT_EQ(measuring.glyph(0x5D0).advance, 6);
    EXPECT_EQ(measuring.metrics().ascent, 8);
    EXPECT_EQ(measuring.metrics().height, 11);
    EXPECT_EQ(measuring.cairoFont(), nullptr);
}

TEST(Font, ProvidesItsOutlinesToCairo) {
    const RealFont& arial = *shrFontCreate(font(u"Arial", -20));
    cairo_text_extents_t extents;
    cairo_scaled_font_text_extents(arial.cairoFont(), "H", &extents);
    EXPECT_NEAR(extents.height, 20 * 0.69, 1);
    EXPECT_NEAR(extents.x_advance, arial.glyph(u'H').advance, 0.5);
}

}  // namespace rowvane
