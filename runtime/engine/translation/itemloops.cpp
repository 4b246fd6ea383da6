/*
 * Recognises a counting loop whose body is one assignment from an item of one array to an item of
 * another, such as b[i] = a[i] for i from 1 to upperbound(a). A reader matches the opcodes in
 * their order: head, body, a possible range test, step and jump back. Its methods share one cursor
 * and fill one description, and later parts are compared with what earlier ones found, above all
 * the counter. Any mismatch ends the search without a result. Behind a loop that fits, it also
 * looks for an assignment of the whole target to the source.
 */
#include "itemloops.h"

#include "../opcodes.h"

namespace engine {

namespace {

class loop_reader {
  public:
    explicit loop_reader(const ob_pcode_blk& code) : words_(code.code), count_(code.code_bytes / 2) {}

    bool read(std::uint32_t start) {
        at_ = start;
        const std::uint16_t* out = head();
        if (!out || !body()) return false;
        // Jumps count in bytes and the cursor in words: a jump to 40 leads to word 20. The end has
        // to be known before skip_range_test, which compares with it.
        end_ = out[1] / 2u;
        skip_range_test();
        loop_.end_of_round = at_;
        std::int32_t increased = 0;
        number_form form;
        bool goes_down;
        if (!step(increased, form, goes_down) || increased != loop_.counter || form != loop_.form.counter ||
            goes_down != loop_.form.go_down || !jumps_to(take(op_jump), start) || at_ != end_)
            return false;
        // This is an extra; the loop counts as found whether or not such an assignment follows.
        find_replacement();
        return true;
    }
    const item_loop& found() const { return loop_; }

  private:
    bool is_next(std::uint16_t opcode) const { return at_ < count_ && words_[at_] == opcode; }
    // The instruction, when it is the next one.
    const std::uint16_t* take(std::uint16_t opcode) {
        if (!is_next(opcode)) return nullptr;
        const std::uint16_t* taken = words_ + at_;
        at_ += 1 + opcode_table[opcode].words;
        return taken;
    }
    template <typename... Opcode>
    const std::uint16_t* take_one(Opcode... opcodes) {
        // Stops at the first opcode that fits, so the cursor moves past one instruction at most.
        const std::uint16_t* taken = nullptr;
        (void)((taken = take(opcodes)) || ...);
        return taken;
    }
    // Goes back when it is something else.
    template <typename Read>
    bool attempt(Read&& read) {
        // Only the cursor is put back. Fields that the failed reading has set keep their values,
        // so callers must set them anew or not rely on them.
        const std::uint32_t before = at_;
        if (read()) return true;
        at_ = before;
        return false;
    }
    static std::int32_t wide_at(const std::uint16_t* words) {
        return static_cast<std::int32_t>(words[0] | std::uint32_t{words[1]} << 16);
    }

    bool constant(std::int32_t& value) {
        const std::uint16_t* pushed = take(op_push_const_long);
        if (pushed) value = wide_at(pushed + 1);
        return pushed;
    }
    bool is_one() {
        std::int32_t value = 0;
        return constant(value) && value == 1;
    }
    bool variable(std::int32_t& index, number_form& form) {
        const std::uint16_t* pushed = take(op_push_local_var);
        if (!pushed) return false;
        index = pushed[1];
        form = take(op_cnv_int_to_long) ? number_form::as_int : number_form::as_long;
        return true;
    }
    bool is_variable(std::int32_t index) {
        std::int32_t found;
        number_form form;
        return variable(found, form) && found == index;
    }
    bool number(std::int32_t& value, number_form& form) {
        if (variable(value, form)) return true;
        form = number_form::constant;
        return constant(value);
    }

