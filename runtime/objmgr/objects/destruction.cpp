// How a local object ends.
//
// First its destructor event runs, then the nested objects in its fields end, while they still have their
// parent. Then all places that name it are cleared, and its fields are released one by one. An object that
// thereby loses its last holder does not end inside that release: it waits, and is next. So objects end in
// the order in which nested calls would end them, while a chain of any length takes the same little of the
// thread's stack.
#include "engine/engine.h"
#include "engine/runstate.h"
#include "instancelist.h"
#include "objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/backing.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/lifetimes.h"
#include "objmgr/linker.h"
#include "objmgr/nativecalls.h"
#include "objmgr/plainvalues.h"
#include "objmgr/rtdata.h"
#include "objmgr/tracecategories.h"
#include "spareobjects.h"
#include "values/lastingtexts.h"

using life = OB_OBJECT_LOCAL::life;

// Objects that lost their last holder while one field was released, in that order.
struct ob_ending_objects {
    OB_OBJECT_LOCAL* first = nullptr;
    OB_OBJECT_LOCAL* last = nullptr;

    void add(OB_OBJECT_LOCAL* object) {
        object->phase = life::waiting_for_end;
        object->next_ending = nullptr;
        (last ? last->next_ending : first) = object;
        last = object;
    }
};

namespace {

// Lets objects that a destructor event releases end at once, not after the object of the event.
class immediate_endings {
  public:
    explicit immediate_endings(COB_THIS* session)
        : session_(session), outer_(std::exchange(session->lifetimes->ending_objects, nullptr)) {}
    ~immediate_endings() { session_->lifetimes->ending_objects = outer_; }
    immediate_endings(const immediate_endings&) = delete;
    immediate_endings& operator=(const immediate_endings&) = delete;

  private:
    COB_THIS* session_;
    ob_ending_objects* outer_;
};

ob_status run_destructor_event(COB_THIS* session, OB_OBJECT_LOCAL* object) {
    if (object->no_destructor_event || !objmgr::runs_event(session, object->runtime_class, 1))
        return status::ok;
    if (session->rtdata && session->rtdata->skips_destructors) return status::ok;
    objmgr::free_run run(session);
    immediate_endings endings(session);
    if (engine::run_destroy_event(session, object)) {
        const bool is_broken_off = std::exchange(session->routine_failed, 0);
        return session->stop_requested || is_broken_off ? status::fail : status::ok;
    }
    value_record result{};
    return object->invokeStatic(nullptr, 1, 0, nullptr, &result);
}

void end_part(COB_THIS* session, OB_OBJECT* owner, const value_record& value) {
    auto* part = holds_object(value) ? value.pointer<OB_OBJECT>() : nullptr;
    if (part && part->runtime_class && ob_get_parent_obinst(session, part) == owner) part->end_unheld(0);
}

// Ends the objects that are parts of this one. Their destructors may change its fields meanwhile.
void end_parts(COB_THIS* session, OB_OBJECT_LOCAL* owner) {
    // Each part is a holder of its parent, so without holders there are no parts.
    for (std::uint32_t i = 0; i < owner->field_count && owner->holders.size(); ++i) {
        const value_record& field = owner->fields[i];
        end_part(session, owner, field);
        if (!is_class_type(field.type) && field.type != type_any) continue;
        auto size = [&] { return field.is_array() && field.bits ? field.pointer<ob_array>()->size() : 0; };
        for (std::uint32_t k = 0; k < size();) {
            const std::uint32_t before = size();
            end_part(session, owner, *array_item(field.pointer<ob_array>(), k));
            k = size() < before ? 0 : k + 1;
        }
    }
}

// Whether the object itself ends without an effect that a script or trace could notice.
bool ends_unseen(COB_THIS* session, const OB_OBJECT_LOCAL* object) {
    return object->is_unused() && session->call_stack_list && !session->lifetimes->creation_depth &&
           !session->gc_running && !session->shared_operands && !is_told(session, activity::object_destroy) &&
           !trace_active(session) && objmgr::has_plain_end(session, object);
}

// Whether the end of the object may end other objects, apart from its structures.
bool leads_on(const OB_OBJECT_LOCAL* object, int depth = 0) {
    if (object->runtime_class->holds == OB_RUNTIME_CLASS::contents::numbers) return false;
    return !std::all_of(object->fields, object->fields + object->field_count,
                        [depth](const value_record& field) {
                            if (!field.bits) return true;
                            if (field.is_array())
                                return !field.pointer<ob_array>()->is_lending() &&
                                       values::is_plain_array(*field.pointer<ob_array>(), depth);
                            return !field.reference_mode() &&
                                   (!holds_object(field) || OB_OBJECT_LOCAL::ends_with(field, depth));
                        });
}

// Runs the destructor event and ends the parts: all that comes before the release of the fields.
ob_status begin_end(COB_THIS* session, OB_OBJECT_LOCAL* object) {
    object->phase = life::ending;
    if (ends_unseen(session, object)) {
        objmgr::leave_instance_list(session, object);
        return status::ok;
    }
    shr::trace_scope trace(session->trace, trace::instances, "OB_OBJECT_LOCAL::deinitialize");
    objmgr::tell_life(activity::object_destroy, moment::entry, object);
    ob_status result = run_destructor_event(session, object);
    end_parts(session, object);
    if (object->underlying && objmgr::native_class_of(object)) extension::native_object_ends(session, object);
    objmgr::tell_end(session, object);
    trace_line(session, trace::classes,
               "In OB_OBJECT_LOCAL::deinitialize, Class:     %s\n%I                      Obinst id: %#08lX\n",
               object->runtime_class->class_name, trace_address(object));
    object->forget_places();
    if (object->parent) ob_remove_reference_entry(object->parent, &object->parent);
    objmgr::leave_instance_list(session, object);
    return result;
}

void release_field(COB_THIS* session, value_record& field) {
    if (holds_object(field) && !field.reference_mode() && field.bits) {
        auto* held = field.pointer<OB_OBJECT>();
        if (held->holders.remove(&field)) {
            field.bits = 0;
            if (held->is_unused()) objmgr::destroy_unused(session, held);
            return;
        }
    }
    if (field.is_array() || (field.kind() == storage_kind::heap && field.bits))
        ot_free_out_node(session, &field);
}

// Releases the object's fields up to the first that leaves objects without holders. Returns these objects.
ob_ending_objects release_fields(COB_THIS* session, OB_OBJECT_LOCAL* object) {
    ob_ending_objects ended;
    ob_ending_objects* outer = std::exchange(session->lifetimes->ending_objects, &ended);
    while (!ended.first && object->released_fields < object->field_count)
        release_field(session, object->fields[object->released_fields++]);
    session->lifetimes->ending_objects = outer;
    return ended;
}

void finish(OB_OBJECT_LOCAL* object, bool keep) {
    object->phase = life::ended;
    object->field_count = 0;
    objmgr::tell_life(activity::object_destroy, moment::exit, object);
    // An object whose holders could not all be listed stays in memory.
    if (!keep && !object->on_stack.frames) object->deleteObject(1);
}

// Whether a script has taken hold of the object again while it waited for its end.
bool lives_on(COB_THIS* session, OB_OBJECT_LOCAL* object) {
    if (object->is_unused() && !ob_is_instance_held(session, object)) return false;
    object->phase = life::alive;
    return true;
}

}  // namespace

