#include "lending.h"

#include "../../operands.h"
#include "../calls/calltargets.h"
#include "../steps/momentsteps.h"
#include "../steps/objectsteps.h"
#include "../steps/steps.h"
#include "../steps/transfersteps.h"
#include "objmgr/plainvalues.h"
#include "objmgr/prototypes.h"
#include "systemtypes/functions.h"
#include "values/arrays.h"

namespace engine {

namespace {

// Arguments of parameters beyond this number are always copied.
constexpr std::int32_t most_lent = 64;

// Looks through the p-code of a routine for what it changes.
class change_finder {
  public:
    change_finder(COB_THIS* session, const rt_translation& routine, const code_shape& shape)
        : session_(session), routine_(routine), shape_(shape), operands_(shape.deepest + 1) {
        for (std::uint32_t i = 0; i < std::min<std::uint32_t>(routine.variable_count, most_lent); ++i) {
            const value_record& declared = routine.routine->locals.entry(i)->value;
            if (is_class_type(declared.type) && !(declared.flags & value_flag::autoinstantiated))
                holders_ |= bit(i);
        }
    }

    lendable find() {
        const std::uint16_t *begin = routine_.code->code, *end = begin + routine_.code->code_bytes / 2;
        for (const std::uint16_t* words = begin; words < end; words = next_) {
            next_ = words + 1 + opcode_table[*words].words;
            depth_ = shape_.depth[static_cast<std::size_t>(words - begin)];
            if (depth_ == code_shape::unreachable) continue;
            if (!look_at(words)) return {};
            note_operands(words);
        }
        return {~changed_, 0, touches_others_};
    }

  private:
    struct operand {
        const std::uint16_t* maker = nullptr;
        std::uint64_t part_of = 0;  // variables that the operand may be a part of, as bits
    };

    static std::uint64_t bit(std::uint32_t variable) {
        return variable < most_lent ? std::uint64_t{1} << variable : 0;
    }

    operand* operand_at(std::int32_t from_top) {
        const std::int32_t level = depth_ - from_top;
        return level >= 0 && level < std::ssize(operands_) ? &operands_[static_cast<std::size_t>(level)]
                                                           : nullptr;
    }
    std::uint64_t parts_taken(std::int32_t count) {
        std::uint64_t all = 0;
        for (; count > 0; --count)
            if (const operand* taken = operand_at(count)) all |= taken->part_of;
        return all;
    }

    void note_operands(const std::uint16_t* words) {
        if (*words == op_copy_array_instance || *words == op_copy_structure_instance) return;
        const auto taken = static_cast<std::int32_t>(operands_taken(words));
        // What an object refers to is no part of the variable that holds the object.
        const std::uint64_t part_of = *words == op_push_local_var ? bit(words[1])
                                      : opcode_details[*words].family == opcode_family::call
                                          ? 0
                                          : parts_taken(taken) & ~holders_;
        for (std::int32_t i = taken; i > -real_effect(words); --i)
            if (operand* made = operand_at(i)) *made = {words, part_of};
    }

    // Notes that a part of the operand is written to.
    void change_part(std::int32_t from_top) {
        const operand* whole = operand_at(from_top);
        if (whole) changed_ |= whole->part_of;
        touches_others_ |= !whole || !whole->maker || !owns_parts(whole->maker);
    }
    bool owns_parts(const std::uint16_t* maker) const {
        if (*maker != op_push_local_var) return false;
        const value_record& declared = routine_.routine->locals.entry(maker[1])->value;
        return (declared.is_array() || declared.flags & value_flag::autoinstantiated) &&
               !declared.reference_mode();
    }

    bool only_computes(const std::uint16_t* push) const {
        const std::uint16_t* call = next_;
        if (push[2] != system_type::systemfunctions::id || call[3]) return false;
        const call_target* called = find_system_function(session_, call[1], call[2]);
        return called && called->routine.prototype().only_computes();
    }

    // Whether the opcode may lead to changes of data that the routine didn't make, also by running scripts.
    static bool reaches_others(std::uint16_t opcode) {
        switch (opcode) {
            case op_eventcall:
            case op_push_shared_var_lv:
            case op_push_shared_var_rp:
            case op_push_local_globref_lv:
            case op_push_local_globref_rp:
            case op_push_local_argref_lv:
            case op_push_local_argref_rp:
            case op_push_shared_globref_lv:
            case op_push_shared_globref_rp:
            case op_create:
            case op_create_ext_obj: return true;
            default: return false;
        }
    }

