#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/typeface.h"

namespace rowvane {

struct Font;

// The horizontal shift per unit of height of letters that are slanted because their font has no italic style.
inline constexpr double slantOfLetters = 0.21;

// Returns true for a face that displays symbols in place of letters.
bool isSymbolFace(const Font& description);

// The outline fonts of a computer, and the rules that select one for each face name. The selection doesn't
// depend on other installed fonts as long as the usual ones are installed.
class InstalledFonts {
 public:
    static const InstalledFonts& ofMachine();
    // Returns the folders in which the system and the users store fonts, including those in the configuration
    // of fontconfig.
    static std::vector<std::string> foldersOfMachine();

    explicit InstalledFonts(std::span<const std::string> folders);
    ~InstalledFonts();

    // Returns the names of all faces in alphabetical order.
    std::vector<std::u16string> faces() const;
    // Returns a similar font if the face isn't installed. Returns nullopt only if no font has letters.
    std::optional<FontFile> find(const Font& description) const;
    // Returns the fonts for characters that other fonts lack, in the order in which they are tried.
    std::vector<FontFile> substitutes(const Font& description) const;
    // Returns a font that has this character.
    std::optional<FontFile> findWith(char32_t character, const Font& description) const;

 private:
    struct Style {
        int weight;
        bool italic;
    };
    struct Entry;

    static Style styleOf(const Font& description);
    // Returns the best match for the style among the fonts that the function accepts.
    template <typename Allowed>
    std::optional<FontFile> best(Style, Allowed) const;
    std::optional<FontFile> ofFamily(std::string_view family, Style) const;

    std::vector<Entry> entries_;
};

}  // namespace rowvane
