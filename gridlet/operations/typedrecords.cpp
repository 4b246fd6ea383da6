// Records in which somebody types while a filter or a retrieval takes them away. For scripts they are out of
// sight, or new rows; for him nothing has happened.
#include "gridlet/view/viewcontrol.h"
#include "object.h"

namespace gridlet {

void object::begin_typing() {
    taken_away_ = {};
    edited_.begin();
}

// From where a filter has put it, too.
void object::bring_back(std::uint32_t record) {
    if (!is_taken_away(record) || !is_movable()) return;
    taken_away_ = {};
    const rows::row found = rows().find(record);
    if (found == rows::none) return;
    rows().show_again(found);
    current_ = record;
    keep_current_row();
    tell_row(answer::done);
}

std::uint32_t object::typed_row() const {
    std::uint32_t id = 0;
    with_view([&](view_control& view) { id = view.typed_row(); });
    return id;
}

void object::take_away_typed_record() {
    if (const std::uint32_t id = typed_row(); taken_away_.record != id) taken_away_ = {id, row_, row_};
    taken_away_.last_row = row_;
}

void object::note_typed_records() {
    for (const auto& each : users()) each->note_typed_record();
}

void object::find_typed_records() {
    for (const auto& each : users()) each->find_typed_record();
}

void object::note_typed_record() {
    const std::uint32_t id = typed_row();
    const rows::row row = rows().find(id);
    // One retrieval may leave out what the next one brings again.
    if (id && id == typed_.id && row == rows::none) return;
    typed_ = {};
    if (row == rows::none || crosstab_) return;
    typed_.id = id;
    const bool is_new = rows().status_of(row) >= status::new_;
    const auto is_key = [&](std::size_t column) {
        return definition_.elements[columns_[column]].is(property::key);
    };
    bool has_key = false;
    for (std::size_t i = 0; i < stored_; ++i) has_key |= is_key(i);
    for (std::size_t i = 0; i < stored_; ++i) {
        if (has_key && !is_key(i)) continue;
        const value item = is_new ? rows().get(row, i) : rows().retrieved(row, i);
        typed_.key.push_back({definition_.elements[columns_[i]].name, item, std::u16string(item.text), i});
    }
}

bool object::is_typed_record(rows::row row) const {
    return std::ranges::all_of(typed_.key, [&](const auto& each) {
        value item = each.item;
        item.text = each.text;
        const value now = rows().get(row, each.column);
        return now.type == item.type && is_equal(item, now);
    });
}

void object::wait_for_typed_record(std::int32_t row_before) {
    bool has_key = true;
    for (auto& each : typed_.key) {
        const auto place = stored_place({column_number(each.name)});
        has_key = has_key && place;
        each.column = place.value_or(0);
    }
    // Rows that were there before may use its id for another record.
    const rows::row same = rows().find(typed_.id);
    if (!has_key || (same != rows::none && !is_typed_record(same))) {
        with_view([](view_control& view) { view.lose_row(); });
        typed_ = {};
    }
    if (typed_.id) taken_away_ = {typed_.id, row_before};
    typed_.id ? edited_.go_on(typed_.id) : edited_.begin();
}

// It keeps its id, and so whatever goes by that.
void object::find_typed_record() {
    if (!typed_.id) return;
    take_away_typed_record();
    for (const buffer in : {buffer::main, buffer::filtered}) {
        if (rows().find(typed_.id) != rows::none) break;
        const std::span<const rows::row> all = rows().list(in);
        const auto found =
            std::ranges::find_if(all, [this](rows::row each) { return is_typed_record(each); });
        if (found != all.end()) rows().keep_id(*found, typed_.id);
    }
    edited_.go_on(typed_.id);
}

}  // namespace gridlet
