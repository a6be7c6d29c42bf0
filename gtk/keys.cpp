#include "keys.h"

#include <algorithm>
#include <iterator>

#include "rowvane/desktop.h"

namespace {

struct Key {
    guint symbol;
    std::int32_t number;
};
constexpr Key keys[] = {
    {GDK_KEY_BackSpace, RV_KEY_BACKSPACE},
    {GDK_KEY_Tab, RV_KEY_TAB},
    {GDK_KEY_ISO_Left_Tab, RV_KEY_TAB},
    {GDK_KEY_KP_Tab, RV_KEY_TAB},
    {GDK_KEY_Return, RV_KEY_ENTER},
    {GDK_KEY_KP_Enter, RV_KEY_ENTER},
    {GDK_KEY_ISO_Enter, RV_KEY_ENTER},
    {GDK_KEY_Escape, RV_KEY_ESCAPE},
    {GDK_KEY_space, RV_KEY_SPACE},
    {GDK_KEY_Page_Up, RV_KEY_PAGE_UP},
    {GDK_KEY_KP_Page_Up, RV_KEY_PAGE_UP},
    {GDK_KEY_Page_Down, RV_KEY_PAGE_DOWN},
    {GDK_KEY_KP_Page_Down, RV_KEY_PAGE_DOWN},
    {GDK_KEY_End, RV_KEY_END},
    {GDK_KEY_KP_End, RV_KEY_END},
    {GDK_KEY_Home, RV_KEY_HOME},
    {GDK_KEY_KP_Home, RV_KEY_HOME},
    {GDK_KEY_Left, RV_KEY_LEFT},
    {GDK_KEY_KP_Left, RV_KEY_LEFT},
    {GDK_KEY_Up, RV_KEY_UP},
    {GDK_KEY_KP_Up, RV_KEY_UP},
    {GDK_KEY_Right, RV_KEY_RIGHT},
    {GDK_KEY_KP_Right, RV_KEY_RIGHT},
    {GDK_KEY_Down, RV_KEY_DOWN},
    {GDK_KEY_KP_Down, RV_KEY_DOWN},
    {GDK_KEY_Insert, RV_KEY_INSERT},
    {GDK_KEY_KP_Insert, RV_KEY_INSERT},
    {GDK_KEY_Delete, RV_KEY_DELETE},
    {GDK_KEY_KP_Delete, RV_KEY_DELETE},
    {GDK_KEY_KP_Decimal, RV_KEY_DECIMAL},
    {GDK_KEY_KP_Separator, RV_KEY_DECIMAL},
};

// The number of a letter or digit is its character code, in uppercase.
std::int32_t characterKey(guint symbol) {
    const guint upper = gdk_keyval_to_upper(symbol);
    const bool isKnown =
        (upper >= GDK_KEY_A && upper <= GDK_KEY_Z) || (upper >= GDK_KEY_0 && upper <= GDK_KEY_9);
    return isKnown ? static_cast<std::int32_t>(upper) : 0;
}

}  // namespace

bool editsText(guint symbol) {
    return std::ranges::find(keys, symbol, &Key::symbol) != std::end(keys);
}

std::int32_t keyNumber(const GdkEventKey& event) {
    for (const Key& key : keys)
        if (key.symbol == event.keyval) return key.number;
    constexpr std::int32_t f1 = RV_KEY_F4 - 3;
    if (event.keyval >= GDK_KEY_F1 && event.keyval <= GDK_KEY_F24)
        return f1 + static_cast<std::int32_t>(event.keyval - GDK_KEY_F1);
    if (const std::int32_t number = characterKey(event.keyval)) return number;
    // On a keyboard without Latin letters, use the letter that the key has in another layout, so that Ctrl+C
    // works.
    guint* symbols = nullptr;
    gint count = 0;
    GdkKeymap* keymap = gdk_keymap_get_for_display(gdk_display_get_default());
    if (!gdk_keymap_get_entries_for_keycode(keymap, event.hardware_keycode, nullptr, &symbols, &count))
        return 0;
    std::int32_t number = 0;
    for (gint i = 0; i < count && number == 0; ++i) number = characterKey(symbols[i]);
    g_free(symbols);
    return number;
}

std::int32_t heldKeys(GdkModifierType state) {
    return (state & GDK_SHIFT_MASK ? RV_HELD_SHIFT : 0) | (state & GDK_CONTROL_MASK ? RV_HELD_CONTROL : 0) |
           (state & GDK_MOD1_MASK ? RV_HELD_ALT : 0);
}