    // A variable becomes one more, or one less.
    bool step(std::int32_t& index, number_form& form, bool& goes_down) {
        // Accepts an increment or decrement by one opcode, i = i + 1 and i += 1, and the same with
        // minus. Any other amount than one is refused.
        const std::uint16_t* changed = take(op_push_local_var_lv);
        if (!changed) return false;
        index = changed[1];
        form = number_form::as_long;
        if (const std::uint16_t* by_one = take_one(op_incr_long, op_decr_long, op_incr_int, op_decr_int)) {
            const bool is_int = *by_one == op_incr_int || *by_one == op_decr_int;
            if (is_int) form = number_form::as_int;
            goes_down = *by_one == op_decr_long || *by_one == op_decr_int;
            return true;
        }
        // Whether the variable is read again decides which opcodes must follow: i = i + 1 needs an
        // addition and an assignment, i += 1 has both in one.
        const bool reads_itself = attempt([&] { return is_variable(index); });
        if (!is_one()) return false;
        const std::uint16_t* computed = reads_itself ? take_one(op_add_long, op_sub_long)
                                                     : take_one(op_addassign_long, op_subassign_long);
        goes_down = computed && (*computed == op_sub_long || *computed == op_subassign_long);
        return computed && (!reads_itself || take(op_assign_long));
    }

    // An array, or the object and the field that it lies in.
    bool place(item_loop::array& found) {
        const std::uint16_t* pushed = take_one(op_push_local_var, op_push_local_argref, op_push_this);
        if (!pushed) return false;
        found = {*pushed == op_push_local_argref ? array_holder::referent : array_holder::variable,
                 *pushed == op_push_this ? no_index : pushed[1]};
        const std::uint16_t* field =
            found.holder == array_holder::variable ? take(op_push_const_ref) : nullptr;
        // The object itself is no array, so a field has to follow it. A local variable may stand
        // alone.
        if (!field) return *pushed != op_push_this;
        found.holder = array_holder::field;
        found.reference = static_cast<std::uint32_t>(wide_at(field + 1));
        return true;
    }
    bool array(item_loop::array& found) {
        return place(found) && (found.holder != array_holder::field || take(op_dot));
    }

    // A number, or the bound of an array, also less one.
    bool limit() {
        // The bound is tried first, since an array and a number can both begin with a local
        // variable. If no op_upperbound follows, the cursor goes back and the variable is read as
        // a number.
        if (attempt([this] {
                return array(limiting_) && take(op_upperbound) &&
                       (attempt([this] { return is_one() && take(op_sub_long); }) || true);
            })) {
            limit_is_bound_ = true;
            // For a bound, this is the distance from it: -1 for upperbound(a) - 1, otherwise 0.
            loop_.limit = words_[at_ - 1] == op_sub_long ? -1 : 0;
            return true;
        }
        number_form form;
        const bool is_number = number(loop_.limit, form);
        loop_.form.limit = form;
        return is_number;
    }
    // Gives the jump out of the loop.
    const std::uint16_t* head() {
        number_form form;
        if (!variable(loop_.counter, form)) return nullptr;
        loop_.form.counter = form;
        const std::uint16_t* test =
            limit() ? take_one(op_le_long, op_lt_long, op_ge_long, op_gt_long) : nullptr;
        if (!test) return nullptr;
        // The test says when the loop goes on: <= and < belong to a counter going up, >= and > to
        // one going down. With < and > the limit itself is not reached.
        loop_.form.go_down = *test == op_ge_long || *test == op_gt_long;
        loop_.form.ends_before_limit = *test == op_gt_long || *test == op_lt_long;
        return take(op_jumpfalse);
    }

