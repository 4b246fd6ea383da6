// Records that somebody has gone to, or types in, while a filter or a retrieval takes them away. For scripts
// they are out of sight, or new rows; for him nothing has happened. He returns as soon as the script has
// ended. Where he hasn't typed yet and the row is out of sight, he has some time to see that: what he types
// before that is for his row, and what he types later for the one that he sees. When his row has gone for
// good, what he types is for no other one until he chooses it.
#include <numeric>

#include "gridlet/view/viewcontrol.h"
#include "gui/controls/typeahead.h"
#include "gui/pointers.h"
#include "gui/typing.h"
#include "object.h"
#include "win/cause.h"
#include "win/sync.h"

namespace gridlet {

bool object::is_his_command() { return win::cause() && !win::is_ahead_of_him(); }

void object::begin_typing() {
    taken_away_ = {};
    edited_.begin();
}

void object::await(std::uint32_t record, std::int32_t column) {
    go_on_from_here();
    taken_away_ = {edited_.is_kept(record) ? record : gone, column ? column : column_};
}

void object::show_again(std::uint32_t record) {
    if (!is_movable() || !edited_.is_kept(record)) return;
    rows().show_again(rows().find(record));
    follow_current_rows();
}

// From where a filter has put it, too.
bool object::put_back(std::uint32_t record) {
    if (!edited_.is_kept(record)) return taken_away_.record = gone, false;
    const std::int32_t column = std::exchange(taken_away_, {}).column;
    rows().show_again(rows().find(record));
    current_ = record;
    if (find_column({column})) column_ = column;
    edited_.leave_others(record, column_);
    follow_current_rows();
    return true;
}

void object::bring_back(std::uint32_t record) {
    const std::int32_t column = column_;
    if (!is_taken_away(record) || !is_movable() || !put_back(record)) return;
    const bool is_other_column = column_ != column, is_within = std::exchange(returns_, true);
    const std::u16string name = get_column_name();
    tell_row(answer::done);
    if (is_other_column) notify(event::itemfocuschanged, {number_value(row_), text_value(name)});
    returns_ = is_within;
    // Who retrieves the rows whenever another one is current has been told of this one.
    if (!has_ended() && is_taken_away(record) && is_movable() && put_back(record)) told_row_ = record;
}

void object::bring_back_awaited(bool is_at_work, bool goes_on) {
    const std::uint32_t record = awaited_record();
    if (!record || !is_movable()) return;
    const bool is_shown = get_row_from_id(static_cast<std::int32_t>(record), 0);
    if (goes_on || taken_away_.is_begun || (is_at_work && is_shown)) return bring_back(record);
    if (taken_away_.is_known) taken_away_ = {};
    if (!taken_away_.seen_at) taken_away_.seen_at = std::max(GetTickCount(), 1U);
}

// Who works elsewhere in the window, such as in fields of the record that he has chosen, finds it as he has
// left it. So does his own command that has asked him something.
void object::bring_back_meant(bool has_left) {
    const std::uint32_t record = taken_away_.is_meant ? awaited_record() : 0;
    if (get_row_from_id(static_cast<std::int32_t>(record), 0)) return bring_back(record);
    if (has_left && !misses_record()) taken_away_ = {};
}

std::uint32_t object::awaited_record() const {
    constexpr std::int32_t time_to_see = 1500;
    const auto since = [this](std::uint32_t at) {
        return static_cast<std::int32_t>(at - taken_away_.seen_at);
    };
    const std::int32_t until = std::max(since(gui::time_of_letter()), since(gui::time_of_press()));
    const bool is_seen = taken_away_.seen_at && until >= time_to_see;
    return (is_seen && !taken_away_.is_begun) || has_lost_record() ? 0 : taken_away_.record;
}

std::uint32_t object::his_record() const {
    if (led_by_command_) return led_by_command_;
    std::uint32_t id = 0;
    with_view([&](view_control& view) {
        id = view.misses_row() ? gone : view.typed_row();
        if (id || !(view.is_here() || std::ranges::any_of(all_asked_, &asked_rows::record) ||
                    gui::keeps_choice(window_)))
            return;
        id = awaited_record();
        if (!id) id = current_;
    });
    return id;
}

void object::take_away(std::uint32_t record) {
    if (!record || taken_away_.record == record) return;
    taken_away_ = {record, column_};
    with_view([&](view_control& view) {
        const rows::row row = rows().find(record);
        const bool is_new =
            row != rows::none && rows().status_of(row) >= status::new_ && view.has_gone_to(record);
        const bool is_opened = view.typed_row() == record;
        taken_away_.is_meant = gui::keeps_choice(window_);
        // What others have deleted goes with whichever command finds it.
        taken_away_.is_known = is_his_command() && view.has_commanded() && record != data_->refused;
        taken_away_.is_begun =
            (is_opened && view.has_typed()) || (!taken_away_.is_known && (is_opened || is_new));
    });
}

object::asked_rows& object::asked() const {
    const std::uint32_t now = win::current_script();
    const auto is_latest = [&] { return !all_asked_.empty() && all_asked_.back().script == now; };
    if (is_latest()) return all_asked_.back();
    std::erase_if(all_asked_, [](const asked_rows& each) { return !win::is_unfinished(each.script); });
    return is_latest() ? all_asked_.back() : all_asked_.emplace_back(asked_rows{now});
}

// Whatever stands there when the script uses that number, it means this record.
void object::note_asked_row() {
    if (!window_) return;
    const std::uint32_t his = his_record(), record = his ? his : current_;
    asked_rows& own = asked();
    if (own.record != record) own.forget_record(), own.record = record;
    own.has_counted = false;
    note_given_row(row_);
    own.rows.insert(row_);
    if (has_lost_left_row()) own.places.back() = {row_, answer::not_there, 0};
}

// That number means this row from now on.
void object::note_given_row(std::int32_t row) {
    constexpr std::size_t most = 8;  // that a script keeps in mind
    if (!window_) return;
    asked().rows.erase(row);
    auto& places = asked().places;
    std::erase_if(places, [row](const auto& each) { return each.number == row; });
    if (places.size() == most) places.erase(places.begin());
    places.push_back({row, row, static_cast<std::uint32_t>(get_row_id(row, 0))});
}

void object::note_told_row(std::int32_t row) {
    if (!window_ || row < 1) return;
    (void)asked();  // which forgets scripts that have ended
    asked_rows& own = all_asked_.emplace_back(asked_rows{win::next_script()});
    own.places.push_back({row, row, static_cast<std::uint32_t>(get_row_id(row, 0))});
}

void object::note_counted_rows() {
    if (!window_) return;
    asked().has_counted = true;
    for (auto& each : asked().places)
        each = {each.number, each.number, static_cast<std::uint32_t>(get_row_id(each.number, 0))};
}

std::int32_t object::meant_row(std::int32_t row) const {
    if (!window_) return row;
    const auto& places = asked().places;
    const auto found = std::ranges::find(places, row, &asked_rows::place::number);
    return found == places.end() ? row : found->row;
}

// What a script moves itself it knows.
void object::follow_asked_rows() {
    if (!window_) return;
    (void)asked();  // which forgets scripts that have ended
    for (asked_rows& asked : all_asked_)
        for (auto& each : asked.places) {
            if (asked.script == win::current_script())
                each.id = static_cast<std::uint32_t>(get_row_id(each.row, 0));
            else if (const std::int32_t now = find_near(each.id, each.row); now || each.row > 0)
                each.row = now ? now : answer::not_there;
        }
}

bool object::can_be_seen() const { return !window_ || IsWindowEnabled(GetAncestor(window_, GA_ROOT)); }

void object::note_left_row() {
    if ((!left_.record || left_.is_over) && !is_his_command() && !can_be_seen())
        left_ = {current_, win::current_script()};
}

bool object::has_lost_left_row() const {
    const bool is_meant = !left_.is_over || win::current_script() < left_.script;
    return left_.record && is_meant && is_his_command() && !find_near(left_.record, row_);
}

// Others have deleted what he types in, or was about to.
bool object::has_lost(std::uint32_t record) const {
    if (taken_away_.is_known || !is_taken_away(record) || edited_.is_kept(record)) return false;
    bool has_typed = false;
    with_view([&](view_control& view) { has_typed = view.has_typed(); });
    return record == gone || has_typed;
}

// A command of his own changes no other row, either, nor does it by another Gridlet that shows it.
bool object::means_lost_record(std::int32_t row) const {
    if (!window_ || !is_his_command()) return false;
    if (!row && has_lost_left_row()) return true;
    if (row && (!asked().rows.contains(row) || asked().has_counted)) return false;
    if (has_lost(row ? asked().record : his_record())) return true;
    return std::ranges::any_of(users(), [&](const auto& each) {
        return each.get() != this && each->row_ == row_ && each->has_lost(each->his_record());
    });
}

void object::lead_to(std::int32_t row) {
    if (is_only_followed()) return;
    const bool stays = asked().record && asked().rows.contains(row);
    const std::uint32_t record = stays ? asked().record : static_cast<std::uint32_t>(get_row_id(row, 0));
    note_lead(record, column_);
    led_by_command_ = 0;
    if (const std::uint32_t his = his_record(); stays || stays_at_work()) {
        take_away(stays && his ? asked().record : his);  // unless he misses his own
    } else {
        if (is_his_command()) led_by_command_ = record, left_ = {};
        if (led_by_command_ || !has_lost_record()) taken_away_ = {};
        with_view([&](view_control& view) { view.note_choice(record, led_by_command_); });
    }
    taken_away_.is_meant |= stays;
}

// A script is told of the row that is current until his own one comes back, and leads other Gridlets there.
bool object::is_only_followed() const {
    return std::ranges::any_of(
        users(), [](const auto& each) { return each->telling_row_ && each->taken_away_.record; });
}

bool object::is_typing() const {
    bool types = false;
    with_view([&](view_control& view) { types = view.typed_row(); });
    return types;
}

// Nobody is led away from his work by a timer.
bool object::stays_at_work() const {
    bool stays = false;
    const bool is_led = !returns_ && !is_his_command();
    with_view([&](view_control& view) { stays = is_led && view.is_at_work(); });
    return stays;
}

void object::note_lead(std::uint32_t record, std::int32_t column) {
    if (!win::is_ahead_of_him() || !stays_at_work()) return;
    const bool is_back = edited_.has_begun_in(record, column);
    led_to_.record = is_back ? 0 : record;
    led_to_.column = column;
}

void object::follow_lead() {
    const auto [record, column, focus] = std::exchange(led_to_, {});
    const std::int32_t row = get_row_from_id(static_cast<std::int32_t>(record), 0);
    if (row && set_row(row) == answer::done) set_column({column});
    if (!has_ended() && IsWindow(focus)) gui::choose_focus(focus);
}

void object::note_typed_records() {
    for (const auto& each : users()) each->note_typed_record();
}

void object::find_typed_records() {
    for (const auto& each : users()) each->find_typed_record();
}

// Of the columns that tell a record from others: all where none is the key.
std::vector<std::size_t> object::key_places() const {
    std::vector<std::size_t> all(stored_);
    std::iota(all.begin(), all.end(), std::size_t{0});
    const auto is_key = [&](std::size_t i) { return definition_.elements[columns_[i]].is(property::key); };
    if (std::ranges::any_of(all, is_key)) std::erase_if(all, [&](std::size_t i) { return !is_key(i); });
    return all;
}

// Of one that has come from the database it is the key there.
std::u16string object::key_of(rows::row row, const std::vector<std::size_t>& places) const {
    const bool is_new = rows().status_of(row) >= status::new_;
    std::u16string key;
    for (const std::size_t i : places)
        key += text_of(is_new ? rows().get(row, i) : rows().retrieved(row, i)) + u'\n';
    return key;
}

object::seen_row object::see_row(std::int32_t row, const std::vector<std::size_t>& its_key) const {
    const rows::row seen = find_row(row);
    return seen == rows::none ? seen_row() : seen_row{rows().id_of(seen), key_of(seen, its_key)};
}

std::uint32_t object::id_of_seen(const seen_row& seen) const {
    if (rows().find(seen.id) != rows::none) return seen.id;
    const std::vector<std::size_t> places = key_places();
    for (const buffer in : {buffer::main, buffer::filtered})
        for (const rows::row each : rows().list(in))
            if (key_of(each, places) == seen.key) return rows().id_of(each);
    return seen.id;
}

std::unordered_set<std::u16string> object::retrieved_keys() const {
    std::unordered_set<std::u16string> all;
    const std::vector<std::size_t> places = key_places();
    for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted})
        for (const rows::row each : rows().list(in))
            if (rows().status_of(each) < status::new_) all.insert(key_of(each, places));
    return all;
}

