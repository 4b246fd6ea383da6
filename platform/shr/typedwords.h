// The words that users type beside numbers, as in 14 Uhr 30.
#pragma once

#include <algorithm>

#include "shr/country.h"

namespace shr {

inline bool is_in_word(char16_t unit) { return unit >= u'A' && unit != u'’' && !is_any_blank(unit); }

// Calls `take` with the begin and end of each word. Stops and returns false when `take` returns false.
template <class Text, class Take>
bool each_word(Text& text, const Take& take) {
    for (auto word = std::ranges::find_if(text, is_in_word); word != text.end();) {
        const auto end = std::find_if_not(word, text.end(), is_in_word);
        if (!take(word, end)) return false;
        word = std::find_if(end, text.end(), is_in_word);
    }
    return true;
}

}  // namespace shr
