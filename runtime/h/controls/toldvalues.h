// Fills in an event's arguments from a control's notification. The values have their declared types.
#pragma once

#include "app/records/events.h"
#include "objmgr/objects.h"

// Reads the record that a notification points to. A script may have sent an invalid address: then all is 0.
template <typename Record>
Record told_by(LPARAM notification) {
    Record told{};
    app::read_memory(notification, &told, sizeof told);
    return told;
}

inline void set(value_record& value, std::int64_t number) {
    const bool is_small = value.kind() == storage_kind::inline16;
    value.bits = is_small ? static_cast<std::uint16_t>(number) : static_cast<std::uint32_t>(number);
}

// Sets a text; null when there is none, as when the user has cancelled editing.
inline void set_text(COB_THIS* session, value_record& value, const char16_t* address) {
    if (!address) {
        value.flags |= value_flag::null;
        return;
    }
    const std::u16string text = app::read_text(reinterpret_cast<LPARAM>(address));
    value.set_pointer(ob_dup_string(session, text.c_str()));
}

template <typename Record>
void tell_key(const Record& pressed, std::span<value_record> values) {
    set(values[0], pressed.wVKey);
    if (values.size() > 1) set(values[1], pressed.flags);
}
