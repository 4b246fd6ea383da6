// How a local object is made: a block with room for the fields, their initial values, the constructor event.
//
// From the start the object is in its group's list and in use, so that a collection on the way, which the
// making of objects in its fields may lead to, finds it.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "instancelist.h"
#include "objectparts.h"
#include "objectsbeingmade.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/lifetimes.h"
#include "objmgr/linker.h"
#include "objmgr/nativecalls.h"
#include "objmgr/nocollection.h"
#include "objmgr/tracecategories.h"
#include "systemtypes/windows.h"
#include "values/arrays.h"
#include "values/assign.h"
#include "values/convert.h"

namespace {

// Number of the menu field that refers to its window; window_of() reads it and set_menu_window()
// writes it.
constexpr std::uint32_t menu_window_field = system_type::menu::field::parentwindow;

// After ob_check_for_locked_menu(), the next object that is made can't make menus whose group is locked.
bool may_be_made(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class) {
    // The request is taken and reset in one step, so it holds for one creation and what that
    // creation makes in turn.
    std::uint32_t check = std::exchange(session->lifetimes->checks_locked_menus, 0);
    // Only the outermost creation stores the request; nested ones read what it stored. With the
    // check set, an object at depth 0 is made, but a menu of a locked group in its fields, at
    // depth 1, is refused.
    if (session->lifetimes->creation_depth == 0) session->lifetimes->menus_are_locked = check;
    return session->lifetimes->creation_depth == 0 || !session->lifetimes->menus_are_locked ||
           !runtime_class->is_menu || !ob_is_group_locked(session, runtime_class->group->id);
}

// Builds the initial values of the fields if need be. For a class without fields it only sets image_time.
bool has_image(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class) {
    if (!runtime_class->instance_image) {
        std::atomic_ref image_time(runtime_class->image_time);
        if (image_time.load(std::memory_order_relaxed)) return true;
        bool built = ob_build_instance_image(session, runtime_class->group, runtime_class->class_id) != 2;
        image_time.store(std::time(nullptr), std::memory_order_relaxed);
        return built;
    }
    ob_group* group = runtime_class->group;
    // An image is looked at again only in the development environment, and then only if it is
    // younger than its group. The search through the ancestors comes last, after the two plain
    // comparisons.
    bool stale = session->development_env &&
                 static_cast<std::int64_t>(group->built) < runtime_class->image_time &&
                 ob_is_ancestor_newer(session, group, runtime_class->class_id);
    return !stale || ob_build_instance_image(session, group, runtime_class->class_id) == 0;
}

// A bounded array may be declared without items; they are made with the object.
void make_array(COB_THIS* session, ob_group* group, value_record* field) {
    auto* declared = field->pointer<ob_array>();
    // The bits of a constant are left to ob_init_array_field(), so the pointer read above must not
    // be followed in this case.
    if (field->kind() == storage_kind::constant) {
        ob_init_array_field(session, field, group->id);
    } else if (declared && !declared->is_unbounded() && declared->count == 0 && declared->dimensions) {
        // The bounds lie in the same block, directly behind the array's head.
        auto* bounds = reinterpret_cast<const ob_array_bound*>(declared + 1);
        const std::uint32_t count = ob_count_array_items(declared->dimensions, bounds);
        // The field gets an array of its own, while the declared one stays in the image for the
        // next object.
        field->set_pointer(ob_narray_create_static(session, session->value_subpool, count,
                                                   class_handle(declared->item_group, declared->item_type),
                                                   sizeof(value_record), declared->dimensions, bounds,
                                                   declared->item_flags, 0, 1, ob_array_item_init_callback));
    } else if (declared) {
        // Other declared arrays are copied, so that a change in one object doesn't reach the
        // image. Without a declared array the field keeps its empty pointer.
        field->set_pointer(ot_copy_array(session, declared));
    }
}

void make_value(COB_THIS* session, ob_group* group, const value_record& declared, value_record* field) {
    *field = declared;
    if (field->is_array()) {
        make_array(session, group, field);
    } else {
        // Until here the field points to the cell of the image, so it needs its own before
        // anything writes to it.
        if (field->kind() == storage_kind::heap && field->bits) ot_dup_heap_cell(session, field);
        ot_init_value_storage(session, group, field);
    }
    // The flag belongs to the declaration in the image, not to the field of a living object.
    field->flags &= ~value_flag::declared;
}

void make_fields(COB_THIS* session, OB_OBJECT_LOCAL* object) {
    const value_record* image = object->runtime_class->instance_image;
    bool all_copied = true;
    // The fields are filled in two passes. Those that are simple copies come first, so they have
    // their initial values before the second pass makes arrays and objects, which may lead to
    // nested creations or a collection.
    for (std::uint32_t i = 0; i < object->field_count; ++i) {
        if (objmgr::starts_as_copy(image[i]))
            object->fields[i] = objmgr::copied_value(image[i]);
        else
            all_copied = false;
    }
    if (all_copied) return;
    for (std::uint32_t i = 0; i < object->field_count; ++i)
        if (!objmgr::starts_as_copy(image[i]))
            make_value(session, object->runtime_class->group, image[i], &object->fields[i]);
}

// Returns the current object or one around it, if its class is the nested class's outer one. Otherwise the
// new object has no parent, since its scripts rely on the parent's class.
OB_OBJECT* find_parent(COB_THIS* session, const OB_RUNTIME_CLASS* nested) {
    // The search starts with the current object itself and goes outwards, so the nearest match
    // becomes the parent.
    for (OB_OBJECT* each = session->current_object; each; each = ob_get_parent_obinst(session, each)) {
        const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(each);
        if (its_class &&
            std::abs(ob_find_type_ancestor(session, nested->group, nested->record->ext->outer_class,
                                           its_class->group, its_class->class_id)) == 1)
            return each;
    }
    return nullptr;
}

// Returns the window that an object belongs to: that of a menu, else the outermost parent of the same group.
OB_OBJECT* window_of(OB_OBJECT* object) {
    OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    if (!runtime_class) return nullptr;
    value_record window;
    // A menu doesn't climb its parents: its window is what the field says, and null if the field
    // can't be read.
    if (runtime_class->is_menu)
        return object->getField(menu_window_field, &window) >= 0 ? window.pointer<OB_OBJECT>() : nullptr;
    for (;;) {
        OB_OBJECT* parent = nullptr;
        object->getParent(&parent);
        OB_RUNTIME_CLASS* of_parent = parent ? ob_get_obinst_record(parent) : nullptr;
        // The climb stops below the first parent that is missing, has no class or belongs to
        // another group. For a control in a tab page in a window, all of one group, it returns the
        // window.
        if (!of_parent || of_parent->group != runtime_class->group) return object;
        object = parent;
    }
}

void set_menu_window(COB_THIS* session, OB_OBJECT_LOCAL* menu) {
    // The class may have too few fields to include this one; writing regardless would go past the
    // end of the object's block.
    if (menu->field_count <= menu_window_field) return;
    OB_OBJECT* window = session->current_object ? window_of(session->current_object) : nullptr;
    // Without a window the field is assigned a null, which the last argument states.
    ot_assign_lvalue_obinst(session, &menu->fields[menu_window_field], window, window == nullptr);
}

}  // namespace

