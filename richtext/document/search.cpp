/*
 * Searches a story paragraph by paragraph from a place to its end or, backwards, to its beginning,
 * without wrapping round. Both texts are first made comparable unit for unit, so positions found
 * there hold in the real text. A match lies within one paragraph, though it may cross a line end,
 * which counts as a space.
 */
#include "search.h"

#include "gui/controls/words.h"
#include "shr/text.h"

namespace rich_text {

namespace {

std::u16string comparable(std::u16string_view text, bool matches_case) {
    std::u16string made(text);
    for (char16_t& each : made) {
        if (each == line_end || each == u'\n') each = u' ';
        if (!matches_case) each = shr_fold_case(each);
    }
    return made;
}

// Only the two ends are tested, so a match may consist of several words.
bool is_whole_word(const std::u16string& text, std::size_t begin, std::size_t end) {
    return gui::word_around(text, begin).begin == begin && gui::word_around(text, end - 1).end == end;
}

}  // namespace

std::optional<range> find(const story& in, const search& what, place from) {
    const std::u16string sought = comparable(what.text, what.matches_case);
    if (sought.empty()) return {};
    // `limit` is the earliest begin of a match, or its latest end when searching backwards.
    const auto find_in = [&](std::size_t number, std::size_t limit) -> std::optional<range> {
        const std::u16string text = comparable(in[number]->text, what.matches_case);
        if (what.backwards && limit < sought.size()) return {};
        // A backward match must end by `limit`: with 3 units sought and a limit of 10, it begins
        // at 7 or before.
        std::size_t begin = what.backwards ? limit - sought.size() : limit;
        const auto next = [&] {
            return what.backwards ? text.rfind(sought, begin) : text.find(sought, begin);
        };
        while ((begin = next()) != text.npos) {
            const std::size_t end = begin + sought.size();
            if (!what.whole_words || is_whole_word(text, begin, end))
                return range{{number, begin}, {number, end}};
            // One step below 0 would wrap to the largest index, and `rfind` would start again from
            // the end.
            if (what.backwards && begin == 0) break;
            begin += what.backwards ? -1 : 1;
        }
        return {};
    };
    std::size_t number = from.paragraph, limit = from.unit;
    while (true) {
        if (const auto found = find_in(number, limit)) return found;
        if (what.backwards ? number == 0 : number + 1 == in.size()) return {};
        number += what.backwards ? -1 : 1;
        limit = what.backwards ? in[number]->text.size() : 0;
    }
}

}  // namespace rich_text
