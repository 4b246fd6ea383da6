#include "toldmessage.h"

#include "app/records/events.h"
#include "objmgr/variables.h"
#include "systemtypes/base.h"

namespace app {

using field = system_type::message::field;

told_message::told_message(COB_THIS* session, WPARAM wparam, LPARAM lparam)
    : session_(session),
      message_(session, app::message_object(session)),
      wparam_{0, static_cast<std::int64_t>(wparam)},
      lparam_{0, lparam} {
    if (!message_) return;
    wparam_.before = ob_get_longptr_field(session_, message_, field::wordparm);
    lparam_.before = ob_get_longptr_field(session_, message_, field::longparm);
    ob_set_longptr_field(session_, message_, field::wordparm, wparam_.told);
    ob_set_longptr_field(session_, message_, field::longparm, lparam_.told);
}

told_message::~told_message() {
    if (!message_) return;
    // A value that a script has left, such as the exit code, stays.
    if (ob_get_longptr_field(session_, message_, field::wordparm) == wparam_.told)
        ob_set_longptr_field(session_, message_, field::wordparm, wparam_.before);
    if (ob_get_longptr_field(session_, message_, field::longparm) == lparam_.told)
        ob_set_longptr_field(session_, message_, field::longparm, lparam_.before);
}

void told_message::set_sender(HWND window, std::uint32_t number) const {
    ob_set_longptr_field(session_, message_, field::handle, reinterpret_cast<std::intptr_t>(window));
    ob_set_uint_field(session_, message_, field::number, static_cast<std::uint16_t>(number));
}

message_answer::message_answer(const told_message& told) : told_(told) {
    if (!told_) return;
    processed_ = ob_get_int_field(told_.session_, told_.message_, field::processed);
    value_ = ob_get_long_field(told_.session_, told_.message_, field::returnvalue);
    set(0, 0);
}

message_answer::~message_answer() { set(processed_, value_); }

bool message_answer::is_processed() const {
    return told_ && ob_get_int_field(told_.session_, told_.message_, field::processed);
}

void message_answer::set(std::int16_t processed, std::int32_t value) const {
    if (!told_) return;
    ob_set_int_field(told_.session_, told_.message_, field::processed, processed);
    ob_set_long_field(told_.session_, told_.message_, field::returnvalue, value);
}

}  // namespace app

OB_OBJECT* app::message_object(COB_THIS* session) {
    const value_record* message = ob_get_global_var_data(session, u"message");
    return message && holds_object(*message) && !message->is_null() ? message->pointer<OB_OBJECT>() : nullptr;
}
