// Methods of a drop-down that work on its edit. Positions count from 1.
#include "gui/controls/combobox.h"
#include "gui/controls/edit.h"
#include "method.h"

using namespace ctlmethods;

namespace {

using gui::combo_box::edit_of;

std::int64_t selected_length(HWND list) {
    const HWND edit = edit_of(list);
    if (!edit) return -1;
    const gui::edit::selection found = gui::edit::selected(edit);
    return static_cast<std::int64_t>(found.end - found.begin);
}

std::int64_t position(HWND list) {
    const HWND edit = edit_of(list);
    return edit ? static_cast<std::int64_t>(gui::edit::selected(edit).begin) : -1;
}

// The length as it was asked for.
std::int64_t select_text(HWND list, item_place start, std::int32_t length) {
    const HWND edit = edit_of(list);
    if (!edit) return -1;
    const auto begin = static_cast<std::size_t>(std::max(start.place, 0));
    gui::edit::select(edit, {begin, begin + static_cast<std::size_t>(std::max(length, 0))});
    return length;
}

// How much was selected before.
template <std::uint32_t message>
std::int64_t change(HWND list) {
    const std::int64_t length = selected_length(list);
    if (length >= 0) send(edit_of(list), message);
    return length;
}

// How much has come in.
std::int64_t paste(HWND list) {
    const std::int64_t before = position(list);
    if (before < 0) return -1;
    send(edit_of(list), WM_PASTE);
    return std::max<std::int64_t>(0, position(list) - before);
}

std::int64_t replace(HWND list, std::u16string_view text) {
    const HWND edit = edit_of(list);
    if (!edit) return -1;
    send(edit, EM_REPLACESEL, 0, text);
    send(edit, EM_SETMODIFY, 1);
    return static_cast<std::int64_t>(text.size());
}

std::u16string selected_text(HWND list) {
    const HWND edit = edit_of(list);
    if (!edit) return {};
    std::u16string text(static_cast<std::size_t>(GetWindowTextLengthW(edit)) + 1, 0);
    text.resize(static_cast<std::size_t>(GetWindowTextW(edit, text.data(), static_cast<int>(text.size()))));
    const gui::edit::selection found = gui::edit::selected(edit);
    return found.begin < text.size() ? text.substr(found.begin, found.end - found.begin) : std::u16string();
}

}  // namespace

OV_METHOD(fnCOMBOPosition, place, position)
OV_METHOD(fnCOMBOSelectedStart, place, position)
OV_METHOD(fnCOMBOSelectedLength, number, selected_length)
OV_METHOD(fnCOMBOSelectText, small_number, select_text)
OV_METHOD(fnCOMBOClear, small_number, change<WM_CLEAR>)
OV_METHOD(fnCOMBOCopy, small_number, change<WM_COPY>)
OV_METHOD(fnCOMBOCut, small_number, change<WM_CUT>)
OV_METHOD(fnCOMBOPaste, small_number, paste)
OV_METHOD(fnCOMBOReplaceText, small_number, replace)
OV_METHOD(fnCOMBOSelectedText, text, selected_text)