bool objmgr::has_plain_end(COB_THIS* session, const OB_OBJECT_LOCAL* object) {
    return !object->parent && !object->underlying && !object->runtime_class->is_menu &&
           !runs_event(session, object->runtime_class, 1);
}

bool OB_OBJECT_LOCAL::ends_with(const value_record& place, int depth) {
    const auto* object = place.pointer<OB_OBJECT>();
    if (!holds_structure(place) || depth == deepest_plain_structure || !object->runtime_class) return false;
    const auto* structure = static_cast<const OB_OBJECT_LOCAL*>(object);
    return structure->is_held_once() && structure->phase == life::alive &&
           objmgr::has_plain_end(structure->session, structure) && !leads_on(structure, depth + 1);
}

bool OB_OBJECT_LOCAL::end_quietly(COB_THIS* session, OB_OBJECT* object) {
    auto* local = object->runtime_class ? static_cast<OB_OBJECT_LOCAL*>(object) : nullptr;
    if (!local || local->phase != life::alive || ob_is_instance_held(session, object) ||
        !ends_unseen(session, local) || leads_on(local))
        return false;
    local->discard();
    return true;
}

static void end_field(COB_THIS* session, const value_record& field) {
    if (field.is_array()) {
        auto* array = field.pointer<ob_array>();
        if (!values::free_plain_array(session, array)) ob_narray_free(session, array);
    } else if (values::refers_to_object(field)) {
        field.pointer<OB_OBJECT>()->holders.remove(&field);  // a dropped copy: others hold the object
    } else if (is_class_type(field.type)) {
        field.pointer<OB_OBJECT_LOCAL>()->discard();
    } else if (!field.is_null() &&
               (field.type != type_string || !values::is_lasting(field.pointer<char16_t>()))) {
        shr_heap_free(session->heap, field.pointer<void>());
    }
}

void objmgr::free_object(OB_OBJECT_LOCAL* object, std::uint32_t written_fields) {
    for (const value_record& field : std::span(object->fields, written_fields))
        if (field.kind() == storage_kind::heap && field.bits) end_field(object->session, field);
    leave_instance_list(object->session, object);
    object->deleteObject(1);
}

void OB_OBJECT_LOCAL::discard() {
    if (!objmgr::keep_spare(this)) objmgr::free_object(this, field_count);
}

ob_status OB_OBJECT_LOCAL::destroy(std::uint32_t argument, std::uint32_t force) {
    if (phase != life::alive) return status::ok;
    COB_THIS* owner = session;
    if (ends_unseen(owner, this) && !leads_on(this)) {
        discard();
        return status::ok;
    }
    if (owner->lifetimes->ending_objects && argument && force) {
        owner->lifetimes->ending_objects->add(this);
        return status::ok;
    }
    objmgr::nesting_scope nesting(owner);
    ob_status result = begin_end(owner, this);
    // An object that was to end on request stays allocated after a failure: the caller may still use it.
    bool keep = result < 0 && !force && !argument;
    next_ending = nullptr;
    for (OB_OBJECT_LOCAL* top = this; top;) {
        if (top->phase == life::waiting_for_end) {
            if (lives_on(owner, top)) {
                top = top->next_ending;
                continue;
            }
            (void)begin_end(owner, top);  // the object ends for want of holders, so a failure is ignored
        }
        ob_ending_objects ended = release_fields(owner, top);
        if (ended.first) {
            ended.last->next_ending = top;
            top = ended.first;
            continue;
        }
        OB_OBJECT_LOCAL* next = top->next_ending;
        finish(top, top == this && keep);
        top = next;
    }
    return result;
}

void OB_OBJECT_LOCAL::deleteObject(std::uint32_t flags) {
    shr_heap* heap = session->heap;
    this->~OB_OBJECT_LOCAL();
    if (flags & 1) shr_heap_free(heap, this);
}