// One that an earlier retrieval has left out may come again, too.
void object::note_rows_around() {
    auto before = std::exchange(around_, {});
    const std::vector<std::size_t> places = key_places();
    with_view([&](view_control& view) {
        std::vector<std::uint32_t> all = view.rows_around();
        for (const asked_rows& each : all_asked_)
            for (const auto& place : each.places)
                if (each.script != win::current_script()) all.push_back(place.id);
        for (const std::uint32_t id : all) {
            const rows::row row = rows().find(id);
            if (row != rows::none && rows().status_of(row) < status::new_)
                around_[id] = key_of(row, places);
            else if (auto known = before.extract(id))
                around_.insert(std::move(known));
        }
    });
    around_.erase(typed_.id);
}

// The database may have given the key of one that has gone to the row in which he types in another Gridlet.
void object::find_rows_around() {
    const auto all = users();
    const auto is_known = [&](std::uint32_t id) {
        return std::ranges::any_of(
            all, [id](const auto& each) { return id == each->typed_.id || each->around_.contains(id); });
    };
    std::unordered_map<std::u16string_view, std::uint32_t> lost;
    for (const auto& [id, key] : around_)
        if (rows().find(id) == rows::none) lost.emplace(key, id);
    const std::vector<std::size_t> places = key_places();
    for (const buffer in : {buffer::main, buffer::filtered})
        for (const rows::row each : rows().list(in)) {
            if (lost.empty()) return;
            if (is_known(rows().id_of(each))) continue;
            if (const auto found = lost.extract(key_of(each, places))) rows().keep_id(each, found.mapped());
        }
}

