/*
 * Divides the open transaction into parts at its savepoints and records in each part which events
 * have written there. effect_of weighs a statement, needs_savepoint tells whether a savepoint must
 * stand before it, and note enters the running event in the last part. After a failure
 * find_way_back looks for the first part with the event's work, and go_back cuts off what lies
 * behind. The list only mirrors the database and runs no SQL, so each change to it must go with
 * the matching statement.
 */
#include "shr/db/parts.h"

#include <algorithm>

#include "shr/text.h"

namespace shr::db {

namespace {

bool contains(std::span<const std::uint64_t> events, std::uint64_t event) {
    return std::ranges::find(events, event) != events.end();
}

// SQLite and PostgreSQL ignore the case of names without quotes.
std::u16string plain_name(const token& name) {
    std::u16string made;
    for (const char16_t unit : name.text)
        if (unit != u'"') made += shr_fold_case(unit);
    return made;
}

}  // namespace

effect effect_of(const sql_text& text, dialect spoken) {
    using enum effect;
    const std::span<const token> words = text.tokens();
    const auto has = [&](auto what) {
        return std::ranges::any_of(words, [=](const token& each) { return each.is(what); });
    };
    if ((text.may_have_several() && text.statements().size() > 1) || has("into")) return sure;
    // What is done behind a savepoint of the caller is to lie behind one of the event, too.
    if (text.begins_with({"savepoint"}) || text.is_for_update()) return possible;
    // In PostgreSQL `select f(a) from b` is possible and `select a from b` none. A beginning that
    // is not listed here, such as `with`, counts as sure.
    if (text.begins_with({"select"})) return spoken != dialect::sqlite && has(u'(') ? possible : none;
    return text.begins_with({"values", "show", "pragma", "declare", "fetch", "close", "set", "begin", "start",
                             "commit", "end", "abort", "rollback", "release"})
               ? none
               : sure;
}

// Returns the index of the first part where one of the events has written, or all_.size() when
// there is none.
std::size_t event_parts::first_of(std::span<const std::uint64_t> events) const {
    const auto found = std::ranges::find_if(all_, [=](const part& each) {
        return std::ranges::any_of(each.writers, [=](writer one) { return contains(events, one.event); });
    });
    return static_cast<std::size_t>(found - all_.begin());
}

// The latest of that name.
std::size_t event_parts::place_of(std::u16string_view savepoint) const {
    std::size_t place = all_.size();
    while (place && all_[place - 1].savepoint != savepoint) --place;
    return place ? place - 1 : all_.size();
}

bool event_parts::has_savepoint(std::u16string_view name) const {
    return !name.empty() && place_of(name) != all_.size();
}

bool event_parts::needs_savepoint(effect wanted) const {
    // With an empty list nobody has written yet, and going back to the beginning takes nothing
    // else along.
    if (!events_ || wanted == effect::none || all_.empty()) return false;
    const std::uint64_t running = running_event();
    if (first_of({&running, 1}) != all_.size()) return false;
    return !all_.back().is_of_event || !all_.back().writers.empty();
}

// Gives up the last savepoint once no listed event has its first work there, since only such an
// event would go back to it. events_ is read without a test, so needs_savepoint must have said yes
// before.
std::u16string event_parts::take_spent() {
    if (all_.empty() || all_.back().savepoint.empty() || !all_.back().is_of_event) return {};
    const std::size_t last = all_.size() - 1;
    const auto may_go_back = [&](std::uint64_t event) { return first_of({&event, 1}) == last; };
    if (std::ranges::any_of(*events_, may_go_back)) return {};
    std::u16string name = all_.back().savepoint;
    release(last);
    return name;
}

void event_parts::add_writer(part& to, writer added) const {
    // Events that are no longer listed become 0: their work still counts as that of others, but
    // nobody waits for it.
    for (writer& each : to.writers)
        if (!contains(*events_, each.event)) each.event = 0;
    if (!contains(*events_, added.event)) added.event = 0;
    const auto found = std::ranges::find(to.writers, added.event, &writer::event);
    if (found == to.writers.end())
        to.writers.push_back(added);
    else
        found->is_sure |= added.is_sure;
}

void event_parts::note(effect done) {
    if (!events_ || done == effect::none) return;
    if (all_.empty()) all_.emplace_back();
    add_writer(all_.back(), {running_event(), done == effect::sure});
}

bool event_parts::has_waiting_work() const {
    return events_ && std::ranges::any_of(all_, [this](const part& each) {
               return std::ranges::any_of(each.writers, [this](writer one) {
                   return one.event && one.event != running_event() && contains(*events_, one.event);
               });
           });
}

void event_parts::release(std::size_t place) {
    // A savepoint set before any work was noted stands first, so a part for the beginning is put
    // before it.
    if (!place) {
        all_.emplace(all_.begin());
        ++place;
    }
    // Releasing a savepoint releases the later ones as well: with parts 0 to 3, release(1) merges
    // 1, 2 and 3 into 0.
    for (std::size_t i = place; i < all_.size(); ++i) {
        for (const writer each : all_[i].writers) add_writer(all_[place - 1], each);
        std::ranges::move(all_[i].followed, std::back_inserter(all_[place - 1].followed));
    }
    all_.resize(place);
}

void event_parts::note_control(const sql_text& ran) {
    for (const std::span<const token> statement : ran.statements()) {
        // The name comes last in `savepoint a`, `rollback to savepoint a` and `release a` alike.
        const std::u16string name = plain_name(statement.back());
        if (statement[0].is("savepoint"))
            all_.push_back({name, false});
        else if (statement[0].is("rollback"))
            go_back(name);
        else if (statement[0].is("release") && has_savepoint(name))
            release(place_of(name));
    }
}

event_parts::way_back event_parts::find_way_back(std::span<const std::uint64_t> events) const {
    const std::size_t first = first_of(events);
    if (first == all_.size()) return {};
    // An event that is over may be stored as 0 and then counts as another: going back would undo
    // its work, too.
    const auto is_of_others = [=](writer each) { return each.is_sure && !contains(events, each.event); };
    const auto behind = std::span(all_).subspan(first);
    // Without a savepoint of its own the work is not told from what was there.
    return {
        true,
        !all_[first].is_of_event ||
            std::ranges::any_of(
                behind, [=](const part& each) { return std::ranges::any_of(each.writers, is_of_others); }),
        all_[first].savepoint};
}

void event_parts::go_back(std::u16string_view savepoint) {
    if (!has_savepoint(savepoint)) return;
    const std::size_t place = place_of(savepoint);
    // Before resize, which would drop the pointers unanswered. The part itself stays, since a
    // savepoint outlives going back to it.
    tell(fate::lost, place);
    all_.resize(place + 1);
    all_.back().writers.clear();
}

void event_parts::join(std::uint64_t event, std::uint64_t to) {
    for (part& each : all_)
        for (writer& one : each.writers)
            if (one.event == event) one.event = to;
    std::ranges::replace(losers_, event, to);
}

void event_parts::clear() {
    note_losers();
    tell_end(fate::lost);
}

void event_parts::tell_end(fate its) {
    tell(its, 0);
    all_.clear();
}

void event_parts::note_losers() {
    for (const part& each : all_)
        for (const writer one : each.writers)
            if (one.is_sure) losers_.push_back(one.event);
}

bool event_parts::have_others_lost() const {
    return events_ && std::ranges::any_of(losers_, [this](std::uint64_t each) {
               return each != running_event() && contains(*events_, each);
           });
}

std::shared_ptr<const fate> event_parts::follow() {
    // The pointer belongs to the last part and moves with its work on release, until go_back or
    // tell_end answers it.
    if (all_.empty()) all_.emplace_back();
    return all_.back().followed.emplace_back(std::make_shared<fate>(fate::open));
}

void event_parts::tell(fate its, std::size_t first) {
    for (std::size_t i = first; i < all_.size(); ++i)
        for (const auto& each : std::exchange(all_[i].followed, {})) *each = its;
}

bool event_parts::has_others(std::uint64_t event, std::u16string_view savepoint) const {
    // A savepoint that is not found leaves an empty span, and so the answer false.
    const std::size_t first = savepoint.empty() ? 0 : place_of(savepoint);
    return std::ranges::any_of(std::span(all_).subspan(first), [=](const part& each) {
        return std::ranges::any_of(each.writers,
                                   [=](writer one) { return one.is_sure && one.event != event; });
    });
}

}  // namespace shr::db
