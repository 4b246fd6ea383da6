// Packs values into a parcel. The sender's values don't change.
#include "objects/objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/remoteobject.h"
#include "parcel.h"
#include "systemtypes/base.h"

namespace objmgr {

namespace {

ob_class_hndl handle_of(OB_OBJECT* object) {
    const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(object);
    return its_class ? class_handle(its_class->group->id, its_class->class_id) : no_class_handle;
}

// Exports an object. For a proxy, this is the object that it stands for, if that is in this process.
exported_object export_of(COB_THIS* session, OB_OBJECT* object) {
    exported_object exported;
    OB_IREMOTE_REFERENCE* reference = nullptr;
    OB_OBJECT_REMOTE* proxy = as_proxy(object);
    // The home is empty when the proxy's object is elsewhere. The proxy itself is then exported
    // from this session, like an ordinary object.
    if (proxy) exported.owner = proxy->home();
    ob_status found = status::fail;
    if (exported.owner) {
        found = exported.owner->getExportedReference(proxy->getRemoteObjectId(), &reference);
    } else {
        exported.owner = slots::counted<OB_ILOCAL_SESSION>(ob_get_local_session(session));
        if (exported.owner) found = exported.owner->exportObject(object, &reference);
    }
    // On failure the reference stays empty, and pack_export reports that as false.
    if (found >= 0) exported.reference = slots::counted<OB_IREMOTE_REFERENCE>::adopt(reference);
    return exported;
}

}  // namespace

// Works on a copy of the record, so the sender's flags and bits stay as they are.
void parcel::put_head(form kind, value_record record) {
    record.flags &= ~value_flag::reference_mode;
    if (record.kind() == storage_kind::constant) record.set_kind(storage_kind::heap);
    // An address means nothing to the receiver, so it is cleared. This follows the change from
    // constant to heap, so that the address of a constant is cleared as well.
    if (record.is_array() || record.kind() == storage_kind::heap) record.bits = 0;
    put(kind);
    put(record);
}

// Writes the number of units and then the units without a terminator: "abc" gives 3 and 6 bytes.
// Null is packed like an empty text, so the receiver can't tell them apart.
void parcel::put_text(const char16_t* text) {
    std::u16string_view units = text ? text : u"";
    put(units.size());
    put_bytes(units.data(), units.size() * sizeof(char16_t));
}

// Packs the class's handle in the group that declares it, and its name for sessions with other libraries.
bool parcel::pack_class(COB_THIS* session, ob_class_hndl handle) {
    ob_class_id class_id = class_of(handle);
    ob_group* group =
        is_system_class(class_id) ? session->system_typedef_group : find_group(session, group_of(handle));
    // Replaces group and class_id with those of the declaring group, so the handle must be rebuilt
    // from them before the name is looked up.
    if (!group || class_id == no_class || ob_class_indirect(session, &group, &class_id) != 1) return false;
    handle = class_handle(group->id, class_id);
    const char16_t* name = ob_class_name(session, handle);
    loader_ = session->group_loader;
    put(handle);
    put_text(name);
    // A class without a name fails only after its handle and an empty text were put. False
    // therefore means that the parcel may be partly filled and can't be used.
    return name;
}

// Arrays are sorted out before objects, so pack_object gets single values only. Packets are
// refused.
bool parcel::pack(COB_THIS* session, const value_record& value) {
    if (value.is_packet()) return false;
    if (value.is_array()) return pack_array(session, value);
    if (holds_object(value)) return pack_object(session, value);
    pack_simple(session, value);
    return true;
}

// Packs a value of a simple type, or of an enumeration, whose items mean the same in every session.
void parcel::pack_simple(COB_THIS* session, const value_record& value) {
    // Nulls, cursors and dbprocs have no cell to send. They go as plain records, and put_head
    // clears the bits of those on the heap.
    bool has_cell = (value.kind() == storage_kind::heap || value.kind() == storage_kind::constant) &&
                    !value.is_null() && value.type != type_cursor && value.type != type_dbproc;
    const void* cell = has_cell ? ot_get_valptr(session, &value) : nullptr;
    std::uint32_t size = cell ? ot_value_cell_size(session, &value, session->current_group) : 0;
    put_head(size ? form::cell : form::plain, value);
    if (!size) return;
    put(size);
    // The cell of a blob ends with a spare byte, which may be missing in this one.
    bool is_blob = value.type == type_blob;
    // The bool takes one byte off for a blob: for a size of 15, 14 bytes come from the cell and a
    // zero byte follows, so the receiver still gets 15.
    put_bytes(cell, size - is_blob);
    if (is_blob) put(std::byte{});
}

bool parcel::pack_array(COB_THIS* session, const value_record& value) {
    // Arrays and copied objects are the forms that pack further values inside themselves, and both
    // ask may_send_deeper before going down a level.
    if (value.kind() == storage_kind::constant || !may_send_deeper()) return false;
    auto* array = value.pointer<ob_array>();
    put_head(array ? form::array : form::plain, value);
    if (!array) return true;
    put(array->item_type);
    if (is_class_type(array->item_type) &&
        !pack_class(session, class_handle(array->item_group, array->item_type)))
        return false;
    put(array->item_flags);
    // An unbounded array is sent with 0 dimensions and thus no bounds; its extent comes from the
    // item count that follows.
    std::uint16_t dimensions = array->is_unbounded() ? 0 : array->dimensions;
    put(dimensions);
    put_bytes(array->bounds(), dimensions * sizeof(ob_array_bound));
    put(array->size());
    for (std::uint32_t i = 0; i < array->size(); ++i)
        if (!pack(session, *array_item(array, i))) return false;
    return true;
}

bool parcel::pack_object(COB_THIS* session, const value_record& value) {
    auto* object = value.is_null() ? nullptr : value.pointer<OB_OBJECT>();
    if (!object) {
        // A null reference is sent with the general object type in place of its own, so no class
        // has to be packed with it.
        put_head(form::plain, {0, value.flags, system_type::kernobject::id});
        return true;
    }
    // Auto-instantiated objects of this session are copied field by field, and others are exported
    // by reference. A proxy is ruled out first, so it is always exported.
    bool is_copied = !object->isRemote() && ob_is_rtinst_autoinstantiate(session, object);
    put_head(is_copied ? form::copy : form::exported, value);
    return is_copied ? pack_fields(session, object) : pack_export(session, object);
}

// Copies a local object whatever its class, where pack would export one that isn't
// auto-instantiated. A proxy still takes the usual way through pack.
bool parcel::pack_copy(COB_THIS* session, OB_OBJECT* object) {
    const value_record value{reinterpret_cast<std::uint64_t>(object), value_word::heap,
                             system_type::kernobject::id};
    if (object->isRemote()) return pack(session, value);
    put_head(form::copy, value);
    return pack_fields(session, object);
}

bool parcel::pack_fields(COB_THIS* session, OB_OBJECT* object) {
    if (!may_send_deeper() || !pack_class(session, handle_of(object))) return false;
    std::uint32_t count = ob_get_no_fields(session, object);
    put(count);
    for (std::uint32_t i = 0; i < count; ++i) {
        value_record field;
        if (object->getField(i, &field) < 0 || !pack(session, field)) return false;
    }
    return true;
}

bool parcel::pack_export(COB_THIS* session, OB_OBJECT* object) {
    if (!pack_class(session, handle_of(object))) return false;
    const char16_t* as_class_name = nullptr;
    if (OB_OBJECT_REMOTE* proxy = as_proxy(object)) proxy->getAsClassName(&as_class_name);
    put_text(class_name_of(object));
    put_text(as_class_name);
    // Nothing in the parcel's bytes points to this entry, so the exports must stay in the order in
    // which the objects were packed. The entry is added even if the export failed, and false is
    // returned then.
    exports_.push_back(export_of(session, object));
    return static_cast<bool>(exports_.back().reference);
}

}  // namespace objmgr
