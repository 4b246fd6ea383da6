// Calls of a routine by its name.
//
// Which routine is meant depends on the object's class and on the types of the arguments. A call remembers
// what it has found for each of them, so only the first is left to the exact loop.
#include "../operands.h"
#include "callsteps.h"
#include "callways.h"
#include "classes.h"
#include "errornumbers.h"
#include "prototypes.h"
#include "translations.h"
#include "variablesteps.h"

namespace engine {

namespace {

using argument_types = decltype(named_call::arguments);

constexpr std::size_t most_remembered = 16;

// False when there are too many, or when more than their types counts.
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

const call_target* recall(const rt_instruction* ip, const OB_RUNTIME_CLASS* runtime_class,
                          const argument_types& types) {
    const auto* known = static_cast<const std::vector<named_call>*>(ip->data);
    if (!known) return nullptr;
    const auto end = types.begin() + ip[1].a;
    for (const named_call& each : *known)
        if (each.runtime_class == runtime_class && std::equal(types.begin(), end, each.arguments.begin()))
            return each.target;
    return nullptr;
}

// Only scripts, and none with a list of any length: others have their own way with arguments. An enumeration
// as a result takes its class along.
const call_target* search(COB_THIS* session, const rt_instruction* ip, const frame* at,
                          const OB_RUNTIME_CLASS* runtime_class) {
    struct {
        std::uint16_t slot, class_id;
        std::uint32_t name;
    } descriptor;
    const std::uint16_t* words = at->translated->code->code + ip->pc;
    std::memcpy(&descriptor, constant_at(*at->translated, words[1] | std::uint32_t{words[2]} << 16),
                sizeof descriptor);
    const auto* name = static_cast<const char16_t*>(constant_at(*at->translated, descriptor.name));
    const auto count = static_cast<std::uint32_t>(ip[1].a);
    ob_called_routine found;
    if (objmgr::find_routine_named(session, runtime_class, name, words[4] & call_event, count, &found) < 0)
        return nullptr;
    const call_target* target = find_target(session, runtime_class, found.prototype().slot, count);
    const std::uint16_t result = found.prototype().return_type;
    const bool is_known = target && target->code && target->code->parameters == count &&
                          found.prototype().argument_count() == count && target->routine.slot == found.slot &&
                          !(is_group_class(result) && ob_is_type_enum(session, found.group, result));
    return is_known ? target : nullptr;
}

void remember(COB_THIS* session, const rt_instruction* ip, const named_call& found) {
    auto* known = static_cast<std::vector<named_call>*>(ip->data);
    if (!known) {
        known = &session->translations->named_calls.emplace_back();
        const_cast<rt_instruction*>(ip)->data = known;
    }
    if (known->size() < most_remembered) known->push_back(found);
}

const call_target* find_by_name(COB_THIS* session, const rt_instruction* ip, const frame* at,
                                const OB_RUNTIME_CLASS* runtime_class) try {
    argument_types types{};
    if (!read_types(session, static_cast<std::uint32_t>(ip[1].a), types)) return nullptr;
    if (const call_target* known = recall(ip, runtime_class, types)) return known;
    const call_target* found = search(session, ip, at, runtime_class);
    if (found) remember(session, ip, {runtime_class, types, found});
    return found;
} catch (const std::bad_alloc&) {
    return nullptr;
}

// The argument itself, or the variable that it refers to. Null for what lies in an object.
const value_record* value_of(const value_record& argument) {
    if (!argument.is_packet()) return &argument;
    const auto* packet = argument.pointer<ot_refpak>();
    return packet->kind == refpak_variable ? static_cast<const value_record*>(packet->target) : nullptr;
}

// The most frequent arguments are numbers of the very type that a parameter has. False, and nothing has
// happened, when there are others.
bool take_numbers(COB_THIS* session, const call_target& target, std::uint32_t count) {
    const std::span arguments(session->expr_stack_top - count, count);
    const auto is_right = [&](const expr_stack_slot& each) {
        const auto index = static_cast<std::uint32_t>(&each - arguments.data());
        const value_record& declared = target.body->locals.entry(index)->value;
        const value_record* given = value_of(each.value);
        return passing_of(declared) == passing::nothing && is_inline(declared) && given &&
               given->type == declared.type && is_inline(*given);
    };
    if (!target.is_light || !std::ranges::all_of(arguments, is_right)) return false;
    for (expr_stack_slot& each : arguments) {
        if (!each.value.is_packet()) continue;
        auto* packet = each.value.pointer<ot_refpak>();
        copy_record(each.value, *value_of(each.value));
        each.value.flags &= ~(value_flag::reference_mode | value_flag::declared);
        if (each.flags & expr_stack_slot::owns_packet) shr_heap_free(session->heap, packet);
        each.flags = 0;
    }
    return true;
}

// What the routine gets by value is its own.
void own_arguments(COB_THIS* session, const call_target& target, std::uint32_t count) {
    expr_stack_slot* first = session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i)
        if (!target.body->locals.entry(i)->value.reference_mode() && objmgr::has_data(first[i].value))
            make_owned(session, first[i]);
}

}  // namespace

position call_named(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object || !object->runtime_class) [[unlikely]]
        return bail_out(session, ip, at);
    complete(session, ip, at);
    const call_target* target = find_by_name(session, ip, at, object->runtime_class);
    if (!target) return run_method_opcodes(session, ip, at);
    const auto count = static_cast<std::uint32_t>(ip[1].a);
    const bool has_numbers = take_numbers(session, *target, count);
    if (!has_numbers && !objmgr::prepare_arguments(session, target->routine, count, true))
        return fail_call(session, at, error::no_dynamic_function);
    if (!has_numbers) own_arguments(session, *target, count);
    frame* callee = reinterpret_cast<frame*>(&slot(at, first_argument(ip + 1) + target->frame_distance));
    if ((!has_numbers && !fit(session, *target)) || is_full(session, callee))
        return open_script(session, ip + 1, at, *target, object);
    take_back(ip, at);
    callee->translated = target->code;
    return enter_lightly(session, ip + 1, at, callee, object, target->start);
}

}  // namespace engine
