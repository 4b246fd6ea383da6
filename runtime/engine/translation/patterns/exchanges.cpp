#include "exchanges.h"

namespace engine {

namespace {

class exchange_reader : code_reader {
  public:
    exchange_reader(const ob_pcode_blk& code, std::uint32_t start) : code_reader(code, start) {}

    bool read() {
        const std::uint16_t* kept = take(op_push_local_var_lv);
        if (!kept || !whole(found_.list) || !subscript(found_.first) || !is_read_and_assigned() ||
            (found_.list.lies_in == array_source::field && found_.list.variable != no_index))
            return false;
        found_.kept = kept[1];
        named_array list;
        return is_target(found_.first) && whole(list) && list == found_.list && subscript(found_.second) &&
               is_read_and_assigned() && is_target(found_.second) && is_kept_assigned();
    }
    const item_exchange& found() const { return found_; }

  private:
    bool subscript(item_exchange::subscript& read) {
        read = {};
        const std::uint16_t* variable = take(op_push_local_var);
        if (variable) {
            read.variable = variable[1];
            read.is_int = take(op_cnv_int_to_long);
        }
        const std::uint16_t* constant = take(op_push_const_long);
        if (constant) read.distance = wide(constant + 1);
        const std::uint16_t* sign = variable && constant ? take(op_add_long, op_sub_long) : nullptr;
        if (sign && *sign == op_sub_long) read.distance = 0 - read.distance;
        return (variable ? !constant || sign : constant != nullptr) && take(op_calc_unbounded_array_bound);
    }
    bool is_target(const item_exchange::subscript& wanted) {
        named_array list;
        item_exchange::subscript read;
        return place(list) && list == found_.list && subscript(read) && read == wanted &&
               take(op_index_lv, op_dot_fld_update_index_rp);
    }
    bool is_read_and_assigned() { return take(op_index_err_chk) && is_assigned(); }
    bool is_kept_assigned() {
        const std::uint16_t* value = take(op_push_local_var);
        const bool is_kept = value && value[1] == found_.kept && is_assigned();
        found_.behind = at_;
        return is_kept;
    }
    // Structures and texts are copied, objects not.
    bool is_assigned() {
        take(op_copy_structure_instance, op_copy_lvalue_string);
        return take(op_assign_obinst, op_assign_string);
    }

    item_exchange found_{};
};

}  // namespace

std::optional<item_exchange> find_item_exchange(const ob_pcode_blk& code, std::uint32_t at) {
    exchange_reader reader(code, at);
    return reader.read() ? std::optional(reader.found()) : std::nullopt;
}

}  // namespace engine
