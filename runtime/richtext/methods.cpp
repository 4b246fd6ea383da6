// System functions for editing, formats and scrolling, and for questions about the text.
#include "answers.h"
#include "systemtypes/enumerations.h"

namespace {

using namespace richtext;

constexpr answers long_or_zero{a_number(-1), 0}, small_or_zero{a_small_number(-1), 0};

// Returns the library's code for an item of an enumeration.
template <std::size_t size>
std::optional<std::int32_t> code_of(const std::int32_t (&codes)[size], std::int16_t value) {
    // The sign is checked before the cast, and anything outside the table gives nullopt. With the
    // four alignments, 3 gives `justify` and 4 gives nullopt.
    return value >= 0 && static_cast<std::size_t>(value) < size ? std::optional(codes[value]) : std::nullopt;
}

// The position in this table is the script's value and the entry is the library's code.
// rtcSetAlignment reads it one way and rtcGetAlignment searches it the other way, so a new order
// would change both.
constexpr std::int32_t alignments[]{rich_text::alignments::left, rich_text::alignments::center,
                                    rich_text::alignments::right, rich_text::alignments::justify};

// An unknown setting becomes 0 and still reaches the library, unlike an unknown alignment, for
// which no call is made.
std::int32_t indent_of(std::int16_t setting) {
    constexpr std::int32_t indents[]{rich_text::indent::first_line, rich_text::indent::left,
                                     rich_text::indent::right};
    return code_of(indents, setting).value_or(0);
}

}  // namespace

// For functions without arguments. The library may get constant ones.
#define ASKS(function_name, usual, entry_name, ...)                             \
    OV_EXPORT std::uint32_t function_name(COB_THIS* session, std::uint32_t) {   \
        return ask(session, false, usual, [](HWND control) {                    \
            return call<entry::entry_name>(control __VA_OPT__(, ) __VA_ARGS__); \
        });                                                                     \
    }
// Each line below defines one exported function. The second name picks the answers that `ask`
// works with, and the third is the entry to call. Further values, such as the 0 for RTC_UNDOUndo,
// are passed after the control. A missing entry reaches `ask` as nullopt, so one function can fail
// without affecting the others.
ASKS(rtcCanUndo, flag, RTC_UNDOCanUndo)
ASKS(rtcUndo, small_status, RTC_UNDOUndo, 0)
ASKS(rtcClearAll, long_status, RTC_ClearAll)
ASKS(rtcCopy, long_or_zero, RTC_Copy)
ASKS(rtcCut, long_or_zero, RTC_Cut)
ASKS(rtcPaste, small_status, RTC_Paste)
ASKS(rtcFindNext, small_or_zero, RTC_FindNext)
ASKS(rtcGetTextColor, long_status, RTC_GetTextColor)
ASKS(rtcIsPreview, flag, RTC_IsPreview)
ASKS(rtcLineCount, long_status, RTC_LineCount)
ASKS(rtcPageCount, small_status, RTC_PageCount)
ASKS(rtcScrollNextPage, long_status, RTC_ScrollNextPage)
ASKS(rtcScrollPriorPage, long_status, RTC_ScrollPriorPage)
ASKS(rtcScrollNextRow, long_status, RTC_ScrollNextRow)
ASKS(rtcScrollPriorRow, long_status, RTC_ScrollPriorRow)
ASKS(rtcSelectedColumn, long_status, RTC_SelectedColumn)
ASKS(rtcSelectedLength, long_status, RTC_SelectedLength)
ASKS(rtcSelectedLine, long_status, RTC_SelectedLine)
ASKS(rtcSelectedPage, long_status, RTC_SelectedPage)
ASKS(rtcSelectTextLine, small_status, RTC_SelectTextLine)
ASKS(rtcSelectTextWord, small_status, RTC_SelectTextWord)

// For functions with one number.
#define ASKS_WITH(function_name, usual, entry_name, reader)                                 \
    OV_EXPORT std::uint32_t function_name(COB_THIS* session, std::uint32_t count) {         \
        sysfunc::arguments given(session, count);                                           \
        const auto number = given.reader();                                                 \
        return ask(session, given.has_null(), usual,                                        \
                   [&](HWND control) { return call<entry::entry_name>(control, number); }); \
    }
