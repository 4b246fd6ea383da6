// Operations for searching, places and the selection.
#include "../document/search.h"
#include "../document/texts.h"
#include "control.h"

using namespace rich_text;

std::int32_t RTC_Find(HWND window, const char16_t* text, std::int16_t backwards, std::int16_t match_case,
                      std::int16_t whole_words, std::int16_t from_beginning) {
    return with(window, [&](rich_control& control) {
        // A null text is searched for as an empty one. The 16-bit flags count as set for any value
        // but 0, so a script's -1 for true works too.
        return control.find({text ? text : u"", backwards != 0, match_case != 0, whole_words != 0},
                            from_beginning != 0);
    });
}

std::int32_t RTC_FindNext(HWND window) {
    // Takes no text or flags of its own; the control supplies them.
    return with(window, [](rich_control& control) { return control.find_next(); });
}

std::int32_t RTC_Position(HWND window, std::int32_t* from_line, std::int32_t* from_character,
                          std::int32_t* to_line, std::int32_t* to_character, std::int32_t count) {
    return with(window, [&](rich_control& control) {
        return control.fill({from_line, from_character, to_line, to_character, count});
    });
}

std::int32_t RTC_SetCursorPosition(HWND window, std::int32_t character, std::int32_t line) {
    return with(window, [&](rich_control& control) {
        // The parameters have the character first, but a counted_place has the line first, so they
        // change places here. Both count from 1, and a place that does not exist fails without
        // moving the caret.
        return control.place_caret({line, character}) ? answer::done : answer::failed;
    });
}

std::int32_t RTC_SelectText(HWND window, std::int32_t characters, std::int32_t further_lines) {
    return with(window, [&](rich_control& control) {
        // The numbers continue from the caret: with 0 further lines, characters is a length,
        // otherwise it is a character number in the line that is reached.
        return control.select_further(characters, further_lines) ? answer::done : answer::failed;
    });
}

std::int32_t RTC_SelectText5(HWND window, std::int32_t from_line, std::int32_t from_character,
                             std::int32_t to_line, std::int32_t to_character) {
    return with(window, [&](rich_control& control) {
        // Unlike RTC_SetCursorPosition, the line comes first in both pairs. An end of 0, 0 only
        // places the caret at the start.
        return control.select_counted({{from_line, from_character}, {to_line, to_character}})
                   ? answer::done
                   : answer::failed;
    });
}

std::int32_t RTC_SelectTextAll(HWND window) {
    // Chooses everything in the story being edited, which is the header alone while a header is
    // edited.
    return with(window, [](rich_control& control) { control.choose(all_of(control.edited_story())); });
}

std::int32_t RTC_SelectTextLine(HWND window) {
    // The chosen range leaves out the line's end, so typing over it does not join the line with
    // the next one.
    return with(window,
                [](rich_control& control) { control.choose(control.letters_of_line(control.caret_line())); });
}

std::int32_t RTC_SelectTextWord(HWND window) {
    return with(window, [](rich_control& control) { return control.choose_word(); });
}

std::int32_t RTC_LineCount(HWND window) {
    return with(window, [](rich_control& control) { return control.line_count(); });
}

std::int32_t RTC_LineLength(HWND window) {
    // Uses the same text as RTC_TextLine, so that this length fits what is copied there. The
    // line's end is not counted.
    return with(window,
                [](rich_control& control) { return length_of(control.text_of_line(control.caret_line())); });
}

std::int32_t RTC_TextLine(HWND window, char16_t* text, std::int32_t size) {
    return with(window, [&](rich_control& control) {
        return fill(text, size, control.text_of_line(control.caret_line()));
    });
}

std::int32_t RTC_PageCount(HWND window) {
    return with(window, [](rich_control& control) {
        control.choose_size();
        constexpr std::size_t most = 32'767;  // scripts get 16 bits
        // The limit is applied before the cast, while the count is still unsigned and wide: 40,000
        // pages are answered as 32,767.
        return static_cast<std::int32_t>(std::min(control.on_papers().pages(), most));
    });
}

std::int32_t RTC_SelectedColumn(HWND window) {
    // The column of the first selected character, from 1. Without a selection, it is the character
    // at the caret.
    return with(window, [](rich_control& control) { return control.counted_selection().from.character; });
}

std::int32_t RTC_SelectedLine(HWND window) {
    return with(window, [](rich_control& control) { return control.counted_selection().from.line; });
}

std::int32_t RTC_SelectedPage(HWND window) {
    // page() counts from 0, but scripts count from 1.
    return with(window, [](rich_control& control) { return static_cast<std::int32_t>(control.page() + 1); });
}

std::int32_t RTC_SelectedStart(HWND control) {
    // Set beforehand, so that the answer is failed if the call below writes nothing.
    std::int32_t start = answer::failed;
    RTC_Attr_SelectStart(control, &start, mode::read);
    return start;
}

std::int32_t RTC_SelectedLength(HWND window) {
    return with(window, [](rich_control& control) {
        // Measures the same range of the same story that RTC_SelectedText copies.
        return static_cast<std::int32_t>(length_of(control.edited_story(), control.selected()));
    });
}

std::int32_t RTC_SelectedText(HWND window, char16_t* text, std::int32_t size) {
    return with(window, [&](rich_control& control) {
        return fill(text, size, text_of(control.edited_story(), control.selected()));
    });
}