// Callers of make_field() need this first, since that one reads the image without checking that it
// exists.
bool objmgr::provide_image(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class) {
    return has_image(session, runtime_class);
}

void objmgr::make_field(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint32_t number,
                        value_record* field) {
    // The number must be below the class's field count, as it isn't checked.
    const value_record& declared = runtime_class->instance_image[number];
    if (starts_as_copy(declared))
        *field = objmgr::copied_value(declared);
    else
        make_value(session, runtime_class->group, declared, field);
}

OB_OBJECT_LOCAL* OB_OBJECT_LOCAL::allocate(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class,
                                           std::uint32_t field_count, OB_OBJECT* parent) {
    // Object and fields share one block, so a single release frees both. With 3 fields, room for 3
    // records follows the object.
    std::size_t size = sizeof(OB_OBJECT_LOCAL) + field_count * sizeof(value_record);
    void* block = shr_heap_alloc(session->heap, size, 0);
    if (!block) return nullptr;
    auto* object = new (block) OB_OBJECT_LOCAL(session, runtime_class);
    // The fields are not initialised here. The caller must write them before anything reads them.
    object->fields = reinterpret_cast<value_record*>(object + 1);
    object->field_count = field_count;
    // An object made during a sweep counts as used from the start, or the sweep that is under way
    // could take it for garbage.
    object->used = session->gc_running == collection_sweeps;
    // The parent is linked only after this step, so a failure has no reference to take back.
    if (!objmgr::join_instance_list(session, object)) {
        object->deleteObject(1);
        return nullptr;
    }
    if (parent) {
        object->parent = parent;
        // The parent lists the address of this member as a holder, and begin_end() removes it by
        // the same address, so the object must stay where it is.
        ob_add_reference_entry(parent, &object->parent, 1);
    }
    return object;
}

