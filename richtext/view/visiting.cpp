// Where somebody writes while a script is elsewhere in his text, or in another band. He finds himself back
// there.
#include "../document/texts.h"
#include "gui/window/parts.h"
#include "richcontrol.h"

namespace rich_text {

void rich_control::show(band wanted) {
    if (wanted == edited_band()) return;
    document_.edit(wanted);
    if (shows_papers())
        page_ = page_with(wanted);
    else
        lay_out();
    show_caret();
    invalidate();
}

void rich_control::edit(band wanted) {
    if (!is_visited_) left_.reset();
    leave_place();
    show(wanted);
}

void rich_control::visit(band wanted) {
    if (wanted == edited_band()) return;
    if (left_ && left_->in == wanted) return come_back();
    note_place();
    show(wanted);
}

void rich_control::work_in(band wanted, const std::function<void()>& call) {
    const band here = edited_band();
    if (wanted == here) return call();
    const draw::point scrolled = scrolled_;
    show(wanted);
    call();
    show(here);
    scroll_to(scrolled);
}

bool rich_control::begin_visit() { return std::exchange(is_visited_, selects_for_itself()); }

// Before something else is selected. In a band that a script visits it isn't for him.
void rich_control::leave_place() {
    if (left_ && left_->in != edited_band()) return;
    is_visited_ ? note_place() : left_.reset();
}

void rich_control::note_place() {
    if (left_) return;
    const story& in = edited_story();
    left_ = {edited_band(),
             {text_of(in, all_of(in)), position_of(in, anchor()), position_of(in, caret())},
             next_letter(),
             scrolled_};
    gui::call_after_script(window(), [this] { come_back(); });
}

void rich_control::come_back() {
    const std::optional<left_place> his = std::exchange(left_, std::nullopt);
    if (!his) return;
    show(his->in);
    const story& in = edited_story();
    mark(rich_text::place_of(in, his->place.anchor), rich_text::place_of(in, his->place.caret));
    next_letter() = his->next_letter;
    if (focused()) scroll_to(his->scrolled);
    update_caret();
}

}  // namespace rich_text
