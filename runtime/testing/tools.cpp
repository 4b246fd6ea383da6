/*
 * Answers test tools by asking windows through query functions and packing what they tell into
 * tuples. The `members` lists tie published names to these functions, and `tool_object` converts
 * the arguments, makes the call and hands out the results, so no function here handles a VARIANT.
 * The tools for Gridlets and formatted texts first need `use_window`, which keeps a window of the
 * right class for the later calls. `tool_for` does that step itself and returns an object that is
 * ready for use. The kept window is the one state that lasts between calls.
 */
#include "tools.h"

#include "askedwindow.h"
#include "innerobject.h"
#include "richtext.h"
#include "shr/datetime.h"
#include "sysfunc/version.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/lists.h"
#include "testqueries.h"
#include "win/message.h"
#include "win/window.h"

namespace testing_tools {

namespace {

// Goes through the unsigned type so that a negative number isn't sign-extended: on a 64-bit system
// -1 becomes 0xFFFFFFFF, with the upper half zero.
HWND window_of(std::int32_t number) {
    return reinterpret_cast<HWND>(static_cast<std::uintptr_t>(static_cast<std::uint32_t>(number)));
}

// Calls a query that writes a text into a buffer. Returns the text and the query's result.
template <std::uint32_t size = 256, class Ask>
std::pair<std::u16string, std::int64_t> text_from(Ask ask) {
    // Zeroed, so a query that writes nothing yields an empty text. The returned text ends at the
    // first zero character.
    char16_t text[size]{};
    const std::int64_t answer = ask(text, size);
    return {text, answer};
}

// Compares the id in the window's own record, so it doesn't depend on how the class is named.
bool is_of_class(HWND window, std::uint16_t system_class) {
    return ask_window(window, false, [&](FN_CTLDATA& record) { return record.class_id() == system_class; });
}

}  // namespace

std::vector<tool_member> general_tool::members() {
    // The order matters: a member's id is its place in this list, starting at 1. The names give
    // the arguments first and then the results, matching the C++ signature.
    return {tool_member::of<&general_tool::version>(u"GetVersion", {u"Version"}),
            tool_member::of<&general_tool::version_numbers>(
                u"GetVersionEx", {u"Major", u"Minor", u"Fix", u"Build", u"Flags", u"OK"}),
            tool_member::of<&general_tool::is_ours>(u"IsKernobject", {u"Window", u"Is"}),
            tool_member::of<&general_tool::class_name>(u"GetClassName", {u"Window", u"Name"}),
            tool_member::of<&general_tool::inner_object>(u"GetIUnknown", {u"Window", u"Object"}),
            tool_member::of<&general_tool::tool_for>(u"GetInterface", {u"Window", u"Name", u"Object", u"OK"}),
            tool_member::of<&general_tool::menu_text>(u"GetMenuString", {u"Menu", u"Item", u"Text", u"OK"})};
}

std::tuple<float> general_tool::version() {
    // The minor number becomes the first decimal: 12 and 5 give 12.5.
    return {static_cast<float>(version::major) + static_cast<float>(version::minor) / 10};
}
std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t, bool>
general_tool::version_numbers() {
    constexpr std::int32_t flags = 0x10010;
    return {version::major, version::minor, version::fix, version::build, flags, true};
}
std::tuple<bool> general_tool::is_ours(std::int32_t window) {
    return {FNX_IsKernobject(window_of(window)) != 0};
}
std::tuple<std::u16string> general_tool::class_name(std::int32_t window) {
    // Has room for 64 characters, including the ending zero. The query's result is dropped, so a
    // failure shows only in the text.
    return {text_from<64>([&](auto* text, auto size) {
                return FNX_ObjectClassName(window_of(window), text, size);
            }).first};
}
std::tuple<component> general_tool::inner_object(std::int32_t window) {
    return {object_in(window_of(window))};
}
std::tuple<component, bool> general_tool::tool_for(std::int32_t window, std::u16string name) {
    // Makes an object for either kind of tool. `use_window` checks the class first, so asking for
    // a Gridlet tool on another kind of window gives null. The tool is copied with its window
    // already set, which saves the client the call to `SetWindow`.
    const auto bound = [&](auto tool) -> component {
        if (!std::get<0>(tool.use_window(window))) return nullptr;
        return com::make<tool_object<decltype(tool)>>(tool);
    };
    // Accepts a class id written as text or a class name. Both become a GUID, so one comparison
    // serves the two forms.
    const GUID id = com::id_of(name).value_or(com::id_of_name(name));
    component found;
    // A name that fits neither tool leaves `found` null, and the client sees `OK` as false.
    if (id == com::id_of_name(gridlet_tool::name)) found = bound(gridlet_tool());
    if (id == com::id_of_name(text_tool::name)) found = bound(text_tool());
    return {found, found != nullptr};
}
std::tuple<std::u16string, bool> general_tool::menu_text(std::int32_t menu, std::int32_t command) {
    auto [text, length] = text_from([&](auto* room, auto size) {
        return FNX_GetMenuString(static_cast<std::uint32_t>(menu), static_cast<std::uint32_t>(command), room,
                                 size);
    });
    // An item with an empty text also counts as not found, because the length must be above 0.
    return {std::move(text), length > 0};
}

// ---- Gridlets

std::vector<tool_member> gridlet_tool::members() {
    return {tool_member::of<&gridlet_tool::use_window>(u"SetWindow", {u"Window", u"OK"}),
            tool_member::of<&gridlet_tool::column>(u"GetCurrentColumn", {u"Column"}),
            tool_member::of<&gridlet_tool::set_column>(u"SetCurrentColumn", {u"Column"}),
            tool_member::of<&gridlet_tool::row>(u"GetCurrentRow", {u"Row"}),
            tool_member::of<&gridlet_tool::set_row>(u"SetCurrentRow", {u"Row"}),
            tool_member::of<&gridlet_tool::row_count>(u"GetRowCount", {u"Count"}),
            tool_member::of<&gridlet_tool::band_at_pointer>(u"GetBandAtPointer", {u"Band"}),
            tool_member::of<&gridlet_tool::item_number>(u"GetItemNumber", {u"Number"}),
            tool_member::of<&gridlet_tool::item_text>(u"GetItemString", {u"Text"}),
            tool_member::of<&gridlet_tool::describe>(u"Describe", {u"Command", u"Answer"}),
            tool_member::of<&gridlet_tool::child>(u"GetChild", {u"Column", u"Child", u"OK"}),
            tool_member::of<&gridlet_tool::item_moment>(
                u"GetItemDateTime", {u"Row", u"Column", u"Year", u"Month", u"Day", u"Hour", u"Minute",
                                     u"Second", u"Fraction", u"Status"}),
            tool_member::of<&gridlet_tool::object_at_pointer>(u"GetObjectAtPointer", {u"Object", u"OK"}),
            tool_member::of<&gridlet_tool::save_as>(u"SaveAs", {u"Type", u"Headings", u"File", u"OK"}),
            tool_member::of<&gridlet_tool::select_row>(u"SelectRow", {u"Row", u"Select", u"OK"}),
            tool_member::of<&gridlet_tool::selected_row>(u"GetSelectedRow", {u"Row", u"OK"}),
            tool_member::of<&gridlet_tool::is_selected>(u"IsSelected", {u"Row", u"Is"}),
            tool_member::of<&gridlet_tool::tell_all_events>(u"SetAllEvents", {u"OK"})};
}

std::tuple<bool> gridlet_tool::use_window(std::int32_t number) {
    // A refused window also clears the one chosen before, so later calls can't go on with the old
    // window by mistake.
    window = is_of_class(window_of(number), system_type::gridlet::id) ? window_of(number) : nullptr;
    return {window != nullptr};
}
// Like the other calls for Gridlets, this passes on the window as it is, null included, and leaves
// that case to the query.
std::tuple<std::int32_t> gridlet_tool::column() { return {FNX_GridletGetCurrentColumn(window)}; }
std::tuple<> gridlet_tool::set_column(std::int32_t column) {
    FNX_GridletSetCurrentColumn(window, column);
    return {};
}
std::tuple<std::int32_t> gridlet_tool::row() { return {FNX_GridletGetCurrentRow(window)}; }
std::tuple<> gridlet_tool::set_row(std::int32_t row) {
    FNX_GridletSetCurrentRow(window, row);
    return {};
}
std::tuple<std::int32_t> gridlet_tool::row_count() { return {FNX_GridletGetRowCount(window)}; }
std::tuple<std::u16string> gridlet_tool::band_at_pointer() {
    return {text_from([&](auto* text, auto size) {
                return FNX_GridletGetBandAtPointer(window, text, size);
            }).first};
}
std::tuple<double> gridlet_tool::item_number() {
    // Stays 0 if the query writes nothing, so the client can't tell a missing number from a real
    // 0.
    double number = 0;
    FNX_GridletGetItemNumber(window, FNX_GridletGetCurrentRow(window), FNX_GridletGetCurrentColumn(window),
                             &number);
    return {number};
}
std::tuple<std::u16string> gridlet_tool::item_text() {
    return {text_from([&](auto* text, auto size) {
                // Row and column are read anew in each call, so a client picks the item with
                // `SetCurrentRow` and `SetCurrentColumn` first.
                return FNX_GridletGetItemString(window, FNX_GridletGetCurrentRow(window),
                                                FNX_GridletGetCurrentColumn(window), text, size);
            }).first};
}
std::tuple<std::u16string> gridlet_tool::describe(std::u16string command) {
    // The first call has no buffer and just tells the length. For a length of 5, the second gets
    // room for 6 characters, and the ending zero is then removed, which leaves 5.
    const std::uint32_t length = FNX_GridletDescribe(window, command.c_str(), nullptr, 0);
    std::u16string answer(length + 1, u'\0');
    FNX_GridletDescribe(window, command.c_str(), answer.data(), length + 1);
    answer.pop_back();
    return {answer};
}
std::tuple<std::int32_t, bool> gridlet_tool::child(std::u16string column) {
    // The handle is cut to 32 bits, the form in which clients pass windows back; `window_of`
    // widens it again.
    const auto found = static_cast<std::int32_t>(FNX_GridletGetChild(window, column.c_str()));
    return {found, found != 0};
}
std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t,
           std::int32_t>
gridlet_tool::item_moment(std::int32_t row, std::int32_t column) {
    // The last result is a status: 0 with a value, 1 without one and 3 when no window is chosen.
    // In the last two cases the date and time are all 0.
    constexpr std::int32_t no_value = 1, no_window = 3;
    shr_datetime moment{};
    if (FNX_GridletGetItemDateTime(window, row, column, &moment) != 1)
        return {0, 0, 0, 0, 0, 0, 0, window ? no_value : no_window};
    // The year is counted from 1900, so 124 is told as 2024. The month is passed on unchanged.
    return {moment.year + 1900,
            moment.month,
            moment.day,
            moment.hour,
            moment.minute,
            moment.second,
            static_cast<std::int32_t>(moment.microsecond),
            0};
}
std::tuple<std::u16string, bool> gridlet_tool::object_at_pointer() {
    auto [text, length] =
        text_from([&](auto* room, auto size) { return FNX_GridletGetObjectAtPointer(window, room, size); });
    // `OK` tells just that a window is chosen. With no object under the pointer, the text may be
    // empty while `OK` is true.
    return {std::move(text), window != nullptr};
}
std::tuple<bool> gridlet_tool::save_as(std::int32_t type, std::int32_t has_headings, std::u16string file) {
    // The headings come as a number, and any value but 0 asks for them. Success is exactly 1, so
    // other answers count as failure.
    return {FNX_GridletSaveAs(window, type, file.c_str(), has_headings != 0) == 1};
}
std::tuple<bool> gridlet_tool::select_row(std::int32_t row, bool is_selected) {
    return {FNX_GridletSelectRow(window, row, is_selected) == 1};
}
std::tuple<std::int32_t, bool> gridlet_tool::selected_row() {
    const std::int32_t row = FNX_GridletGetSelectedRow(window);
    // Rows count from 1, so 0 and negative answers both become row 0 with `OK` false: -1 gives 0
    // and false, 7 gives 7 and true.
    return {std::max(row, 0), row > 0};
}
std::tuple<bool> gridlet_tool::is_selected(std::int32_t row) {
    return {FNX_GridletIsSelected(window, row) != 0};
}
std::tuple<bool> gridlet_tool::tell_all_events() { return {FNX_GridletSetAllEvents(window) == 1}; }

// ---- formatted texts

std::vector<tool_member> text_tool::members() {
    // As with the other tools, a place in this list is a member's id, so a new entry in the middle
    // renumbers those after it.
    return {tool_member::of<&text_tool::use_window>(u"SetWindow", {u"Window", u"OK"}),
            tool_member::of<&text_tool::line_count>(u"GetLineCount", {u"Count"}),
            tool_member::of<&text_tool::selection>(
                u"GetSelection", {u"FromLine", u"FromColumn", u"ToLine", u"ToColumn", u"OK"}),
            tool_member::of<&text_tool::select>(u"SetSelection",
                                                {u"FromLine", u"FromColumn", u"ToLine", u"ToColumn", u"OK"}),
            tool_member::of<&text_tool::line_length>(u"GetLineLength", {u"Line", u"Length", u"OK"}),
            tool_member::of<&text_tool::line>(u"GetLine", {u"Line", u"Text", u"OK"}),
            tool_member::of<&text_tool::letter_format>(
                u"GetCharFormat",
                {u"Result", u"Parts", u"Styles", u"Height", u"Color", u"CharSet", u"Family", u"Face", u"OK"}),
            tool_member::of<&text_tool::place_caret>(u"SetCaretPosition", {u"Line", u"Column", u"OK"}),
            tool_member::of<&text_tool::caret>(u"GetCaretPosition", {u"Line", u"Column", u"OK"}),
            tool_member::of<&text_tool::band>(u"GetCurrentBand", {u"Band", u"OK"}),
            tool_member::of<&text_tool::edit_band>(u"SetCurrentBand", {u"Band", u"OK"})};
}

std::tuple<bool> text_tool::use_window(std::int32_t number) {
    // Works as for Gridlets, but for rich text windows. The functions below check for null
    // themselves and don't send a query without a window.
    window = is_of_class(window_of(number), system_type::richtextedit::id) ? window_of(number) : nullptr;
    return {window != nullptr};
}
std::tuple<std::int32_t> text_tool::line_count() { return {window ? FNX_RteLineCount(window) : 0}; }
std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t, bool> text_tool::selection() {
    // The four places stay 0 without a window. `OK` again tells just that there is one, not that
    // anything is selected.
    std::int32_t places[4]{};
    if (window) FNX_RteGetSelection(window, &places[0], &places[1], &places[2], &places[3]);
    return {places[0], places[1], places[2], places[3], window != nullptr};
}
std::tuple<bool> text_tool::select(std::int32_t from_line, std::int32_t from_character, std::int32_t to_line,
                                   std::int32_t to_character) {
    // The check of `window` comes first, so without one the query isn't made and the answer is
    // false.
    return {window && FNX_RteSetSelection(window, from_line, from_character, to_line, to_character) > 0};
}
std::tuple<std::int32_t, bool> text_tool::line_length(std::int32_t line) {
    // A length of 0 with `OK` true comes from the window; with `OK` false it means that no window
    // is chosen.
    return {window ? FNX_RteLineLength(window, line) : 0, window != nullptr};
}
std::tuple<std::u16string, bool> text_tool::line(std::int32_t line) {
    // An empty tuple value stands for an empty text and false.
    if (!window) return {};
    auto [text, length] =
        text_from([&](auto* room, auto size) { return FNX_RteGetLine(window, line, room, size); });
    // Here a length of 0 is a success, since a line may be empty. Only a negative answer is a
    // failure, unlike in `menu_text`.
    return {std::move(text), length >= 0};
}
std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t,
           std::u16string, bool>
text_tool::letter_format() {
    if (!window) return {};
    // The first field holds the record's own size and must be set before the query; the remaining
    // fields start at zero.
    rich_text::letter_format format{sizeof format};
    const std::int32_t answer = FNX_RteGetCharFormat(window, &format);
    // The view covers the whole array, so a face name that fills it without an ending zero is
    // still read within bounds. Otherwise it is cut at the first zero.
    const std::u16string_view face(format.face, std::size(format.face));
    return {answer,
            static_cast<std::int32_t>(format.parts),
            static_cast<std::int32_t>(format.styles),
            format.height,
            static_cast<std::int32_t>(format.colour),
            format.character_set,
            format.pitch_and_family,
            std::u16string(face.substr(0, face.find(u'\0'))),
            true};
}
std::tuple<bool> text_tool::place_caret(std::int32_t line, std::int32_t character) {
    // Lines and characters count from 1, and smaller values are refused before the query. The end
    // of the selection is passed as 0, 0, so just a start is given.
    return {window && line > 0 && character > 0 && FNX_RteSetSelection(window, line, character, 0, 0) > 0};
}
std::tuple<std::int32_t, std::int32_t, bool> text_tool::caret() {
    // The record holds addresses of these variables, and the window writes through them before the
    // send returns. The last two are there to be written to and are never read.
    std::int32_t line = 0, character = 0, unused[2];
    rich_text::position_record places{&line, &character, &unused[0], &unused[1], 2};
    const bool is_told = window && SendMessageW(window, rich_text::message::position, 0,
                                                reinterpret_cast<LPARAM>(&places)) > 0;
    return {line, character, is_told};
}
std::tuple<std::int32_t, bool> text_tool::band() {
    // Without a window the band is -1. A band of 0 or below is still handed out, but with `OK`
    // false.
    const std::int32_t band = window ? FNX_RteGetCurrentBand(window) : -1;
    return {band, band > 0};
}
std::tuple<bool> text_tool::edit_band(std::int32_t band) {
    return {window && FNX_RteSetCurrentBand(window, band) == 1};
}

}  // namespace testing_tools
