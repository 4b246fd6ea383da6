/*
 * Finds three assignments that exchange two items of an array by way of a local variable, as in
 * kept = list[i], list[i] = list[j], list[j] = kept, and makes one step of them. The reader goes
 * through the code words with a single cursor and notes the array, both subscripts, the variable
 * and the place behind. The translator then checks types and places, and emits a jump followed by
 * three instructions that carry the operands. When anything differs, it emits nothing here and the
 * assignments are translated as usual.
 */
#include "exchanges.h"

#include "../opcodes.h"
#include "activities.h"
#include "lastuses.h"
#include "translator.h"

namespace engine {

namespace {

class exchange_reader {
  public:
    exchange_reader(const ob_pcode_blk& code, std::uint32_t start)
        : words_(code.code), count_(code.code_bytes / 2), at_(start) {}

    // The cursor doesn't go back after a mismatch, so a reader serves for one attempt.
    bool read() {
        const std::uint16_t* kept = take(op_push_local_var_lv);
        if (!kept || !array(found_.list, false) || !subscript(found_.first) || !is_read_and_assigned())
            return false;
        found_.kept = kept[1];
        return is_target(found_.first) && is_list(false) && subscript(found_.second) &&
               is_read_and_assigned() && is_target(found_.second) && is_kept_assigned();
    }
    const item_exchange& found() const { return found_; }

  private:
    // The instruction, when it is the next one.
    template <typename... Opcode>
    const std::uint16_t* take(Opcode... opcodes) {
        if (at_ >= count_ || ((words_[at_] != opcodes) && ...)) return nullptr;
        const std::uint16_t* taken = words_ + at_;
        at_ += 1 + opcode_table[*taken].words;
        return taken;
    }
    static std::int32_t wide_at(const std::uint16_t* words) {
        return static_cast<std::int32_t>(words[0] | std::uint32_t{words[1]} << 16);
    }

    bool array(item_exchange::array& read, bool is_target) {
        const std::uint16_t* pushed = take(op_push_local_var, op_push_local_argref, op_push_this);
        if (!pushed) return false;
        read = {*pushed == op_push_local_argref ? array_source::referent : array_source::slot};
        if (*pushed != op_push_this) return read.variable = pushed[1], true;
        const std::uint16_t* field = take(op_push_const_ref);
        if (!field) return false;
        read = {array_source::own_field, no_index, static_cast<std::uint32_t>(wide_at(field + 1))};
        // The value of a field is fetched with op_dot. A target has its subscript first, and
        // is_target takes the opcode behind it.
        return is_target || take(op_dot);
    }
    bool subscript(item_exchange::subscript& read) {
        read = {};
        const std::uint16_t* variable = take(op_push_local_var);
        if (variable) {
            read.variable = variable[1];
            read.is_int = take(op_cnv_int_to_long);
        }
        const std::uint16_t* constant = take(op_push_const_long);
        if (constant) read.distance = wide_at(constant + 1);
        const std::uint16_t* sign = variable && constant ? take(op_add_long, op_sub_long) : nullptr;
        if (sign && *sign == op_sub_long) read.distance = -read.distance;
        // Accepts i, i + 2, i - 2 and 2. For i - 2 the distance is -2; a variable and a constant
        // without a sign between them are refused.
        return (variable ? !constant || sign : constant != nullptr) && take(op_calc_unbounded_array_bound);
    }
    bool is_list(bool is_target) {
        item_exchange::array read;
        return array(read, is_target) && read == found_.list;
    }
    bool is_target(const item_exchange::subscript& wanted) {
        item_exchange::subscript read;
        return is_list(true) && subscript(read) && read == wanted &&
               take(op_index_lv, op_dot_fld_update_index_rp);
    }
    bool is_read_and_assigned() { return take(op_index_err_chk) && is_assigned(); }
    bool is_kept_assigned() {
        const std::uint16_t* value = take(op_push_local_var);
        const bool is_kept = value && value[1] == found_.kept && is_assigned();
        // Set even when the last assignment doesn't match, but handed out only after read has
        // succeeded.
        found_.behind = at_;
        return is_kept;
    }
    // Structures are copied, objects not.
    bool is_assigned() {
        take(op_copy_structure_instance);
        return take(op_assign_obinst);
    }

    const std::uint16_t* words_;
    std::uint32_t count_, at_;
    item_exchange found_{};
};

}  // namespace

std::optional<item_exchange> find_item_exchange(const ob_pcode_blk& code, std::uint32_t at) {
    exchange_reader reader(code, at);
    return reader.read() ? std::optional(reader.found()) : std::nullopt;
}

// The assignment that begins here may be the first of three.
void translator::exchange_items() {
    // Values still on the stack would belong to an expression that has begun, so the stack has to
    // be empty.
    if (!stack_.empty() || session_->development_env || is_told(session_, activity::line)) return;
    const std::optional<item_exchange> found = find_item_exchange(*out_.code, at_);
    if (!found) return;
    const auto is_number = [this](const item_exchange::subscript& each) {
        return each.variable == no_index ||
               variables_[each.variable].type == (each.is_int ? type_int : type_long);
    };
    std::int32_t list = found->list.variable == no_index ? 0 : place_of(found->list.variable);
    if (found->list.from == array_source::own_field) {
        operand self;
        self.is = operand_note::self;
        const access field = field_to_assign(self, field_number(out_, found->list.reference));
        // Only a field that is reached as an own field has a place that the step can use.
        if (field.steps != &steps_of(place_kind::own_field)) return;
        list = field.b;
    }
    // The last reason to refuse: from here on instructions are emitted.
    if (!is_number(found->first) || !is_number(found->second)) return;
    note_ = note_stack();
    // The jump leads behind the third assignment. The reading position stays at the first, so the
    // three are not left out of the translation.
    emit_jump(find_exchange(found->list.from), list, 0, 0, found->behind);
    for (const item_exchange::subscript& each : {found->first, found->second})
        emit(nullptr, each.variable == no_index ? 0 : place_of(each.variable), each.is_int, each.distance);
    // The variable has to get its value if someone can still read it: it is a parameter, it is
    // shared, or it is used again behind the exchange.
    const bool is_needed = found->kept < out_.parameters || variables_[found->kept].shared ||
                           !is_last_use(*out_.code, found->behind, found->kept);
    emit(nullptr, place_of(found->kept), is_needed);
}

}  // namespace engine
