#include "lending.h"

#include "../operands.h"
#include "calltargets.h"
#include "objectsteps.h"
#include "prototypes.h"
#include "steps.h"
#include "systemtypes.h"
#include "textsteps.h"
#include "transfersteps.h"

namespace engine {

namespace {

// In a of an instruction that copies: how many may hold a structure that needs no copy.
constexpr std::int32_t lent = INT32_MAX;

// Parameters behind these are always copied.
constexpr std::int32_t most_lent = 64;

// Looks through the p-code of a routine for what it changes.
class change_finder {
  public:
    change_finder(COB_THIS* session, const rt_translation& routine, const code_shape& shape)
        : session_(session), routine_(routine), shape_(shape), makers_(shape.deepest + 1) {}

    // The parameters that stay as they are. None when anything else changes.
    std::uint64_t unchanged() {
        const std::uint16_t *begin = routine_.code->code, *end = begin + routine_.code->code_bytes / 2;
        for (const std::uint16_t* words = begin; words < end; words = next_) {
            next_ = words + 1 + opcode_table[*words].words;
            depth_ = shape_.depth[static_cast<std::size_t>(words - begin)];
            if (depth_ == code_shape::unreachable) continue;
            if (!stays_inside(words)) return 0;
            note_operands(words);
        }
        return ~changed_;
    }

  private:
    void note_operands(const std::uint16_t* words) {
        if (*words == op_copy_array_instance || *words == op_copy_structure_instance) return;
        const auto taken = static_cast<std::int32_t>(operands_taken(words));
        for (std::int32_t i = depth_ - taken; i < depth_ + real_effect(words); ++i)
            if (i >= 0 && i < std::ssize(makers_)) makers_[static_cast<std::size_t>(i)] = words;
    }

    bool change(std::uint32_t variable) {
        if (variable < most_lent) changed_ |= std::uint64_t{1} << variable;
        return true;
    }
    // A part of the value at this operand from the top is written to: it must belong to a variable.
    bool change_part(std::int32_t from_top) {
        const std::int32_t level = depth_ - from_top;
        const std::uint16_t* maker = level < 0 ? nullptr : makers_[static_cast<std::size_t>(level)];
        if (!maker || *maker != op_push_local_var) return false;
        const value_record& declared = routine_.routine->locals.entry(maker[1])->value;
        const bool owns_parts = declared.is_array() || declared.flags & value_flag::autoinstantiated;
        return owns_parts && !declared.reference_mode() && change(maker[1]);
    }

    bool only_computes(const std::uint16_t* push) const {
        const std::uint16_t* call = next_;
        if (push[2] != system_type::systemfunctions::id || call[3]) return false;
        const call_target* called = find_system_function(session_, call[1], call[2]);
        return called && called->routine.prototype().only_computes();
    }

    bool stays_inside(const std::uint16_t* words) {
        switch (*words) {
            case op_push_local_var_lv:
            case op_push_local_var_rp: return change(words[1]);
            // What is handed on as the result must be its own.
            case op_push_local_var: return !is_returned() || change(words[1]);
            case op_index_lv:
            case op_dot_lv: return change_part(2);
            case op_push_func_class: return only_computes(words);
            case op_class_call:
            case op_class_call_double:
            case op_class_call_dec:
            case op_class_call_longlong:
            case op_class_call_any:
            case op_noop: return true;
            case op_index_rp:
            case op_dot_fld_update_index_rp:
            case op_push_shared_var_lv:
            case op_push_shared_var_rp:
            case op_push_local_globref_lv:
            case op_push_local_globref_rp:
            case op_push_local_argref_lv:
            case op_push_local_argref_rp:
            case op_push_shared_globref_lv:
            case op_push_shared_globref_rp:
            case op_destroy:
            case op_create:
            case op_create_ext_obj:
            case op_create_using:
            case op_halt:
            case op_breakpoint:
            case op_assign_ancestor: return false;
            default: break;
        }
        const opcode_family family = opcode_details[*words].family;
        return family != opcode_family::sql && family != opcode_family::call && family != opcode_family::none;
    }

    bool is_returned() const {
        const std::uint16_t* words = next_;
        while (*words == op_copy_array_instance || *words == op_copy_lvalue_string)
            words += 1 + opcode_table[*words].words;
        return *words == op_store_return_val;
    }

    COB_THIS* session_;
    const rt_translation& routine_;
    const code_shape& shape_;
    std::vector<const std::uint16_t*> makers_;  // of the operands
    const std::uint16_t* next_ = nullptr;
    std::int32_t depth_ = 0;
    std::uint64_t changed_ = 0;
};

}  // namespace

std::uint64_t lendable_parameters(COB_THIS* session, const rt_translation& routine, const code_shape& shape) {
    const auto is_copied = [&](std::uint32_t i) {
        const value_record& declared = routine.routine->locals.entry(i)->value;
        return !declared.reference_mode() && (declared.is_array() || declared.type == type_string ||
                                              declared.flags & value_flag::autoinstantiated);
    };
    std::uint64_t copied = 0;
    for (std::uint32_t i = 0; i < std::min<std::uint32_t>(routine.parameters, most_lent); ++i)
        if (is_copied(i)) copied |= std::uint64_t{1} << i;
    return copied ? copied & change_finder(session, routine, shape).unchanged() : 0;
}

namespace {

bool is_text_copier(const rt_instruction& each) { return each.run == join_texts || each.run == lend_text; }

// Calls with the instruction and the place of each argument that is copied for the call.
template <typename Use>
void for_each_copier(const rt_translation& caller, const rt_instruction* call, Use&& use) {
    for (auto* each = const_cast<rt_instruction*>(call); --each > caller.instructions.data();) {
        const bool is_text = is_text_copier(*each);
        if ((is_text || each->run == copy_structure || each->run == copy_array) && each + each->b == call)
            use(*each, is_text ? each->a : each->c);
    }
}

}  // namespace

void lend_arguments(const rt_translation& caller, const rt_instruction* call, std::int32_t first_argument,
                    const rt_translation& routine) {
    if (!routine.lends) return;
    for_each_copier(caller, call, [&](rt_instruction& copier, std::int32_t place) {
        const std::int32_t argument = (place - first_argument) / std::int32_t{sizeof(expr_stack_slot)};
        if (argument >= most_lent || ~routine.lends >> argument & 1) return;
        if (is_text_copier(copier))
            copier.run = lend_text;
        else
            copier.a = lent;
    });
}

void take_back_arguments(COB_THIS* session, frame* at, const rt_instruction* call) {
    for_each_copier(*at->translated, call, [&](rt_instruction& copier, std::int32_t place) {
        if (copier.run != lend_text && copier.a != lent) return;
        if (is_text_copier(copier))
            copier.run = join_texts;
        else
            copier.a = 0;
        copy_operand(session, slot(at, place));
    });
}

position copy_array(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (ip->a != lent) return run_handler(session, ip, at);
    NEXT(ip + 1, at);
}

position lend_text(COB_THIS* session, const rt_instruction* ip, frame* at) {
    share_variable(slot(at, ip->a), slot(at, ip[1].a));
    NEXT(ip + 2, at);
}

}  // namespace engine
