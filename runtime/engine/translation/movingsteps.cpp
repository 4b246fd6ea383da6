// The rounds of loops that only move items (itemloops.h).
#include "itemloops.h"
#include "itemmoves.h"
#include "places.h"

namespace engine {

namespace {

// Nothing is written before some rounds are done, and each leaves everything as it would by itself.
class coming_rounds {
  public:
    coming_rounds(COB_THIS* session, const rt_instruction* ip, frame* at)
        : session_(session), ip_(ip), at_(at), form_(constant_of<item_loop_form>(ip)) {}

    // Whether there are any.
    bool find() {
        std::int64_t limit = 0;
        if (!read(form_.counter, ip_->a, counter_) || !find_limit(limit)) return false;
        if (form_.is_before_loop) counter_ -= direction();
        left_ = (form_.go_down ? counter_ - limit : limit - counter_) - form_.ends_before_limit;
        const std::int64_t room = most(form_.counter) - 1 - (form_.go_down ? -counter_ : counter_);
        reaches_limit_ = left_ <= room;
        left_ = std::min(left_, room);
        return left_ > 0;
    }
    // False when the first one is not done.
    bool run() {
        if (!(target_ || find_arrays()) || !find_exception() || !find_counted() || !may_change())
            return false;
        const std::int64_t all = left_;
        is_replaced_ = form_.replaces_source && reaches_limit_ && replace_source();
        while (!is_replaced_ && left_ && advance()) {
        }
        if (left_ == all) return false;
        if (form_.is_before_loop && !is_replaced_) counter_ += direction();
        write(form_.counter, ip_->a, counter_);
        if (form_.counted != number_form::none) write(form_.counted, ip_[1].c, counted_);
        return true;
    }
    bool is_source_replaced() const { return is_replaced_; }

  private:
    static constexpr std::int64_t never = INT64_MAX;

    std::int64_t direction() const { return form_.go_down ? -1 : 1; }
    static std::int64_t most(number_form form) { return form == number_form::as_int ? INT16_MAX : INT32_MAX; }
    bool read(number_form form, std::int32_t place, std::int64_t& value) const {
        if (form == number_form::constant) return value = place, true;
        const expr_stack_slot& variable = slot(at_, place);
        value = form == number_form::as_int ? variable.value.as_int() : variable.value.as_long();
        return !is_null(variable);
    }
    void write(number_form form, std::int32_t place, std::int64_t value) const {
        if (form == number_form::as_int)
            put_bare<type_int>(slot(at_, place), static_cast<std::int16_t>(value));
        else
            put_bare<type_long>(slot(at_, place), static_cast<std::int32_t>(value));
    }

    const value_record* holder(array_holder kind, const rt_instruction* named) const {
        switch (kind) {
            case array_holder::variable: return places::variable::find(named, at_);
            case array_holder::referent: return places::referent<true>::find(named, at_);
            case array_holder::own_field: return places::own_field::find(named, at_);
            default: {
                const OB_OBJECT* object = places::field::object(named, at_);
                const bool is_known = object && (object->runtime_class == named->data ||
                                                 places::learn_class(named, object, false));
                return is_known ? places::field::find(named, at_) : nullptr;
            }
        }
    }
    static ob_array* array_in(const value_record* record) {
        const bool is_there =
            record && record->is_array() && record->kind() == storage_kind::heap && !record->is_null();
        return is_there ? record->pointer<ob_array>() : nullptr;
    }
    bool find_arrays() {
        target_holder_ = holder(form_.target, ip_ + 1);
        source_holder_ = holder(form_.source, ip_ + 2);
        target_ = array_in(target_holder_);
        source_ = array_in(source_holder_);
        return target_ && source_ && !target_holder_->reference_mode();
    }
    // A target that the limit belongs to must not grow.
    bool find_limit(std::int64_t& limit) {
        const bool is_of_source = form_.limit == number_form::bound_of_source;
        if (!is_of_source && form_.limit != number_form::bound_of_target)
            return read(form_.limit, ip_->b, limit);
        if (!find_arrays()) return false;
        const ob_array& limiting = is_of_source ? *source_ : *target_;
        may_grow_ = &limiting != target_;
        limit = std::int64_t{limiting.size()} + ip_->b;
        return limiting.is_unbounded();
    }
    bool find_exception() {
        std::int64_t passed_by = 0;
        if (form_.passed == number_form::none) return true;
        if (!read(form_.passed, form_.passed_by, passed_by)) return false;
        exception_ = (form_.go_down ? counter_ - passed_by : passed_by - counter_) - 1;
        if (exception_ < 0 || exception_ >= left_) exception_ = never;
        return true;
    }
    bool find_counted() {
        if (form_.appends) return target_->is_unbounded();
        return form_.counted == number_form::none ||
               (read(form_.counted, ip_[1].c, counted_) && counted_ + left_ <= most(form_.counted));
    }

