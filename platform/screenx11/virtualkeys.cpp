/*
 * Maps a key of an XKB keymap to a Windows virtual key. virtual_key() tries one source after
 * another and the first hit wins: the symbol the key gives right now, the unshifted and shifted
 * symbols of its layout, Latin letters from the key's other layouts, a table of signs, and at last
 * the key's physical place. The helpers return 0 for "no match", which lets each step fall through
 * to the next. Nothing is kept between calls.
 */
#include <algorithm>

#include "gui/keyplaces.h"
#include "screenx11/keyboard.h"

namespace x11 {

namespace {

struct named_key {
    xkb_keysym_t symbol;
    std::uint16_t key;
};

// Sorted by symbol.
constexpr named_key named_keys[] = {
    {XKB_KEY_space, VK_SPACE},
    {XKB_KEY_ISO_Left_Tab, VK_TAB},
    {XKB_KEY_BackSpace, VK_BACK},
    {XKB_KEY_Tab, VK_TAB},
    {XKB_KEY_Return, VK_RETURN},
    {XKB_KEY_Pause, VK_PAUSE},
    {XKB_KEY_Scroll_Lock, VK_SCROLL},
    {XKB_KEY_Escape, VK_ESCAPE},
    {XKB_KEY_Home, VK_HOME},
    {XKB_KEY_Left, VK_LEFT},
    {XKB_KEY_Up, VK_UP},
    {XKB_KEY_Right, VK_RIGHT},
    {XKB_KEY_Down, VK_DOWN},
    {XKB_KEY_Prior, VK_PRIOR},
    {XKB_KEY_Next, VK_NEXT},
    {XKB_KEY_End, VK_END},
    {XKB_KEY_Print, VK_SNAPSHOT},
    {XKB_KEY_Insert, VK_INSERT},
    {XKB_KEY_Menu, VK_APPS},
    {XKB_KEY_Help, VK_HELP},
    {XKB_KEY_Break, VK_CANCEL},
    {XKB_KEY_Num_Lock, VK_NUMLOCK},
    {XKB_KEY_KP_Tab, VK_TAB},
    {XKB_KEY_KP_Enter, VK_RETURN},
    {XKB_KEY_KP_Home, VK_HOME},
    {XKB_KEY_KP_Left, VK_LEFT},
    {XKB_KEY_KP_Up, VK_UP},
    {XKB_KEY_KP_Right, VK_RIGHT},
    {XKB_KEY_KP_Down, VK_DOWN},
    {XKB_KEY_KP_Prior, VK_PRIOR},
    {XKB_KEY_KP_Next, VK_NEXT},
    {XKB_KEY_KP_End, VK_END},
    {XKB_KEY_KP_Begin, 0x0C},
    {XKB_KEY_KP_Insert, VK_INSERT},
    {XKB_KEY_KP_Delete, VK_DELETE},
    {XKB_KEY_KP_Multiply, VK_MULTIPLY},
    {XKB_KEY_KP_Add, VK_ADD},
    {XKB_KEY_KP_Separator, VK_DECIMAL},
    {XKB_KEY_KP_Subtract, VK_SUBTRACT},
    {XKB_KEY_KP_Decimal, VK_DECIMAL},
    {XKB_KEY_KP_Divide, VK_DIVIDE},
    {XKB_KEY_Shift_L, VK_SHIFT},
    {XKB_KEY_Shift_R, VK_SHIFT},
    {XKB_KEY_Control_L, VK_CONTROL},
    {XKB_KEY_Control_R, VK_CONTROL},
    {XKB_KEY_Caps_Lock, VK_CAPITAL},
    {XKB_KEY_Meta_L, VK_MENU},
    {XKB_KEY_Meta_R, VK_MENU},
    {XKB_KEY_Alt_L, VK_MENU},
    {XKB_KEY_Alt_R, VK_MENU},
    {XKB_KEY_Super_L, VK_LWIN},
    {XKB_KEY_Super_R, VK_RWIN},
    {XKB_KEY_Delete, VK_DELETE},
};
// named() searches the table by bisection, so a row in the wrong place could hide keys. This stops
// the build instead.
static_assert(std::ranges::is_sorted(named_keys, {}, &named_key::symbol));

// Searched from front to back, so the order is free. Both `=` and `+` are listed because either
// may be a key's unshifted sign.
constexpr named_key signs[] = {
    {';', VK_OEM_1},     {'=', VK_OEM_PLUS},   {'+', VK_OEM_PLUS}, {',', VK_OEM_COMMA},
    {'-', VK_OEM_MINUS}, {'.', VK_OEM_PERIOD}, {'/', VK_OEM_2},    {'`', VK_OEM_3},
    {'[', VK_OEM_4},     {'\\', VK_OEM_5},     {']', VK_OEM_6},    {'\'', VK_OEM_7},
};

// Function keys and number pad digits are consecutive in both numberings, so they are computed:
// XKB_KEY_F5 gives VK_F1 + 4, which is VK_F5.
std::uint16_t named(xkb_keysym_t symbol) {
    if (symbol >= XKB_KEY_F1 && symbol <= XKB_KEY_F24)
        return static_cast<std::uint16_t>(VK_F1 + (symbol - XKB_KEY_F1));
    if (symbol >= XKB_KEY_KP_0 && symbol <= XKB_KEY_KP_9)
        return static_cast<std::uint16_t>(VK_NUMPAD0 + (symbol - XKB_KEY_KP_0));
    // This finds the first row that is not below the symbol. That may be another symbol's row or
    // the end, so both are checked.
    const auto* const found = std::ranges::lower_bound(named_keys, symbol, {}, &named_key::symbol);
    return found != std::end(named_keys) && found->symbol == symbol ? found->key : 0;
}

xkb_keysym_t symbol_at(xkb_keymap* map, xkb_keycode_t code, xkb_layout_index_t layout,
                       xkb_level_index_t level) {
    // A level that the key lacks yields no symbols. XKB_KEY_NoSymbol then matches none of the
    // tests in virtual_key().
    const xkb_keysym_t* symbols = nullptr;
    return xkb_keymap_key_get_syms_by_level(map, code, layout, level, &symbols) > 0 ? symbols[0]
                                                                                    : XKB_KEY_NoSymbol;
}

// A letter's virtual key is its capital's ASCII code: `q` gives `Q`, 0x51. Capitals pass
// unchanged, so virtual_key() can also ask whether a place's virtual key is a letter.
std::uint16_t letter(xkb_keysym_t symbol) {
    if (symbol >= 'a' && symbol <= 'z') return static_cast<std::uint16_t>(symbol - 'a' + 'A');
    return symbol >= 'A' && symbol <= 'Z' ? static_cast<std::uint16_t>(symbol) : 0;
}

// Looks at the middle row: Greek and Hebrew have ASCII signs on other letter keys, but no Latin ones there.
bool has_latin_letters(xkb_keymap* map, xkb_layout_index_t layout) {
    constexpr xkb_keycode_t first = 38, last = 41;  // the keys A, S, D and F
    for (xkb_keycode_t code = first; code <= last; ++code)
        if (letter(symbol_at(map, code, layout, 0))) return true;
    return false;
}

// The ASCII code of a digit is also its virtual key, so callers return the symbol as it is.
bool digit(xkb_keysym_t symbol) { return symbol >= '0' && symbol <= '9'; }

}  // namespace

std::uint16_t virtual_key(xkb_keymap* map, xkb_state* state, xkb_keycode_t code) {
    // The number pad depends on its lock key, so the present symbol counts.
    const xkb_keysym_t now = xkb_state_key_get_one_sym(state, code);
    // A space that comes only from the present level must not turn another key into the space bar.
    // The real space bar is found below by its unshifted symbol.
    if (const std::uint16_t key = named(now); key && now != XKB_KEY_space) return key;

    const xkb_layout_index_t layout = xkb_state_key_get_layout(state, code);
    if (layout == XKB_LAYOUT_INVALID) return 0;
    const xkb_keysym_t plain = symbol_at(map, code, layout, 0), shifted = symbol_at(map, code, layout, 1);
    // Modifiers can hide a named key behind another symbol; the unshifted level still shows it.
    if (const std::uint16_t key = named(plain)) return key;
    // Keys that change the layout don't exist for programs, wherever they are.
    if (plain >= XKB_KEY_ISO_Lock && plain <= XKB_KEY_ISO_Level5_Lock) return 0;
    if (const std::uint16_t key = letter(plain)) return key;
    // Some layouts have the digits on the shifted level.
    if (digit(plain)) return static_cast<std::uint16_t>(plain);
    // This must come before the signs: on a French keyboard the key with `-` and, shifted, `6` is
    // the key 6, not VK_OEM_MINUS.
    if (digit(shifted)) return static_cast<std::uint16_t>(shifted);

    const xkb_layout_index_t layouts = xkb_keymap_num_layouts_for_key(map, code);
    // XKB codes are the kernel's codes plus 8. A code below 8 wraps around here, which is why the
    // next line tests `code` first.
    const xkb_keycode_t place = code - 8;
    const std::uint16_t placed = code >= 8 && place < std::size(key_places) ? key_places[place] : 0;
    const bool latin = has_latin_letters(map, layout);
    // Cyrillic letters lie above 0xFF, so a Latin layout on the same key supplies the letter. A
    // German `ö` is 0xF6 and skips this search. The lowest layout with a letter wins.
    if (plain > 0xFF || !latin)
        for (xkb_layout_index_t other = 0; other < layouts; ++other)
            if (const std::uint16_t key = letter(symbol_at(map, code, other, 0))) return key;
    // Before the signs, too: the Greek layout has `;` on the Q key, which would otherwise become
    // VK_OEM_1.
    if (!latin && letter(placed)) return placed;
    for (const named_key& sign : signs)
        if (sign.symbol == plain) return sign.key;
    return placed;
}

}  // namespace x11
