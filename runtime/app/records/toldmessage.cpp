#include "toldmessage.h"

#include <span>

#include "app/records/events.h"
#include "objmgr/variables.h"
#include "systemtypes/base.h"

namespace app {

using field = system_type::message::field;

told_message::told_message(COB_THIS* session, WPARAM wparam, LPARAM lparam)
    : session_(session), message_(session, app::message_object(session)) {
    if (!message_) return;
    tell(field::wordparm, static_cast<std::int64_t>(wparam));
    tell(field::longparm, lparam);
}

told_message::~told_message() {
    // A value that a script has set, such as the exit code, stays.
    for (const kept& each : std::span(kept_).first(count_))
        if (value_of(each.field) == each.told) set(each.field, each.before);
}

void told_message::set_sender(HWND window, std::uint32_t number) {
    tell(field::handle, reinterpret_cast<std::intptr_t>(window));
    tell(field::number, static_cast<std::uint16_t>(number));
}

std::int64_t told_message::value_of(std::uint32_t field) const {
    return field == field::number ? ob_get_uint_field(session_, message_, field)
                                  : ob_get_longptr_field(session_, message_, field);
}

void told_message::set(std::uint32_t field, std::int64_t value) const {
    if (field == field::number)
        ob_set_uint_field(session_, message_, field, static_cast<std::uint16_t>(value));
    else
        ob_set_longptr_field(session_, message_, field, value);
}

void told_message::tell(std::uint32_t field, std::int64_t value) {
    kept_[count_++] = {field, value_of(field), value};
    set(field, value);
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
