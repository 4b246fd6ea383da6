#include "gui/controls/typeahead.h"

#include "gui/keys.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"

namespace gui {

bool has_same_letters(std::u16string_view text, std::u16string_view letters) {
    if (!shr::user_country().has_dotless_i) return true;
    const auto has_dot = [](char16_t letter) { return letter == u'i' || letter == u'\u0130'; };
    return std::ranges::equal(text.substr(0, letters.size()), letters, {}, has_dot, has_dot);
}

letter_search& search_in(HWND field) {
    constexpr std::uint32_t patience = 1000;
    letter_search& search = mine().search;
    if (search.field != field) search = {.field = field};
    const std::uint32_t now = time_of_letter();
    if (!is_before(now, search.last) && now - search.last > patience)
        search.before += std::exchange(search.letters, {});
    return search;
}

void join_letters(HWND field) {
    letter_search& search = search_in(field);
    search.letters.insert(0, std::exchange(search.before, {}));
}

letter_search take_letter(HWND field, char16_t letter, bool joins) {
    letter_search& search = search_in(field);
    if (joins) join_letters(field);
    search.last = time_of_letter();
    search.left.clear();
    if (letter != u'\b')
        search.letters += letter;
    else if (!search.letters.empty())
        search.letters.pop_back();
    if (search.letters.empty() && !search.earlier.empty()) search.before = std::exchange(search.earlier, {});
    return search;
}

void end_search(HWND field) { mine().search = {.field = field}; }

void end_left_search() {
    if (!lies_in(mine().search.field, mine().focus)) mine().search = {};
}

void rest_search() {
    letter_search& search = mine().search;
    std::u16string letters = search.before + search.letters;
    search = {.field = search.field, .left = letters.empty() ? search.left : std::move(letters)};
}

bool moves_in_letters(HWND field, std::uintptr_t key) {
    letter_search& search = search_in(field);
    if (search.left.empty() || (key != VK_HOME && key != VK_END)) return false;
    if (key == VK_END) search.letters = std::exchange(search.left, {});
    return true;
}

}  // namespace gui
