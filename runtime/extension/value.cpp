/*
 * Answers what kind of value a place holds by asking the record it leads to, finds the class of an
 * object value, and stores texts as UTF-16 whichever width the caller uses.
 */
#include "value.h"

#include "extensionsession.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "shr/ansi.h"
#include "values/any.h"

namespace extension {

OVClass value::GetClass() {
    const value_record* target = place_.target();
    if (!target || !holds_object(*target)) return nullptr;
    COB_THIS* session = place_.session();
    COV_Session* seen = ob_get_extension_session(session);
    // Where a place takes any type, the class comes from the object it holds. Otherwise the type
    // number is looked up in the system group or in the place's own group.
    if (OB_OBJECT* object = place_.object(); object && target->flags & value_flag::takes_any)
        return seen->give(ob_get_obinst_record(object));
    bool is_system = is_system_class(target->type);
    ob_group* group =
        find_group(session, is_system ? session->system_typedef_group_id : place_.class_group());
    return group ? seen->give(ob_get_runtime_class(session, group, target->type)) : nullptr;
}

OVType value::GetType() {
    const value_record* target = place_.target();
    return target ? target->type : place_.record().type;
}

OVBool value::IsObject() {
    const value_record* target = place_.target();
    return target && is_class_type(target->type) && target->kind() == storage_kind::heap;
}

OVBool value::IsEnum() {
    const value_record* target = place_.target();
    return target && values::is_enumerated(*target);
}

OVStatus value::SetString(const void* text) {
    // Null needs no conversion. The converted text lives until the end of the statement, so
    // set_cell must take what it needs during the call.
    if (!text || texts_are_wide_) return place_.set_cell(ov_string, text);
    return place_.set_cell(ov_string, shr::from_ansi_replacing(static_cast<const char*>(text)).c_str());
}

}  // namespace extension