    // One value of the counter may be passed by. The round then ends at `skipped_`.
    bool exception() {
        // Two shapes are accepted. With i <> k a false test jumps over the assignment. With i = k
        // a true test reaches a second jump that leaves the round, and a false one must land right
        // behind that jump.
        if (!is_counter() || !number(loop_.form.passed_by, passed_)) return false;
        const std::uint16_t* test = take_one(op_ne_long, op_eq_long);
        const std::uint16_t* jump = test ? take(op_jumpfalse) : nullptr;
        if (jump && *test == op_eq_long) {
            const std::uint16_t* next = take(op_jump);
            if (!next || !jumps_to(jump, at_)) return false;
            jump = next;
        }
        if (jump) skipped_ = jump[1] / 2u;
        return jump;
    }
    // The target's subscript: the counter with a distance, the next free one, or a counter of its own.
    bool target_subscript() {
        // If the target's counter has already gone up in this round, the subscript must be that
        // variable. Otherwise the shapes are tried in turn, and the first that fits decides.
        if (loop_.form.counted != number_form::none) return is_variable(loop_.counted);
        if (attempt([this] { return subscript(loop_.target_distance); })) return true;
        number_form form;
        // A variable followed by op_upperbound is an array whose bound is taken, so it is no
        // counter but belongs to the next shape.
        loop_.form.counts_later =
            attempt([&] { return variable(loop_.counted, form) && !is_next(op_upperbound); });
        if (loop_.form.counts_later) return loop_.form.counted = form, true;
        item_loop::array bounded;
        // The bound has to be that of the target: b[upperbound(b) + 1] appends, while the bound of
        // another array is refused.
        loop_.form.appends =
            array(bounded) && take(op_upperbound) && bounded == loop_.target && is_one() && take(op_add_long);
        return loop_.form.appends;
    }
    bool subscript(std::int32_t& distance) {
        if (!is_counter()) return false;
        const bool is_apart = attempt([&] {
            const std::uint16_t* sign = constant(distance) ? take_one(op_add_long, op_sub_long) : nullptr;
            if (sign && *sign == op_sub_long) distance = -distance;
            return sign;
        });
        // The failed attempt may have read a constant into the distance, so it is set to 0 again.
        if (!is_apart) distance = 0;
        return true;
    }
    // The target's own counter goes up, before the assignment or behind it.
    bool count_target() {
        std::int32_t index;
        number_form form;
        bool goes_down;
        // The target's counter may only go up. When the subscript was read before the counting,
        // the variable and its width have to be the same as there.
        if (!step(index, form, goes_down) || goes_down) return false;
        if (loop_.form.counts_later) return index == loop_.counted && form == loop_.form.counted;
        loop_.counted = index;
        loop_.form.counted = form;
        return true;
    }
    bool body() {
        // What the counter is compared with counts only if the whole test has matched; until then
        // its form is kept aside.
        if (attempt([this] { return exception(); }))
            loop_.form.passed = passed_;
        else
            skipped_ = 0;
        // Counting before the assignment is tried here. If it is not found, target_subscript may
        // ask for it behind the assignment.
        attempt([this] { return count_target(); });
        const bool is_assignment = place(loop_.target) && target_subscript() &&
                                   take_one(op_calc_unbounded_array_bound, op_calc_simple_array_bound) &&
                                   take_one(op_index_lv, op_dot_fld_update_index_rp) && array(loop_.source) &&
                                   subscript(loop_.source_distance) &&
                                   take_one(op_calc_unbounded_array_bound, op_calc_simple_array_bound) &&
                                   take_one(op_index_err_chk, op_index_err_chk_dbl, op_index_err_chk_longlong,
                                            op_index_err_chk_dec, op_index_err_chk_any) &&
                                   assignment() && (!loop_.form.counts_later || count_target());
        // The jump for the value passed by has to land right behind the assignment and its
        // counting. Otherwise there would be code that belongs to neither case.
        if (!is_assignment || (skipped_ && skipped_ != at_)) return false;
        if (!keeps_numbers()) return false;
        // The target would go the other way.
        if (loop_.form.go_down && (loop_.form.appends || loop_.form.counted != number_form::none))
            return false;
        return !limit_is_bound_ || take_limiting_array();
    }
    // The round changes none that the loop compares with.
    bool keeps_numbers() const {
        // A loop up to n is refused when n also counts the target's items, because its limit would
        // move in each round. Constants and bounds don't read a variable and pass.
        const auto is_changed = [this](std::int32_t number, number_form form) {
            return reads_variable(form) &&
                   (number == loop_.counter ||
                    (loop_.form.counted != number_form::none && number == loop_.counted));
        };
        return !is_changed(loop_.limit, loop_.form.limit) &&
               !is_changed(loop_.form.passed_by, loop_.form.passed) &&
               (loop_.form.counted == number_form::none || loop_.counted != loop_.counter);
    }
    bool assignment() {
        // Copying the value first is optional; the assignment behind it may be of any type in its
        // family.
        take_one(op_copy_lvalue_string, op_copy_lvalue_date, op_copy_lvalue_time, op_copy_lvalue_datetime,
                 op_copy_structure_instance);
        if (at_ >= count_ || opcode_details[words_[at_]].family != opcode_family::assignment) return false;
        at_ += 1 + opcode_table[words_[at_]].words;
        return true;
    }
    bool take_limiting_array() {
        // A bound is accepted when it belongs to the source or the target. For a third array the
        // form becomes none and the loop is refused.
        loop_.form.limit = limiting_ == loop_.source   ? number_form::bound_of_source
                           : limiting_ == loop_.target ? number_form::bound_of_target
                                                       : number_form::none;
        return loop_.form.limit != number_form::none;
    }

