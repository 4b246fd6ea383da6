// Unpacks the values of a parcel in the receiving session.
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/remoteobject.h"
#include "parcel.h"
#include "shr/text.h"
#include "win/stack.h"

namespace objmgr {

OB_OBJECT* exported_object::arrive(COB_THIS* session, OB_RUNTIME_CLASS* its_class, const char16_t* class_name,
                                   const char16_t* as_class_name) {
    OB_ILOCAL_SESSION* local = ob_get_local_session(session);
    if (local == owner.get()) return reference->getObject();
    OB_IREMOTE_SESSION* made = nullptr;
    if (!local || !its_class || local->connect(owner.get(), &made) < 0) return nullptr;
    auto connection = slots::counted<OB_IREMOTE_SESSION>::adopt(made);
    OB_OBJECT* proxy =
        OB_OBJECT_REMOTE::create(local, made, reference->getId(), its_class, class_name, as_class_name);
    if (proxy) static_cast<void>(reference.release());
    return proxy;
}

std::u16string parcel::take_text() {
    std::u16string text(take<std::size_t>(), 0);
    std::size_t size = text.size() * sizeof(char16_t);
    std::memcpy(text.data(), take_bytes(size), size);
    return text;
}

// Sessions with the same libraries agree on handles, so that classes without a global name can travel too.
ob_class_hndl parcel::unpack_class(COB_THIS* session) {
    auto handle = take<ob_class_hndl>();
    std::u16string name = take_text();
    if (is_system_class(class_of(handle)))
        return class_handle(session->system_typedef_group_id, class_of(handle));
    const char16_t* name_here = loader_ == session->group_loader ? ob_class_name(session, handle) : nullptr;
    if (name_here && name == name_here) return handle;
    std::uint16_t group_id;
    handle = ob_global_reference(session, name.c_str(), &group_id);
    return class_of(handle) == no_class ? no_class_handle : handle;
}

bool parcel::unpack(COB_THIS* session, value_record* place, bool is_item) {
    auto kind = take<form>();
    *place = take<value_record>();
    switch (kind) {
        case form::plain: return true;
        case form::cell: return unpack_cell(session, place);
        case form::array: return may_receive_deeper() && unpack_array(session, place);
        case form::copy: return may_receive_deeper() && unpack_copy(session, place, is_item);
        case form::exported: return unpack_export(session, place, is_item);
    }
    return false;
}

bool parcel::unpack_cell(COB_THIS* session, value_record* place) {
    auto size = take<std::uint32_t>();
    void* cell = shr_heap_alloc(session->heap, size, session->value_subpool);
    if (cell) place->set_pointer(std::memcpy(cell, take_bytes(size), size));
    return cell;
}

bool parcel::unpack_array(COB_THIS* session, value_record* place) {
    auto item_type = take<std::uint16_t>();
    ob_class_hndl handle =
        is_class_type(item_type) ? unpack_class(session) : class_handle(no_index, item_type);
    if (handle == no_class_handle) return false;
    auto item_flags = take<std::uint16_t>();
    std::vector<ob_array_bound> bounds(take<std::uint16_t>());
    for (ob_array_bound& bound : bounds) bound = take<ob_array_bound>();
    auto count = take<std::uint32_t>();

    ob_array* array = make_received_array(session, place, handle, item_flags, bounds, count);
    if (!array) return false;
    for (std::uint32_t i = 0; i < count; ++i) {
        value_record* item = array_item(array, i);
        if (!unpack(session, item, true)) return false;
        if (is_class_type(item_type)) item->type = class_of(handle);
    }
    return true;
}

bool parcel::unpack_copy(COB_THIS* session, value_record* place, bool is_item) {
    OB_RUNTIME_CLASS* its_class = runtime_class_of(session, unpack_class(session));
    auto count = take<std::uint32_t>();
    OB_OBJECT* object = its_class ? make_received_copy(session, place, its_class, count, is_item) : nullptr;
    if (!object) return false;
    for (std::uint32_t i = 0; i < count; ++i) {
        value_record field;
        bool is_set = unpack(session, &field) && place->bits && move_into_field(object, i, &field) >= 0;
        ot_free_out_node(session, &field);
        if (!is_set) return false;
    }
    return true;
}

bool parcel::unpack_export(COB_THIS* session, value_record* place, bool is_item) {
    OB_RUNTIME_CLASS* its_class = runtime_class_of(session, unpack_class(session));
    std::u16string class_name = take_text(), as_class_name = take_text();
    exported_object exported = std::move(exports_[next_export_++]);
    OB_OBJECT* object = exported.arrive(session, its_class, class_name.c_str(), as_class_name.c_str());
    if (object) hold_received(place, object, is_item);
    // An object that was destroyed on its way back to its own session arrives as null, which is no failure.
    return object || exported.owner.get() == session->local_session;
}

}  // namespace objmgr
