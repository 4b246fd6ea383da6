// Describes the document to screen readers. Each paragraph is a part of its own, so that a key press sends no
// more than one.
#include "../document/texts.h"
#include "gui/accessible.h"
#include "richcontrol.h"

namespace rich_text {

void rich_control::describe(gui::accessible& what, std::intptr_t part) {
    const story& in = edited_story();
    if (part == OBJID_CLIENT) {
        what.role = gui::accessible_role::document;
        what.parts = static_cast<int>(std::min<std::size_t>(in.size(), INT32_MAX));
        what.current = static_cast<int>(caret().paragraph) + 1;
        return;
    }
    if (part < 1 || static_cast<std::size_t>(part) > in.size()) return;
    const std::size_t number = static_cast<std::size_t>(part) - 1;
    const place begin{number, 0}, end{number, in[number]->text.size()};
    what.role = gui::accessible_role::text;
    what.several_lines = true;
    what.read_only = !can_write();
    what.text = rich_text::text_of(in, {begin, end});
    what.before = position_of(in, begin);
    what.focusable = true;
    what.focused = focused() && caret().paragraph == number;
    const auto unit_of = [&](place where) { return std::clamp(where, begin, end).unit; };
    what.anchor = unit_of(anchor());
    what.caret = unit_of(caret());

    const text_column lines = column();
    const draw::rectangle first = in_window(shown_.caret(edited_band(), begin, page_)),
                          last = in_window(shown_.caret(edited_band(), end, page_));
    POINT corner{lines.left, first.top};
    ClientToScreen(window(), &corner);
    what.place =
        draw::rectangle::at({corner.x, corner.y}, {lines.right - lines.left, last.bottom - first.top});
}

}  // namespace rich_text
