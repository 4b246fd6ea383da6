/*
 * Builds a profile from a stream of activities. take() sends entries to enter() and exits to
 * leave(), which work on a stack of activations; each exit adds its time to a line and a call, and
 * passes it up to the activation below. Routines get their own sums only in finish(), from their
 * incoming calls, so costs and percentages are meaningful only after it. Nodes live in deques and
 * maps that don't move their elements, which is why they can point to each other freely.
 */
#include "profile.h"

#include "activitynames.h"

namespace tracing {

namespace {

using kinds = profiled_routine::kinds;

// Slot numbers for creation and destruction, above all real ones.
constexpr std::uint32_t creation = 0x10000, destruction = 0x10001;
constexpr std::uint64_t section = UINT64_MAX;

// Returns a key that identifies a routine. All activities of sections have the same one.
std::uint64_t key_of(const told_activity& what) {
    // The key has the kind from bit 48, the slot in bits 32 to 47 and the first value below. Kind
    // 2, slot 5 and handle 0x00030007 give 0x0002000500030007. The first value of a database
    // statement is its code and no class handle, so it mustn't be tested for a group.
    const bool has_class = what.kind != activity::sql && what.kind != activity::garbage_collect;
    if (has_class && group_of(what.values[0]) == no_index) return section;
    const std::uint32_t slot = what.kind == activity::routine ? what.values[1] & 0xFFFF : 0;
    return static_cast<std::uint64_t>(what.kind) << 48 | std::uint64_t{slot} << 32 | what.values[0];
}

// Returns a percentage with three decimal places, not rounded.
double share(std::uint64_t part, std::uint64_t whole) {
    // Works in thousandths of a percent: 1 of 3 gives 33,333 and so 33.333. The product needs 128
    // bits, as a large number of ticks times 100,000 can exceed 64.
    if (!whole) return 0;
    return static_cast<double>(static_cast<unsigned __int128>(part) * 100'000 / whole) / 1000;
}

void set_shares(costs& spent, const costs& of) {
    spent.percent_self = share(spent.self.all, of.self.all);
    spent.percent_total = share(spent.total.all, of.total.all);
}
void set_shares(profiled_call& call) {
    set_shares(call.spent, call.called.spent);
    call.percent_of_caller = share(call.spent.total.all, call.caller.spent.total.all);
}

// Adding the calls sums up every activation, also nested ones, so the total is then replaced by
// the outermost times. If a routine runs for 10 ticks and calls itself for 4 of them, the calls
// add up to 14, but the total is 10. The least and the most remain those of single activations, 4
// and 10.
void sum_up(profiled_routine& routine) {
    for (const profiled_call* call : routine.incoming) routine.spent.add(call->spent);
    routine.spent.total.all = 0;
    for (const profiled_call* call : routine.incoming) routine.spent.total.all += call->outermost;
}

}  // namespace

// Finds the line or creates it in place. A map keeps its elements where they are, so activations
// and calls can store the address.
profiled_line& profiled_routine::line(std::uint32_t number) {
    return lines.try_emplace(number, *this, number).first->second;
}

const std::vector<profiled_call*>& profiled_routine::calls_out(bool together) {
    if (!together) return outgoing;
    if (!outgoing_together_.empty()) return outgoing_together_;
    for (profiled_call* call : outgoing) {
        const auto known =
            std::ranges::find(outgoing_together_, &call->called, [](auto* each) { return &each->called; });
        if (known == outgoing_together_.end()) {
            outgoing_together_.push_back(call);
            continue;
        }
        if ((*known)->line) {
            profiled_call& merged = merged_.emplace_back(*this, nullptr, call->called);
            merged.spent = (*known)->spent;
            merged.outermost = (*known)->outermost;
            *known = &merged;
        }
        (*known)->spent.add(call->spent);
        (*known)->outermost += call->outermost;
    }
    for (profiled_call& merged : merged_) set_shares(merged);
    return outgoing_together_;
}

// Takes the merged calls from the callers, so both directions give the same nodes. A caller with
// several calling lines occurs several times in `incoming`, hence the test for duplicates.
std::vector<profiled_call*> profiled_routine::calls_in(bool together) {
    if (!together) return incoming;
    std::vector<profiled_call*> all;
    for (const profiled_call* each : incoming)
        for (profiled_call* call : each->caller.calls_out(true))
            if (&call->called == this && std::ranges::find(all, call) == all.end()) all.push_back(call);
    return all;
}

profile::profile()
    : statements_(*this, no_class_handle),
      root_(routines_.emplace_back(*this, kinds::profilesystem, nullptr, 0u)) {
    listed_.push_back(&root_);
    root_.line(0);
}

void profile::take(const told_activity& what) {
    now_ = std::max(now_, what.time);  // times in a damaged trace may go back
    switch (what.kind) {
        case activity::line:
            if (entered_.empty()) return;
            // Only a change of the number ends a line, so the same number twice in a row counts as
            // one hit.
            if (activation& at = entered_.back(); at.line->number != what.values[0]) {
                end_line(at);
                at.line = &at.routine->line(what.values[0]);
            }
            return;
        case activity::routine:
        case activity::sql:
        case activity::object_create:
        case activity::object_destroy:
        case activity::garbage_collect: return what.when == moment::entry ? enter(what) : leave(what);
        default: return;
    }
}

profiled_class& profile::class_of(std::uint32_t handle) {
    // Swaps the halves of the handle to sort by its low half, the group id, first: 0x00030007
    // becomes 0x00070003.
    return classes_.try_emplace(handle << 16 | handle >> 16, *this, handle).first->second;
}

profiled_routine& profile::add_routine(std::uint64_t key, const told_activity& what) {
    const std::uint32_t value = what.values[0];
    auto add = [this](std::uint32_t kind, profiled_class* owner, std::uint32_t slot) -> profiled_routine& {
        profiled_routine& added = routines_.emplace_back(*this, kind, owner, slot);
        listed_.push_back(&added);
        if (owner) owner->routines[slot] = &added;
        return added;
    };
    // The routine for sections is neither listed nor put in a class, and leave() makes no call for
    // it.
    if (key == section) return routines_.emplace_back(*this, kinds::profilesystem, nullptr, 0u);
    switch (what.kind) {
        case activity::sql: return add(kinds::profilesql, &statements_, value);
        case activity::garbage_collect: return add(kinds::profilegarbagecollect, nullptr, 0);
        case activity::object_create: return add(kinds::profileobjectcreate, &class_of(value), creation);
        case activity::object_destroy: return add(kinds::profileobjectdestroy, &class_of(value), destruction);
        default: return add(kinds::profilefunction, &class_of(value), what.values[1] & 0xFFFF);
    }
}

void profile::enter(const told_activity& what) {
    const std::uint64_t key = key_of(what);
    profiled_routine*& routine = known_[key];
    if (!routine) routine = &add_routine(key, what);
    ++routine->active;
    profiled_line& from = entered_.empty() ? root_.line(0) : *entered_.back().line;
    entered_.push_back({routine, key, &from, &routine->line(0), now_, now_, 0, 0});
}

// Books the time since the line was entered: 30 ticks with 20 of them in called routines give a
// total of 30 and 10 for the line itself. Both counters start again, so no time is booked twice.
void profile::end_line(activation& at) const {
    const std::uint64_t whole = now_ - at.line_entered;
    at.line->spent.add(whole - at.called_by_line, whole);
    at.line_entered = now_;
    at.called_by_line = 0;
}

profiled_call& profile::call_of(const activation& ended) {
    profiled_call*& call = known_calls_[{ended.called_from, ended.routine}];
    if (call) return *call;
    call = &calls_.emplace_back(ended.called_from->routine, ended.called_from, *ended.routine);
    call->line->calls.push_back(call);
    call->caller.outgoing.push_back(call);
    call->called.incoming.push_back(call);
    return *call;
}

// A section begins during the call of BeginTrace() and ends during that of EndTrace(). So its entry is paired
// with the exit of BeginTrace(), and its exit with the entry of EndTrace().
void profile::leave(const told_activity& what) {
    if (entered_.empty()) return;
    activation ended = entered_.back();
    const std::uint64_t key = key_of(what);
    // An exit that doesn't match the top entry means that the stack can't be relied on, so all of
    // it is dropped. An exit with an empty stack was ignored above.
    if (key != ended.key && key != section && ended.key != section) return forget_entered();
    entered_.pop_back();
    end_line(ended);
    --ended.routine->active;
    const std::uint64_t whole = now_ - ended.entered;
    if (ended.key != section) {
        profiled_call& call = call_of(ended);
        call.spent.add(whole - ended.called, whole);
        // `active` is already reduced, so zero means that no outer activation of the routine is
        // left.
        if (!ended.routine->active) call.outermost += whole;
    }
    if (entered_.empty()) {
        whole_ += whole;
    } else {
        entered_.back().called += whole;
        entered_.back().called_by_line += whole;
    }
}

void profile::forget_entered() {
    // Routines that the entered ones have called are counted already, so this time belongs to the whole.
    if (!entered_.empty()) whole_ += now_ - entered_.front().entered;
    for (const activation& each : entered_) --each.routine->active;
    entered_.clear();
}

// The order matters: dropping the open activations still adds to the whole time, sums must exist
// before percentages, and the root is filled after sum_up() has set its total to 0. Percentages of
// calls come last, as they refer to both of their routines.
void profile::finish() {
    forget_entered();
    for (profiled_routine* each : listed_) sum_up(*each);
    root_.spent.hits = 1;
    root_.spent.self.add(0);
    root_.spent.total.add(whole_);
    for (profiled_routine* each : listed_) {
        each->spent.percent_self = share(each->spent.self.all, whole_);
        each->spent.percent_total = share(each->spent.total.all, whole_);
        for (auto& [number, line] : each->lines) set_shares(line.spent, each->spent);
    }
    // Set directly, as share() gives 0 for a run without any counted time.
    root_.spent.percent_total = 100;
    for (profiled_call& each : calls_) set_shares(each);
}

std::vector<profiled_class*> profile::classes() {
    std::vector<profiled_class*> all;
    if (!statements_.routines.empty()) all.push_back(&statements_);
    for (auto& [place, each] : classes_) all.push_back(&each);
    return all;
}

std::u16string profile::name_of(const profiled_class& its_class, activity_names& names) {
    return its_class.handle == no_class_handle ? u"<ESQL>" : names.class_name(its_class.handle);
}

std::u16string profile::name_of(const profiled_routine& routine, activity_names& names) {
    switch (routine.kind) {
        case kinds::profilesql: return activity_names::statement(routine.slot);
        case kinds::profilesystem: return u"<System>";
        case kinds::profilegarbagecollect: return u"<Garbage Collect>";
        case kinds::profileobjectcreate: return u"<Object Create>";
        case kinds::profileobjectdestroy: return u"<Object Destroy>";
        default: return names.routine(routine.owner->handle, routine.slot);
    }
}

}  // namespace tracing
