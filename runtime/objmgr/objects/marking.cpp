// Marking what is in use. Marked objects wait in a list of their own until what they name is marked too, so
// long chains take no more of the thread's stack than short ones.
#include "collection.h"
#include "engine/runstate.h"
#include "objectparts.h"
#include "objmgr/calls.h"
#include "objmgr/lifetimes.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "values/arrays.h"
#include "values/assign.h"

namespace {

void mark_object(OB_OBJECT* object) {
    if (object) static_cast<OB_OBJECT_SYSTEM*>(object)->markUsed();
}

// Recurses only for arrays within arrays.
void mark_array(COB_THIS* session, ob_array* array) {
    if (!array || (!is_class_type(array->item_type) && array->item_type != type_any)) return;
    std::uint32_t count = ot_array_num_items(session, array);
    for (std::uint32_t i = 0; i < count; ++i)
        if (value_record* item = ot_array_index(session, array, i)) ob_mark_value_references(session, item);
}

void mark_references(COB_THIS* session, OB_OBJECT_WITH_FIELDS* object) {
    ob_mark_group_referenced(session, object->runtime_class->group);
    mark_object(object->parent);
    for (std::uint32_t i = 0; i < object->field_count; ++i)
        ob_mark_value_references(session, &object->fields[i]);
}

}  // namespace

void OB_OBJECT_WITH_FIELDS::markUsed() {
    if (used) {
        trace_line(session, trace::marking, "Already used object is: %#08lX of class %s\n",
                   trace_address(this), runtime_class->class_name);
        return;
    }
    shr::trace_scope trace(session->trace, trace::marking, "ob_mark_rtinst_used");
    trace_line(session, trace::marking, "New used object is: %#08lX of class %s\n", trace_address(this),
               runtime_class->class_name);
    used = 1;
    next_marked = session->lifetimes->marked_objects;
    session->lifetimes->marked_objects = this;
    if (session->lifetimes->is_marking) return;
    session->lifetimes->is_marking = 1;
    while (OB_OBJECT_WITH_FIELDS* object = session->lifetimes->marked_objects) {
        session->lifetimes->marked_objects = object->next_marked;
        mark_references(session, object);
    }
    session->lifetimes->is_marking = 0;
}

void ob_mark_value_references(COB_THIS* session, value_record* value) {
    if (!value->bits) return;
    if (value->is_packet()) {
        auto* packet = value->pointer<ot_refpak>();
        // A reference to a field marks the whole object.
        if (packet->kind == refpak_variable)
            ob_mark_value_references(session, static_cast<value_record*>(packet->target));
        else
            mark_object(static_cast<OB_OBJECT*>(packet->target));
    } else if (value->kind() != storage_kind::heap) {
        return;
    } else if (value->is_array()) {
        mark_array(session, value->pointer<ob_array>());
    } else if (is_class_type(value->type)) {
        mark_object(value->pointer<OB_OBJECT>());
    }
}

void ob_mark_object_references_in_stacks(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::marking, "ob_mark_object_references_in_stacks");
    objmgr::for_each_slot(session, [session](expr_stack_slot& slot) {
        bool is_address = slot.flags & expr_stack_slot::holds_address && !slot.value.is_packet();
        value_record* value = is_address ? slot.value.pointer<value_record>() : &slot.value;
        if (value) ob_mark_value_references(session, value);
        return true;
    });
    mark_object(session->current_object);
    for (ob_instance_frame* frame = session->rtinst_top; frame != session->rtinst_stack;) {
        --frame;
        mark_object(frame->saved_object);
        ob_mark_value_references(session, &frame->result.value);
    }
    if (session->expr_stack_base) ob_mark_value_references(session, &objmgr::result_register(session)->value);
    if (session->last_return_record) ob_mark_value_references(session, &session->last_return_record->value);
    mark_object(session->pending_exception);
    mark_object(session->run->caught_exception);
}