    // Notes what the opcode changes. False when that isn't known.
    bool look_at(const std::uint16_t* words) {
        if (reaches_others(*words)) return touches_others_ = true;
        switch (*words) {
            case op_push_local_var_lv:
            case op_push_local_var_rp: changed_ |= bit(words[1]); return true;
            // A value that is returned or assigned must be the routine's own.
            case op_push_local_var:
                if (is_handed_on()) changed_ |= bit(words[1]);
                return true;
            case op_index_lv:
            case op_dot_lv: change_part(2); return true;
            case op_push_func_class: touches_others_ |= !only_computes(words); return true;
            case op_class_call:
            case op_class_call_double:
            case op_class_call_dec:
            case op_class_call_longlong:
            case op_class_call_any:
            case op_noop: return true;
            // The object may be a structure that is used like a value.
            case op_dotfunccall:
            case op_dotfunccall_double:
            case op_dotfunccall_dec:
            case op_dotfunccall_longlong:
            case op_dotfunccall_any: change_part(words[3] + 1); return touches_others_ = true;
            case op_index_rp:
            case op_dot_fld_update_index_rp:
            case op_destroy:
                changed_ |= parts_taken(static_cast<std::int32_t>(operands_taken(words)));
                return touches_others_ = true;
            case op_create_using:
            case op_halt:
            case op_breakpoint:
            case op_assign_ancestor: return false;
            default: break;
        }
        const opcode_family family = opcode_details[*words].family;
        return family != opcode_family::sql && family != opcode_family::call && family != opcode_family::none;
    }

    // Whether the value is returned, or assigned to a variable, which may take the array itself.
    bool is_handed_on() const {
        const std::uint16_t* words = next_;
        while (*words == op_copy_array_instance || *words == op_copy_lvalue_string)
            words += 1 + opcode_table[*words].words;
        return *words == op_store_return_val || *words == op_assign_array;
    }

