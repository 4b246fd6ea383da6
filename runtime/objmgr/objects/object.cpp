// Default methods of the object classes, and what objects with fields have in common.
#include "objectparts.h"
#include "objmgr/calls.h"

OVRESULT OB_OBJECT::QueryInterface(const OVIID&, void** object) {
    *object = nullptr;
    return status::no_interface;
}

ob_status OB_OBJECT::destroy(std::uint32_t, std::uint32_t) { return status::not_supported; }
ob_minor_status OB_OBJECT::getInstanceRecord(OB_RUNTIME_CLASS** record) {
    *record = nullptr;
    return status::not_supported;
}
ob_minor_status OB_OBJECT::getClassName(const char16_t**) { return status::not_supported; }
ob_minor_status OB_OBJECT::getParent(OB_OBJECT** parent) {
    *parent = nullptr;
    return status::not_supported;
}
ob_minor_status OB_OBJECT::getFieldCount(std::uint32_t*) { return status::not_supported; }
ob_minor_status OB_OBJECT::getFirstUserField(std::uint32_t*) { return status::not_supported; }
ob_status OB_OBJECT::getField(std::uint32_t, value_record*) { return status::not_supported; }
ob_status OB_OBJECT::getFieldZero(std::uint32_t, value_record*) { return status::not_supported; }
ob_minor_status OB_OBJECT::getFieldAddress(std::uint32_t, value_record**) { return status::not_supported; }
ob_status OB_OBJECT::reserved13() { return status::not_supported; }
ob_status OB_OBJECT::setField(std::uint32_t, value_record*) { return status::not_supported; }
ob_status OB_OBJECT::reserved15() { return status::not_supported; }
ob_status OB_OBJECT::invokeDynamic(OB_RUNTIME_CLASS*, std::uint32_t, const char16_t*, std::uint32_t,
                                   value_record*, value_record*) {
    return status::not_supported;
}
ob_status OB_OBJECT::invokeStatic(OB_RUNTIME_CLASS*, std::uint16_t, std::uint32_t, value_record*,
                                  value_record*) {
    return status::not_supported;
}
ob_status OB_OBJECT::invokeDynamicAsync(OB_RUNTIME_CLASS*, std::uint32_t, const char16_t*, std::uint32_t,
                                        value_record*) {
    return status::not_supported;
}
ob_status OB_OBJECT::invokeStaticAsync(OB_RUNTIME_CLASS*, std::uint16_t, std::uint32_t, value_record*) {
    return status::not_supported;
}
std::uint32_t OB_OBJECT::isRemote() { return 0; }

void OB_OBJECT_SYSTEM::markUsed() { used = 1; }
void OB_OBJECT_SYSTEM::clearMark() { used = 0; }
void OB_OBJECT_SYSTEM::markIfExternallyReferenced() {
    if (holders.external_count()) markUsed();
}
ob_status OB_OBJECT_SYSTEM::reserved25() { return status::not_supported; }
ob_status OB_OBJECT_SYSTEM::clone(OB_OBJECT** copy) {
    *copy = nullptr;
    return status::not_supported;
}
value_record* OB_OBJECT_SYSTEM::getFieldLvalue(std::uint32_t) { return nullptr; }
ob_status OB_OBJECT_SYSTEM::reserved29() { return status::ok; }

// Makes all places that name this object name the target, which must belong to the same session.
void OB_OBJECT_SYSTEM::transferReferences(OB_OBJECT* target) {
    if (target == this) return;
    holders.for_each([&](void* place, bool external) {
        if (objmgr::object_at(place) == this) objmgr::set_object_at(place, target);
        ob_add_reference_entry(target, place, !external);
    });
    holders.clear();
    if (on_stack.variables | on_stack.operands)
        objmgr::for_each_slot(session, [&](expr_stack_slot& slot) {
            if (objmgr::names(slot, this)) {
                ob_remove_reference_entry(this, &slot);
                objmgr::set_object_at(&slot, target);
                ob_add_reference_entry(target, &slot, 1);
            }
            return (on_stack.variables | on_stack.operands) != 0;
        });
}

ob_minor_status OB_OBJECT_WITH_FIELDS::getInstanceRecord(OB_RUNTIME_CLASS** record) {
    *record = runtime_class;
    return status::ok;
}
ob_minor_status OB_OBJECT_WITH_FIELDS::getClassName(const char16_t** name) {
    if (!runtime_class) return status::fail;
    *name = runtime_class->class_name;
    return status::ok;
}
ob_minor_status OB_OBJECT_WITH_FIELDS::getParent(OB_OBJECT** its_parent) {
    *its_parent = parent;
    return status::ok;
}
ob_minor_status OB_OBJECT_WITH_FIELDS::getFieldCount(std::uint32_t* count) {
    *count = field_count;
    return status::ok;
}
ob_minor_status OB_OBJECT_WITH_FIELDS::getFirstUserField(std::uint32_t* field) {
    *field = runtime_class->record->ext->first_user_field;
    return status::ok;
}
ob_status OB_OBJECT_WITH_FIELDS::getField(std::uint32_t field, value_record* value) {
    if (field >= field_count) return status::fail;
    *value = fields[field];
    return status::ok;
}
ob_minor_status OB_OBJECT_WITH_FIELDS::getFieldAddress(std::uint32_t field, value_record** value) {
    *value = fields + field;
    return status::ok;
}
value_record* OB_OBJECT_WITH_FIELDS::getFieldLvalue(std::uint32_t field) {
    return field < field_count ? fields + field : nullptr;
}
