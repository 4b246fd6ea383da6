// Methods of edits, and those of drop-downs that work on their edit. Positions and lines count from 1.
#include "gui/controls/edit/edit.h"

#include "controls/controls.h"
#include "gui/controls/combobox/combobox.h"
#include "method.h"

using namespace ctlmethods;

namespace {

using gui::edit::selected;

// Finds the edit for a method: `itself` for edits, `in_list` for drop-downs. Without one the method fails.
using edit_of = HWND(HWND control);
HWND itself(HWND control) { return control; }
constexpr edit_of& in_list = gui::combo_box::edit_of;

template <edit_of& find>
std::int64_t position(HWND control) {
    const HWND edit = find(control);
    return edit ? static_cast<std::int64_t>(selected(edit).begin) : -1;
}

template <edit_of& find>
std::int64_t selected_length(HWND control) {
    const HWND edit = find(control);
    if (!edit) return -1;
    const gui::edit::selection found = selected(edit);
    return static_cast<std::int64_t>(found.end - found.begin);
}

template <edit_of& find>
std::u16string selected_text(HWND control) {
    const HWND edit = find(control);
    if (!edit) return {};
    const std::u16string text = win::text_of(edit);
    const gui::edit::selection found = selected(edit);
    return found.begin < text.size() ? text.substr(found.begin, found.end - found.begin) : std::u16string();
}

// Returns how much is selected now.
template <edit_of& find>
std::int64_t select_text(HWND control, item_place start, std::int32_t length) {
    const HWND edit = find(control);
    if (!edit) return -1;
    const auto begin = static_cast<std::size_t>(std::max(start.place, 0));
    gui::edit::select(edit, {begin, begin + static_cast<std::size_t>(std::max(length, 0))});
    return selected_length<itself>(edit);
}

// Returns the length that the script has asked for, not that of the selection.
std::int64_t select_in_list(HWND list, item_place start, std::int32_t length) {
    return select_text<in_list>(list, start, length) < 0 ? -1 : length;
}

// Returns how much was selected before.
template <edit_of& find, std::uint32_t message>
std::int64_t change(HWND control) {
    const std::int64_t length = selected_length<find>(control);
    if (length >= 0) send(find(control), message);
    return length;
}

// Returns how much was inserted.
template <edit_of& find>
std::int64_t paste(HWND control) {
    const std::int64_t before = position<find>(control);
    if (before < 0) return -1;
    send(find(control), WM_PASTE);
    return std::max<std::int64_t>(0, position<find>(control) - before);
}

template <edit_of& find>
std::int64_t replace(HWND control, std::u16string_view text) {
    const HWND edit = find(control);
    if (!edit) return -1;
    send(edit, EM_REPLACESEL, 0, text);
    send(edit, EM_SETMODIFY, 1);
    return static_cast<std::int64_t>(text.size());
}

std::int64_t count_lines(HWND edit) { return GetWindowTextLengthW(edit) ? send(edit, EM_GETLINECOUNT) : 0; }
std::int64_t selected_line(HWND edit) { return send(edit, EM_LINEFROMCHAR, -1); }

// Returns the length of the line where the selection begins, and scrolls to it.
std::int64_t line_length(HWND edit) {
    send(edit, EM_SCROLLCARET);
    return send(edit, EM_LINELENGTH, position<itself>(edit));
}
std::u16string text_line(HWND edit) {
    const auto length = static_cast<std::size_t>(line_length(edit));
    const auto begin = static_cast<std::size_t>(send(edit, EM_LINEINDEX, selected_line(edit)));
    const std::u16string text = win::text_of(edit);
    return begin > text.size() ? std::u16string()
                               : text.substr(begin, length);  // a script may have changed it
}

// Returns the line that is at the top afterwards.
std::int64_t scroll(HWND edit, std::int32_t lines) {
    if (!(gui::style_of(edit).style & ES_MULTILINE)) return -1;
    send(edit, EM_LINESCROLL, 0, lines);
    return send(edit, EM_GETFIRSTVISIBLELINE);
}

// For ink edits these methods return success, not a number.
template <std::uint32_t message>
bool order(HWND edit) {
    return send(edit, message), true;
}
bool put_in(HWND edit, std::u16string_view text) { return replace<itself>(edit, text) >= 0; }

// A start behind the text removes the selection.
std::int64_t select_in_text(HWND edit, item_place start, std::int32_t length) {
    const bool is_there = start.place >= 0 && start.place < GetWindowTextLengthW(edit);
    return is_there ? select_text<itself>(edit, start, length) : select_text<itself>(edit, {0}, 0);
}

bool can_undo(HWND edit) { return send(edit, EM_CANUNDO); }
bool undo(HWND edit) { return can_undo(edit) && send(edit, EM_UNDO); }

}  // namespace

OV_METHOD(fnEDITPosition, place, position<itself>)
OV_METHOD(fnEDITSelectedStart, place, position<itself>)
OV_METHOD(fnEDITSelectedLength, number, selected_length<itself>)
OV_METHOD(fnEDITSelectedText, text, selected_text<itself>)
OV_METHOD(fnEDITSelectText, number, select_text<itself>)
OV_METHOD(fnEDITClear, number, (change<itself, WM_CLEAR>))
OV_METHOD(fnEDITCopy, number, (change<itself, WM_COPY>))
OV_METHOD(fnEDITCut, number, (change<itself, WM_CUT>))
OV_METHOD(fnEDITPaste, number, paste<itself>)
OV_METHOD(fnEDITReplaceText, number, replace<itself>)
OV_METHOD(fnEDITLineCount, number, count_lines)
OV_METHOD(fnEDITSelectedLine, place, selected_line)
OV_METHOD(fnEDITLineLength, number, line_length)
OV_METHOD(fnEDITTextLine, text, text_line)
OV_METHOD(fnEDITScroll, place, scroll)
OV_METHOD(fnEDITCanUndo, truth, can_undo)
OV_METHOD(fnEDITUndo, success, undo)

OV_METHOD(fnCOMBOPosition, place, position<in_list>)
OV_METHOD(fnCOMBOSelectedStart, place, position<in_list>)
OV_METHOD(fnCOMBOSelectedLength, number, selected_length<in_list>)
OV_METHOD(fnCOMBOSelectedText, text, selected_text<in_list>)
OV_METHOD(fnCOMBOSelectText, small_number, select_in_list)
OV_METHOD(fnCOMBOClear, small_number, (change<in_list, WM_CLEAR>))
OV_METHOD(fnCOMBOCopy, small_number, (change<in_list, WM_COPY>))
OV_METHOD(fnCOMBOCut, small_number, (change<in_list, WM_CUT>))
OV_METHOD(fnCOMBOPaste, small_number, paste<in_list>)
OV_METHOD(fnCOMBOReplaceText, small_number, replace<in_list>)

OV_METHOD(fnInkEditPosition, small_place, position<itself>)
OV_METHOD(fnInkEditSelectedLength, small_number, selected_length<itself>)
OV_METHOD(fnInkEditSelectedText, text, selected_text<itself>)
OV_METHOD(fnInkEditSelectText, count, select_in_text)
OV_METHOD(fnInkEditReplaceText, success, put_in)
OV_METHOD(fnInkEditCopy, success, order<WM_COPY>)
OV_METHOD(fnInkEditCut, success, order<WM_CUT>)
OV_METHOD(fnInkEditPaste, success, order<WM_PASTE>)
