#include "keys.h"

#include "rowvane/desktop.h"

namespace {

struct Key {
    guint symbol;
    std::int32_t number;
};
constexpr Key keys[] = {
    {GDK_KEY_BackSpace, 8},      {GDK_KEY_Tab, 9},         {GDK_KEY_ISO_Left_Tab, 9},
    {GDK_KEY_KP_Tab, 9},         {GDK_KEY_Return, 13},     {GDK_KEY_KP_Enter, 13},
    {GDK_KEY_ISO_Enter, 13},     {GDK_KEY_Escape, 27},     {GDK_KEY_space, 32},
    {GDK_KEY_Page_Up, 33},       {GDK_KEY_KP_Page_Up, 33}, {GDK_KEY_Page_Down, 34},
    {GDK_KEY_KP_Page_Down, 34},  {GDK_KEY_End, 35},        {GDK_KEY_KP_End, 35},
    {GDK_KEY_Home, 36},          {GDK_KEY_KP_Home, 36},    {GDK_KEY_Left, 37},
    {GDK_KEY_KP_Left, 37},       {GDK_KEY_Up, 38},         {GDK_KEY_KP_Up, 38},
    {GDK_KEY_Right, 39},         {GDK_KEY_KP_Right, 39},   {GDK_KEY_Down, 40},
    {GDK_KEY_KP_Down, 40},       {GDK_KEY_Insert, 45},     {GDK_KEY_KP_Insert, 45},
    {GDK_KEY_Delete, 46},        {GDK_KEY_KP_Delete, 46},  {GDK_KEY_KP_Decimal, 110},
    {GDK_KEY_KP_Separator, 110},
};

// Letters and digits are their own upper-case characters.
std::int32_t characterKey(guint symbol) {
    const guint upper = gdk_keyval_to_upper(symbol);
    const bool isKnown =
        (upper >= GDK_KEY_A && upper <= GDK_KEY_Z) || (upper >= GDK_KEY_0 && upper <= GDK_KEY_9);
    return isKnown ? static_cast<std::int32_t>(upper) : 0;
}

}  // namespace

std::int32_t keyNumber(const GdkEventKey& event) {
    for (const Key& key : keys)
        if (key.symbol == event.keyval) return key.number;
    constexpr std::int32_t f1 = 112;
    if (event.keyval >= GDK_KEY_F1 && event.keyval <= GDK_KEY_F24)
        return f1 + static_cast<std::int32_t>(event.keyval - GDK_KEY_F1);
    if (const std::int32_t number = characterKey(event.keyval)) return number;
    // Under a keyboard with other letters, Ctrl+C is the key that has a C on one with Latin ones.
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
    return (state & GDK_SHIFT_MASK ? RV_KEY_SHIFT : 0) | (state & GDK_CONTROL_MASK ? RV_KEY_CONTROL : 0) |
           (state & GDK_MOD1_MASK ? RV_KEY_ALT : 0);
}
