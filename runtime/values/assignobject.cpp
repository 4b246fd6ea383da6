// Storing an object into a record.
#include "assign.h"
#include "objects.h"

// The record holds the new object before it lets the old one go: that may be the only one that leads to it.
// All is in place by then, since the old object's end may run script that looks at the record.
void ot_assign_lvalue_obinst(COB_THIS* session, value_record* target, OB_OBJECT* value, std::uint32_t null) {
    if (null) value = nullptr;
    auto* old = target->pointer<OB_OBJECT>();
    if (old == value && target->is_null() == (null != 0)) return;
    if (old != value) {
        if (value) ob_add_reference_entry(value, target, 1, nullptr, 0);
        target->set_pointer(value);
    }
    target->flags = (target->flags & ~value_flag::null) | (null ? value_flag::null : 0);
    if (old && old != value) {
        ob_remove_reference_entry(old, target);
        objmgr::destroy_unused(session, old);
    }
}
