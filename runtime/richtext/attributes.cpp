// The attributes of rich-text controls. While a control is open, only the control has them; values that a
// script assigns before are kept in fields of the object, which control.cpp gives to the new control.
#include "answers.h"
#include "controls/controls.h"
#include "objmgr/linker.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

using namespace richtext;
using rich_text::mode::read, rich_text::mode::write;

constexpr std::uint16_t truth = type_boolean, small_number = type_int, number = type_long;

// Reads or writes a value in the library. Returns nullopt when the library can't be asked.
using question = std::optional<std::int32_t> (*)(HWND control, std::int32_t* value, std::int32_t mode);

std::uint32_t read_attribute(COB_THIS* session, std::uint16_t type, question ask) {
    std::int32_t value = 0;
    if (!session->current_object) return sysfunc::give_null(session, type);
    if (const HWND control = current_control(session)) (void)ask(control, &value, read);  // 0 on failure
    return give(session, {type, value});
}

visible_fields fields_of(COB_THIS* session) {
    OB_OBJECT* const object = session->current_object;
    return {session, object, *find_visible_class(ob_get_obinst_system_class(session, object))};
}

std::uint32_t write_attribute(COB_THIS* session, std::uint32_t count, std::uint16_t type, attribute kept,
                              question ask) {
    sysfunc::arguments given(session, count);
    std::int32_t value = type == number         ? given.long_number()
                         : type == small_number ? given.int_number()
                                                : given.enumerated();
    const HWND control = current_control(session);
    if (!session->current_object) return sysfunc::give_null(session, type_int);
    if (!control && kept != attribute::none_) {
        fields_of(session).set(kept, value);
        return 1;
    }
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const std::int32_t status = control ? ask(control, &value, write).value_or(-1) : -1;
    return give(session, a_small_number(status));
}

// Returns an attribute that is a name.
template <class Entry>
std::uint32_t read_name(COB_THIS* session) {
    constexpr std::int32_t longest = 255;
    if (!session->current_object) return sysfunc::give_null(session, type_string);
    const HWND control = current_control(session);
    if (!control || !find<Entry>()) return sysfunc::give_text(session, {});
    return sysfunc::give_text(session, filled_text(longest, [&](char16_t* name, std::int32_t size) {
                                  (void)call<Entry>(control, name, read,
                                                    size);  // empty on failure
                              }));
}

template <class Entry>
std::uint32_t write_name(COB_THIS* session, std::uint32_t count, attribute kept) {
    sysfunc::arguments given(session, count);
    std::u16string name(given.text());
    const HWND control = current_control(session);
    if (!session->current_object) return sysfunc::give_null(session, type_int);
    if (!control) {
        fields_of(session).set(kept, name);
        return 1;
    }
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const std::int32_t status = call<Entry>(control, name.data(), write, 0).value_or(-1);
    if (kept == attribute::kept_pointer) windows::set_pointer(session, control, name);
    return give(session, a_small_number(status));
}

}  // namespace

#define BY_ENTRY(entry_name)                                             \
    [](HWND control, std::int32_t* value, std::int32_t mode) {           \
        return call<entry::RTC_Attr_##entry_name>(control, value, mode); \
    }
#define MARGIN(which)                                                                      \
    [](HWND control, std::int32_t* value, std::int32_t mode) {                             \
        return call<entry::RTC_Attr_Margin>(control, value, rich_text::side::which, mode); \
    }
// For attributes that have an effect only when the control is created.
#define NEVER [](HWND, std::int32_t*, std::int32_t) { return std::optional(0); }
#define ATTRIBUTE(name, type, kept, asked)                                                \
    OV_EXPORT std::uint32_t rtc_attr##name##Get(COB_THIS* session, std::uint32_t) {       \
        return read_attribute(session, type, asked);                                      \
    }                                                                                     \
    OV_EXPORT std::uint32_t rtc_attr##name##Set(COB_THIS* session, std::uint32_t count) { \
        return write_attribute(session, count, type, attribute::kept, asked);             \
    }
#include "attributes.def"

#define NAME(name, kept)                                                                  \
    OV_EXPORT std::uint32_t rtc_attr##name##Get(COB_THIS* session, std::uint32_t) {       \
        return read_name<entry::RTC_Attr_##name>(session);                                \
    }                                                                                     \
    OV_EXPORT std::uint32_t rtc_attr##name##Set(COB_THIS* session, std::uint32_t count) { \
        return write_name<entry::RTC_Attr_##name>(session, count, attribute::kept);       \
    }
NAME(DocumentName, kept_documentname)
NAME(Pointer, kept_pointer)