    // A counter of few bits is tested once more before it changes.
    void skip_range_test() {
        attempt([this] {
            std::int32_t last;
            return is_counter() && constant(last) && take_one(op_le_long, op_ge_long) &&
                   jumps_to(take(op_jumpfalse), end_);
        });
    }

    void find_replacement() {
        // The cursor stands behind the loop here. Only a target that is a local variable itself
        // can be assigned on as a whole; the result is noted after the full match.
        if (loop_.target.holder != array_holder::variable || !assigns_to(loop_.source)) return;
        const std::uint16_t* value = take(op_push_local_var);
        if (!value || value[1] != loop_.target.variable || !take(op_copy_array_instance) ||
            !take(op_assign_array))
            return;
        loop_.form.replaces_source = true;
        loop_.behind = at_;
    }
    bool assigns_to(const item_loop::array& wanted) {
        if (wanted.holder != array_holder::field) {
            const std::uint16_t* pushed = take(
                wanted.holder == array_holder::referent ? op_push_local_argref_lv : op_push_local_var_lv);
            return pushed && pushed[1] == wanted.variable;
        }
        item_loop::array found;
        return place(found) && found == wanted && take(op_dot_lv);
    }

    // The counter has to be read with the same width as in the head. A mismatch may already have
    // moved the cursor, so callers that go on afterwards wrap this in attempt.
    bool is_counter() {
        std::int32_t index;
        number_form form;
        return variable(index, form) && index == loop_.counter && form == loop_.form.counter;
    }
    // Accepts null, so that the result of take can be passed on unchecked.
    static bool jumps_to(const std::uint16_t* jump, std::uint32_t word) {
        return jump && jump[1] / 2u == word;
    }

    const std::uint16_t* words_;
    std::uint32_t count_;
    std::uint32_t at_ = 0, end_ = 0;
    item_loop loop_;
    // Means something only when limit_is_bound_ is set; a failed attempt at a bound may leave an
    // array here.
    item_loop::array limiting_;
    bool limit_is_bound_ = false;
    number_form passed_ = number_form::none;
    // The word where a round ends that passes its value by, or 0 when the body has no such test.
    std::uint32_t skipped_ = 0;
};

}  // namespace

std::optional<item_loop> find_item_loop(const ob_pcode_blk& code, std::uint32_t at) {
    loop_reader reader(code);
    return reader.read(at) ? std::optional(reader.found()) : std::nullopt;
}

}  // namespace engine