OB_OBJECT_LOCAL* OB_OBJECT_LOCAL::allocate_twin() const {
    OB_OBJECT_LOCAL* twin = allocate(session, runtime_class, field_count, parent);
    if (!twin) return nullptr;
    // An extension's native object belongs to a single object.
    if (underlying && !objmgr::native_class_of(this)) twin->underlying = underlying;
    // The mark is added to the one that allocate() may have set for a running sweep, not put in
    // its place.
    twin->used |= used;
    twin->no_destructor_event = no_destructor_event;
    return twin;
}

bool OB_OBJECT_LOCAL::initialise() {
    const ob_creation* outermost = session->lifetimes->creations;
    bool circular = false;
    // The list runs from the innermost object being made outwards, so the last one seen is the
    // outermost. If X holds an A, A a B and B again an A, the second A finds its class in the
    // list, and the error names X.
    for (const ob_creation* each = session->lifetimes->creations; each; each = each->outer) {
        circular |= each->object->runtime_class == runtime_class;
        outermost = each;
    }
    // This can be true only after the loop has met an object, so the outermost one is not null
    // here.
    if (circular) {
        const char16_t* name = outermost->object->runtime_class->class_name;
        rt_formatted_error(session, error::circular_reference, name ? name : u"");
        return false;
    }
    // The object is entered after the search, or it would find itself. While its fields are made,
    // nested calls see it.
    objmgr::creation_scope scope(session, this);
    make_fields(session, this);
    // This follows make_fields(), which would otherwise overwrite the window with the initial
    // value.
    if (runtime_class->is_menu && session->runtime_flag) set_menu_window(session, this);
    trace_line(
        session, trace::classes,
        "In OB_OBJECT_LOCAL::initialize, Class:     %s\n%I                       Obinst id: %#08lX Class "
        "id: %d\n",
        runtime_class->class_name, trace_address(this), std::uint32_t{runtime_class->class_id});
    return true;
}

ob_status OB_OBJECT_LOCAL::construct() {
    // Event 0 is the constructor, as event 1 is the destructor. A class without one counts as
    // constructed.
    if (session->stop_requested || !objmgr::runs_event(session, runtime_class, 0)) return status::ok;
    value_record result{};
    ob_status done = invokeStatic(nullptr, 0, 0, nullptr, &result);
    // An exception can be pending although the call itself succeeded. The object is then not fully
    // constructed, so its destructor event must not run.
    if (done >= 0 && session->pending_exception) no_destructor_event = true;
    return done;
}

ob_status OB_OBJECT_LOCAL::create(COB_THIS* session, ob_group* group, ob_class_id class_id, OB_OBJECT* parent,
                                  OB_OBJECT** object) {
    OB_RUNTIME_CLASS* runtime_class = ob_get_runtime_class(session, group, class_id);
    *object = nullptr;
    return runtime_class ? create(session, runtime_class, parent, object) : status::fail;
}

