#include "expr/like.h"

#include <cstdint>

#include "expr/text_buffer.h"

namespace rowvane {

namespace {

enum class Part : std::uint8_t { Character, AnyOne, AnyMany, End, Broken };

class PatternReader {
 public:
    PatternReader(std::u16string_view pattern, char16_t escape) : rest_(pattern), escape_(escape) {}

    Part next() {
        if (rest_.empty()) return Part::End;
        character = rest_[0];
        bool escaped = character == escape_;
        if (escaped) {
            if (rest_.size() == 1) return Part::Broken;
            character = rest_[1];
        }
        rest_.remove_prefix(escaped ? 2 : 1);
        return escaped             ? Part::Character
               : character == u'%' ? Part::AnyMany
               : character == u'_' ? Part::AnyOne
                                   : Part::Character;
    }

    char16_t character = 0;

 private:
    std::u16string_view rest_;
    char16_t escape_;
};

bool isValid(PatternReader pattern) {
    for (Part last = Part::End;;) {
        Part part = pattern.next();
        if (part == Part::End) return true;
        if (part == Part::Broken || (part == Part::AnyMany && last == Part::AnyMany)) return false;
        last = part;
    }
}

}  // namespace

bool rvExprLikeMatch(std::u16string_view text, std::u16string_view pattern, char16_t escape) {
    PatternReader parts(pattern, escape);
    if (!isValid(parts)) return false;
    TextBuffer buffer;
    char16_t* segment = buffer.reserve(pattern.size());
    for (Part part = parts.next(); part != Part::End;) {
        if (part != Part::AnyMany) {
            if (text.empty() || (part == Part::Character && text[0] != parts.character)) return false;
            text.remove_prefix(1);
            part = parts.next();
            continue;
        }
        std::size_t length = 0;
        while ((part = parts.next()) == Part::Character) segment[length++] = parts.character;
        std::u16string_view sought(segment, length);
        if (part == Part::End) return text.ends_with(sought);
        std::size_t found = text.find(sought);
        if (found == text.npos) return false;
        text.remove_prefix(found + length);
    }
    return text.empty();
}

}  // namespace rowvane
