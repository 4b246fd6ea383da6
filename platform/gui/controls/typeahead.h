// Letters typed in a list lead to the row that begins with them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "shr/country.h"
#include "win/sync.h"
#include "win/types.h"

namespace gui {

inline bool begins_with(std::u16string_view text, std::u16string_view letters) {
    if (letters.size() > text.size()) return false;
    for (std::size_t i = 0; i < letters.size(); ++i)
        if (shr::folded_letter(text[i]) != shr::folded_letter(letters[i])) return false;
    return true;
}
// Whether the text has the very letters that were typed, where i and ı are two. Other rows come second.
bool has_same_letters(std::u16string_view text, std::u16string_view letters);

// Returns when the letter in hand was pressed, since its message may have waited.
std::uint32_t time_of_letter();

// Returns the first row behind `after` that begins with the letters, going on at the top; -1 without one.
template <class Text>
std::int64_t find_row(std::size_t count, std::int64_t after, std::u16string_view letters, Text text_of,
                      bool is_whole = false) {
    const auto rows = static_cast<std::int64_t>(count);
    if (after < -1 || after >= rows) after = -1;
    std::int64_t alike = -1;
    for (std::int64_t step = 1; step <= rows; ++step) {
        const std::int64_t row = (after + step) % rows;
        const auto& text = text_of(static_cast<std::size_t>(row));
        if (!begins_with(text, letters) || (is_whole && text.size() != letters.size())) continue;
        if (has_same_letters(text, letters)) return row;
        if (alike < 0) alike = row;
    }
    return alike;
}

// What the user types to find a row in a field. The search ends when the user goes on to another field.
struct letter_search {
    HWND field = nullptr;
    std::u16string letters;
    std::u16string before;   // typed before a pause, after which letters mostly begin anew
    std::u16string left;     // typed before a key such as an arrow or Ctrl+A; the End key goes on with them
    std::u16string earlier;  // the text from before, which comes back when these letters are taken back
    struct place {
        std::int64_t row = -1;  // -1: none
        std::u16string text = {};
    } from = {};             // the row that was chosen before the letters
    std::uint32_t last = 0;  // when the latest letter was pressed
};

// The search of the calling thread. A new one begins when the last was in another field.
letter_search& search_in(HWND field);
inline bool is_searching(HWND field) { return !search_in(field).letters.empty(); }
inline bool has_begun_search(HWND field) { return is_searching(field) || !search_in(field).before.empty(); }
// Whether a letter belongs to a search. BackSpace takes the last one back.
inline bool searches(HWND field, char16_t letter) {
    return letter == u'\b' ? has_begun_search(field) : letter >= u' ';
}
void end_search(HWND field);
void end_left_search();  // if the focus is elsewhere now
void rest_search();      // for Tab, arrows and their like, and Ctrl+A: moves the letters to `left`
// Whether Home or End moves in letters that the field shows as a text. Behind End the user can type on.
bool moves_in_letters(HWND field, std::uintptr_t key);

// Whether a blank belongs to the search, too: some row goes on with it, and the chosen row still begins with
// the letters.
template <class Text>
bool searches_blank(HWND field, std::u16string_view chosen, std::size_t count, Text text_of) {
    const std::u16string letters = search_in(field).letters;
    return !letters.empty() && begins_with(chosen, letters) &&
           find_row(count, -1, letters + u' ', text_of) >= 0;
}

// Adds the letter, or takes the last one back. Returns a copy, since asking for texts may run scripts.
letter_search take_letter(HWND field, char16_t letter, bool joins = false);
void join_letters(HWND field);  // goes on with what was typed before a pause

// Returns the first row after `after` that begins with the letters. A row that has no other letters goes
// first.
template <class Text>
std::int64_t find_letters(std::size_t count, std::int64_t after, std::u16string_view letters, Text text_of) {
    const std::int64_t found = find_row(count, after, letters, text_of);
    const bool may_be_whole = found >= 0 && letters.size() > 1;
    const std::int64_t named = may_be_whole ? find_row(count, after, letters, text_of, true) : -1;
    return named >= 0 ? named : found;
}

// The same letter again leads to the next row.
template <class Text>
std::int64_t find_again(std::size_t count, std::int64_t current, std::u16string_view letters, Text text_of,
                        char16_t letter) {
    const bool is_same = letters.find_first_not_of(letter) == letters.npos;
    return is_same ? find_row(count, current, letters.substr(0, 1), text_of) : -1;
}

// The row that the next letter leads to, or -1. After a pause the letters begin anew, or go on where no row
// begins so. When all letters are taken back it is the row from before them. The search leads on from the
// chosen row; but in a field that shows one value the same word finds the same row, whatever stood there.
template <class Text>
std::int64_t row_of_letter(HWND field, char16_t letter, std::size_t count, std::int64_t current, Text text_of,
                           bool is_value = false) {
    if (letter == u' ' && !has_begun_search(field)) return -1;
    const letter_search::place before = search_in(field).from;
    if (!is_searching(field) && letter != u'\b')
        search_in(field).from = {
            current, current < 0 ? u"" : std::u16string(text_of(static_cast<std::size_t>(current)))};
    const letter_search now = take_letter(field, letter, letter == u'\b');
    if (now.letters.empty()) {
        const auto [row, text] = now.from;
        const bool is_there = row >= 0 && row < static_cast<std::int64_t>(count) &&
                              text_of(static_cast<std::size_t>(row)) == text;
        return is_there || row < 0 ? row : find_row(count, -1, text, text_of, true);
    }
    const bool is_new = now.letters.size() == 1 && letter != u'\b';
    const std::int64_t above = is_value ? -1 : current - 1;
    std::int64_t found = find_letters(count, is_new ? current : above, now.letters, text_of);
    if (found >= 0) return search_in(field).before.clear(), found;
    if (!now.before.empty()) found = find_letters(count, above, now.before + now.letters, text_of);
    if (found >= 0) return search_in(field).from = before, join_letters(field), found;
    return find_again(count, current, now.letters, text_of, letter);
}

// As row_of_letter(), for fields that show the letters as a text: they rather go on after a pause, and
// letters that no row begins with stay until the user corrects them.
template <class Text>
std::int64_t row_of_text(HWND field, char16_t letter, std::size_t count, std::int64_t current, Text text_of) {
    const letter_search now = take_letter(field, letter, letter == u'\b');
    if (now.before.empty() && now.letters.empty()) return current;
    std::int64_t found = -1;
    if (!now.before.empty()) found = find_letters(count, -1, now.before + now.letters, text_of);
    if (found >= 0) return found;
    if (now.before.empty() || find_row(count, -1, now.before, text_of) >= 0) {
        const bool is_new = now.letters.size() == 1 && letter != u'\b';
        found = find_letters(count, is_new ? current : -1, now.letters, text_of);
        if (found < 0) found = find_again(count, current, now.letters, text_of, letter);
    }
    if (found < 0) return join_letters(field), found;
    letter_search& search = search_in(field);
    if (!search.before.empty()) search.earlier = std::exchange(search.before, {});
    return found;
}

}  // namespace gui
