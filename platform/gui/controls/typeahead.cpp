#include "gui/controls/typeahead.h"

#include "gui/keys.h"
#include "gui/typing.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"

namespace gui {

letter_search& search_in(HWND field) {
    constexpr std::uint32_t patience = 1000;
    letter_search& search = mine().search;
    if (search.field != field) search = {.field = field};
    const std::uint32_t now = time_of_letter();
    const bool has_waited = is_before(now, search.here);  // with the one before it
    if (now - (has_waited ? search.last : search.here) > patience)
        search.before += std::exchange(search.letters, {});
    return search;
}

void end_search(HWND field) { mine().search = {.field = field}; }

// What follows an arrow key begins anew, too: it leads on from that row.
void end_left_search(const input& act) {
    letter_search& search = mine().search;
    const bool is_arrow = act.kind == input_kind::key_down && act.key >= VK_PRIOR && act.key <= VK_DOWN &&
                          !(act.modifiers & modifier_alt);
    if (search.field && (has_gone_on(search.field) || (is_arrow && lies_in(search.field, mine().focus))))
        search = {};
}

void let_search_rest(HWND left, HWND reached) {
    const HWND field = mine().search.field;
    if (!field) return;
    if (lies_in(field, left)) (void)search_in(field);  // it may have ended before that
    if (lies_in(field, reached)) mine().search.here = GetTickCount();
}

}  // namespace gui
