// What native callers can learn about the routines and classes of a program, and the arguments they make from
// that.
#include "engine/routineexec.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/systemevents.h"
#include "shr/text.h"
#include "values/assign.h"
#include "values/convert.h"

namespace {

const OB_RUNTIME_CLASS* find_class(COB_THIS* session, const rt_call_target& target) {
    if (target.kind == target_object) return target.object ? ob_get_obinst_record(target.object) : nullptr;
    ob_group* group = find_group(session, group_of(target.class_handle));
    return ob_get_runtime_class(session, group, class_of(target.class_handle));
}

const char16_t* text_or_null(const ob_conpool* pool, std::uint32_t offset) {
    return offset == no_offset ? nullptr : pool->text(offset);
}

template <typename T>
bool make_array(COB_THIS* session, std::uint32_t count, T*& items) {
    items = static_cast<T*>(shr_heap_alloc(session->heap, (count + 1) * sizeof(T), 0));
    if (items) std::memset(static_cast<void*>(items), 0, (count + 1) * sizeof(T));
    return items;
}

value_record described(COB_THIS* session, const ob_called_routine& routine,
                       const ob_prototype_argument& argument) {
    std::uint16_t flags = ot_flags_for_type(session, class_handle(routine.group->id, argument.type));
    if (argument.is_array()) flags = value_word::array;
    if (argument.mode() == pass_reference) flags |= value_flag::reference_packet;
    if (argument.mode() == pass_readonly) flags |= value_flag::read_only;
    return {0, flags, argument.type};
}

// Returns the group that a value's class id belongs to: that of its object, else of the running script.
std::uint16_t group_of_value(COB_THIS* session, const value_record& value) {
    if (is_system_class(value.type)) return session->system_typedef_group_id;
    if (value.bits && holds_object(value)) {
        ob_group* group = nullptr;
        std::uint32_t class_id = ob_get_obinst_class_id(session, value.pointer<OB_OBJECT>(), &group);
        if (group && static_cast<ob_class_id>(class_id) == value.type) return group->id;
    }
    return group_of(session->running_class_handle);
}

value_record null_value(const value_record& described) {
    return {0, static_cast<std::uint16_t>((described.flags & ~value_flag::reference_mode) | value_flag::null),
            described.type};
}

}  // namespace

std::uint32_t rtRoutineInfo(COB_THIS* session, const rt_call_target* target, std::uint16_t slot,
                            rt_routine_info* info) {
    *info = {};
    const OB_RUNTIME_CLASS* runtime_class = find_class(session, *target);
    ob_called_routine routine =
        runtime_class ? objmgr::find_routine(session, runtime_class, slot) : ob_called_routine();
    if (!routine) return 0;
    const ob_prototype& prototype = routine.prototype();
    const ob_conpool* names = routine.group->types->name_pool;
    const ob_prototype_argument* arguments = objmgr::arguments_of(routine.group, prototype);
    std::uint32_t count = prototype.argument_count();
    info->variable_arguments = count && arguments[count - 1].mode() == pass_variable;
    count -= info->variable_arguments;
    info->group_id = routine.group->id;
    info->name = objmgr::plain_name(routine.group, prototype);
    info->alias = text_or_null(names, prototype.alias);
    bool has_library = prototype.kind() == routine_external || prototype.kind() == routine_system;
    info->library = has_library ? text_or_null(names, prototype.external_name) : nullptr;
    info->return_type = prototype.return_type;
    info->argument_count = static_cast<std::uint16_t>(count);
    info->is_event = prototype.is_event();
    info->access = prototype.access();
    if (prototype.token != no_index) info->system_event = FN_SysEvtName(prototype.token);
    if (!make_array(session, count, info->arguments) || !make_array(session, count, info->argument_names) ||
        !make_array(session, count, info->bounds)) {
        rtRoutineInfoFree(session, info);
        return 0;
    }
    for (std::uint32_t i = 0; i < count; ++i) {
        info->arguments[i] = described(session, routine, arguments[i]);
        info->argument_names[i] = text_or_null(names, arguments[i].name);
        info->bounds[i] = objmgr::bounds_of(routine.group, arguments[i]);
    }
    return 1;
}

