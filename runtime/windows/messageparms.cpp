// What windows hand each other in the global variable "message".
#include "app/records/events.h"
#include "objmgr/callscopes.h"
#include "systemtypes/base.h"
#include "values/convert.h"
#include "windows/windows.h"

namespace {

using field = system_type::message::field;

void set(COB_THIS* session, OB_OBJECT* message, std::u16string_view text, double number, OB_OBJECT* object) {
    ob_set_ptr_field(session, message, field::stringparm,
                     ob_dup_string(session, std::u16string(text).c_str()));
    ob_set_ptr_field(session, message, field::doubleparm, ob_dup_double(session, &number));
    ob_set_obinst_field(session, message, field::kernobjectparm, object);
}

void set_null(COB_THIS* session, OB_OBJECT* message) {
    for (std::uint32_t each : {field::stringparm, field::doubleparm, field::kernobjectparm}) {
        value_record nothing{0, value_word::heap | value_flag::null,
                             ob_get_field_type(session, message, each)};
        ob_set_field(session, message, each, &nothing);
    }
}

}  // namespace

void FN_ClearMessageParms(COB_THIS* session) {
    const objmgr::object_in_use message(session, FN_AppMessageObject(session));
    if (message) set(session, message, u"", 0, nullptr);
}

void FN_SetMessageParms(COB_THIS* session, const value_record& value) {
    const objmgr::object_in_use message(session, FN_AppMessageObject(session));
    if (!message) return;
    if (value.is_null()) return set_null(session, message);
    if (value.type == type_string) {
        const auto* text = static_cast<const char16_t*>(ot_get_valptr(session, &value));
        return set(session, message, text ? text : u"", 0, nullptr);
    }
    if (ot_type_attr(value.type) == 1)
        return set(session, message, u"", ot_get_double_value(session, &value), nullptr);
    set(session, message, u"", 0, holds_object(value) ? value.pointer<OB_OBJECT>() : nullptr);
}