void object::note_typed_record() {
    edited_.note_saved(gui::is_awaited(window_));
    const std::uint32_t id = his_record();
    take_away(id);
    note_left_row();
    if (asked().record != id) asked().forget_record();
    const rows::row row = rows().find(id);
    // One retrieval may leave out what the next one brings again.
    if (id && id == typed_.id && row == rows::none) return;
    typed_ = {};
    if (row == rows::none || crosstab_) return;
    typed_.id = id;
    const bool is_new = rows().status_of(row) >= status::new_;
    for (const std::size_t i : key_places()) {
        const value item = is_new ? rows().get(row, i) : rows().retrieved(row, i);
        typed_.key.push_back({definition_.elements[columns_[i]].name, item, std::u16string(item.text), i});
    }
    note_rows_around();
    if (!is_new || rows().is_written(row) || is_his_command()) return;
    with_view([&](view_control& view) {
        if (view.has_gone_to(id)) note_new_row(row);
    });
}

void object::note_new_row(rows::row row) {
    typed_.added = without_rows();
    typed_.added->take_new(rows(), row, buffer::main, 0);
    typed_.place = rows().place_shown(row);
    typed_.arguments = data_->arguments;
    typed_.others = retrieved_keys();
}

void object::keep_new_rows() {
    for (const auto& each : users()) each->keep_new_row();
}