    COB_THIS* session_;
    const rt_translation& routine_;
    const code_shape& shape_;
    std::vector<operand> operands_;
    std::uint64_t holders_ = 0;  // variables with an object, or an array of them
    const std::uint16_t* next_ = nullptr;
    std::int32_t depth_ = 0;
    std::uint64_t changed_ = 0;
    bool touches_others_ = false;
};

}  // namespace

std::uint64_t read_only_parameters(COB_THIS* session, const rt_translation& routine) {
    ob_group* group = routine.group;
    const ob_class_entry* record = ob_get_class_entry(session, &group, routine.class_id);
    const std::uint16_t prototype = routine.routine->header->key;
    if (!record || !record->prototypes || prototype >= record->ext->prototype_count) return ~std::uint64_t{0};
    const ob_prototype& declared = record->prototypes[prototype];
    const ob_prototype_argument* arguments = objmgr::arguments_of(group, declared);
    std::uint64_t found = 0;
    for (std::uint32_t i = 0; i < std::min<std::uint32_t>(declared.argument_count(), most_lent); ++i)
        if (arguments[i].mode() == pass_readonly) found |= std::uint64_t{1} << i;
    return found;
}

// Whether a parameter that is declared as a reference may stand for an item of the array, or for a part of a
// structure there.
static bool may_refer_to_item(const value_record& reference, const value_record& array) {
    if (!reference.is_packet()) return false;
    return (is_class_type(array.type) && array.flags & value_flag::autoinstantiated) ||
           (!reference.is_array() && (reference.type == array.type || reference.type == type_any ||
                                      (is_class_type(reference.type) && is_class_type(array.type))));
}

lendable lendable_parameters(COB_THIS* session, const rt_translation& routine, const code_shape& shape) {
    const auto declared_as = [&](std::uint32_t i) -> const value_record& {
        return routine.routine->locals.entry(i)->value;
    };
    const auto is_copied = [&](std::uint32_t i) {
        const value_record& declared = declared_as(i);
        return !declared.reference_mode() && values::ends_unseen(session, routine.group, declared) &&
               (declared.is_array() || declared.type == type_string || is_moment(declared.type) ||
                declared.is_any() || declared.flags & value_flag::autoinstantiated);
    };
    std::uint64_t copied = 0;
    for (std::uint32_t i = 0; i < std::min<std::uint32_t>(routine.parameters, most_lent); ++i)
        if (is_copied(i)) copied |= std::uint64_t{1} << i;
    if (!copied) return {};
    lendable found = change_finder(session, routine, shape).find();
    found.parameters &= copied;
    const auto is_referred_to = [&](std::uint32_t i) {
        for (std::uint32_t k = 0; k < routine.parameters; ++k)
            if (may_refer_to_item(declared_as(k), declared_as(i))) return true;
        return false;
    };
    for (std::uint32_t i = 0; i < std::min<std::uint32_t>(routine.parameters, most_lent); ++i)
        if (found.parameters >> i & 1 && declared_as(i).is_array() && !is_referred_to(i))
            found.borrowers |= std::uint64_t{1} << i;
    return found;
}

namespace {

// Whether the instruction copies a text, or a date or time, which is lent in the same way.
bool is_text_copier(const rt_instruction& each) {
    return each.bits == bits_of(join_texts) || each.bits == bits_of(copy_moment) ||
           each.bits == bits_of(lend_text);
}
// Returns the step that copies. c is 1 for a text, or the type of a moment.
step* copier_of(const rt_instruction& text_copier) {
    return is_moment(static_cast<std::uint16_t>(text_copier.c)) ? copy_moment : join_texts;
}
static_assert(!is_moment(1));
// Gives the instruction this step, also where machine code has taken the step's place.
void run(rt_instruction& text_copier, step* its_step) {
    text_copier.run = its_step;
    text_copier.bits = bits_of(its_step);
}

// Whether the instruction copies an argument, as the opcode `copying` does. Its `bits` have the address of
// that opcode in the p-code, also when machine code has taken the place of its step.
bool is_copier(const rt_translation& caller, const rt_instruction& each, opcode copying) {
    const auto begin = bits_of(caller.code->code);
    return each.bits >= begin && each.bits < begin + caller.code->code_bytes &&
           *reinterpret_cast<const std::uint16_t*>(each.bits) == copying;
}

struct copied_argument {
    rt_instruction& copier;
    std::int32_t place;
    bool is_own;  // a copy of the caller's own variable
    bool is_array;
    bool loses_bounds;
};

// Calls `use` with each argument that is copied for the call.
template <typename Use>
void for_each_copied(const rt_translation& caller, const rt_instruction* call, Use&& use) {
    for (auto* each = const_cast<rt_instruction*>(call); --each > caller.instructions.data();) {
        if (each + std::abs(each->b) != call) continue;
        const bool is_text = is_text_copier(*each),
                   is_array = is_copier(caller, *each, op_copy_array_instance),
                   loses_bounds = is_copier(caller, *each, op_transform_bounded_to_unbounded);
        if (is_text || is_array || loses_bounds || is_copier(caller, *each, op_copy_structure_instance))
            use(copied_argument{*each, is_text ? each->a : each->c, each->b < 0, is_array, loses_bounds});
    }
}

}  // namespace

// Whether the value may contain structures.
static bool may_have_parts(const value_record& value) {
    using contents = OB_RUNTIME_CLASS::contents;
    if (value.is_array()) return true;
    const OB_RUNTIME_CLASS* its_class = class_of(value);
    return its_class && its_class->holds == contents::anything;
}

void lend_arguments(frame* caller, const rt_instruction* call, std::int32_t first_argument,
                    const rt_translation& routine, const OB_OBJECT* object) {
    const lendable& lends = routine.lends;
    if (!lends.parameters) return;
    // The object may be a structure in the same variable that is passed to its function.
    const bool is_structure = object && object->runtime_class->record->header->is_autoinstantiated();
    for_each_copied(*caller->translated, call, [&](const copied_argument& each) {
        const std::int32_t argument = (each.place - first_argument) / std::int32_t{sizeof(expr_stack_slot)};
        if (argument >= most_lent || ~lends.parameters >> argument & 1) return;
        if (each.loses_bounds) {
            if (!lends.touches_others) each.copier.a = lent;
            return;
        }
        const value_record& declared =
            routine.routine->locals.entry(static_cast<std::uint32_t>(argument))->value;
        if (declared.is_any() && !is_text_copier(each.copier)) return;
        if (lends.touches_others && !is_text_copier(each.copier) &&
            !(each.is_own && !(is_structure && may_have_parts(slot(caller, each.place).value)))) {
            if (each.is_array && !is_structure && lends.borrowers >> argument & 1) each.copier.a = borrowed;
            return;
        }
        if (is_text_copier(each.copier))
            run(each.copier, lend_text);
        else
            each.copier.a = lent;
    });
}

// Gives an array items of its own, since the routine that gets it may change them.
static void own_items(COB_THIS* session, const value_record& argument) {
    auto* array = argument.is_array() ? argument.pointer<ob_array>() : nullptr;
    if (array && array->is_borrowing() && !values::end_lending(*array->partner))
        rt_error(session, error::out_of_memory);
}

static void own_shown_items(COB_THIS* session, value_record& argument) {
    auto* shown = argument.is_array() ? argument.pointer<ob_array>() : nullptr;
    if (!shown || shown->owns_items) return;
    if (ob_array* copy = values::to_unbounded(session, shown, shown->item_type)) {
        argument.set_pointer(copy);
        ob_free_array(session, shown);
    }
}

void take_back_arguments(COB_THIS* session, frame* at, const rt_instruction* call) {
    for_each_copied(*at->translated, call, [&](const copied_argument& each) {
        if (each.is_array && each.copier.a == borrowed) {
            each.copier.a = 0;
            return own_items(session, slot(at, each.place).value);
        }
        if (each.copier.bits != bits_of(lend_text) && each.copier.a != lent) return;
        if (is_text_copier(each.copier))
            run(each.copier, copier_of(each.copier));
        else
            each.copier.a = 0;
        if (each.loses_bounds)
            own_shown_items(session, slot(at, each.place).value);
        else
            copy_operand(session, slot(at, each.place));
    });
}

// Returns null when the operand owns its array, which needs no copy then.
static ob_array* array_to_copy(const expr_stack_slot& given) {
    return given.value.is_array() && !(given.flags & expr_stack_slot::owns_value)
               ? given.value.pointer<ob_array>()
               : nullptr;
}
static void put_copy(expr_stack_slot& given, ob_array* copy) {
    given.value.set_pointer(copy);
    given.value.flags &= ~value_flag::reference_mode;
    objmgr::own(given);
}

position copy_array(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (ip->a == lent) NEXT(ip + 1, at);
    expr_stack_slot& given = slot(at, ip->c);
    ob_array* array = array_to_copy(given);
    ob_array* copy = array && ip->a == borrowed ? values::lend_items(session, *array) : nullptr;
    if (array && !copy && values::is_copied_plainly(*array)) copy = values::copy_plain_array(session, *array);
    if (!copy) return run_handler(session, ip, at);
    put_copy(given, copy);
    NEXT(ip + 1, at);
}

// Whether items keep their type: no descendant, and from the same group, since each numbers its own types.
static bool keeps_type(const ob_array& array, std::uint16_t wanted, frame* at) {
    return array.item_type == wanted &&
           (!is_class_type(wanted) || array.item_group == translation_of(at)->group->id);
}

// Returns the array without bounds, or null when copying cells is not enough.
static ob_array* without_bounds(COB_THIS* session, ob_array& array, bool is_lent) {
    if (!is_lent && !values::is_copied_plainly(array)) return nullptr;
    ob_array* shown = values::show_unbounded(session, array);
    if (!shown || is_lent) return shown;
    ob_array* copy = values::copy_plain_array(session, *shown);
    ob_narray_free(session, shown);
    return copy;
}

position drop_bounds(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& given = slot(at, ip->c);
    ob_array* array = given.value.is_null() ? nullptr : array_to_copy(given);
    ob_array* unbounded = array && keeps_type(*array, ip->words[1], at)
                              ? without_bounds(session, *array, ip->a == lent)
                              : nullptr;
    if (!unbounded) return run_handler(session, ip, at);
    put_copy(given, unbounded);
    NEXT(ip + 1, at);
}

position lend_text(COB_THIS* session, const rt_instruction* ip, frame* at) {
    share_variable(slot(at, ip->a), slot(at, ip[1].a));
    NEXT(ip + 2, at);
}

}  // namespace engine
