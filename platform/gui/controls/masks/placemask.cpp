/*
 * Works on a text with one character for each place, so erasing blanks a place and moves nothing
 * behind it. Typed and pasted letters both go through fill(), which leads a caret over the places.
 * replaced() clears the range before that, and pasted() builds on it but gives the old text back
 * when fitting letters are left over. value() and seen() read the text back for others.
 */
#include "gui/controls/masks/placemask.h"

namespace gui {

std::u16string place_mask::empty() const {
    std::u16string text;
    for (const mask_place& each : places_) text += each.shown();
    return text;
}

std::size_t place_mask::fill(masked_text& made, std::u16string_view letters) const {
    std::size_t& at = made.caret;
    for (std::size_t taken = 0; taken < letters.size(); ++taken) {
        const char16_t letter = letters[taken];
        // In ##-## with the caret at 3, a typed '-' is swallowed, as the caret is already behind
        // it.
        if (has_passed(at, letter)) continue;
        const std::size_t next = skip_fixed(at);
        if (const std::size_t sign = sign_between(at, next, letter); sign < next) {
            at = sign + 1;
            continue;
        }
        if (next >= places_.size()) return taken;
        // An unfit letter leaves the caret alone, unless it is a sign further on with no empty
        // place before it: in 12/__ with the caret at 0, '/' leads to 3, but in 1_/__ with the
        // caret at 1 it is dropped.
        if (const char16_t fitting = places_[next].take(letter)) {
            made.text[next] = fitting;
            at = next + 1;
        } else if (const std::size_t sign = sign_between(next, places_.size(), letter);
                   sign < places_.size() && made.text.find(empty_place, next) >= sign) {
            at = sign + 1;  // not over empty places: people write phone numbers with blanks anywhere
        }
    }
    return letters.size();
}

masked_text place_mask::replaced(const std::u16string& before, std::size_t from, std::size_t to,
                                 std::u16string_view with) const {
    masked_text made{before.size() == places_.size() ? before : empty(), std::min(from, places_.size())};
    for (std::size_t at = from; at < std::min(to, places_.size()); ++at) made.text[at] = places_[at].shown();
    fill(made, with);
    // After mere erasing the caret stays at `from`, or a step backwards over a sign would be
    // undone at once.
    if (!with.empty()) made.caret = skip_fixed(made.caret);
    return made;
}

masked_text place_mask::pasted(const std::u16string& text, std::size_t from, std::size_t to,
                               std::u16string_view with) const {
    masked_text made = replaced(text, from, to, {});
    const std::u16string_view rest = with.substr(fill(made, with));
    // Left-over letters that fit nowhere do no harm: ##-## accepts "12-34 " but refuses "12345".
    const bool has_room = std::ranges::none_of(rest, [this](char16_t each) {
        return std::ranges::any_of(places_,
                                   [each](const mask_place& place) { return place.take(each) != 0; });
    });
    return has_room ? masked_text{made.text, skip_fixed(made.caret)} : masked_text{text, from};
}

std::u16string place_mask::value(const std::u16string& text) const {
    std::u16string letters;
    for (std::size_t at = 0; at < std::min(text.size(), places_.size()); ++at)
        if (!is_fixed(at)) letters += text[at] == empty_place ? u' ' : text[at];
    // Blanks inside stay, so 1_-34 gives "1 34". With blanks alone, npos + 1 wraps to 0 and the
    // result is empty.
    letters.resize(letters.find_last_not_of(u' ') + 1);
    return letters;
}

std::u16string place_mask::seen(const std::u16string& text) const {
    std::size_t end = std::min(text.size(), places_.size());
    while (end && (is_fixed(end - 1) || text[end - 1] == empty_place)) --end;
    // A text that is whole keeps what the mask shows behind its last letter.
    if (end && text.find(empty_place) == text.npos) end = text.size();
    std::u16string result = text.substr(0, end);
    std::ranges::replace(result, empty_place, u' ');
    return result;
}

}  // namespace gui