ASKS_WITH(rtcPreview, small_status, RTC_Preview, enumerated)
ASKS_WITH(rtcScroll, small_status, RTC_Scroll, int_number)
ASKS_WITH(rtcScrollToRow, small_status, RTC_ScrollToRow, int_number)
ASKS_WITH(rtcSetTextColor, small_status, RTC_SetTextColor, long_number)

// For functions that return 16-bit numbers. Larger ones become -1.
#define ASKS_SMALL(function_name, entry_name)                                 \
    OV_EXPORT std::uint32_t function_name(COB_THIS* session, std::uint32_t) { \
        return ask(session, false, small_status, [](HWND control) {           \
            const auto number = call<entry::entry_name>(control);             \
            return number > INT16_MAX ? std::optional(-1) : number;           \
        });                                                                   \
    }
ASKS_SMALL(rtcLineLength, RTC_LineLength)
ASKS_SMALL(rtcSelectedStart, RTC_SelectedStart)

OV_EXPORT std::uint32_t rtcClear(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // The argument is read only when exactly one is given, and a null in it isn't reported, as
    // `ask` gets false. The library receives the value in either case.
    const std::int16_t unused = count == 1 ? given.enumerated() : std::int16_t{0};
    return ask(session, false, long_or_zero,
               [&](HWND control) { return call<entry::RTC_Clear>(control, unused); });
}

OV_EXPORT std::uint32_t rtcReplaceText(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // The text is handed over as a bare pointer without a length, so it must end in a null.
    const std::u16string_view text = given.text();
    return ask(session, given.has_null(), small_status,
               [&](HWND control) { return call<entry::RTC_ReplaceText>(control, text.data()); });
}

OV_EXPORT std::uint32_t rtcFind(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string_view text = given.text();
    std::int16_t options[4];
    // The four options follow the text in the argument list and go to RTC_Find in the same order.
    // Nulls are asked about only after all of them have been read.
    for (std::int16_t& each : options) each = given.enumerated();
    return ask(session, given.has_null(), small_status, [&](HWND control) {
        return call<entry::RTC_Find>(control, text.data(), options[0], options[1], options[2], options[3]);
    });
}

// Shows and edits a header or footer, by default the header. Hiding it edits the body again.
OV_EXPORT std::uint32_t rtcShowHeadFoot(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::int16_t shows = given.enumerated();
    // Asked before the optional band is read, so that it judges the first argument. The band falls
    // back on the header only when it is missing.
    const bool has_null = given.has_null();
    const std::int16_t band = given.has_more() ? given.enumerated() : std::int16_t{rich_text::bands::header};
    return ask(session, has_null, small_status,
               [&](HWND control) { return call<entry::RTC_ShowHeadFoot>(control, shows, band); });
}

OV_EXPORT std::uint32_t rtcGetAlignment(COB_THIS* session, std::uint32_t) {
    constexpr std::uint16_t type = system_type::alignment::id;
    return ask(session, false, {{type, -1}, 0}, [](HWND control) {
        // Turns the library's code back into the script's value by its position: the code for
        // `right` is found at index 2, so 2 is returned. A code that isn't in the table is
        // returned as it is. A missing entry also ends at the table's end, and its nullopt is
        // passed on.
        const auto code = call<entry::RTC_GetAlignment>(control);
        const auto* const found = code ? std::ranges::find(alignments, *code) : std::end(alignments);
        return found == std::end(alignments) ? code
                                             : std::optional(static_cast<std::int32_t>(found - alignments));
    });
}

OV_EXPORT std::uint32_t rtcSetAlignment(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // A value outside the table gives nullopt, and then the library isn't called at all, so the
    // text keeps its alignment.
    const std::optional<std::int32_t> code = code_of(alignments, given.enumerated());
    return ask(session, given.has_null(), small_status, [&](HWND control) {
        return code ? call<entry::RTC_SetAlignment>(control, *code) : std::nullopt;
    });
}

