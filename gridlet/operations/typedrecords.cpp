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

// Without a key all that was retrieved tells a row from others.
std::vector<object::typed_record> object::typed_records() {
    std::vector<typed_record> found;
    for (const auto& each : users()) {
        typed_record typed{each, 0};
        each->with_view([&](view_control& view) { typed.id = view.typed_row(); });
        const rows::row row = rows().find(typed.id);
        if (row == rows::none || crosstab_) continue;
        const bool is_new = rows().status_of(row) >= status::new_;
        const auto is_key = [&](std::size_t column) {
            return definition_.elements[columns_[column]].is(property::key);
        };
        bool has_key = false;
        for (std::size_t i = 0; i < stored_; ++i) has_key |= is_key(i);
        for (std::size_t i = 0; i < stored_; ++i) {
            if (has_key && !is_key(i)) continue;
            const value item = is_new ? rows().get(row, i) : rows().retrieved(row, i);
            typed.key.push_back({i, item, std::u16string(item.text)});
        }
        found.push_back(std::move(typed));
    }
    return found;
}

// It keeps its id, and so whatever goes by that.
void object::recognise(const typed_record& typed) {
    const auto is_equal_to = [&](rows::row row) {
        return std::ranges::all_of(typed.key, [&](const typed_record::part& each) {
            value item = each.item;
            item.text = each.text;
            return is_equal(item, rows().get(row, each.column));
        });
    };
    for (const buffer in : {buffer::main, buffer::filtered}) {
        if (rows().find(typed.id) != rows::none) break;
        const std::span<const rows::row> all = rows().list(in);
        const auto found = std::ranges::find_if(all, is_equal_to);
        if (found != all.end()) rows().keep_id(*found, typed.id);
    }
    typed.in->edited_.go_on(typed.id);
}

}  // namespace gridlet
