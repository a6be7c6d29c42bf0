#pragma once

#include <hb.h>

namespace rowvane {

// Returns true if the letters of a script never depend on adjacent letters. Such text is set letter by
// letter, without kerning and ligatures, so that an accent doesn't move other letters.
constexpr bool lettersStandAlone(hb_script_t script) {
    switch (script) {
        case HB_SCRIPT_COMMON:
        case HB_SCRIPT_INHERITED:
        case HB_SCRIPT_UNKNOWN:
        case HB_SCRIPT_LATIN:
        case HB_SCRIPT_GREEK:
        case HB_SCRIPT_CYRILLIC:
        case HB_SCRIPT_ARMENIAN:
        case HB_SCRIPT_GEORGIAN:
        case HB_SCRIPT_HAN:
        case HB_SCRIPT_HIRAGANA:
        case HB_SCRIPT_KATAKANA:
        case HB_SCRIPT_BOPOMOFO:
        case HB_SCRIPT_HANGUL:
            return true;
        default:
            return false;
    }
}

}  // namespace rowvane
