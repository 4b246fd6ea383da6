// Does rounds of loops that only move items (itemloops.h).
#include "../steps/places.h"
#include "../texts/textsteps.h"
#include "itemloops.h"
#include "objmgr/itemmoves.h"

namespace engine {

namespace {

using values::item_rounds;

bool read(const loop_number& number, frame* at, std::int64_t& value) {
    if (number.is == loop_number::constant) return value = number.value, true;
    const expr_stack_slot& variable = slot(at, number.value);
    value = number.is == loop_number::as_int ? variable.value.as_int() : variable.value.as_long();
    return !is_null(variable);
}
void write(const loop_number& number, frame* at, std::int64_t value) {
    if (number.is == loop_number::as_int)
        put_bare<type_int>(slot(at, number.value), static_cast<std::int16_t>(value));
    else
        put_bare<type_long>(slot(at, number.value), static_cast<std::int32_t>(value));
}
std::int64_t most(const loop_number& number) {
    return number.is == loop_number::as_int ? INT16_MAX : INT32_MAX;
}

// An array of the loop as it is now.
struct found_array {
    const value_record* record;
    ob_array* items;

    // False when the array isn't found at once.
    bool find(loop_array& named, frame* at) {
        record = holder(named, at);
        const bool is_there =
            record && record->is_array() && record->kind() == storage_kind::heap && !record->is_null();
        items = is_there ? record->pointer<ob_array>() : nullptr;
        return items;
    }

  private:
    static const value_record* holder(loop_array& array, frame* at) {
        const rt_instruction* named = &array.named;
        switch (array.lies_in) {
            case array_source::slot: return places::variable::find(named, at);
            case array_source::referent: return places::referent<true>::find(named, at);
            case array_source::own_field: return places::own_field::find(named, at);
            default: {
                const OB_OBJECT* object = places::field::object(named, at);
                const bool is_known = object && (object->runtime_class == named->data ||
                                                 places::learn_class(named, object, false));
                return is_known ? places::field::find(named, at) : nullptr;
            }
        }
    }
};

// One assignment in the loop's body.
struct moved_item {
    item_loop::assignment* named;
    found_array target, source;
    std::int64_t to, from;  // distances from the counter; `to` may be the target's own counter

    bool find(item_loop::assignment& assignment, frame* at) {
        named = &assignment;
        if (!target.find(assignment.target, at) || !source.find(assignment.source, at) ||
            target.record->reference_mode() || !read(assignment.from.by, at, from))
            return false;
        if (assignment.from.is_subtracted) from = -from;
        if (assignment.to.is == item_loop::subscript::next) return target.items->is_unbounded();
        if (!read(assignment.to.by, at, to)) return false;
        if (assignment.to.is_subtracted) to = -to;
        return true;
    }
    bool is_public() const { return named->target.lies_in != array_source::slot; }
    // Whether a routine that is still running may be a function of a structure in the target. The frames are
    // searched, since objects only count routines with complete frames.
    bool may_run(const COB_THIS* session, const frame* at) const {
        constexpr int most = 16;
        int looked_at = 0;
        if (!holds_structure({0, target.items->item_flags, target.items->item_type})) return false;
        for (const frame* each = at; each != session->call_stack_list; each = each->return_to)
            if (++looked_at > most || (each->object && each->object->runtime_class &&
                                       each->object->runtime_class->record->header->is_autoinstantiated()))
                return true;
        return false;
    }
    std::uint32_t target_index(std::int64_t subscript) const {
        if (named->to.is == item_loop::subscript::next) return target.items->size();
        const std::int64_t index = !named->to.is_counted()                               ? subscript + to - 1
                                   : named->to.is == item_loop::subscript::counted_later ? to - 1
                                                                                         : to;
        return static_cast<std::uint32_t>(index);
    }
    // Returns the items that `count` rounds of the loop move, from this round on.
    item_rounds rounds(std::int64_t subscript, std::int64_t count, bool go_down) const {
        return {target.items,
                source.items,
                target_index(subscript),
                static_cast<std::uint32_t>(subscript + from - 1),
                static_cast<std::uint32_t>(count),
                go_down};
    }
};

// The rounds that are done at once. Each leaves everything as the loop would.
class coming_rounds final : values::item_watcher {
  public:
    coming_rounds(COB_THIS* session, item_loop& loop, frame* at)
        : session_(session), loop_(loop), at_(at), direction_(loop.go_down ? -1 : 1) {}

    // Counts the coming rounds. False when there are too few.
    bool find(bool is_before_loop) {
        std::int64_t limit;
        if (!read(loop_.counter, at_, next_) || !read(loop_.limit, at_, limit)) return false;
        if (loop_.has_bound) {
            if (!bounded_.find(loop_.bounded, at_) || !bounded_.items->is_unbounded()) return false;
            limit += bounded_.items->size();
        }
        if (!is_before_loop) next_ += direction_;
        left_ = (limit - next_) * direction_ + !loop_.ends_before_limit;
        // The counter must not pass the end of its type.
        const std::int64_t room = most(loop_.counter) - next_ * direction_;
        reaches_limit_ = left_ <= room;
        left_ = std::min(left_, room);
        constexpr std::int64_t few = 2;  // fewer rounds are quicker in the loop
        return left_ > (loop_.behind ? 0 : few);
    }
    // Does the rounds. False when not even the first could be done.
    bool run(bool is_before_loop) {
        const std::int64_t all = left_;
        if (!find_items() || !find_exception()) return false;
        moved_item& first = items_[0];
        is_replaced_ = loop_.behind && reaches_limit_ && replace_source();
        while (!is_replaced_ && left_ && advance()) {
        }
        if (left_ == all) return false;
        write(loop_.counter, at_, is_before_loop || is_replaced_ ? next_ : next_ - direction_);
        if (first.named->to.is_counted()) write(first.named->to.by, at_, first.to);
        return true;
    }
    bool is_source_replaced() const { return is_replaced_; }

