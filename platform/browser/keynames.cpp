/*
 * Turns a key of the window's input into the names that a page gets in its keyboard events. The
 * meaning comes from the virtual key and the typed text, the place from the scan code alone, so
 * the two can differ on a keyboard that is not American. The side then follows from the place. All
 * of it is lookup in constant tables, with no state between keys.
 */
#include "keynames.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "gui/keys.h"
#include "win/utf8.h"

namespace browser {

namespace {

struct named_key {
    std::uint16_t key;
    std::string_view name;
};
// Keys that always have the same name.
constexpr named_key named_keys[]{
    {VK_BACK, "Backspace"},       {VK_TAB, "Tab"},          {VK_RETURN, "Enter"},
    {VK_SHIFT, "Shift"},          {VK_CONTROL, "Control"},  {VK_MENU, "Alt"},
    {VK_ESCAPE, "Escape"},        {VK_SPACE, " "},          {VK_PRIOR, "PageUp"},
    {VK_NEXT, "PageDown"},        {VK_END, "End"},          {VK_HOME, "Home"},
    {VK_LEFT, "ArrowLeft"},       {VK_UP, "ArrowUp"},       {VK_RIGHT, "ArrowRight"},
    {VK_DOWN, "ArrowDown"},       {VK_INSERT, "Insert"},    {VK_DELETE, "Delete"},
    {VK_APPS, "ContextMenu"},     {VK_LWIN, "Meta"},        {VK_RWIN, "Meta"},
    {VK_PAUSE, "Pause"},          {VK_CANCEL, "Cancel"},    {VK_HELP, "Help"},
    {VK_SNAPSHOT, "PrintScreen"}, {VK_CAPITAL, "CapsLock"}, {VK_NUMLOCK, "NumLock"},
    {VK_SCROLL, "ScrollLock"}};

// Characters of keys that type no text now, because Ctrl or Alt is held with them.
constexpr named_key signs[]{
    {VK_OEM_1, ";"},      {VK_OEM_PLUS, "="}, {VK_OEM_COMMA, ","}, {VK_OEM_MINUS, "-"},
    {VK_OEM_PERIOD, "."}, {VK_OEM_2, "/"},    {VK_OEM_3, "`"},     {VK_OEM_4, "["},
    {VK_OEM_5, "\\"},     {VK_OEM_6, "]"},    {VK_OEM_7, "'"},     {VK_MULTIPLY, "*"},
    {VK_ADD, "+"},        {VK_SUBTRACT, "-"}, {VK_DECIMAL, "."},   {VK_DIVIDE, "/"}};

// The index is the key's scan code.
constexpr std::string_view places =
    "- Escape Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8 Digit9 Digit0 Minus "
    "Equal Backspace Tab KeyQ KeyW KeyE KeyR KeyT KeyY KeyU KeyI KeyO KeyP BracketLeft "
    "BracketRight Enter ControlLeft KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Semicolon "
    "Quote Backquote ShiftLeft Backslash KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period "
    "Slash ShiftRight NumpadMultiply AltLeft Space CapsLock F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 "
    "NumLock ScrollLock Numpad7 Numpad8 Numpad9 NumpadSubtract Numpad4 Numpad5 Numpad6 "
    "NumpadAdd Numpad1 Numpad2 Numpad3 Numpad0 NumpadDecimal - - IntlBackslash F11 F12 "
    "IntlRo - - Convert KanaMode NonConvert - NumpadEnter ControlRight NumpadDivide "
    "PrintScreen AltRight - Home ArrowUp PageUp ArrowLeft ArrowRight End ArrowDown PageDown "
    "Insert Delete - - - - - - - Pause - - - - IntlYen MetaLeft MetaRight ContextMenu";

// Skips as many words as the scan code says: 0 stops at "-", which means no name, and 2 at
// "Digit1".
std::string place_of(std::uint16_t number) {
    std::string_view rest = places;
    for (; number && !rest.empty(); --number)
        rest.remove_prefix(std::min(rest.find(' '), rest.size() - 1) + 1);
    const std::string_view found = rest.substr(0, rest.find(' '));
    return found == "-" ? std::string() : std::string(found);
}

template <std::size_t count>
std::string_view name_in(const named_key (&all)[count], std::uint16_t key) {
    const auto found = std::ranges::find(all, key, &named_key::key);
    return found == std::end(all) ? std::string_view() : found->name;
}

std::string meaning_of(const gui::input& what) {
    const std::uint16_t key = what.key;
    // Comes before the text, because keys such as Enter and Tab may type control characters.
    if (const std::string_view name = name_in(named_keys, key); !name.empty()) return std::string(name);
    if (key >= VK_F1 && key <= VK_F24) return "F" + std::to_string(key - VK_F1 + 1);
    // Control characters are passed over: Ctrl+A types U+0001, so its name "a" is made from the
    // key below.
    if (!what.text.empty() && what.text[0] >= u' ') return win::to_utf8(what.text);
    const bool is_held_with = what.modifiers & (MK_CONTROL | gui::modifier_alt);
    // A key that is pressed without Ctrl or Alt and types nothing is taken for an accent that
    // waits for the next key. A release has to be left out of this test.
    if (what.kind == gui::input_kind::key_down && !is_held_with) return "Dead";
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9) return std::to_string(key - VK_NUMPAD0);
    if (key >= '0' && key <= '9') return std::string(1, static_cast<char>(key));
    if (key < 'A' || key > 'Z') {
        const std::string_view sign = name_in(signs, key);
        return sign.empty() ? "Unidentified" : std::string(sign);
    }
    // Codes of letters are those of the capitals, and the bit 0x20 makes them small: 0x41 "A"
    // becomes 0x61 "a".
    return std::string(1, static_cast<char>(what.modifiers & MK_SHIFT ? key : key | 0x20));
}

}  // namespace

page_key page_key_of(const gui::input& what) {
    page_key made{meaning_of(what), place_of(what.scan_code)};
    // "NumpadEnter" gives 3, while the main "Enter" stays at 0.
    if (made.place.starts_with("Numpad")) made.side = 3;
    for (const std::string_view twice : {"Shift", "Control", "Alt", "Meta"})
        if (made.place.starts_with(twice)) made.side = made.place.ends_with("Right") ? 2 : 1;
    return made;
}

}  // namespace browser