void rtRoutineInfoFree(COB_THIS* session, rt_routine_info* info) {
    shr_heap_free(session->heap, std::exchange(info->arguments, nullptr));
    shr_heap_free(session->heap, std::exchange(info->argument_names, nullptr));
    shr_heap_free(session->heap, std::exchange(info->bounds, nullptr));
}

std::uint32_t rtRoutineCount(COB_THIS* session, const rt_call_target* target, std::uint16_t* slots,
                             std::uint16_t* functions, std::uint16_t* events) {
    const OB_RUNTIME_CLASS* runtime_class = find_class(session, *target);
    if (!runtime_class) return 0;
    const ob_class_ext& facts = *runtime_class->record->ext;
    *slots = facts.vtable_count;
    *functions = facts.function_slots;
    *events = facts.event_slots;
    return 1;
}

std::uint32_t rtInitializeInfoForCall(COB_THIS* session, rt_routine_info* info) {
    for (std::uint32_t i = 0; i < info->argument_count; ++i) {
        value_record& argument = info->arguments[i];
        bool by_reference = argument.is_packet();
        value_record fresh = null_value(argument);
        argument = fresh;
        if (!by_reference) continue;
        auto* value = static_cast<value_record*>(
            shr_heap_alloc(session->heap, sizeof(value_record), session->value_subpool));
        if (!value) return 0;
        *value = fresh;
        rt_reference reference{refpak_variable, value};
        if (!rtReferenceArgCreate(session, &argument, &reference)) {
            shr_heap_free(session->heap, value);
            argument = fresh;
            return 0;
        }
    }
    return 1;
}

std::uint32_t rtCleanupInfoAfterCall(COB_THIS* session, rt_routine_info* info) {
    for (std::uint32_t i = 0; i < info->argument_count; ++i) {
        value_record& argument = info->arguments[i];
        if (!argument.is_packet() || !argument.bits) continue;
        const auto* packet = argument.pointer<ot_refpak>();
        auto* value = packet->kind == refpak_variable ? static_cast<value_record*>(packet->target) : nullptr;
        if (value) ot_free_out_node(session, value);
        shr_heap_free(session->heap, value);
        rtReferenceArgFree(session, &argument);
        argument.bits = 0;
    }
    return 1;
}

std::uint32_t rtGetClassDescrip(COB_THIS* session, ob_class_hndl handle, rt_class_description* description,
                                ob_class_id* system_ancestor) {
    ob_class_id class_id = class_of(handle);
    if (!is_system_class(class_id) && !is_group_class(class_id)) return 0;
    ob_group* group = find_group(session, group_of(handle));
    const ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    if (!record || !record->header->is_in_use()) return 0;
    description->name = ob_class_name(session, handle);
    description->flag = record->header->is_autoinstantiated();
    description->is_main_class = description->name && shr_text_same_name(description->name, group->name());
    *system_ancestor = ob_get_ancestor_system_class(session, &group, class_id);
    return 1;
}

std::uint32_t rtReferenceArgCreate(COB_THIS* session, value_record* argument, const rt_reference* reference) {
    value_record* value = reference->value;
    std::uint16_t group_id = group_of_value(session, *value);
    ot_refpak* packet = ot_build_simple_refpak(session, value, group_id);
    if (!packet) return 0;
    *argument = {0, static_cast<std::uint16_t>(value->flags | value_flag::reference_packet), value->type};
    argument->set_pointer(packet);
    return 1;
}

void rtDataCopy(COB_THIS* session, value_record* copy, const value_record* source, std::uint32_t owning) {
    *copy = *source;
    if (!owning || !source->bits) return;
    if (!source->is_packet()) {
        ot_dup_value_data(session, no_index, copy, 1, 1, 1);
        return;
    }
    const auto* packet = source->pointer<ot_refpak>();
    auto* own =
        static_cast<ot_refpak*>(shr_heap_alloc(session->heap, sizeof(ot_refpak), session->value_subpool));
    copy->set_pointer(own);
    if (!own) return;
    *own = *packet;
    if (own->kind != refpak_variable)
        ob_insert_instance_ref(session, static_cast<OB_OBJECT*>(own->target), &own->target);
}

void rtDataFree(COB_THIS* session, value_record* value) {
    if (!value->is_packet()) ot_free_out_node(session, value);
}

expr_stack_slot* rtReturnValGet(COB_THIS* session) { return session->last_return_record; }
void rtReturnValFree(COB_THIS* session) { objmgr::drop_last_result(session); }
