#include "gui/controls/typeahead.h"

#include "gui/typing.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"

namespace gui {

letter_search& search_in(HWND field) {
    constexpr std::uint32_t patience = 1000;
    letter_search& search = mine().search;
    if (search.field != field) search = {.field = field, .last = time_of_letter()};
    if (is_before(search.last + patience, time_of_letter()))
        search.before += std::exchange(search.letters, {});
    return search;
}

void end_search(HWND field) { mine().search = {.field = field, .last = time_of_letter()}; }

void end_left_search() {
    if (letter_search& search = mine().search; search.field && has_gone_on(search.field)) search = {};
}

void let_search_rest(HWND left, HWND reached) {
    const HWND field = mine().search.field;
    if (!field) return;
    if (lies_in(field, left)) (void)search_in(field);  // it may have ended before that
    if (lies_in(field, reached)) mine().search.last = GetTickCount();
}

}  // namespace gui
