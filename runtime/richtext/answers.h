// How system functions of rich-text controls ask one and give what it answers.
//
//     OV_EXPORT std::uint32_t rtcScroll(COB_THIS* session, std::uint32_t count) {
//         sysfunc::arguments given(session, count);
//         const std::int16_t lines = given.int_number();
//         return ask(session, given, {a_small_number(-1)},
//                    [&](HWND control) { return call<entry::RTC_Scroll>(control, lines); });
//     }
//
// The question is put when there is a control and no argument is null. What it is not answered is the usual
// failure, but some functions give 0 for a window that the library does not know.
#pragma once

#include "app/records/controldata.h"
#include "entries.h"
#include "richtext/library.h"
#include "sysfunc/arguments.h"

namespace richtext {

// Numbers, booleans and items of enumerations.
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

// The control of the object whose function runs, or that of a Gridlet that is a letter; null without one.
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

// For texts, which are empty where there is none.
template <class Question>
std::uint32_t ask_text(COB_THIS* session, bool has_null, Question&& question) {
    if (!session->current_object || has_null) return sysfunc::give_null(session, type_string);
    const HWND control = current_control(session);
    return sysfunc::give_text(session,
                              control && FN_RTCGetProps(control) ? question(control) : std::u16string());
}

// A text that the library puts into a buffer of that many units and a zero behind them. Empty when it has not
// told a length.
template <class Fill>
std::u16string filled_text(std::optional<std::int32_t> length, Fill&& fill) {
    if (!length || *length < 0) return {};
    std::u16string text(static_cast<std::size_t>(*length) + 1, u'\0');
    fill(text.data(), static_cast<std::int32_t>(text.size()));
    text.resize(std::min(text.find(u'\0'), text.size() - 1));
    return text;
}

}  // namespace richtext
