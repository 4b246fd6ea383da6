// Checks the arguments of a call against the prototype, and converts those of calls by name.
//
// The compiler has already converted the arguments of all other calls, so only their passing modes are
// checked. The arguments lie in the topmost operands and change there.
#include "engine/engine.h"
#include "objects/objectparts.h"
#include "objmgr/calls.h"
#include "objmgr/variables.h"
#include "types/routineplace.h"
#include "values/any.h"
#include "values/arrays.h"
#include "values/assign.h"
#include "values/convert.h"
#include "values/numbers.h"

using namespace objmgr;

namespace {

bool shares_data(const expr_stack_slot& slot) {
    return !(slot.flags & expr_stack_slot::owns_value) && has_data(slot.value);
}
void lend(expr_stack_slot& slot) {
    if (shares_data(slot)) slot.value.flags |= value_flag::read_only;
}

// Whether an argument is passed as the mode wants. For calls that were compiled against the prototype.
bool is_passed_right(expr_stack_slot& slot, pass_mode mode) {
    switch (mode) {
        case pass_reference: return slot.value.is_packet();
        case pass_variable: return true;
        case pass_readonly: lend(slot); [[fallthrough]];
        default: return !slot.value.is_packet();
    }
}

struct parameter {
    ob_group* group;
    std::uint16_t type;
    bool is_array;
    pass_mode mode;
    const ob_arraydef* bounds;  // null for an unbounded array
};

bool same_bounds(const ob_array& array, const ob_arraydef* bounds) {
    if (!bounds) return array.is_unbounded();
    if (array.is_unbounded() || array.dimensions != bounds->dimensions()) return false;
    for (unsigned i = 0; i < array.dimensions; ++i)
        if (array.bounds()[i].lower != bounds->bounds[i].lower ||
            array.bounds()[i].upper != bounds->bounds[i].upper)
            return false;
    return true;
}

class converter {
  public:
    converter(COB_THIS* session, expr_stack_slot& slot, const parameter& wanted)
        : session_(session), slot_(slot), wanted_(wanted) {}

    bool run() {
        if (wanted_.mode == pass_reference)
            return slot_.value.is_packet() && (is_same(referenced()) || are_both_any(referenced()));
        bool is_lent = slot_.value.reference_mode() != 0;
        if (slot_.value.is_packet()) {
            const value_record* variable = referenced();
            if (!variable) return false;
            fetch(*variable);
        }
        if (is_lent && wanted_.mode != pass_readonly) copy_structure();
        return fit();
    }

  private:
    const value_record* referenced() const {
        return packet_target(session_, *slot_.value.pointer<ot_refpak>());
    }

    // Replaces a reference packet by the value of its variable, which lends the data. The value of a field is
    // copied, since the packet may be the last to hold the field's object.
    void fetch(const value_record& variable) {
        expr_stack_slot packet = slot_;
        const bool is_field = packet.value.pointer<ot_refpak>()->kind != refpak_variable;
        slot_.group_id = packet.value.pointer<ot_refpak>()->class_group;
        slot_.flags = 0;
        slot_.value = variable;
        slot_.value.flags &= ~(value_flag::reference_mode | value_flag::declared);
        if (values::is_number_in_cell(slot_.value)) {
            numbers::visit(variable.type, [&](auto type) {
                numbers::put<type>(slot_, numbers::get<type>(session_, variable), variable.is_null());
                return 0;
            });
        } else if (variable.bits && holds_object(slot_.value)) {
            ++variable.pointer<OB_OBJECT>()->on_stack.operands;
        } else if (variable.kind() == storage_kind::constant || (is_field && has_data(variable))) {
            ot_duplicate_any(session_, &slot_.value);
            own(slot_);
        }
        if (packet.flags & expr_stack_slot::owns_packet) rtReferenceArgFree(session_, &packet.value);
    }

    // The routine may change a structure that is passed by value, so it gets a copy.
    void copy_structure() {
        if (!holds_object(slot_.value) || !(slot_.value.flags & value_flag::autoinstantiated)) return;
        expr_stack_slot original = slot_;
        ot_dup_value_data(session_, slot_.group_id, &slot_.value, 0, 1, 1);
        release_operand(session_, original);
    }

    bool is_same(const value_record* value) const {
        if (!value || value->is_array() != wanted_.is_array) return false;
        std::uint16_t type, group_id;
        std::uint32_t is_array;
        ob_get_arg_lvalue_info(session_, &slot_.value, slot_.group_id, &group_id, &type, &is_array);
        return ot_types_match(session_, wanted_.group, wanted_.type, find_group(session_, group_id), type) &&
               (!wanted_.is_array || !value->bits ||
                same_bounds(*value->pointer<ob_array>(), wanted_.bounds));
    }

