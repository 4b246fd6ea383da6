/*
 * Walks from a place in the text to the next one where a line may end. Plain text follows the
 * rules of may_part(); for other text, ICU's line breaks set the limit instead. Tabs, line ends,
 * insets, soft hyphens and blanks are treated alike in both cases.
 */
#include "wordends.h"

#include <algorithm>

#include "../document/paragraph.h"
#include "draw/text.h"
#include "shr/textbreaks.h"

namespace rich_text {

namespace {

// Longer words are divided.
constexpr std::size_t longest = 500;

// Latin, Greek, Cyrillic, Hebrew, Arabic and the scripts of India, with the usual quotes and dashes.
constexpr bool is_simple(char16_t unit) {
    return unit < 0x0E00 || (unit >= 0x2010 && unit <= 0x2028) || (unit >= 0x20A0 && unit < 0x20D0) ||
           unit == inset_letter;
}

constexpr bool stands_alone(char16_t unit) {
    return unit == u'\t' || unit == line_end || unit == inset_letter;
}

constexpr bool is_digit(char16_t unit) { return unit >= u'0' && unit <= u'9'; }
constexpr bool is_letter(char16_t unit) {
    return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z') ||
           (unit >= 0xC0 && unit < 0x0E00);
}

// Whether a line may end between these two letters.
bool may_part(char16_t before, char16_t after) {
    switch (before) {
        case u'-':
        case u'?':
        case u'!':
        case u'\x2010':
        case u'\x2013': return is_letter(after) || is_digit(after);
        case u'\x2014': return after != u'\x2014';
        default: return after == u'\x2014';
    }
}

// There is one for each thread, and `found_` comes from it, so the next word_ends that needs ICU
// takes it away from the one before.
thread_local shr::text_breaks places(UBRK_LINE);

}  // namespace

bool word_ends::are_plain(std::u16string_view text) {
    return std::all_of(text.begin(), text.end(), is_simple);
}

word_ends::word_ends(std::u16string_view text, bool are_plain) : text_(text) {
    if (!are_plain) found_ = places.in(text);
}

// `place` must lie before the end of the text, as its letter is read at once.
std::size_t word_ends::after(std::size_t place) const {
    if (stands_alone(text_[place])) return place + 1;
    const std::size_t size = text_.size();
    std::size_t limit = size;
    if (found_) {
        const std::int32_t next = ICU(ubrk_following)(found_, static_cast<std::int32_t>(place));
        if (next != UBRK_DONE) limit = static_cast<std::size_t>(next);
    }
    std::size_t at = place;
    // Ends at the first blank; the loop behind it then takes in the blanks, up to 1000 units from
    // `place`, so that even a long run of them is divided.
    while (at < limit && text_[at] != u' ') {
        if (at > place && (stands_alone(text_[at]) || text_[at - 1] == soft_hyphen)) return at;
        // In "well-known", the word ends at 5, behind the hyphen. The first pair of letters is
        // left out, so "-5" isn't parted.
        if (at > place + 1 && !found_ && may_part(text_[at - 1], text_[at])) return at;
        if (at - place == longest) return draw::previous_letter(text_, at + 1);
        ++at;
    }
    while (at < size && text_[at] == u' ' && at - place < 2 * longest) ++at;
    return at;
}

// Text of blanks alone results in `begin`. Tabs are kept.
std::size_t without_blanks(std::u16string_view text, std::size_t begin, std::size_t end) {
    while (end > begin && text[end - 1] == u' ') --end;
    return end;
}

}  // namespace rich_text
