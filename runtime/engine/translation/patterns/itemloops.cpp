#include "itemloops.h"

namespace engine {

namespace {

class loop_reader : code_reader {
  public:
    loop_reader(const ob_pcode_blk& code, std::uint32_t start, item_loop& loop)
        : code_reader(code, start), loop_(loop) {}

    bool read() {
        const std::uint32_t start = at_;
        const std::uint16_t* out = head();
        if (!out || !body()) return false;
        end_ = out[1] / 2u;
        skip_range_test();
        loop_.end_of_round = at_;
        loop_number increased;
        bool goes_down;
        if (!step(increased, goes_down) || increased != loop_.counter || goes_down != loop_.go_down ||
            !jumps_to(take(op_jump), start) || at_ != end_)
            return false;
        find_replacement();
        return true;
    }

  private:
    using subscript = item_loop::subscript;

    static bool jumps_to(const std::uint16_t* jump, std::uint32_t word) {
        return jump && jump[1] / 2u == word;
    }

    // ---- numbers

    bool constant(loop_number& number) {
        const std::uint16_t* pushed = take(op_push_const_long);
        if (pushed) number = {loop_number::constant, static_cast<std::int32_t>(wide(pushed + 1))};
        return pushed;
    }
    bool is_one() {
        loop_number number;
        return constant(number) && number.value == 1;
    }
    bool variable(loop_number& number) {
        const std::uint16_t* pushed = take(op_push_local_var);
        if (pushed)
            number = {take(op_cnv_int_to_long) ? loop_number::as_int : loop_number::as_long, pushed[1]};
        return pushed;
    }
    bool is_variable(const loop_number& wanted) {
        loop_number found;
        return variable(found) && found == wanted;
    }
    bool number(loop_number& number) { return constant(number) || variable(number); }

    // Reads code that adds 1 to a variable, or subtracts it.
    bool step(loop_number& number, bool& goes_down) {
        const std::uint16_t* changed = take(op_push_local_var_lv);
        if (!changed) return false;
        number = {loop_number::as_long, changed[1]};
        if (const std::uint16_t* by_one = take(op_incr_long, op_decr_long, op_incr_int, op_decr_int)) {
            if (*by_one == op_incr_int || *by_one == op_decr_int) number.is = loop_number::as_int;
            goes_down = *by_one == op_decr_long || *by_one == op_decr_int;
            return true;
        }
        const bool reads_itself = attempt([&] { return is_variable(number); });
        if (!is_one()) return false;
        const std::uint16_t* computed =
            reads_itself ? take(op_add_long, op_sub_long) : take(op_addassign_long, op_subassign_long);
        goes_down = computed && (*computed == op_sub_long || *computed == op_subassign_long);
        return computed && (!reads_itself || take(op_assign_long));
    }

    // ---- arrays

    // Reads a subscript: the loop's counter, and what is added to it or subtracted.
    bool from_counter(subscript& found) {
        if (!is_variable(loop_.counter)) return false;
        const bool is_apart = attempt([&] {
            const std::uint16_t* sign = number(found.by) ? take(op_add_long, op_sub_long) : nullptr;
            found.is_subtracted = sign && *sign == op_sub_long;
            return sign;
        });
        if (!is_apart) found.by = {loop_number::constant, 0};
        return true;
    }
    bool behind_last(const named_array& of) {
        named_array found;
        return whole(found) && take(op_upperbound) && found == of && is_one() && take(op_add_long);
    }
    bool of_target(const named_array& target, subscript& found) {
        if (found.is == subscript::counted) return is_variable(found.by);
        if (attempt([&] { return from_counter(found); })) return true;
        if (attempt([&] { return behind_last(target); })) return found.is = subscript::next, true;
        found.is = subscript::counted_later;
        return variable(found.by);
    }

    // ---- the loop

