#include "shr/textview.h"

#include <emmintrin.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <cstring>

#include "shr/text.h"
#include "win/icu.h"
#include "win/names.h"

namespace shr {

namespace {

constexpr std::size_t block = 8, npos = std::u16string_view::npos;

__m128i load(const char16_t* at) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(at)); }

// `sought` has at least one unit. Places are those where it would fit into the text.
class searcher {
  public:
    searcher(std::u16string_view text, std::u16string_view sought)
        : text_(text.data()),
          sought_(sought),
          first_(_mm_set1_epi16(static_cast<short>(sought.front()))),
          last_(_mm_set1_epi16(static_cast<short>(sought.back()))) {}

    bool is_at(std::size_t place) const {
        return text_[place] == sought_[0] &&
               (sought_.size() == 1 ||
                std::memcmp(text_ + place, sought_.data(), sought_.size() * sizeof(char16_t)) == 0);
    }
    // Returns one bit for each of eight places, at every second position.
    unsigned candidates(std::size_t place) const {
        const __m128i first = _mm_cmpeq_epi16(load(text_ + place), first_),
                      last = _mm_cmpeq_epi16(load(text_ + place + sought_.size() - 1), last_);
        return static_cast<unsigned>(_mm_movemask_epi8(_mm_and_si128(first, last))) & 0x5555;
    }
    std::size_t first_in_block(std::size_t place) const {
        for (unsigned found = candidates(place); found; found &= found - 1) {
            const std::size_t at = place + static_cast<unsigned>(__builtin_ctz(found)) / 2;
            if (is_at(at)) return at;
        }
        return npos;
    }
    std::size_t last_in_block(std::size_t place) const {
        for (unsigned found = candidates(place); found;) {
            const unsigned bit = 31 - static_cast<unsigned>(__builtin_clz(found));
            if (is_at(place + bit / 2)) return place + bit / 2;
            found ^= 1u << bit;
        }
        return npos;
    }

  private:
    const char16_t* text_;
    std::u16string_view sought_;
    __m128i first_, last_;
};

bool is_trimmed(char16_t unit, bool all_white) {
    if (unit == u' ' || !all_white) return unit == u' ';
    return unit < 0x80 ? unit >= u'\t' && unit <= u'\r' : ICU(u_isUWhiteSpace)(unit) != 0;
}

bool are_ascii(__m128i units) {
    const __m128i beyond = _mm_and_si128(units, _mm_set1_epi16(static_cast<short>(0xFF80)));
    return _mm_movemask_epi8(_mm_cmpeq_epi16(beyond, _mm_setzero_si128())) == 0xFFFF;
}

// Changes eight units if all are ASCII; the letters from `first` to `last` take their other case.
bool change_ascii(char16_t* at, char16_t first, char16_t last) {
    const __m128i units = load(at);
    if (!are_ascii(units)) return false;
    const __m128i letters =
        _mm_and_si128(_mm_cmpgt_epi16(units, _mm_set1_epi16(static_cast<short>(first - 1))),
                      _mm_cmplt_epi16(units, _mm_set1_epi16(static_cast<short>(last + 1))));
    const __m128i changed = _mm_xor_si128(units, _mm_and_si128(letters, _mm_set1_epi16(0x20)));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(at), changed);
    return true;
}

using case_mapping = UChar32 (*)(UChar32);

// Returns the number of units. A character whose other case has another length stays as it is.
std::size_t change_character(char16_t* at, std::size_t left, case_mapping map) {
    if (left > 1 && U16_IS_LEAD(at[0]) && U16_IS_TRAIL(at[1])) {
        const UChar32 mapped = map(U16_GET_SUPPLEMENTARY(at[0], at[1]));
        if (mapped > 0xFFFF) {
            at[0] = U16_LEAD(mapped);
            at[1] = U16_TRAIL(mapped);
        }
        return 2;
    }
    if (const UChar32 mapped = map(*at); mapped <= 0xFFFF) *at = static_cast<char16_t>(mapped);
    return 1;
}

void change_case(std::span<char16_t> text, char16_t first, char16_t last, case_mapping (*map)()) {
    for (std::size_t at = 0; at < text.size();) {
        if (text.size() - at >= block && change_ascii(&text[at], first, last))
            at += block;
        else if (text[at] < 0x80) {
            if (text[at] >= first && text[at] <= last) text[at] ^= 0x20;
            ++at;
        } else
            at += change_character(&text[at], text.size() - at, map());
    }
}

}  // namespace

std::size_t find(std::u16string_view text, std::u16string_view sought, std::size_t from) {
    if (sought.empty() || from > text.size() || sought.size() > text.size() - from) return npos;
    const std::size_t places = text.size() - sought.size() + 1;
    const searcher search(text, sought);
    if (places - from < block) {
        for (; from < places; ++from)
            if (search.is_at(from)) return from;
        return npos;
    }
    for (; from + block < places; from += block)
        if (const std::size_t found = search.first_in_block(from); found != npos) return found;
    return search.first_in_block(places - block);
}

std::size_t find_last(std::u16string_view text, std::u16string_view sought) {
    if (sought.empty() || sought.size() > text.size()) return npos;
    std::size_t places = text.size() - sought.size() + 1;
    const searcher search(text, sought);
    if (places < block) {
        while (places--)
            if (search.is_at(places)) return places;
        return npos;
    }
    for (; places > block; places -= block)
        if (const std::size_t found = search.last_in_block(places - block); found != npos) return found;
    return search.last_in_block(0);
}

bool is_ascii(std::u16string_view text) {
    for (; text.size() >= block; text.remove_prefix(block))
        if (!are_ascii(load(text.data()))) return false;
    return std::all_of(text.begin(), text.end(), [](char16_t unit) { return unit < 0x80; });
}

std::u16string_view trim_left(std::u16string_view text, bool all_white) {
    while (!text.empty() && is_trimmed(text.front(), all_white)) text.remove_prefix(1);
    return text;
}

std::u16string_view trim_right(std::u16string_view text, bool all_white) {
    while (!text.empty() && is_trimmed(text.back(), all_white)) text.remove_suffix(1);
    return text;
}

std::u16string_view trimmed(std::u16string_view text) {
    while (!text.empty() && is_blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && is_blank(text.back())) text.remove_suffix(1);
    return text;
}

bool same_name(std::u16string_view a, std::u16string_view b) {
    return std::ranges::equal(a, b, {}, shr_fold_case, shr_fold_case);
}
std::u16string folded(std::u16string_view name) { return win::folded(name); }

void make_upper(std::span<char16_t> text) {
    change_case(text, u'a', u'z', [] { return ICU(u_toupper); });
}
void make_lower(std::span<char16_t> text) {
    change_case(text, u'A', u'Z', [] { return ICU(u_tolower); });
}

}  // namespace shr

// The blocks of Arabic and Hebrew, with those of their presentation forms.
bool shr_char_script(char16_t unit) {
    return (unit >= 0x0590 && unit <= 0x06FF) || (unit >= 0x0750 && unit <= 0x077F) ||
           (unit >= 0x0870 && unit <= 0x08FF) || (unit >= 0xFB1D && unit <= 0xFDFF) ||
           (unit >= 0xFE70 && unit <= 0xFEFC);
}
