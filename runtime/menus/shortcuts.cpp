/*
 * Turns a text such as "Ctrl+Shift+F5" into one number, the virtual key code combined with flags
 * for the modifiers, or 0 if the text names no key or two of them.
 */
#include "menus/shortcuts.h"

#include <string>

#include "gui/keys.h"
#include "shr/textview.h"

namespace {

// Expects capitals and returns 0 for an unknown word.
std::uint32_t key_named(std::u16string_view word) {
    if (word == u"DEL") return VK_DELETE;
    if (word == u"INS") return VK_INSERT;
    if (word.size() == 1 && (shr::is_digit(word[0]) || (word[0] >= u'A' && word[0] <= u'Z'))) return word[0];
    if (word.size() < 2 || word.size() > 3 || word[0] != u'F' || !shr::is_digit(word[1])) return 0;
    // F12 is read as 1 * 10 + 2 and gives VK_F1 + 11. F0, F13 and F1X all give 0.
    std::uint32_t number = word[1] - u'0';
    if (word.size() == 3) number = shr::is_digit(word[2]) ? number * 10 + (word[2] - u'0') : 0;
    return number >= 1 && number <= 12 ? VK_F1 + number - 1 : 0;
}

}  // namespace

std::uint32_t FN_ShortcutFromText(const char16_t* text) {
    std::u16string rest = text ? text : u"";
    for (char16_t& each : rest)
        if (each >= u'a' && each <= u'z') each = static_cast<char16_t>(each - u'a' + u'A');
    std::uint32_t flags = 0, key = 0;
    // Start may equal the size, so an empty text or one that ends in a plus yields an empty word,
    // which ends the loop.
    for (std::size_t start = 0; start <= rest.size();) {
        const std::size_t end = std::min(rest.find(u'+', start), rest.size());
        const std::u16string_view word = std::u16string_view(rest).substr(start, end - start);
        start = end + 1;
        if (word == u"CTRL") {
            flags |= shortcut_flag::ctrl;
        } else if (word == u"ALT") {
            flags |= shortcut_flag::alt;
        } else if (word == u"SHIFT") {
            flags |= shortcut_flag::shift;
        } else {
            const std::uint32_t named = key_named(word);
            // An unknown word ends the reading but keeps what came before: "Ctrl+S+x1" is still
            // Ctrl+S.
            if (!named) break;
            if (key) return 0;  // a shortcut has only one key
            key = named;
        }
    }
    return key ? key | flags : 0;
}