// Whether the rows are those among which it stood, and not the lines of another order.
bool object::is_among_its_own() const {
    if (typed_.arguments == data_->arguments) return true;
    if (typed_.others.empty()) return !hold_new_argument();
    return std::ranges::any_of(retrieved_keys(),
                               [this](const auto& each) { return typed_.others.contains(each); });
}

// As the lines of another order hold its number, and no row that of a refresh.
bool object::hold_new_argument() const {
    const std::span<const rows::row> all = rows().list(buffer::main);
    const auto is_in = [](const std::u16string& arguments, std::u16string_view item) {
        const std::u16string ended = std::u16string(item) + u'\n';
        const std::size_t found = arguments.find(ended);
        return found != arguments.npos && (!found || arguments[found - 1] < u' ');
    };
    for (std::size_t i = 0; i < stored_ && !all.empty(); ++i)
        if (std::ranges::all_of(all, [&](rows::row each) {
                const std::u16string item = text_of(rows().get(each, i));
                return is_in(data_->arguments, item) && !is_in(typed_.arguments, item);
            }))
            return true;
    return false;
}

void object::keep_new_row() {
    if (!typed_.added || !is_among_its_own()) return;
    const gridlet::rows added = *std::exchange(typed_.added, {});
    if (rows().find(typed_.id) != rows::none) return;
    const std::size_t place = std::min(typed_.place, rows().count(buffer::main));
    rows().take_new(added, added.at(buffer::main, 0), buffer::main, place);
}

