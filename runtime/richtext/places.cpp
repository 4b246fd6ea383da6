// System functions for the selection and the caret.
#include "answers.h"
#include "gui/window.h"
#include "systemtypes/enumerations.h"

namespace {

using namespace richtext;

// Lines and characters count from 1. As the end of a selection, 0 for both means that only the
// caret is to be placed.
struct place {
    std::int32_t line, character;
};

// Selects with the older entries: puts the caret at the beginning, then selects characters and further lines.
std::optional<std::int32_t> select(HWND control, place from, place to) {
    if (const auto lines = call<entry::RTC_LineCount>(control)) {
        from.line = std::min(from.line, *lines);
        to.line = std::min(to.line, *lines);
    }
    const bool is_caret = !to.line && !to.character;
    if (from.line < 1 || from.character < 1 || (!is_caret && (to.line < 1 || to.character < 1))) return -1;
    // A selection given backwards is turned round, since the counts below need the beginning
    // first.
    if (!is_caret && (to.line < from.line || (to.line == from.line && to.character < from.character)))
        std::swap(from, to);
    const auto placed = call<entry::RTC_SetCursorPosition>(control, from.character, from.line);
    if (is_caret || !placed || *placed == -1) return placed;
    const bool is_one_line = from.line == to.line;
    const std::int32_t characters = is_one_line ? to.character - from.character + 1 : to.character;
    const auto selected = call<entry::RTC_SelectText>(control, characters, to.line - from.line);
    // Without RTC_SelectText the caret has still been placed, so that result is returned.
    return selected ? selected : placed;
}

bool selects_by_places(HWND control) {
    constexpr LRESULT yes = 2;
    return SendMessageW(control, rich_text::message::selects_by_places, 0, 0) == yes;
}

}  // namespace

OV_EXPORT std::uint32_t rtcSelectText(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // Braces guarantee evaluation from left to right, so the arguments are read as line,
    // character, line, character. A call with parentheses would not promise this.
    const place from{given.long_number(), given.long_number()}, to{given.long_number(), given.long_number()};
    const std::optional<std::int16_t> band =
        given.has_more() ? std::optional(given.enumerated()) : std::nullopt;
    return ask(session, given.has_null(), {a_number(-1)}, [&](HWND control) {
        // The band comes first, because the selection is then made in the band being edited.
        if (band) FN_RTCSelectBand(control, *band);
        if (!selects_by_places(control)) return select(control, from, to);
        return call<entry::RTC_SelectText5>(control, from.line, from.character, to.line, to.character);
    });
}

OV_EXPORT std::uint32_t rtcSelectTextAll(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::optional<std::int16_t> band =
        given.has_more() ? std::optional(given.enumerated()) : std::nullopt;
    return ask(session, given.has_null(), {a_number(-1)}, [&](HWND control) {
        if (band) FN_RTCSelectBand(control, *band);
        return call<entry::RTC_SelectTextAll>(control);
    });
}

// Stores the positions in the script's variables, and returns the edited band.
OV_EXPORT std::uint32_t rtcPosition(COB_THIS* session, std::uint32_t count) {
    constexpr std::uint16_t type = system_type::band::id;
    sysfunc::arguments given(session, count);
    sysfunc::variable variables[4];
    // With more than two arguments, all four variables are read and later written; otherwise just
    // the first two.
    const std::size_t asked = count > 2 ? 4 : 2;
    for (std::size_t i = 0; i < asked; ++i) variables[i] = given.reference();
    std::int32_t places[4]{};
    const HWND control = current_control(session);
    // A control without rich-text properties answers 0 and leaves the script's variables
    // unchanged. Without any control, they are set to 0 further down and the answer is -1.
    if (control && !FN_RTCGetProps(control)) return give(session, {type, 0});
    std::int32_t band = -1;
    if (control) {
        // The positions stay 0 on failure.
        (void)call<entry::RTC_Position>(control, &places[0], &places[1], &places[2], &places[3],
                                        static_cast<std::int32_t>(count));
        band = static_cast<std::int32_t>(SendMessageW(control, rich_text::message::edited_band, 0, 0));
    }
    for (std::size_t i = 0; i < asked; ++i) variables[i].set_long(places[i]);
    return give(session,
                {type, band >= rich_text::bands::body && band <= rich_text::bands::footer ? band : -1});
}
