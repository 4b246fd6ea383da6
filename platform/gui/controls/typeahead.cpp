#include "gui/controls/typeahead.h"

#include "gui/typing.h"
#include "gui/window/parts.h"

namespace gui {

letter_search& search_in(HWND field) {
    constexpr std::uint32_t patience = 1000;
    letter_search& search = mine().search;
    if (search.field != field) search = {.field = field};
    if (time_of_letter() - search.last > patience) search.before += std::exchange(search.letters, {});
    return search;
}

void end_search(HWND field) { search_in(field) = {.field = field}; }

void end_left_search() {
    if (letter_search& search = mine().search; search.field && has_gone_on(search.field)) search = {};
}

}  // namespace gui
