#include "document.h"

#include <algorithm>
#include <utility>

namespace rich_text {

namespace {

// Of the paragraphs that steps keep, when nobody has said how many steps there may be.
constexpr std::size_t most_units = 20'000'000;

std::size_t units_of(const story& kept) {
    std::size_t units = 0;
    for (const paragraph_pointer& each : kept) units += each->text.size() + 1;
    return units;
}

}  // namespace

document::document(const text_format& usual) : contents_(usual), usual_(usual) {}

void document::set_page(const page_setup& page) {
    if (page == contents_.page) return;
    contents_.page = page;
    if (page_changed) page_changed();
}

void document::assign(contents given) {
    const contents old = std::exchange(contents_, std::move(given));
    selected_ = {};
    forget_steps();
    if (page_changed && old.page != contents_.page) page_changed();
    for (const band each : all_bands)
        if (changed) changed({each, 0, old.of(each).size(), of(each).size()});
}

void document::replace(band in, std::size_t from, std::size_t to, std::span<const paragraph_pointer> by) {
    const story& old = of(in);
    replacement made{in, from, {old.begin() + from, old.begin() + to}, {by.begin(), by.end()}};
    const step alone(*this);
    exchange(in, from, made.removed, made.added);
    add(current_->replacements, std::move(made));
}

void document::exchange(band in, std::size_t from, const story& removed,
                        std::span<const paragraph_pointer> added) {
    story& changing = contents_.of(in);
    const std::size_t common = std::min(removed.size(), added.size());
    const auto after = std::copy_n(added.begin(), common, changing.begin() + from);
    if (removed.size() > common) changing.erase(after, after + (removed.size() - common));
    if (added.size() > common) changing.insert(after, added.begin() + common, added.end());
    if (selected_.in == in) {
        for (place* each : {&selected_.anchor, &selected_.caret}) {
            const std::size_t number = each->paragraph - from;  // huge for those before
            if (each->paragraph >= from + removed.size())
                each->paragraph += added.size() - removed.size();
            else if (number < added.size() && removed[number]->fields.size() == added[number]->fields.size())
                each->unit = moved_unit(*removed[number], *added[number], each->unit);
            *each = nearest(changing, *each);
        }
    }
    if (changed) changed({in, from, removed.size(), added.size()});
}

void document::select(const selection& wanted) {
    const story& in = of(wanted.in);
    selected_ = {wanted.in, nearest(in, wanted.anchor), nearest(in, wanted.caret)};
}

document::step::step(document& of, joining with) : of_(of) {
    if (of.open_++) return;
    of.current_ = taken_step{of.selected_, {}, {}, with == joining::letters};
}

document::step::~step() {
    if (--of_.open_) return;
    taken_step ended = std::move(*of_.current_);
    of_.current_.reset();
    if (!ended.replacements.empty()) of_.keep(std::move(ended));
}

void document::keep(taken_step ended) {
    while (steps_.size() > done_) {
        units_ -= steps_.back().units;
        steps_.pop_back();
    }
    if (done_ && steps_.back().joins && ended.joins && steps_.back().after == ended.before) {
        taken_step& last = steps_.back();
        units_ -= last.units;
        for (replacement& each : ended.replacements) add(last.replacements, std::move(each));
        ended.replacements = std::move(last.replacements);
        ended.before = last.before;
        steps_.pop_back();
    }
    ended.after = selected_;
    for (const replacement& each : ended.replacements)
        ended.units += units_of(each.removed) + units_of(each.added);
    units_ += ended.units;
    steps_.push_back(std::move(ended));
    const auto are_too_many = [&] { return depth_ ? steps_.size() > depth_ : units_ > most_units; };
    while (steps_.size() > 1 && are_too_many()) {
        units_ -= steps_.front().units;
        steps_.pop_front();
    }
    done_ = steps_.size();
}

// A replacement within what the last one has put in becomes a part of that.
void document::add(std::vector<replacement>& to, replacement made) {
    if (!to.empty()) {
        replacement& last = to.back();
        const std::size_t end = made.from + made.removed.size();
        if (last.in == made.in && last.from <= made.from && end <= last.from + last.added.size()) {
            const auto first = last.added.begin() + (made.from - last.from);
            const auto after = last.added.erase(first, first + made.removed.size());
            last.added.insert(after, made.added.begin(), made.added.end());
            return;
        }
    }
    to.push_back(std::move(made));
}

bool document::undo() {
    if (!can_undo() || open_) return false;
    const taken_step& taken = steps_[--done_];
    for (auto each = taken.replacements.rbegin(); each != taken.replacements.rend(); ++each)
        exchange(each->in, each->from, each->added, each->removed);
    select(taken.before);
    return true;
}

bool document::redo() {
    if (!can_redo() || open_) return false;
    const taken_step& taken = steps_[done_++];
    for (const replacement& each : taken.replacements) exchange(each.in, each.from, each.removed, each.added);
    select(taken.after);
    return true;
}

void document::forget_steps() {
    steps_.clear();
    done_ = units_ = 0;
}

}  // namespace rich_text
