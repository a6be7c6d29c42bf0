#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/typeface.h"

namespace rowvane {

struct Font;

// How far letters lean over that are slanted because their font has no italics.
inline constexpr double slantOfLetters = 0.21;

// Whether a face shows marks where others have letters.
bool isSymbolFace(const Font& description);

// The fonts of a machine that have outlines, and which of them stands for which face. The answers don't
// depend on what else is installed as long as the usual fonts are there.
class InstalledFonts {
 public:
    static const InstalledFonts& ofMachine();
    // Where systems and users keep fonts, also where only fontconfig knows of them.
    static std::vector<std::string> foldersOfMachine();

    explicit InstalledFonts(std::span<const std::string> folders);
    ~InstalledFonts();

    // The names of all faces, in alphabetical order.
    std::vector<std::u16string> faces() const;
    // For a face that isn't there one of its kind; none only when no font has letters.
    std::optional<FontFile> find(const Font& description) const;
    // Those that have what others lack, in the order in which to ask them.
    std::vector<FontFile> substitutes(const Font& description) const;
    // Any font that has this character.
    std::optional<FontFile> findWith(char32_t character, const Font& description) const;

 private:
    struct Style {
        int weight;
        bool italic;
    };
    struct Entry;

    static Style styleOf(const Font& description);
    // The best fitting of those that a condition allows.
    template <typename Allowed>
    std::optional<FontFile> best(Style, Allowed) const;
    std::optional<FontFile> ofFamily(std::string_view family, Style) const;

    std::vector<Entry> entries_;
};

}  // namespace rowvane