OV_EXPORT std::uint32_t rtcGetSpacing(COB_THIS* session, std::uint32_t) {
    constexpr std::uint16_t type = system_type::spacing::id;
    // The answer carries the enumeration's type, so the script receives a spacing and not a plain
    // number. There is no table as for alignments, so the library's codes have to equal the
    // enumeration's values.
    return ask(session, false, {{type, -1}, 0},
               [](HWND control) { return call<entry::RTC_GetSpacing>(control); });
}

OV_EXPORT std::uint32_t rtcSetSpacing(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::int16_t spacing = given.enumerated();
    // Accepts 0 up to doublespacing, which must therefore stay the highest item. Other values make
    // no call to the library.
    const bool is_known = spacing >= 0 && spacing <= system_type::spacing::item::doublespacing;
    return ask(session, given.has_null(), small_status, [&](HWND control) {
        return is_known ? call<entry::RTC_SetSpacing>(control, spacing) : std::nullopt;
    });
}

OV_EXPORT std::uint32_t rtcGetParagraphSetting(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::int32_t indent = indent_of(given.enumerated());
    return ask(session, given.has_null(), long_status,
               [&](HWND control) { return call<entry::RTC_GetParagraphSetting>(control, indent); });
}

OV_EXPORT std::uint32_t rtcSetParagraphSetting(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // The indent is read before the width, because declarators are evaluated from left to right.
    // Splitting or reordering them must keep that order.
    const std::int32_t indent = indent_of(given.enumerated()), width = given.long_number();
    return ask(session, given.has_null(), small_status,
               [&](HWND control) { return call<entry::RTC_SetParagraphSetting>(control, indent, width); });
}

OV_EXPORT std::uint32_t rtcGetText(COB_THIS* session, std::uint32_t count) {
    using system_type::textstyle;
    sysfunc::arguments given(session, count);
    const std::int16_t style = given.enumerated();
    // The return type is written out because the branches return both an optional number and
    // nullopt, from which the compiler could not deduce a single type.
    return ask(session, given.has_null(), flag, [&](HWND control) -> std::optional<std::int32_t> {
        switch (style) {
            case textstyle::item::bold: return call<entry::RTC_GetTextBold>(control);
            case textstyle::item::italic: return call<entry::RTC_GetTextItalic>(control);
            case textstyle::item::strikeout: return call<entry::RTC_GetTextStrikeOut>(control);
            case textstyle::item::subscript: return call<entry::RTC_GetTextSubscript>(control);
            case textstyle::item::superscript: return call<entry::RTC_GetTextSuperscript>(control);
            case textstyle::item::underlined: return call<entry::RTC_GetTextUnderline>(control);
            // An unknown style asks the library nothing and is passed to `ask` like a missing
            // entry.
            default: return std::nullopt;
        }
    });
}

OV_EXPORT std::uint32_t rtcSetTextStyle(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    std::int16_t flags[6];
    // The flags are matched by position alone: the first argument becomes the first flag of
    // RTC_SetTextStyle, and so on to the sixth. Nulls are asked about after the last one.
    for (std::int16_t& each : flags) each = given.enumerated();
    return ask(session, given.has_null(), small_status, [&](HWND control) {
        return call<entry::RTC_SetTextStyle>(control, flags[0], flags[1], flags[2], flags[3], flags[4],
                                             flags[5]);
    });
}

OV_EXPORT std::uint32_t rtcSelectedText(COB_THIS* session, std::uint32_t) {
    // HWND is spelled out because the function is passed by name, without arguments from which the
    // template could deduce it.
    return ask_text(session, false, text_of<entry::RTC_SelectedLength, entry::RTC_SelectedText, HWND>);
}

OV_EXPORT std::uint32_t rtcTextLine(COB_THIS* session, std::uint32_t) {
    // The length comes from the entry itself and not from rtcLineLength, so that function's -1 for
    // lines above 32767 characters plays no part here.
    return ask_text(session, false, text_of<entry::RTC_LineLength, entry::RTC_TextLine, HWND>);
}
