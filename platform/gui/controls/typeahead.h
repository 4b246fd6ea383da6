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
// Where i and ı are two letters people mean the one that they type, as long as some row has it.
bool has_same_letters(std::u16string_view text, std::u16string_view letters);

// When the letter in hand was pressed: it may have waited.
std::uint32_t time_of_letter();

// The first row after this one, around the end, whose text begins so; -1 when there is none. From -1 on it
// begins with the first.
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

// What somebody types to find a row in his field. It ends when he works on in another one.
struct letter_search {
    HWND field = nullptr;
    std::u16string letters;
    std::u16string before;   // a pause, after which he mostly begins anew
    std::uint32_t last = 0;  // when the latest was pressed, or he left the field
    std::uint32_t here = 0;  // when it arrived, or he came back to the field
};

// That of the calling thread, begun anew where none goes on in this field.
letter_search& search_in(HWND field);
inline bool is_searching(HWND field) { return !search_in(field).letters.empty(); }
inline bool has_begun_search(HWND field) { return is_searching(field) || !search_in(field).before.empty(); }
// Whether a letter is for that. BackSpace takes the last one back.
inline bool searches(HWND field, char16_t letter) {
    return letter == u'\b' ? is_searching(field) : letter >= u' ';
}
void end_search(HWND field);
// At his next key or click, or when that leads on in the field by itself.
void end_left_search(bool leads_on);
// What keeps him from the field, such as a question or a menu, is no pause.
void let_search_rest(HWND left, HWND reached);

// Whether a blank is for that, too: some row goes on so, and he is still where his letters have led him.
template <class Text>
bool searches_blank(HWND field, std::u16string_view chosen, std::size_t count, Text text_of) {
    const std::u16string letters = search_in(field).letters;
    return !letters.empty() && begins_with(chosen, letters) &&
           find_row(count, -1, letters + u' ', text_of) >= 0;
}

// The row that the next letter leads to, or -1. The same letter again leads to the next row. After a pause
// the letters begin anew, or go on where no row begins so. In a field that shows them as a text they rather
// go on.
template <class Text>
std::int64_t row_of_letter(HWND field, char16_t letter, std::size_t count, std::int64_t current, Text text_of,
                           bool is_text = false) {
    letter_search& search = search_in(field);
    search.last = time_of_letter();
    search.here = GetTickCount();
    if (search.letters.empty() && search.before.empty() && letter == u' ') return -1;
    if (is_text && letter == u'\b') search.letters = std::exchange(search.before, {}) + search.letters;
    if (letter == u'\b')
        search.letters.pop_back();
    else
        search.letters += letter;
    if (search.letters.empty()) return current;
    // Asking for texts may run scripts.
    const std::u16string letters = search.letters, before = search.before, whole = before + letters;
    const bool same = letters.find_first_not_of(letter) == std::u16string::npos;
    const bool moves_on = letters.size() == 1 && letter != u'\b';
    // Whoever types all of a name means no longer one.
    const auto find = [&](const std::u16string& text, std::int64_t after) {
        const std::int64_t found = find_row(count, after, text, text_of);
        const std::int64_t named =
            found >= 0 && text.size() > 1 ? find_row(count, current - 1, text, text_of, true) : -1;
        return named >= 0 ? named : found;
    };
    const auto find_whole = [&] { return before.empty() ? -1 : find(whole, current - 1); };
    std::int64_t found = is_text ? find_whole() : -1;
    if (found >= 0) return found;
    // A text that leads nowhere is mended, or goes on.
    const bool begins = !is_text || before.empty() || find_row(count, -1, before, text_of) >= 0;
    if (begins && (found = find(letters, current - !moves_on)) >= 0) {
        if (is_text) search_in(field).before.clear();
        return found;
    }
    if (!is_text) found = find_whole();
    if (found < 0 && begins && same) {
        const std::int64_t next = find_row(count, current, letters.substr(0, 1), text_of);
        if (next >= 0) return next;
    }
    if (found >= 0 || is_text) search_in(field).letters = whole, search_in(field).before.clear();
    return found;
}

}  // namespace gui
