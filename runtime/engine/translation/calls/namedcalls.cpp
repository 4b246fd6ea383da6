// Calls of a routine by its name.
//
// Which routine is meant depends on the object's class and on the types of the arguments. A call remembers
// what it has found for each combination, so only the first is left to the exact loop. It also remembers open
// classes (openclasses.h), which take calls of routines that they don't have.
#include "../../operands.h"
#include "../../results.h"
#include "../translations.h"
#include "callsteps.h"
#include "callways.h"
#include "engine/errornumbers.h"
#include "objmgr/classes.h"
#include "objmgr/openclasses.h"
#include "objmgr/prototypes.h"
#include "variablesteps.h"

namespace engine {

namespace {

using argument_types = decltype(named_call::types);

constexpr std::size_t most_remembered = 16;

// Reads the types of the arguments. False when there are too many, or one is an array.
bool read_types(COB_THIS* session, std::uint32_t count, argument_types& types) {
    if (count > types.size()) return false;
    for (const expr_stack_slot& each : std::span(session->expr_stack_top - count, count)) {
        std::uint16_t group_id, type;
        std::uint32_t is_array;
        ob_get_arg_lvalue_info(session, &each.value, each.group_id, &group_id, &type, &is_array);
        if (is_array) return false;
        types[static_cast<std::size_t>(&each - (session->expr_stack_top - count))] =
            class_handle(group_id, type);
    }
    return true;
}

named_call* recall(const rt_instruction* ip, const OB_RUNTIME_CLASS* runtime_class,
                   const argument_types& types) {
    auto* known = static_cast<std::vector<named_call>*>(ip->data);
    if (!known) return nullptr;
    const auto end = types.begin() + ip[1].a;
    for (named_call& each : *known) {
        // Not std::equal: it reads several types at once, and would wait for them, as they have just been
        // written one by one.
        const bool is_alike = std::mismatch(types.begin(), end, each.types.begin()).first == end;
        if (each.runtime_class == runtime_class && is_alike) return &each;
    }
    return nullptr;
}

// Finds the remembered call of an open class, whatever the arguments are.
named_call* recall_open(const rt_instruction* ip, const OB_RUNTIME_CLASS* runtime_class) {
    auto* known = static_cast<std::vector<named_call>*>(ip->data);
    if (!known) return nullptr;
    const auto found = std::ranges::find_if(
        *known, [&](const named_call& each) { return each.open && each.runtime_class == runtime_class; });
    return found == known->end() ? nullptr : &*found;
}

const char16_t* name_in(const rt_instruction* ip, const frame* at) {
    struct {
        std::uint16_t slot, class_id;
        std::uint32_t name;
    } descriptor;
    const std::uint16_t* words = at->translated->code->code + ip->pc;
    std::memcpy(&descriptor, constant_at(*at->translated, words[1] | std::uint32_t{words[2]} << 16),
                sizeof descriptor);
    return static_cast<const char16_t*>(constant_at(*at->translated, descriptor.name));
}

// Returns null unless the routine is a script with a fixed number of arguments. A result that is an
// enumeration needs its class, too, and is left to the exact loop.
const call_target* target_of(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class,
                             const ob_called_routine& found, std::uint32_t count) {
    const call_target* target = find_target(session, runtime_class, found.prototype().slot, count);
    const std::uint16_t result = found.prototype().return_type;
    const bool is_known = target && target->code && target->code->parameters == count &&
                          found.prototype().argument_count() == count && target->routine.slot == found.slot &&
                          !(is_group_class(result) && ob_is_type_enum(session, found.group, result));
    return is_known ? target : nullptr;
}

// Remembers the call, in place of the oldest one when there are too many.
named_call* remember(COB_THIS* session, const rt_instruction* ip, const named_call& found) {
    auto* known = static_cast<std::vector<named_call>*>(ip->data);
    if (!known) {
        known = &session->translations->named_calls.emplace_back();
        const_cast<rt_instruction*>(ip)->data = known;
    }
    if (known->size() == most_remembered) known->erase(known->begin());
    return &known->emplace_back(found);
}

named_call* find_by_name(COB_THIS* session, const rt_instruction* ip, const frame* at,
                         const OB_RUNTIME_CLASS* runtime_class) try {
    if (named_call* known = recall_open(ip, runtime_class)) return known;
    argument_types types{};
    if (!read_types(session, static_cast<std::uint32_t>(ip[1].a), types)) return nullptr;
    if (named_call* known = recall(ip, runtime_class, types)) return known;
    const auto count = static_cast<std::uint32_t>(ip[1].a);
    const std::uint16_t* words = at->translated->code->code + ip->pc;
    named_call call{runtime_class, types, nullptr, {}, nullptr, name_in(ip, at)};
    ob_called_routine routine;
    const bool is_event = words[4] & call_event;
    const ob_status found =
        objmgr::find_routine_named(session, runtime_class, call.name, is_event, count, &routine);
    if (found == status::routine_not_found && !is_event && *words == op_dotfunccall_any)
        call.open = objmgr::find_open_call(session, *runtime_class);
    if (call.open) return remember(session, ip, call);
    if (found >= 0) call.target = target_of(session, runtime_class, routine, count);
    if (!call.target) return nullptr;
    for (std::int32_t i = 0; i < ip[1].a; ++i) {
        const value_record& declared = call.target->body->locals.entry(i)->value;
        call.parameters[i] = {&declared, passing_of(declared), nullptr};
    }
    return remember(session, ip, call);
} catch (const std::bad_alloc&) {
    return nullptr;
}

// Returns the argument itself, or the variable that it refers to. Null for a field or an item of one.
const value_record* value_of(const value_record& argument) {
    if (!argument.is_packet()) return &argument;
    const auto* packet = argument.pointer<ot_refpak>();
    return packet->kind == refpak_variable ? static_cast<const value_record*>(packet->target) : nullptr;
}

bool are_numbers(const value_record& a, const value_record& b) {
    constexpr std::uint16_t number = 1;
    return ot_type_attr(a.type) == number && ot_type_attr(b.type) == number;
}

// Whether the argument can be taken as it is; a number may have another type.
bool is_plain(const named_call::parameter& to, const expr_stack_slot& argument) {
    const value_record &declared = *to.declared, *given = value_of(argument.value);
    if (!given || given->is_null() || given->is_array() || declared.is_array() ||
        given->kind() == storage_kind::constant)
        return false;
    switch (to.passed) {
        case passing::nothing:
        case passing::decimal:
            return (declared.type == given->type || are_numbers(declared, *given)) &&
                   (is_inline(*given) || argument.value.is_packet() ||
                    given->pointer<std::byte>() == argument.cell);
        case passing::data:
            return declared.type == type_string && given->type == type_string && !declared.reference_mode();
        case passing::object: return to.taken && class_of(*given) == to.taken;
        default: return false;
    }
}

// Replaces a reference to a variable by the variable's value.
void follow_packet(COB_THIS* session, expr_stack_slot& argument) {
    auto* packet = argument.value.pointer<ot_refpak>();
    const value_record& given = *value_of(argument.value);
    copy_record(argument.value, given);
    argument.value.flags &= ~(value_flag::reference_mode | value_flag::declared);
    if (lies_in_cell(given.type)) {
        std::memcpy(argument.cell, given.pointer<void>(),
                    given.type == type_decimal ? sizeof(shr_dec) : sizeof(double));
        argument.value.set_pointer(argument.cell);
    } else if (holds_object(given)) {
        ++given.pointer<OB_OBJECT>()->on_stack.operands;
    }
    argument.group_id = packet->class_group;
    if (argument.flags & expr_stack_slot::owns_packet) shr_heap_free(session->heap, packet);
    argument.flags = 0;
}

void take_argument(COB_THIS* session, const value_record& declared, expr_stack_slot& argument) {
    if (argument.value.is_packet()) follow_packet(session, argument);
    if (argument.value.type == type_string) return make_owned(session, argument);
    if (argument.value.type == declared.type || holds_object(declared)) return;
    numbers::visit(declared.type, [&](auto type) {
        numbers::put<type>(argument, numbers::read<numbers::number<type>>(session, argument.value));
        return 0;
    });
}

// Converts numbers and follows references, which is enough for most arguments. False, and nothing has
// happened, when one needs more.
bool take_arguments(COB_THIS* session, const named_call& call, std::uint32_t count) {
    expr_stack_slot* first = session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i)
        if (!is_plain(call.parameters[i], first[i])) return false;
    for (std::uint32_t i = 0; i < count; ++i) take_argument(session, *call.parameters[i].declared, first[i]);
    return true;
}

// Calls a routine of an open class, and leaves the stack as the opcode of the call does. Stands apart from
// the step, which must end with a jump.
[[gnu::noinline]] bool run_open(COB_THIS* session, const rt_instruction* ip, frame* at,
                                const named_call& call) {
    end_waiting(session, at, operand_of_object(ip, at));
    session->pcode_pc = behind_call(*at->translated, ip + 1);
    if (!objmgr::run_open_call(session, *call.open, called_object(ip, at),
                               {call.name, static_cast<std::uint32_t>(ip[1].a)}))
        return false;
    take_call_result(session, objmgr::result_register(session));
    return true;
}

position call_open(COB_THIS* session, const rt_instruction* ip, frame* at, const named_call& call) {
    if (!run_open(session, ip, at, call)) return fail_call(session, at, error::no_dynamic_function);
    return session->pending_exception ? leave(at) : run_opcodes(session, end_of_call(ip + 1), at);
}

// Gives the routine data of its own for arguments that it gets by value.
void own_arguments(COB_THIS* session, named_call& call, std::uint32_t count) {
    expr_stack_slot* first = session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (!call.parameters[i].declared->reference_mode() && objmgr::has_data(first[i].value))
            make_owned(session, first[i]);
        call.parameters[i].taken = holds_structure(first[i].value) ? nullptr : class_of(first[i].value);
    }
}

}  // namespace

position call_named(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object || !object->runtime_class) [[unlikely]]
        return bail_out(session, ip, at);
    complete(session, ip, at);
    named_call* call = find_by_name(session, ip, at, object->runtime_class);
    if (!call) return run_method_opcodes(session, ip, at);
    if (call->open) return call_open(session, ip, at, *call);
    const call_target& target = *call->target;
    const auto count = static_cast<std::uint32_t>(ip[1].a);
    const bool is_taken = target.is_light && take_arguments(session, *call, count);
    if (!is_taken && !objmgr::prepare_arguments(session, target.routine, count, true))
        return fail_call(session, at, error::no_dynamic_function);
    if (!is_taken) own_arguments(session, *call, count);
    frame* callee = reinterpret_cast<frame*>(&slot(at, first_argument(ip + 1) + target.frame_distance));
    if ((!is_taken && !fit(session, target)) || is_full(session, callee))
        return open_script(session, ip + 1, at, target, object);
    take_back(ip, at);
    callee->translated = target.code;
    return enter_lightly(session, ip + 1, at, callee, object, target.start);
}

}  // namespace engine
