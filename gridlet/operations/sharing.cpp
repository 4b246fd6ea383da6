// Gridlets that share their rows. Each has its own current row, which stays the same record whatever the
// others do. A text that is typed in one of them counts for all.
#include "gridlet/view/viewcontrol.h"
#include "object.h"
#include "win/cause.h"

namespace gridlet {

std::vector<std::shared_ptr<object>> object::users() const {
    std::vector<std::shared_ptr<object>> found;
    for (const gridlet::number each : data_->users)
        if (auto user = find_gridlet(each)) found.push_back(std::move(user));
    return found;
}

const database_access& object::source() const {
    if (database_.is_connected()) return database_;
    for (const auto& each : users())
        if (each->database_.is_connected()) return each->database_;
    return database_;
}

// Returns the number of the row with this id, or 0. Searches from `row` outwards, since rows hardly move.
std::int32_t object::find_near(std::uint32_t id, std::int32_t row) const {
    const auto count = static_cast<std::int32_t>(rows().count(buffer::main));
    const auto is_at = [&](std::int32_t place) {
        const rows::row found = find_row(place);
        return found != rows::none && rows().id_of(found) == id;
    };
    for (std::int32_t by = 0; id && by <= std::max(row, count - row); ++by) {
        if (is_at(row + by)) return row + by;
        if (is_at(row - by)) return row - by;
    }
    return 0;
}

// Finds the current record again, and updates its row number.
void object::follow_current_row() {
    const std::int32_t count = row_count();
    const std::int32_t found = find_near(current_, row_);
    if (count && current_ && !found && !win::cause()) lost_at_ = win::latest_act();
    // When a filter has hidden the record, the first row becomes current.
    if (current_ && !found && rows().find(current_) != rows::none) row_ = 1;
    row_ = found ? found : std::clamp(row_, std::min(count, 1), count);
    // Without rows, the record is kept, since it may be retrieved again.
    if (count) current_ = static_cast<std::uint32_t>(get_row_id(row_, 0));
}

void object::keep_current_row() {
    // Views may have looked for changes before the rows changed, while a dialog asked for the file.
    views_look_again();
    follow_current_rows();
    if (win::cause())
        for (const auto& each : users()) each->lead_on();
}

void object::lead_on() {
    if (win::cause()) with_view([](view_control& view) { view.choose_row(); });
}

void object::follow_current_rows() {
    follow_current_row();
    if (data_->users.size() < 2) return;
    for (const auto& each : users()) each->follow_current_row();
}

void object::rows_leave(std::size_t first, std::size_t count) {
    const auto leave = [&](object& user) {
        const auto place = static_cast<std::size_t>(user.row_) - 1;
        if (place < first || place - first >= count) return;
        user.current_ = 0;
        if (!win::cause()) user.lost_at_ = win::latest_act();
    };
    leave(*this);
    if (data_->users.size() < 2) return;
    for (const auto& each : users()) leave(*each);
}

std::uint32_t object::user_row() const {
    std::uint32_t id = 0;
    with_view([&](view_control& view) { id = view.user_row(); });
    return id;
}

// Keeps texts that were accepted but not saved when a timer has retrieved the rows. When the user has asked
// for that, they are given up like other changes.
void object::go_on_typing() {
    if (win::cause()) return;
    for (const auto& each : users())
        each->with_view([&](view_control& view) {
            if (view.editor()) each->edited_.go_on();
        });
}

std::shared_ptr<object> object::gridlet_refusing_text() {
    std::shared_ptr<object> refusing;
    for (const auto& each : users()) {
        if (each->lead_to_refused(each->edited_.accept()) == answer::refused && !refusing) refusing = each;
        if (has_ended()) return each;
    }
    return refusing;
}

bool object::take_texts() {
    (void)gridlet_refusing_text();  // refused texts stay in their editors
    return !has_ended();
}

void object::take_data(std::shared_ptr<row_data> taken) {
    with_view([](view_control& view) { view.forget_rows(); });  // the new rows may have the same ids
    edited_.forget();
    use_data(std::move(taken));
    selected_.clear();
    current_ = 0;
    keep_current_row();
}

std::int32_t object::share_data(other_gridlet target) {
    const std::shared_ptr<object> other = find_gridlet(target.number);
    const auto has_type = [](const column& a, const column& b) { return a.type().type == b.type().type; };
    if (!other || !other->is_movable() ||
        !std::ranges::equal(rows().columns(), other->rows().columns(), has_type))
        return answer::failed;
    if (other->data_ != data_) other->take_data(data_);
    return other->tell_row(answer::done);
}

// Ends the sharing. The Gridlet that had the rows first keeps them; others have no rows then.
std::int32_t object::share_data_off() {
    if (!is_movable()) return answer::failed;
    auto own = std::make_shared<row_data>(without_rows());
    own->owner = this;
    if (data_->owner != this) {
        take_data(std::move(own));
        return answer::done;
    }
    std::swap(own->rows, data_->rows);
    std::swap(own->documents, data_->documents);
    data_->owner = nullptr;
    const auto others = users();
    use_data(std::move(own));
    for (const auto& each : others) each->follow_current_row();
    return answer::done;
}

}  // namespace gridlet