  private:
    static constexpr std::int64_t never = INT64_MAX;

    bool find_items() {
        for (std::size_t i = 0; i < loop_.count; ++i) {
            moved_item& item = items_[i];
            if (!item.find(loop_.each[i], at_) || item.may_run(session_, at_)) return false;
            is_public_ |= item.is_public();
            may_grow_ &= item.target.items != bounded_.items;
        }
        const auto& to = loop_.each[0].to;
        return !to.is_counted() || items_[0].to + left_ <= most(to.by);
    }
    // Whether the item's value may be released: operands of calling routines may share texts and structures.
    bool may_end(const value_record& item) const override {
        if (!is_public_ || !item.bits || item.kind() != storage_kind::heap || values::refers_to_object(item))
            return true;
        if (!holds_structure(item)) return may_replace_data(session_, at_, item);
        return !session_->shared_operands && !is_in_use(session_, at_, item.pointer<OB_OBJECT>());
    }
    bool find_exception() {
        std::int64_t passed_by;
        if (loop_.passed_by.is == loop_number::none) return true;
        if (!read(loop_.passed_by, at_, passed_by)) return false;
        exception_ = (passed_by - next_) * direction_;
        if (exception_ < 0 || exception_ >= left_) exception_ = never;
        return true;
    }

    void count(std::int64_t rounds, std::int64_t assigned) {
        next_ += direction_ * rounds;
        left_ -= rounds;
        if (loop_.each[0].to.is_counted()) items_[0].to += assigned;
        if (exception_ != never) exception_ -= rounds;
        if (exception_ < 0) exception_ = never;
    }
    // Does some rounds at once. False when the next one can't be done.
    bool advance() {
        if (exception_ == 0) return count(1, 0), true;
        item_rounds rounds[item_loop::most];
        std::int64_t most = std::min(left_, exception_);
        for (std::size_t i = 0; i < loop_.count; ++i) {
            const ob_array& target = *items_[i].target.items;
            if (!may_grow_)
                most = std::min(most, std::int64_t{target.size()} - items_[i].target_index(next_));
            if (most <= 0) return false;
            rounds[i] = items_[i].rounds(next_, most, loop_.go_down);
        }
        const std::uint32_t done = loop_.count == 1
                                       ? values::assign_items(session_, *this, rounds[0])
                                       : values::assign_together(session_, *this, {rounds, loop_.count});
        count(done, done);
        return done;
    }
    // Does all rounds, and the assignment behind the loop. The counter is past the limit then.
    bool replace_source() {
        const bool passes_by = exception_ != never;
        const auto& [named, target, source, to, from] = items_[0];
        item_rounds all = items_[0].rounds(next_, left_, loop_.go_down);
        if (passes_by) all.passed_by = static_cast<std::uint32_t>(exception_);
        const bool has_gap = passes_by && named->to.is == item_loop::subscript::counter,
                   is_own = named->source.lies_in == array_source::slot;
        if (has_gap ||
            (!loop_.returns && (values::has_objects(*target.items) || values::has_objects(*source.items))) ||
            source.record->reference_mode() ||
            !(is_own || may_replace_array(session_, at_, *source.record)) ||
            !values::pass_items_through(session_, all))
            return false;
        count(left_, left_ - passes_by);
        return true;
    }

    COB_THIS* session_;
    item_loop& loop_;
    frame* at_;
    std::int64_t direction_;
    found_array bounded_{};
    moved_item items_[item_loop::most];
    std::int64_t next_ = 0, left_ = 0;  // counter of the next round, and how many rounds there are
    std::int64_t exception_ = never;    // rounds until the one that does nothing
    bool is_public_ = false, may_grow_ = true, reaches_limit_ = false, is_replaced_ = false;
};

// Switches the step off in a loop whose rounds are never simple.
void note_outcome(const rt_instruction* ip, item_loop& loop, bool is_done) {
    constexpr int most = 8;
    loop.failures = is_done ? 0 : loop.failures + 1;
    if (loop.failures >= most) const_cast<rt_instruction*>(ip)->run = pass_over_loop;
}

// Returns whether the assignment behind the loop has been done, too.
[[gnu::noinline]] bool move_rounds(COB_THIS* session, const rt_instruction* ip, frame* at) {
    auto& loop = *static_cast<item_loop*>(ip->data);
    coming_rounds rounds(session, loop, at);
    if (rounds.find(ip->a)) note_outcome(ip, loop, rounds.run(ip->a));
    return rounds.is_source_replaced();
}

}  // namespace

position move_items(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (move_rounds(session, ip, at)) NEXT(jump_target(ip), at);
    NEXT(ip + 1, at);
}

position pass_over_loop(COB_THIS* session, const rt_instruction* ip, frame* at) { NEXT(ip + 1, at); }

}  // namespace engine
