// Calls operations of a rich-text control for system functions, and returns the results to the script.
//
//     OV_EXPORT std::uint32_t rtcScroll(COB_THIS* session, std::uint32_t count) {
//         sysfunc::arguments given(session, count);
//         const std::int16_t lines = given.int_number();
//         return ask(session, given, {a_small_number(-1)},
//                    [&](HWND control) { return call<entry::RTC_Scroll>(control, lines); });
//     }
//
// With a null argument the result is null. Without a control, and when the operation fails, it is the number
// that ask() gets for this, here -1. Some functions return 0 for a window that the library doesn't know.
#pragma once

#include "app/records/controldata.h"
#include "entries.h"
#include "richtext/library.h"
#include "sysfunc/arguments.h"

namespace richtext {

// The result of a function that returns a number, a boolean or an item of an enumeration.
struct answer {
    std::uint16_t type;
    std::int32_t number = 0;
};
constexpr answer a_truth(bool truth) { return {type_boolean, truth}; }
constexpr answer a_small_number(std::int32_t number) { return {type_int, number}; }
constexpr answer a_number(std::int32_t number) { return {type_long, number}; }

std::uint32_t give(COB_THIS* session, answer what);

struct answers {
    answer failed;
    std::int32_t unknown_window = failed.number;
};

inline constexpr answers small_status{a_small_number(-1)}, long_status{a_number(-1)}, flag{a_truth(false)};

// Returns the control of the object whose function runs, also that of a Gridlet shown as a letter; else null.
HWND current_control(COB_THIS* session);

template <class Question>
std::uint32_t ask(COB_THIS* session, bool has_null, const answers& usual, Question&& question) {
    if (!session->current_object || has_null) return sysfunc::give_null(session, usual.failed.type);
    const HWND control = current_control(session);
    if (!control) return give(session, usual.failed);
    if (!FN_RTCGetProps(control)) return give(session, {usual.failed.type, usual.unknown_window});
    const std::optional<std::int32_t> answered = question(control);
    return give(session, answered ? answer{usual.failed.type, *answered} : usual.failed);
}

// For functions that return a text. It is empty when there is no control.
template <class Question>
std::uint32_t ask_text(COB_THIS* session, bool has_null, Question&& question) {
    if (!session->current_object || has_null) return sysfunc::give_null(session, type_string);
    const HWND control = current_control(session);
    return sysfunc::give_text(session,
                              control && FN_RTCGetProps(control) ? question(control) : std::u16string());
}

// Returns a text that `fill` writes into a buffer of `length` units and a final zero; empty without a length.
template <class Fill>
std::u16string filled_text(std::optional<std::int32_t> length, Fill&& fill) {
    if (!length || *length < 0) return {};
    std::u16string text(static_cast<std::size_t>(*length) + 1, u'\0');
    fill(text.data(), static_cast<std::int32_t>(text.size()));
    text.resize(std::min(text.find(u'\0'), text.size() - 1));
    return text;
}

// Returns a text by two entries: one tells its length, the other writes it. Both get the same arguments
// first.
template <class Length, class Text, typename... Arguments>
std::u16string text_of(Arguments... given) {
    return filled_text(call<Length>(given...), [&](char16_t* text, std::int32_t size) {
        (void)call<Text>(given..., text, size);  // empty on failure
    });
}

}  // namespace richtext