    // Operands of the routines that have called this one may share texts and structures, or run on them.
    bool may_change() const {
        const value_record item{0, target_->item_flags, target_->item_type};
        if (!target_->may_own_cells() || values::refers_to_object(item)) return true;
        if (holds_structure(item) && runs_on_structure()) return false;
        return (form_.target == array_holder::variable ||
                may_replace_array(session_, at_, *target_holder_)) &&
               (form_.source == array_holder::variable || !form_.replaces_source ||
                may_replace_array(session_, at_, *source_holder_));
    }
    // Routines that are complete are counted.
    bool runs_on_structure() const {
        constexpr int most = 16;
        int looked_at = 0;
        for (const frame* each = at_; each != session_->call_stack_list; each = each->return_to)
            if (++looked_at > most || (each->object && each->object->runtime_class &&
                                       each->object->runtime_class->record->header->is_autoinstantiated()))
                return true;
        return false;
    }

    std::uint32_t source_index() const { return index(ip_[2].c); }
    std::uint32_t target_index() const {
        return form_.appends ? target_->size()
               : form_.counted != number_form::none
                   ? static_cast<std::uint32_t>(counted_ - form_.counts_later)
                   : index(ip_[1].c);
    }
    // Of the next round, so far from its counter.
    std::uint32_t index(std::int32_t distance) const {
        return static_cast<std::uint32_t>(counter_ + direction() + distance - 1);
    }
    void count(std::int64_t rounds, std::int64_t assigned) {
        counter_ += direction() * rounds;
        counted_ += assigned;
        left_ -= rounds;
        if (exception_ != never) exception_ -= rounds;
        if (exception_ < 0) exception_ = never;
    }

    // False when the next round is not done.
    bool advance() {
        if (exception_ == 0) return count(1, 0), true;
        const std::uint32_t target = target_index();
        std::int64_t rounds = std::min(left_, exception_);
        if (!may_grow_) rounds = std::min(rounds, std::int64_t{target_->size()} - target);
        if (rounds <= 0) return false;
        const std::uint32_t done = values::assign_items(
            session_,
            {*target_, *source_, target, source_index(), static_cast<std::uint32_t>(rounds), form_.go_down});
        count(done, done);
        return done;
    }
    // The counter is past the limit then.
    bool replace_source() {
        const bool has_gap = exception_ != never && !form_.appends && form_.counted == number_form::none;
        const auto passed_by = exception_ == never ? UINT32_MAX : static_cast<std::uint32_t>(exception_);
        if (has_gap || source_holder_->reference_mode() ||
            !values::pass_items_through(session_,
                                        {*target_, *source_, target_index(), source_index(),
                                         static_cast<std::uint32_t>(left_), form_.go_down, passed_by}))
            return false;
        count(left_, left_ - (exception_ != never));
        counter_ += direction();
        return true;
    }

    COB_THIS* session_;
    const rt_instruction* ip_;
    frame* at_;
    item_loop_form form_;
    const value_record *target_holder_ = nullptr, *source_holder_ = nullptr;
    ob_array *target_ = nullptr, *source_ = nullptr;
    std::int64_t counter_ = 0, counted_ = 0, left_ = 0;
    std::int64_t exception_ = never;  // rounds until then
    bool may_grow_ = true, reaches_limit_ = false, is_replaced_ = false;
};

// Where the rounds are never simple, nobody asks any more.
void note_outcome(const rt_instruction* ip, bool is_done) {
    constexpr int most = 8;
    auto* noted = const_cast<rt_instruction*>(ip);
    auto form = constant_of<item_loop_form>(ip);
    if (is_done ? !form.failures : form.failures == most) return;
    form.failures = is_done ? 0 : form.failures + 1;
    std::memcpy(&noted->bits, &form, sizeof form);
    if (form.failures == most) noted->run = pass_over_loop;
}

// Whether the whole target has been assigned, too.
[[gnu::noinline]] bool move_rounds(COB_THIS* session, const rt_instruction* ip, frame* at) {
    coming_rounds rounds(session, ip, at);
    if (rounds.find()) note_outcome(ip, rounds.run());
    return rounds.is_source_replaced();
}

// Such rounds are done sooner by themselves.
inline bool are_few(const rt_instruction* ip, frame* at) {
    constexpr std::int64_t few = 2;
    const auto form = constant_of<item_loop_form>(ip);
    if (form.replaces_source || form.counter != number_form::as_long || form.limit != number_form::as_long)
        return false;
    const std::int64_t way = std::int64_t{slot(at, ip->b).value.as_long()} - slot(at, ip->a).value.as_long();
    return (form.go_down ? -way : way) + form.is_before_loop <= few;
}

}  // namespace

position move_items(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!are_few(ip, at) && move_rounds(session, ip, at)) NEXT(jump_target(ip), at);
    NEXT(ip + 3, at);
}

position pass_over_loop(COB_THIS* session, const rt_instruction* ip, frame* at) { NEXT(ip + 3, at); }

}  // namespace engine
