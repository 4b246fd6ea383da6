// The life of a proxy, and what it answers without a request.
#include "objmgr/remoteobject.h"

#include "keptoperands.h"
#include "objects/instancelist.h"
#include "objects/objectparts.h"
#include "objects/objectsbeingmade.h"
#include "objects/proxyparts.h"
#include "objmgr/tracecategories.h"
#include "parcel.h"
#include "sessionobject.h"

using namespace objmgr;

namespace {

OB_RUNTIME_CLASS* class_named(OB_ILOCAL_SESSION* local, const char16_t* name) {
    OB_RUNTIME_CLASS* found = nullptr;
    if (name) found = local->getRuntimeClass(name);
    return found;
}

}  // namespace

OB_OBJECT_REMOTE::OB_OBJECT_REMOTE(OB_ILOCAL_SESSION* local, OB_IREMOTE_SESSION* connection, std::uint32_t id,
                                   OB_RUNTIME_CLASS* its_class)
    : OB_OBJECT_SYSTEM(local->getObThis()),
      local_(local),
      connection_(connection),
      id_(id),
      class_(its_class) {
    // A proxy that is made while a collection sweeps is not swept.
    used = session->gc_running == collection_sweeps;
}

ob_status OB_OBJECT_REMOTE::create(OB_ILOCAL_SESSION* local, OB_IREMOTE_SESSION* connection, std::uint32_t id,
                                   char16_t* class_name, char16_t* as_class_name, std::uint32_t creation_flag,
                                   OB_OBJECT** object) {
    OB_RUNTIME_CLASS* its_class = class_named(local, class_name);
    if (!its_class) its_class = class_named(local, as_class_name);
    OB_OBJECT_REMOTE* made =
        its_class ? create(local, connection, id, its_class, class_name, as_class_name) : nullptr;
    *object = made;
    if (!made) return status::fail;
    made->creation_flag_ = creation_flag;
    shr_delete(class_name);
    shr_delete(as_class_name);
    return status::ok;
}

OB_OBJECT_REMOTE* OB_OBJECT_REMOTE::create(OB_ILOCAL_SESSION* local, OB_IREMOTE_SESSION* connection,
                                           std::uint32_t id, OB_RUNTIME_CLASS* its_class,
                                           const char16_t* class_name, const char16_t* as_class_name) {
    COB_THIS* session = local->getObThis();
    shr::trace_scope trace(session->trace, trace::instances, "OB_OBJECT_REMOTE::create");
    void* block = shr_new(sizeof(OB_OBJECT_REMOTE));
    if (!block) return nullptr;
    auto* made = new (block) OB_OBJECT_REMOTE(local, connection, id, its_class);
    if (!join_instance_list(session, made, its_class->group, made->list_slot_)) {
        made->deleteObject(slots::free_memory);
        return nullptr;
    }
    tell_life(activity::object_create, moment::entry, made);
    if (class_name) made->class_name_ = class_name;
    if (as_class_name) made->as_class_name_ = as_class_name;
    made->has_real_class_ = made->as_class_name_.empty() && made->home();
    connection->addProxy(made);
    trace_line(
        session, trace::classes,
        "In OB_OBJECT_REMOTE::initialize, Actual Class:     %s As Class:\t%s\n%I                       "
        "Obinst id: %#08lX\n",
        made->class_name_.c_str(), made->as_class_name_.c_str(), trace_address(made));
    tell_life(activity::object_create, moment::exit, made);
    return made;
}

ob_status OB_OBJECT_REMOTE::clone(OB_OBJECT** copy) {
    *copy = nullptr;
    exported_object exported{home()};
    OB_IREMOTE_REFERENCE* reference;
    // Only an export of this process can be counted again.
    if (!exported.owner || exported.owner->getExportedReference(id_, &reference) < 0)
        return status::not_supported;
    exported.reference = slots::counted<OB_IREMOTE_REFERENCE>::adopt(reference);
    *copy = exported.arrive(session, class_, class_name_.c_str(), as_class_name_.c_str());
    return status::ok;
}