bool object::is_typed_record(rows::row row) const {
    return std::ranges::all_of(typed_.key, [&](const auto& each) {
        value item = each.item;
        item.text = each.text;
        const value now = rows().get(row, each.column);
        return now.type == item.type && is_equal(item, now);
    });
}

void object::wait_for_typed_record() {
    typed_.added.reset();  // its columns may be others
    bool has_key = true;
    for (auto& each : typed_.key) {
        const auto place = stored_place({column_number(each.name)});
        has_key = has_key && place;
        each.column = place.value_or(0);
    }
    // Rows that were there before may use its id for another record.
    const rows::row same = rows().find(typed_.id);
    const bool is_other = !has_key || (same != rows::none && !is_typed_record(same));
    if (is_other) typed_ = {};
    const std::vector<std::size_t> places = key_places();
    const bool is_around = std::ranges::all_of(around_, [&](const auto& each) {
        const rows::row now = rows().find(each.first);
        return now == rows::none || key_of(now, places) == each.second;
    });
    if (!typed_.id || !is_around) {
        with_view([](view_control& view) { view.forget_rows(); });
        around_.clear();
    }
    if (!typed_.id) {
        const bool is_known = taken_away_.is_known;
        go_on_from_here();
        if (is_other && is_typing()) taken_away_ = {.record = gone, .is_known = is_known};
        edited_.begin();
    } else if (is_typing()) {
        edited_.go_on(typed_.id);
    }
}

// It keeps its id, and so whatever goes by that.
void object::find_typed_row() {
    for (const buffer in : {buffer::main, buffer::filtered}) {
        const std::span<const rows::row> all = rows().list(in);
        // Mostly it has not moved, or not far. Without a key others may look the same.
        const auto before = std::min(static_cast<std::size_t>(std::max(row_, 1)) - 1, all.size());
        for (const auto& part : {all.subspan(before), all.first(before)}) {
            if (rows().find(typed_.id) != rows::none) return;
            const auto found =
                std::ranges::find_if(part, [this](rows::row each) { return is_typed_record(each); });
            if (found != part.end()) rows().keep_id(*found, typed_.id);
        }
    }
}

void object::find_typed_record() {
    if (!typed_.id) return;
    find_typed_row();
    find_rows_around();
    if (rows().find(typed_.id) != rows::none) typed_.added.reset();
    if (is_typing()) edited_.go_on(typed_.id);
}

}  // namespace gridlet
