/*
 * Edits stories by swapping runs of paragraphs, moving the selection along and telling the
 * listener each time. `replace` does this within a step and records the old and the new
 * paragraphs; undoing and redoing run the same exchange from those records without recording
 * again. The outermost step notes the selection before and after, and hands what it has gathered
 * to the history when it ends.
 */
#include "document.h"

#include <algorithm>
#include <utility>

namespace rich_text {

namespace {

std::size_t units_of(const story& kept) {
    std::size_t units = 0;
    for (const paragraph_pointer& each : kept) units += each->text.size() + 1;
    return units;
}

}  // namespace

document::document(const text_format& usual) : contents_(usual), usual_(usual) { forget_selected(); }

void document::forget_selected() {
    // Each entry must name its own band; by default it would name the body.
    for (const band each : all_bands) selected_[place_of(each)] = {each, {}, {}};
    edited_ = band::body;
}

void document::set_page(const page_setup& page) {
    if (page == contents_.page) return;
    contents_.page = page;
    if (page_changed) page_changed();
}

void document::assign(contents given) {
    const contents old = std::exchange(contents_, std::move(given));
    forget_selected();
    // The kept steps hold paragraph numbers of the old contents, so they can't be applied to the
    // new ones.
    forget_steps();
    if (page_changed && old.page != contents_.page) page_changed();
    for (const band each : all_bands)
        if (changed) changed({each, 0, old.of(each).size(), of(each).size()});
}

void document::replace(band in, std::size_t from, std::size_t to, std::span<const paragraph_pointer> by) {
    const story& old = of(in);
    replacement made{in, from, {old.begin() + from, old.begin() + to}, {by.begin(), by.end()}};
    // Opens a step if none is open, so that `current_` exists below and holds the selection from
    // before the exchange.
    const step alone(*this);
    exchange(in, from, made.removed, made.added);
    current_->change.add(std::move(made));
}

void document::exchange(band in, std::size_t from, const story& removed,
                        std::span<const paragraph_pointer> added) {
    story& changing = contents_.of(in);
    const std::size_t common = std::min(removed.size(), added.size());
    const auto after = std::copy_n(added.begin(), common, changing.begin() + from);
    if (removed.size() > common) changing.erase(after, after + (removed.size() - common));
    if (added.size() > common) changing.insert(after, added.begin() + common, added.end());
    // Places behind the replaced paragraphs shift by the difference: when paragraph 2 becomes
    // three, a caret in paragraph 5 goes to 7. Places in a replaced paragraph keep its number, and
    // their unit is recomputed if the old and new paragraph have equally many fields.
    selection& moved = selected_[place_of(in)];
    for (place* each : {&moved.anchor, &moved.caret}) {
        const std::size_t number = each->paragraph - from;  // wraps around for paragraphs before `from`
        if (each->paragraph >= from + removed.size())
            each->paragraph += added.size() - removed.size();
        else if (number < added.size() && removed[number]->fields.size() == added[number]->fields.size())
            each->unit = moved_unit(*removed[number], *added[number], each->unit);
        *each = nearest(changing, *each);
    }
    if (changed) changed({in, from, removed.size(), added.size()});
}

void document::select(const selection& wanted) {
    const story& in = of(wanted.in);
    edited_ = wanted.in;
    selected_[place_of(edited_)] = {edited_, nearest(in, wanted.anchor), nearest(in, wanted.caret)};
}

document::step::step(document& of, gui::text_step kind) : of_(of) {
    // The outermost step notes the selection and the kind; the kind of a nested one is ignored.
    if (!of.open_++) of.current_ = history::step{{}, of.selected(), {}, kind};
}

document::step::~step() {
    if (--of_.open_) return;
    history::step ended = std::move(*of_.current_);
    of_.current_.reset();
    ended.after = of_.selected();
    if (!ended.change.all.empty()) of_.history_.add(std::move(ended));
}

std::size_t document::replacements::units() const {
    std::size_t units = 0;
    for (const replacement& each : all) units += units_of(each.removed) + units_of(each.added);
    return units;
}

bool document::replacements::join(const replacements& next) {
    for (const replacement& each : next.all) add(each);
    return true;
}

// A replacement within the paragraphs that the last one has inserted becomes a part of that one.
void document::replacements::add(replacement made) {
    if (!all.empty()) {
        replacement& last = all.back();
        const std::size_t end = made.from + made.removed.size();
        // The older `removed` stays, so undoing leads straight back to the first state. If the
        // last one put three paragraphs at 4 and this one replaces paragraph 5 with two, the last
        // one ends up with four added.
        if (last.in == made.in && last.from <= made.from && end <= last.from + last.added.size()) {
            const auto first = last.added.begin() + (made.from - last.from);
            const auto after = last.added.erase(first, first + made.removed.size());
            last.added.insert(after, made.added.begin(), made.added.end());
            return;
        }
    }
    all.push_back(std::move(made));
}

bool document::undo() {
    const history::step* const taken = open_ ? nullptr : history_.back();
    if (!taken) return false;
    // Goes backwards, since each `from` counts paragraphs as the replacements before it left them.
    for (auto each = taken->change.all.rbegin(); each != taken->change.all.rend(); ++each)
        exchange(each->in, each->from, each->added, each->removed);
    // Must follow the exchanges, because they move the selection themselves.
    select(taken->before);
    return true;
}

bool document::redo() {
    const history::step* const taken = open_ ? nullptr : history_.forth();
    if (!taken) return false;
    for (const replacement& each : taken->change.all) exchange(each.in, each.from, each.removed, each.added);
    select(taken->after);
    return true;
}

}  // namespace rich_text
