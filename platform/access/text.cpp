/*
 * Converts places between UTF-16 units and characters, and finds the piece of a text around a
 * place. `around` counts in characters, so a place from a window goes through `to_characters`
 * first, and its result goes back through `to_units`.
 */
#include "access/text.h"

#include <algorithm>

#include "win/utf8.h"

namespace readers {

namespace {

bool is_second_half(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }
bool ends_sentence(char32_t one) { return one == U'.' || one == U'!' || one == U'?' || one == U'\n'; }
bool is_space(char32_t one) { return one == U' ' || one == U'\t' || one == U'\r' || one == U'\n'; }

}  // namespace

std::string utf8(std::u32string_view text) { return win::to_utf8(win::units(text)); }

int to_characters(std::u16string_view text, std::size_t units) {
    return static_cast<int>(win::characters(text.substr(0, units)).size());
}

// A surrogate pair is one character but two units: with "a", a pair and "b", two characters end at
// unit 3. A count past the end gives the length, and a negative one gives 0.
std::size_t to_units(std::u16string_view text, int wanted) {
    std::size_t place = 0;
    for (; wanted > 0 && place < text.size(); --wanted)
        place += place + 1 < text.size() && is_second_half(text[place + 1]) ? 2 : 1;
    return place;
}

// Returns the unit around a place. A word or a sentence includes the space after it.
span around(std::u32string_view text, int place, unit kind) {
    const int length = static_cast<int>(text.size());
    place = std::clamp(place, 0, length);
    if (kind == unit::character) return {place, std::min(place + 1, length)};
    // Reads the character at the place, so it must not be called with the length of the text; both
    // loops below check that first.
    const auto begins = [&](int at) {  // whether a unit begins here
        if (at == 0) return true;
        const char32_t before = text[at - 1];
        if (kind == unit::word) return is_space(before) && !is_space(text[at]);
        if (kind == unit::sentence)
            return !is_space(text[at]) && is_space(before) && [&] {
                // Walks back over the spaces to what ended the text before. In "Hi. Go" a sentence
                // begins at 4, so place 1 gives 0 to 4.
                int last = at - 1;
                while (last > 0 && is_space(text[last]) && text[last] != U'\n') --last;
                return ends_sentence(text[last]);
            }();
        return before == U'\n';
    };
    int begin = place;
    while (begin > 0 && (begin == length || !begins(begin))) {
        // In "ab" with a line break after it, place 3 is a line of its own, from 3 to 3. A word is
        // still looked for further back.
        if (begin == length && kind != unit::word && text[begin - 1] == U'\n') break;  // an empty last line
        --begin;
    }
    int end = std::min(begin + 1, length);
    while (end < length && !begins(end)) ++end;
    return {begin, end};
}

}  // namespace readers