ob_status OB_OBJECT_LOCAL::create(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, OB_OBJECT* parent,
                                  OB_OBJECT** object) {
    shr::trace_scope trace(session->trace, trace::instances, "OB_OBJECT_LOCAL::create");
    *object = nullptr;
    // The lock check comes first because it uses up the request even if the creation then fails.
    // The image must exist before its fields are copied.
    if (!may_be_made(session, runtime_class) || !has_image(session, runtime_class)) return status::fail;
    if (!parent && runtime_class->record->ext->outer_class != no_class)
        parent = find_parent(session, runtime_class);
    // The short way skips the events and the bookkeeping below, so it is taken only if there is no
    // parent and no active trace.
    if (!parent && !trace_active(session) && is_plain(session, runtime_class)) {
        *object = create_plain(session, runtime_class);
        return *object ? status::ok : status::out_of_memory;
    }
    OB_OBJECT_LOCAL* made = allocate(session, runtime_class, runtime_class->field_count, parent);
    if (!made) return status::out_of_memory;
    // The object is already in the instance list, so a collection may look at its fields before
    // they are made. They must be empty by then.
    std::fill_n(made->fields, made->field_count, value_record{});

    ++session->lifetimes->creation_depth;
    // The frame count keeps the block allocated if the constructor destroys the object: finish()
    // then leaves the release to this method.
    ++made->on_stack.frames;
    objmgr::tell_life(activity::object_create, moment::entry, made);
    if (session->lifetimes->collect_always) ob_run_garbage_collection(session, 1);
    // An exception may be pending from before. Only one that differs from it is put down to the
    // making of the fields.
    const OB_OBJECT* earlier = session->pending_exception;
    ob_status result = made->initialise() ? status::ok : status::fail;
    // An exception from the constructor of a field counts as one from the object's own.
    if (result < 0 || objmgr::has_new_exception(session, earlier))
        made->no_destructor_event = true;
    else
        result = made->construct();
    objmgr::tell_life(activity::object_create, moment::exit, made);
    --session->lifetimes->creation_depth;
    --made->on_stack.frames;
    // The phase can still be read because the frame count kept the block until now.
    if (made->phase == life::ended) {
        // The object's constructor has destroyed it.
        made->deleteObject(1);
        // There is no object to hand out, so even a successful constructor call ends as a failure
        // here.
        return result < 0 ? result : status::fail;
    }
    if (result < 0) {
        // The object has no holder yet, so after a failure it has to be ended explicitly.
        made->end_unheld(1);
        return result;
    }
    *object = made;
    return status::ok;
}

// Copies cells, arrays and autoinstantiated objects; other objects are shared. No event runs.
ob_status OB_OBJECT_LOCAL::clone(OB_OBJECT** result) {
    shr::trace_scope trace(session->trace, trace::instances, "OB_OBJECT_LOCAL copy constructor");
    // The quick copy is tried only without a trace, as it writes no trace line. A null from it
    // leads on to the general way.
    if (!trace_active(session) && (*result = clone_plain())) return status::ok;
    OB_OBJECT_LOCAL* copy = allocate_twin();
    *result = copy;
    if (!copy) return status::ok;
    // Fields not reached yet must be empty, not random memory, in case duplicating an earlier one
    // looks at the copy.
    std::fill_n(copy->fields, field_count, value_record{});
    objmgr::no_collection meanwhile(session);  // an error makes an object, and the copy has no holder yet
    for (std::uint32_t i = 0; i < field_count; ++i) {
        value_record& field = copy->fields[i];
        // At first the field shares the pointer with the original; the duplication below gives it
        // its own data. Values without a cell or array are finished here.
        field = fields[i];
        if (!field.bits || (!field.is_array() && field.kind() != storage_kind::heap)) continue;
        // A null field may have a cell too.
        std::uint16_t null = field.flags & value_flag::null;
        // The flag is taken off for the call, so that the cell is duplicated like that of any
        // other value, and put back afterwards.
        field.flags &= ~value_flag::null;
        ot_dup_value_data(session, runtime_class->group->id, &field, 1, 0, 1);
        field.flags |= null;
    }
    trace_line(
        session, trace::classes,
        "In OB_OBJECT_LOCAL::copy constructor, Class:     %s\n%I                 From Obinst id: %#08lX\n%I "
        "                  To Obinst id: %#08lX class id: %d\n",
        runtime_class->class_name, trace_address(this), trace_address(copy),
        std::uint32_t{runtime_class->class_id});
    return status::ok;
}