    // Reads the limit of the loop: a number, or the bound of an array, perhaps minus 1.
    bool limit() {
        loop_.has_bound = attempt([this] { return whole(loop_.bounded) && take(op_upperbound); });
        if (!loop_.has_bound) return number(loop_.limit);
        const bool is_less = attempt([this] { return is_one() && take(op_sub_long); });
        loop_.limit = {loop_number::constant, is_less ? -1 : 0};
        return true;
    }
    // Reads the test of the loop, and returns the jump out of it.
    const std::uint16_t* head() {
        const std::uint16_t* test = variable(loop_.counter) && limit()
                                        ? take(op_le_long, op_lt_long, op_ge_long, op_gt_long)
                                        : nullptr;
        if (!test) return nullptr;
        loop_.go_down = *test == op_ge_long || *test == op_gt_long;
        loop_.ends_before_limit = *test == op_gt_long || *test == op_lt_long;
        return take(op_jumpfalse);
    }
    // Reads a test that lets one round do nothing, and returns where that round goes on.
    std::uint32_t exception() {
        const bool compares = is_variable(loop_.counter) && number(loop_.passed_by);
        const std::uint16_t* test = compares ? take(op_ne_long, op_eq_long) : nullptr;
        const std::uint16_t* jump = test ? take(op_jumpfalse) : nullptr;
        if (jump && *test == op_eq_long) {
            const std::uint16_t* next = take(op_jump);
            jump = next && jumps_to(jump, at_) ? next : nullptr;
        }
        return jump ? jump[1] / 2u : 0;
    }
    bool body() {
        std::uint32_t skips_to = 0;
        if (!attempt([&] { return skips_to = exception(); })) loop_.passed_by = {};
        while (loop_.count < item_loop::most &&
               attempt([this] { return assignment(loop_.each[loop_.count]); }))
            ++loop_.count;
        if (!loop_.count || (skips_to && skips_to != at_)) return false;
        const std::span all(loop_.each, loop_.count);
        return std::ranges::all_of(all,
                                   [this](const item_loop::assignment& each) { return is_simple(each); });
    }
    bool assignment(item_loop::assignment& made) {
        made = {};
        if (attempt([&] { return increases(made.to.by); })) made.to.is = subscript::counted;
        return place(made.target) && of_target(made.target, made.to) && take_position() &&
               take(op_index_lv, op_dot_fld_update_index_rp) && whole(made.source) &&
               from_counter(made.from) && take_position() && take_value() && take_assignment() &&
               (made.to.is != subscript::counted_later || is_increased(made.to.by));
    }
    bool increases(loop_number& number) {
        bool goes_down;
        return step(number, goes_down) && !goes_down;
    }
    bool is_increased(const loop_number& wanted) {
        loop_number found;
        return increases(found) && found == wanted;
    }
    const std::uint16_t* take_position() {
        return take(op_calc_unbounded_array_bound, op_calc_simple_array_bound);
    }
    const std::uint16_t* take_value() {
        return take(op_index_err_chk, op_index_err_chk_dbl, op_index_err_chk_longlong, op_index_err_chk_dec,
                    op_index_err_chk_any);
    }
    bool take_assignment() {
        take(op_copy_lvalue_string, op_copy_lvalue_date, op_copy_lvalue_time, op_copy_lvalue_datetime,
             op_copy_structure_instance);
        if (at_ >= count_ || opcode_details[words_[at_]].family != opcode_family::assignment) return false;
        return take_any();
    }
    // Whether no round changes what the loop compares or computes with. A target with a counter of its own
    // must be the only one, in a loop that counts up.
    bool is_simple(const item_loop::assignment& each) const {
        const bool is_distance = each.to.is == subscript::counter;
        const auto stays = [&](const loop_number& number) {
            const bool is_counted = each.to.is_counted() && number.value == each.to.by.value;
            return !number.reads_variable() || (number.value != loop_.counter.value && !is_counted);
        };
        return stays(loop_.limit) && stays(loop_.passed_by) && stays(each.from.by) &&
               (is_distance ? stays(each.to.by)
                            : loop_.count == 1 && !loop_.go_down && each.to.by.value != loop_.counter.value);
    }

    // Skips the test that keeps a short counter within its type.
    void skip_range_test() {
        attempt([this] {
            loop_number last;
            return is_variable(loop_.counter) && constant(last) && take(op_le_long, op_ge_long) &&
                   jumps_to(take(op_jumpfalse), end_);
        });
    }

    void find_replacement() {
        const auto& [target, source, to, from] = loop_.each[0];
        if (loop_.count > 1 || target.lies_in != array_source::slot || !assigns_to(source)) return;
        const std::uint16_t* value = take(op_push_local_var);
        if (!value || value[1] != target.variable || !take(op_copy_array_instance) || !take(op_assign_array))
            return;
        loop_.behind = at_;
    }
    bool assigns_to(const named_array& wanted) {
        if (wanted.lies_in != array_source::field) {
            const std::uint16_t* pushed = take(
                wanted.lies_in == array_source::referent ? op_push_local_argref_lv : op_push_local_var_lv);
            return pushed && pushed[1] == wanted.variable;
        }
        named_array found;
        return place(found) && found == wanted && take(op_dot_lv);
    }

    std::uint32_t end_ = 0;
    item_loop& loop_;
};

}  // namespace

std::shared_ptr<item_loop> read_item_loop(const ob_pcode_blk& code, std::uint32_t at) {
    item_loop loop;
    return loop_reader(code, at, loop).read() ? std::make_shared<item_loop>(loop) : nullptr;
}

}  // namespace engine