ob_status OB_OBJECT_REMOTE::destroy(std::uint32_t release_only, std::uint32_t force) {
    if (std::exchange(is_ending_, true)) return status::ok;
    ob_status result = send_end(release_only, release_only || force);
    // When it was released or force is set, the proxy ends even if the object could not be told.
    if (result < 0 && !release_only && !force) {
        is_ending_ = false;
        return result;
    }
    end();
    return status::ok;
}

void OB_OBJECT_REMOTE::end() {
    shr::trace_scope trace(session->trace, trace::instances, "OB_OBJECT_REMOTE::deinitialize");
    tell_life(activity::object_destroy, moment::entry, this);
    connection_->removeProxy(this);
    trace_line(
        session, trace::classes,
        "In OB_OBJECT_REMOTE::deinitialize, Class:     %s\n%I                      Obinst id: %#08lX\n",
        class_->class_name, trace_address(this));
    forget_places();
    leave_instance_list(session, this, class_->group, list_slot_);
    tell_life(activity::object_destroy, moment::exit, this);
    if (!read_fields_.empty()) {
        kept_operands kept(session);
        for (auto& [field, value] : read_fields_) ot_free_out_node(session, &value);
    }
    // A proxy whose holders could not all be listed stays in memory.
    if (!on_stack.frames) deleteObject(slots::free_memory);
}

void OB_OBJECT_REMOTE::deleteObject(std::uint32_t flags) {
    this->~OB_OBJECT_REMOTE();
    if (flags & slots::free_memory) shr_delete(this);
}

void OB_OBJECT_REMOTE::markUsed() {
    shr::trace_scope trace(session->trace, trace::marking, "ob_mark_rtinst_used");
    trace_line(
        session, trace::marking,
        used ? "Already used object is: %#08lX of class %s\n" : "New used object is: %#08lX of class %s\n",
        trace_address(this), class_->class_name);
    if (std::exchange(used, 1)) return;
    ob_mark_group_referenced(session, class_->group);
    for (auto& [field, value] : read_fields_) ob_mark_value_references(session, &value);
}

OVRESULT OB_OBJECT_REMOTE::QueryInterface(const OVIID& id, void** object) {
    *object = id == IID_OB_OBJECT_REMOTE ? this : nullptr;
    return *object ? status::ok : status::no_interface;
}

ob_minor_status OB_OBJECT_REMOTE::getInstanceRecord(OB_RUNTIME_CLASS** record) {
    *record = class_;
    return status::ok;
}
ob_minor_status OB_OBJECT_REMOTE::getClassName(const char16_t** name) {
    *name = class_name_.c_str();
    return status::ok;
}
ob_minor_status OB_OBJECT_REMOTE::getAsClassName(const char16_t** name) {
    *name = as_class_name_.empty() ? nullptr : as_class_name_.c_str();
    return status::ok;
}
ob_minor_status OB_OBJECT_REMOTE::getParent(OB_OBJECT** parent) {
    *parent = nullptr;
    return status::ok;
}
ob_minor_status OB_OBJECT_REMOTE::getFieldCount(std::uint32_t* count) {
    *count = class_->field_count;
    return status::ok;
}
ob_minor_status OB_OBJECT_REMOTE::getFirstUserField(std::uint32_t* field) {
    *field = class_->record->ext->first_user_field;
    return status::ok;
}

ob_status OB_OBJECT_REMOTE::setActualClass(const char16_t* class_name) {
    OB_RUNTIME_CLASS* found = class_named(local_, class_name);
    if (!found) return status::fail;
    if (found == class_) return status::ok;
    std::uint32_t slot = list_slot_;
    if (!join_instance_list(session, this, found->group, list_slot_)) return status::out_of_memory;
    leave_instance_list(session, this, std::exchange(class_, found)->group, slot);
    return status::ok;
}

slots::counted<OB_ILOCAL_SESSION> OB_OBJECT_REMOTE::home() {
    return ask_for<OB_ILOCAL_SESSION>(connection_.get(), IID_OB_ILOCAL_SESSION);
}
