#include "itemloops.h"

#include "../../operands.h"

namespace engine {

namespace {

// Recognises the p-code of the loop, one expected instruction after the other.
class loop_reader {
  public:
    loop_reader(const ob_pcode_blk& code, std::uint32_t start, item_loop& loop)
        : words_(code.code), count_(code.code_bytes / 2), at_(start), loop_(loop) {}

    bool read() {
        const std::uint32_t start = at_;
        const std::uint16_t* out = head();
        if (!out || !assignment()) return false;
        const std::uint32_t end = out[1] / 2u;
        skip_range_test(end);
        loop_.end_of_round = at_;
        loop_number changed;
        bool goes_down;
        return step(changed, goes_down) && changed == loop_.counter && goes_down == loop_.go_down &&
               jumps_to(take(op_jump), start) && at_ == end;
    }

  private:
    // ---- instructions

    // Takes the next instruction if it is one of these, or returns null.
    template <typename... Opcode>
    const std::uint16_t* take(Opcode... opcodes) {
        const bool is_next = at_ < count_ && ((words_[at_] == opcodes) || ...);
        return is_next ? take_any() : nullptr;
    }
    const std::uint16_t* take_any() {
        const std::uint16_t* taken = words_ + at_;
        at_ += 1 + opcode_table[*taken].words;
        return taken;
    }
    // Whether `read` succeeds. If not, the reader goes back to where it was.
    template <typename Read>
    bool attempt(Read&& read) {
        const std::uint32_t before = at_;
        if (read()) return true;
        at_ = before;
        return false;
    }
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

    // Reads an array, or the object and the field that the array lies in.
    bool place(named_array& found) {
        const std::uint16_t* pushed = take(op_push_local_var, op_push_local_argref, op_push_this);
        if (!pushed) return false;
        found = {};
        if (*pushed == op_push_local_argref) found.lies_in = array_source::referent;
        if (*pushed != op_push_this) found.variable = pushed[1];
        const std::uint16_t* field = found.lies_in == array_source::slot ? take(op_push_const_ref) : nullptr;
        if (!field) return *pushed != op_push_this;
        found.lies_in = array_source::field;
        found.reference = wide(field + 1);
        return true;
    }
    bool whole(named_array& found) {
        return place(found) && (found.lies_in != array_source::field || take(op_dot));
    }
    // Reads a subscript: the loop's counter, and what is added to it or subtracted.
    bool subscript(std::int32_t& distance) {
        if (!is_variable(loop_.counter)) return false;
        distance = 0;
        attempt([&] {
            loop_number by;
            const std::uint16_t* sign = constant(by) ? take(op_add_long, op_sub_long) : nullptr;
            if (sign && by.value == 1) distance = *sign == op_add_long ? 1 : -1;
            return distance != 0;
        });
        return take(op_calc_unbounded_array_bound, op_calc_simple_array_bound);
    }

    // ---- the loop

    // Reads the limit of the loop: a number, or the bound of the array, perhaps minus 1.
    bool limit() {
        loop_.has_bound = attempt([this] { return whole(loop_.array) && take(op_upperbound); });
        if (!loop_.has_bound) return constant(loop_.limit) || variable(loop_.limit);
        const bool is_less = attempt([this] { return is_one() && take(op_sub_long); });
        loop_.limit = {loop_number::constant, is_less ? -1 : 0};
        return true;
    }
    // Reads the test of the loop, and returns the jump out of it.
    const std::uint16_t* head() {
        const std::uint16_t* test = variable(loop_.counter) && limit()
                                        ? take(op_le_long, op_lt_long, op_ge_long, op_gt_long)
                                        : nullptr;
        if (!test || loop_.limit == loop_.counter) return nullptr;
        loop_.go_down = *test == op_ge_long || *test == op_gt_long;
        loop_.ends_before_limit = *test == op_gt_long || *test == op_lt_long;
        return take(op_jumpfalse);
    }
    bool assignment() {
        named_array target, source;
        std::int32_t from;
        if (!place(target) || !subscript(loop_.distance) || !take(op_index_lv, op_dot_fld_update_index_rp) ||
            !whole(source) || !subscript(from) ||
            !take(op_index_err_chk, op_index_err_chk_dbl, op_index_err_chk_longlong, op_index_err_chk_dec,
                  op_index_err_chk_any))
            return false;
        take(op_copy_lvalue_string, op_copy_lvalue_date, op_copy_lvalue_time, op_copy_lvalue_datetime,
             op_copy_structure_instance);
        if (at_ >= count_ || opcode_details[words_[at_]].family != opcode_family::assignment) return false;
        take_any();
        if (loop_.has_bound && target != loop_.array) return false;
        static_cast<named_array&>(loop_.array) = target;
        return target == source && from == loop_.distance + (loop_.go_down ? -1 : 1);
    }
    // Skips the test that keeps a short counter within its type.
    void skip_range_test(std::uint32_t end) {
        attempt([&] {
            loop_number last;
            return is_variable(loop_.counter) && constant(last) && take(op_le_long, op_ge_long) &&
                   jumps_to(take(op_jumpfalse), end);
        });
    }

    const std::uint16_t* words_;
    std::uint32_t count_, at_;
    item_loop& loop_;
};

}  // namespace

std::shared_ptr<item_loop> read_item_loop(const ob_pcode_blk& code, std::uint32_t at) {
    item_loop loop;
    return loop_reader(code, at, loop).read() ? std::make_shared<item_loop>(loop) : nullptr;
}

}  // namespace engine
