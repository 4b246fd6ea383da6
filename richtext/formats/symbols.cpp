/*
 * Turns a code of a symbol font into a Unicode letter by table lookup. The face decides between
 * the tables: a list of pairs to search for Wingdings, and for other text faces a string indexed
 * by the code. A code without an entry gives a bullet, so the result is never zero.
 */
#include "symbols.h"

#include <algorithm>
#include <utility>

namespace rich_text {

namespace {

// The letters of the font Symbol from 0x20 on; 0 where it has none.
constexpr std::u16string_view greek_and_mathematics(
    u" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
    u"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    u"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼\0"
    u"\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
    u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
    u"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    u"◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪\0〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭\0",
    0xE0);

// Common signs of Wingdings. All others become a bullet.
constexpr std::pair<unsigned char, char16_t> dingbats[] = {
    {0x22, u'✂'}, {0x28, u'☎'}, {0x2A, u'✉'}, {0x34, u'✍'}, {0x46, u'☞'}, {0x4A, u'☺'}, {0x4C, u'☹'},
    {0x6C, u'●'}, {0x6E, u'■'}, {0x6F, u'□'}, {0x70, u'□'}, {0x71, u'❑'}, {0x72, u'❒'}, {0x73, u'⬧'},
    {0x74, u'⧫'}, {0x75, u'◆'}, {0x76, u'❖'}, {0x77, u'⬥'}, {0x9E, u'·'}, {0x9F, u'•'}, {0xA0, u'▪'},
    {0xA1, u'○'}, {0xA7, u'▪'}, {0xA8, u'◻'}, {0xAA, u'✦'}, {0xAB, u'★'}, {0xD8, u'➢'}, {0xDF, u'←'},
    {0xE0, u'→'}, {0xE1, u'↑'}, {0xE2, u'↓'}, {0xE8, u'➔'}, {0xF0, u'⇨'}, {0xFB, u'✗'}, {0xFC, u'✓'},
    {0xFD, u'☒'}, {0xFE, u'☑'},
};

}  // namespace

char16_t letter_of_symbol(char16_t unit, std::u16string_view face) {
    const unsigned code = unit & 0xFF;
    if (face.starts_with(u"Wingdings") || face.starts_with(u"Webdings")) {
        const auto found = std::ranges::find(dingbats, code, &std::pair<unsigned char, char16_t>::first);
        // Only the exact face Wingdings uses the list. Its numbered relatives and Webdings have
        // other pictures at these codes, so they give a bullet.
        return face != u"Wingdings" || found == std::end(dingbats) ? u'•' : found->second;
    }
    // Codes below 0x20 are caught first, since the subtraction would wrap. 0xF061 gives code 0x61
    // and index 0x41, which is α.
    const char16_t letter = code < u' ' ? u'\0' : greek_and_mathematics[code - u' '];
    return letter ? letter : u'•';
}

}  // namespace rich_text
