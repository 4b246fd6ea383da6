// The values that windows pass to each other in the global variable "message".

#include "app/records/events.h"
#include "opening.h"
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

void windows::clear_message_parameters(COB_THIS* session) {
    const objmgr::object_in_use message(session, app::message_object(session));
    if (message) set(session, message, u"", 0, nullptr);
}

void windows::set_message_parameters(COB_THIS* session, const value_record& value) {
    answer(session, value).tell();
}

windows::answer::answer(COB_THIS* session, const value_record& value)
    : session_(session), is_null_(value.is_null()) {
    if (is_null_) return;
    if (value.type != type_string)
        number_ = ot_type_attr(value.type) == 1 ? ot_get_double_value(session, &value) : 0;
    else if (const void* const text = ot_get_valptr(session, &value))
        text_ = static_cast<const char16_t*>(text);
    object_.emplace(session, holds_object(value) ? value.pointer<OB_OBJECT>() : nullptr);
}

void windows::answer::tell() const {
    const objmgr::object_in_use message(session_, app::message_object(session_));
    if (message && is_null_)
        set_null(session_, message);
    else if (message)
        set(session_, message, text_, number_, *object_);
}

void windows::keep_answer(const kept_control& window, std::unique_ptr<answer> given) {
    window->attached.get<std::unique_ptr<answer>>() = std::move(given);
}

void windows::give_answer(const kept_control& window) {
    auto* const kept = window->attached.find<std::unique_ptr<answer>>();
    if (!kept || !*kept) return;
    (*kept)->tell();
    kept->reset();
}
