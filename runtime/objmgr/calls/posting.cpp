// Calls that run later, from the session's request queue.
//
// The arguments must outlive the caller. So they move into records that hold their objects, and packets are
// copied. A packet may go on referring to a shared variable or an object's field. Any other variable may be
// gone when the call runs, so the copied packet refers to a copy of its value.
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "objects/objectparts.h"
#include "objmgr/callscopes.h"
#include "objmgr/requestqueue.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "types/routineplace.h"
#include "values/assign.h"
#include "values/convert.h"
#include "values/dynamiccalls.h"

using namespace objmgr;

namespace {

// A packet together with room for the value that it refers to. The packet comes first, so a
// pointer to the whole also serves as a pointer to the packet.
struct kept_packet {
    ot_refpak packet;
    value_record value;

    // Tells whether the copy in `value` is in use. A packet for a shared variable or a field
    // leaves it empty.
    bool refers_to_own() const { return packet.kind == refpak_variable && packet.target == &value; }
};

// Decides by address alone: a variable is shared if it lies within the entries of some group's
// table. With three entries, `first + 2` is inside and `first + 3` is not.
bool is_shared_variable(const COB_THIS* session, const void* value) {
    for (std::uint32_t i = 0; i < session->group_table_size; ++i) {
        const ob_looksym* table = session->group_table[i].shared_variables;
        if (!table || !table->names) continue;
        const ob_lookup_entry* first = table->names->entries;
        if (value >= first && value < first + table->names->count) return true;
    }
    return false;
}

// A structure is copied, since the caller may change it before the call runs.
void keep_object(COB_THIS* session, value_record& kept) {
    auto* object = kept.pointer<OB_OBJECT>();
    if (kept.flags & value_flag::autoinstantiated) object = ob_copy_rtinst(session, object);
    kept.set_pointer(object);
    // The hold is registered under the address of the record, which is why a kept record must not
    // move afterwards.
    if (object) ob_insert_instance_ref(session, object, &kept);
}

// Makes the value own all its data. The record must stay where it is.
void keep_value(COB_THIS* session, value_record& kept) {
    // The copy is neither a reference nor a declared variable, whatever the original was.
    kept.flags &= ~(value_flag::reference_mode | value_flag::declared);
    // An array that is null still belongs to the caller, and has to be copied.
    if (kept.is_null() && !kept.is_array()) return;
    // Tested before the check for zero bits, so a constant whose bits are 0 is copied as well.
    if (kept.kind() == storage_kind::constant)
        ot_copy_const_to_heap(session, session->current_group, &kept);
    else if (!kept.bits)
        return;
    else if (holds_object(kept))
        keep_object(session, kept);
    else if (has_data(kept))
        ot_duplicate_any(session, &kept);
    else if (kept.kind() == storage_kind::heap)
        ot_dup_heap_cell(session, &kept);
}

bool keep_packet(COB_THIS* session, value_record& kept) {
    const auto* packet = kept.pointer<ot_refpak>();
    auto* copy =
        static_cast<kept_packet*>(shr_heap_alloc(session->heap, sizeof(kept_packet), session->value_subpool));
    // Stored even when the allocation failed, so the record no longer points to the caller's
    // packet.
    kept.set_pointer(copy);
    if (!copy) return false;
    *copy = {*packet, {}};
    // Here the target is an object, which must live until the call runs. The hold is registered at
    // the copied packet's own target field.
    if (packet->kind != refpak_variable) {
        if (packet->target)
            ob_insert_instance_ref(session, static_cast<OB_OBJECT*>(packet->target), &copy->packet.target);
    } else if (!is_shared_variable(session, packet->target)) {
        // Copies the record first and then makes it own its data. What the routine assigns through
        // this packet ends up in the copy, and the caller's variable does not change.
        copy->value = *static_cast<value_record*>(packet->target);
        copy->packet.target = &copy->value;
        keep_value(session, copy->value);
    }
    return true;
}

ob_status post(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, OB_OBJECT* object,
               const ob_called_routine& routine, std::uint32_t count) {
    const ob_prototype& prototype = routine.prototype();
    const char16_t* name = plain_name(routine.group, prototype);
    if (trace_active(session) && shr_trace_category_on(session->trace, trace::calls))
        ot_dbg_funccall(session, u"Executing POSTED function", routine.group,
                        routine.record->header->class_id, name);
    // Starts as a call on the class alone; an object refines it below.
    rt_call_target target{class_handle(runtime_class->group->id, runtime_class->class_id), object,
                          target_class, 0};
    if (object) {
        OB_RUNTIME_CLASS* its_class = nullptr;
        if (object->getInstanceRecord(&its_class) < 0) return status::fail;
        // An object whose own class differs from the called one needs both in the target, or the
        // choice of class would be lost.
        target.kind = its_class == runtime_class ? target_object : target_class_and_object;
    }
    value_record* arguments = objmgr::keep_arguments(session, count);
    // Null is also the regular answer for no arguments, so only a count above zero makes it a
    // failure.
    if (!arguments && count) return status::out_of_memory;
    OB_REQUEST* request = create_posted_call_info(session, &target, name, arguments, prototype.slot,
                                                  prototype.is_event(), count, 0);
    if (!request) return status::out_of_memory;
    // Drops this function's reference on every return, whether or not the queue accepted the
    // request.
    slots::counted<OB_REQUEST> held(request);
    return ob_add_request(session, request);
}

}  // namespace