    bool are_both_any(const value_record* variable) const {
        return variable && variable->flags & value_flag::takes_any && wanted_.type == type_any &&
               !wanted_.is_array;
    }

    // Gives the operand the type and the shape of the parameter.
    bool fit() {
        value_record& value = slot_.value;
        if (wanted_.type == type_any) values::name_enumeration(session_, value, slot_.group_id);
        if (value.type == wanted_.type && !is_class_type(value.type) && !value.is_array() &&
            !wanted_.is_array)
            return true;
        // A value of type any that was never set fits no array and no class.
        if (value.is_any() && !value.is_null() && (wanted_.is_array || is_class_type(wanted_.type)))
            return false;
        if (value.is_null() || wanted_.type == type_any || is_same(&value)) return is_assignable();
        if (!is_assignable()) return false;
        if (value.is_array() && wanted_.is_array) return convert_array();
        if (wanted_.is_array) return replace(ot_cnv_string_to_chararray);
        if (value.is_array()) return replace(ot_cnv_chararray_to_string);
        if (wanted_.type == value.type || is_class_type(wanted_.type)) return true;
        if (ot_type_attr(wanted_.type) == 1) {
            numbers::visit(wanted_.type, [this](auto type) {
                numbers::put<type>(slot_, numbers::read<numbers::number<type>>(session_, slot_.value));
                return 0;
            });
            return true;
        }
        ot_conversion conversion = values::find_conversion(value.type, wanted_.type);
        return conversion && replace(conversion);
    }

    bool is_assignable() const {
        std::uint16_t type, group_id;
        std::uint32_t is_array;
        std::int32_t relation;
        ob_get_arg_lvalue_info(session_, &slot_.value, slot_.group_id, &group_id, &type, &is_array);
        return ot_check_types(session_, wanted_.group, wanted_.type, wanted_.is_array,
                              find_group(session_, group_id), type, is_array, &relation) == 0;
    }

    // Replaces the value by the converted one, which the operand owns, and frees the old one.
    template <typename Conversion>
    bool replace(Conversion conversion) {
        expr_stack_slot old = slot_;
        if (!conversion(session_, &slot_.value)) return false;
        slot_.flags = 0;
        own(slot_);
        if (old.flags & expr_stack_slot::owns_value) ot_free_out_node(session_, &old.value);
        return true;
    }

    bool convert_array() {
        return replace([this](COB_THIS* session, value_record* record) {
            // Class numbers of items are looked up in the current group.
            ob_group* caller = std::exchange(session->current_group, wanted_.group);
            ob_array* array = convert(session, record->pointer<ob_array>());
            session->current_group = caller;
            if (!array) return false;
            record->set_pointer(array);
            record->type = wanted_.type;
            record->flags &= ~value_flag::reference_mode;
            return true;
        });
    }
    ob_array* convert(COB_THIS* session, ob_array* array) const {
        if (!wanted_.bounds) return values::to_unbounded(session, array, wanted_.type);
        return values::to_bounded(session, array, wanted_.type, ob_get_array_len(session, wanted_.bounds),
                                  wanted_.bounds->dimensions(), wanted_.bounds->bounds);
    }

    COB_THIS* session_;
    expr_stack_slot& slot_;
    const parameter& wanted_;
};

}  // namespace

bool objmgr::prepare_arguments(COB_THIS* session, const ob_called_routine& routine, std::uint32_t count,
                               bool convert) {
    const ob_prototype& prototype = routine.prototype();
    std::uint32_t parameters = prototype.argument_count();
    const ob_prototype_argument* wanted = arguments_of(routine.group, prototype);
    // A parameter for a list of any length stands last, and the list may be empty.
    std::uint32_t single =
        parameters && wanted[parameters - 1].mode() == pass_variable ? parameters - 1 : parameters;
    if (count < single || (count > single && single == parameters)) return false;
    expr_stack_slot* first = session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (!convert) {
            if (!is_passed_right(first[i], i < parameters ? wanted[i].mode() : pass_value)) return false;
            continue;
        }
        parameter each{routine.group, type_any, false, pass_value, nullptr};
        if (i < single)
            each = {routine.group, wanted[i].type, wanted[i].is_array(), wanted[i].mode(),
                    bounds_of(routine.group, wanted[i])};
        if (!converter(session, first[i], each).run()) return false;
    }
    return true;
}