// Packets are copied, borrowed values are duplicated, and owned values move without a copy.
bool objmgr::keep_operand(COB_THIS* session, expr_stack_slot& operand, value_record& kept) {
    kept = operand.value;
    if (kept.is_packet()) return keep_packet(session, kept);
    if (!(operand.flags & expr_stack_slot::owns_value)) {
        keep_value(session, kept);
        return true;
    }
    // The record has the data now. Clearing the operand keeps it from being freed again when the
    // stack is cut.
    operand.value.bits = 0;
    operand.flags = 0;
    return true;
}

value_record* objmgr::keep_arguments(COB_THIS* session, std::uint32_t count) {
    if (!count) return nullptr;
    auto* kept = static_cast<value_record*>(
        shr_heap_alloc(session->heap, count * sizeof(value_record), session->value_subpool));
    if (!kept) return nullptr;
    expr_stack_slot* first = session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (keep_operand(session, first[i], kept[i])) continue;
        // Only the entries before the failed one are complete: a failure at index 2 releases 0 and
        // 1.
        objmgr::release_kept_arguments(session, kept, i);
        return nullptr;
    }
    return kept;
}

// Takes only records made by keep_arguments, since it treats each packet as a kept_packet.
void objmgr::release_kept_arguments(COB_THIS* session, value_record* arguments, std::uint32_t count) {
    for (std::uint32_t i = 0; i < count; ++i) {
        if (arguments[i].is_packet()) {
            auto* kept = arguments[i].pointer<kept_packet>();
            // The value lies inside the packet's memory, so its data must go before the packet is
            // freed.
            if (kept->refers_to_own()) ot_free_out_node(session, &kept->value);
            rtReferenceArgFree(session, &arguments[i]);
        } else {
            ot_free_out_node(session, &arguments[i]);
        }
    }
    shr_heap_free(session->heap, arguments);
}

ob_status OB_RUNTIME_CLASS::invokeAsync(COB_THIS* session, OB_OBJECT* object, const ob_call_name& call,
                                        std::uint32_t count, value_record* arguments) const {
    shr::trace_scope trace(session->trace, trace::invocation, "OB_RUNTIME_CLASS::invokeAsync");
    call_arguments operands(session, arguments, count, group->id);
    if (!operands) return status::fail;
    ob_called_routine routine;
    // Lookup and conversion happen now, so their errors reach the caller and not the later call.
    ob_status result = find_called(session, this, call, count, &routine);
    // A missing optional event leaves here too, with a positive status and nothing queued.
    if (result != status::ok) return result;
    result = post(session, this, object, routine, count);
    // Keeps the result of an earlier call from being taken for the result of this one.
    if (result >= 0) leave_null_result(session, type_void);
    return result;
}

ob_status ob_post_method_call(OB_RUNTIME_CLASS* runtime_class, COB_THIS* session, OB_OBJECT* object,
                              std::uint16_t routine_id, std::uint32_t count, value_record* arguments) {
    return runtime_class->invokeAsync(session, object, {routine_id}, count, arguments);
}

ob_status ob_post_dynamic_call(OB_RUNTIME_CLASS* runtime_class, COB_THIS* session, OB_OBJECT* object,
                               std::uint32_t mode, const char16_t* name, std::uint32_t count,
                               value_record* arguments) {
    // no_index forces the lookup by name, and the mode decides whether a missing routine is a
    // failure.
    return runtime_class->invokeAsync(session, object, {no_index, name, mode}, count, arguments);
}
