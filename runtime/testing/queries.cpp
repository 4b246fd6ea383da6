/*
 * Answers the questions of test tools about windows of a running program. Queries on objects and
 * Gridlets go through ask_window, which runs them on the window's thread and gives a fallback
 * value when the window has no record with an object. Formatted texts are asked with window
 * messages instead, and menus are looked up in the sessions that may be tested. Texts are copied
 * into room that the caller provides.
 */
#include "testqueries.h"

#include <algorithm>

#include "askedwindow.h"
#include "automation/outsidecall.h"
#include "gridlets/gridlets.h"
#include "gui/menu.h"
#include "menus/menus.h"
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "ole/control.h"
#include "richtext.h"
#include "systemtypes/gridlet.h"
#include "win/message.h"

using namespace testing_tools;

namespace {

// Returns the full length even when the copy is cut, so a caller can tell how much room is needed.
// "Hello" with the size 4 puts "Hel" and the final 0 into `room` and returns 5. Without room
// nothing is written and the length still comes back.
std::uint32_t copy_text(std::u16string_view text, char16_t* room, std::uint32_t size) {
    if (room && size > 0) room[text.copy(room, size - 1)] = 0;
    return static_cast<std::uint32_t>(text.size());
}

// Returns the result of `ask` for a Gridlet's window, and `otherwise` for all other windows.
template <class Answer, class Ask>
Answer ask_gridlet(HWND window, Answer otherwise, Ask ask) {
    // The fallback comes back in three cases: no record, an object of another class, or a Gridlet
    // for which gridlets::find has nothing. `ask` therefore gets an existing Gridlet.
    return ask_window(window, otherwise, [&](FN_CTLDATA& record) {
        const bool is_gridlet = record.class_id() == system_type::gridlet::id;
        const auto shown = is_gridlet ? gridlets::find(record.session, record.object) : nullptr;
        return shown ? ask(*shown) : otherwise;
    });
}

// Reduces the Gridlet's own results to the two that test tools get: 1 for zero and above, -1 for
// anything negative.
constexpr std::int32_t done(std::int32_t answer) { return answer >= 0 ? 1 : -1; }

// SendMessageW returns only after the window has handled the message, so pointers to the caller's
// variables stay valid for that time.
std::int32_t ask_text(HWND window, std::uint32_t message, WPARAM wparam = 0, LPARAM lparam = 0) {
    return static_cast<std::int32_t>(SendMessageW(window, message, wparam, lparam));
}

// Relies on the order of the enumeration: apart from text and boolean, the types before date count
// as numbers. A type added there becomes readable through FNX_GridletGetItemNumber.
bool is_number(gridlet::type type) {
    return type != gridlet::type::text && type != gridlet::type::boolean && type < gridlet::type::date;
}

}  // namespace

std::uint32_t FNX_IsKernobject(HWND window) {
    return ask_window(window, 0u, [](FN_CTLDATA&) { return 1u; });
}

std::uint32_t FNX_ObjectClassName(HWND window, char16_t* name, std::uint32_t size) {
    return ask_window(window, 0u, [&](FN_CTLDATA& record) {
        const OB_RUNTIME_CLASS& its_class = *ob_get_obinst_record(record.object);
        // A class is identified by its group's id together with its own id. If no name is found
        // for the pair, the result is 0 and `name` isn't written.
        const char16_t* const told =
            ob_class_name(record.session, class_handle(its_class.group->id, its_class.class_id));
        return told ? copy_text(told, name, size) : 0u;
    });
}

// Gives the component inside an OLE control. If the control holds a document, `object` stays null.
std::int32_t FNX_ObjectIUnknown(HWND window, IUnknown** object) {
    *object = nullptr;
    return ask_window(window, -1, [object](FN_CTLDATA& record) {
        const auto* const found = record.attached.find<std::shared_ptr<ole::control>>();
        // A copy of the shared pointer is taken so that the control stays alive until the end of
        // the query, even if the outside call leads to its removal from the record.
        const std::shared_ptr<ole::control> held = found ? *found : nullptr;
        if (!held) return -1;
        IUnknown* const inner = held->has_object() ? held->object()->identity() : nullptr;
        // The caller gets its own reference and has to release it. The pointer is handed out only
        // when AddRef has returned properly. The result is 1 with or without an object, so callers
        // must check the pointer as well; -1 means that the window has no OLE control.
        if (inner && automation::call_outside(record.session, [inner] { inner->AddRef(); })) *object = inner;
        return 1;
    });
}

std::uint32_t FNX_GetMenuString(std::uint32_t menu, std::uint32_t command, char16_t* text,
                                std::uint32_t size) {
    std::uint32_t length = 0;
    run_in_sessions([&](COB_THIS* session) {
        const rtmen* const item = menus::record_of(session, static_cast<std::uint16_t>(command));
        // Commands are looked up by their low 16 bits, and the item must belong to the menu with
        // the given number. Once a session has supplied a text, `length` is no longer 0 and later
        // sessions are passed over, so they can't overwrite it.
        if (length || !item || !item->in || item->in->number() != menu) return;
        if (const gui::menu_item* const shown = item->in->find(item->command))
            length = copy_text(shown->text, text, size);
    });
    return length;
}

// ---- Gridlets

std::uint32_t FNX_GridletDescribe(HWND window, const char16_t* command, char16_t* answer,
                                  std::uint32_t size) {
    // The result is the length of the whole answer, which can be more than what fitted into
    // `size`.
    return ask_gridlet(window, 0u,
                       [&](auto& gridlet) { return copy_text(gridlet.describe(command), answer, size); });
}
std::uint32_t FNX_GridletGetBandAtPointer(HWND window, char16_t* band, std::uint32_t size) {
    return ask_gridlet(window, 0u,
                       [&](auto& gridlet) { return copy_text(gridlet.get_band_at_pointer(), band, size); });
}
std::uint32_t FNX_GridletGetObjectAtPointer(HWND window, char16_t* object, std::uint32_t size) {
    return ask_gridlet(
        window, 0u, [&](auto& gridlet) { return copy_text(gridlet.get_object_at_pointer(), object, size); });
}
std::uint32_t FNX_GridletGetChild(HWND window, const char16_t* column) {
    return ask_gridlet(window, 0u, [&](auto& gridlet) { return gridlet.child_of(column); });
}
std::int32_t FNX_GridletGetCurrentColumn(HWND window) {
    return ask_gridlet(window, 0, [](auto& gridlet) { return gridlet.get_column(); });
}
std::int32_t FNX_GridletSetCurrentColumn(HWND window, std::int32_t column) {
    // Setting gives -1 for a window without a Gridlet, just as when the Gridlet refuses the
    // column, so the two can't be told apart.
    return ask_gridlet(window, -1, [&](auto& gridlet) { return done(gridlet.set_column({column})); });
}
std::int32_t FNX_GridletGetCurrentRow(HWND window) {
    return ask_gridlet(window, 0, [](auto& gridlet) { return gridlet.get_row(); });
}
std::int32_t FNX_GridletSetCurrentRow(HWND window, std::int32_t row) {
    return ask_gridlet(window, -1, [&](auto& gridlet) { return done(gridlet.set_row(row)); });
}
std::int32_t FNX_GridletGetRowCount(HWND window) {
    return ask_gridlet(window, 0, [](auto& gridlet) { return gridlet.row_count(); });
}

namespace {

// Passes an item to `take` if the type of its column fits.
template <class Fits, class Take>
std::int32_t get_item(HWND window, std::int32_t row, std::int32_t column, Fits fits, Take take) {
    // The type is checked before the item is read, and `take` runs only for an item that isn't
    // null. On -1 the caller's variable is therefore unchanged, whether the column is missing, has
    // another type, or the item is null.
    return ask_gridlet(window, -1, [&](gridlet::semantic_functions& gridlet) {
        const auto type = gridlet.type_of({column});
        gridlet::value item;
        if (!type || !fits(*type) ||
            gridlet.get_item(row, {column}, gridlet::buffer::main, false, item) != gridlet::answer::done ||
            item.is_null)
            return -1;
        take(item);
        return 1;
    });
}

}  // namespace

std::int32_t FNX_GridletGetItemString(HWND window, std::int32_t row, std::int32_t column, char16_t* text,
                                      std::uint32_t size) {
    // Unlike the queries that return a length, this one returns 1 for success, so a text that was
    // cut to fit isn't reported.
    return get_item(
        window, row, column, [](auto type) { return type == gridlet::type::text; },
        [&](const auto& item) { copy_text(item.text, text, size); });
}
std::int32_t FNX_GridletGetItemNumber(HWND window, std::int32_t row, std::int32_t column, double* number) {
    // The item keeps its value in the member that fits its type: decimals need a conversion, real
    // and double are in `number`, and the remaining number types are in `integer`. Reading another
    // member would give a wrong value.
    return get_item(window, row, column, is_number, [&](const auto& item) {
        const bool is_floating = item.type == gridlet::type::real || item.type == gridlet::type::double_;
        *number = item.type == gridlet::type::decimal ? shr_dec_to_double(&item.decimal)
                  : is_floating                       ? item.number
                                                      : static_cast<double>(item.integer);
    });
}
std::int32_t FNX_GridletGetItemDateTime(HWND window, std::int32_t row, std::int32_t column,
                                        shr_datetime* moment) {
    return get_item(
        window, row, column,
        [](auto type) {
            // All three types keep their value in `moment`, so one query serves dates, times and
            // both together.
            return type == gridlet::type::date || type == gridlet::type::time ||
                   type == gridlet::type::datetime;
        },
        [&](const auto& item) { *moment = item.moment; });
}
std::int32_t FNX_GridletSaveAs(HWND window, std::int32_t type, const char16_t* file,
                               std::uint32_t has_headings) {
    return ask_gridlet(
        window, -1, [&](auto& gridlet) { return done(gridlet.save_as(file, type, has_headings != 0, 0)); });
}
std::int32_t FNX_GridletSelectRow(HWND window, std::int32_t row, std::uint32_t is_selected) {
    return ask_gridlet(window, -1,
                       [&](auto& gridlet) { return done(gridlet.select_row(row, is_selected != 0)); });
}
std::int32_t FNX_GridletGetSelectedRow(HWND window) {
    return ask_gridlet(window, 0, [](auto& gridlet) { return gridlet.get_selected_row(0); });
}
std::uint32_t FNX_GridletIsSelected(HWND window, std::int32_t row) {
    return ask_gridlet(window, 0u, [&](auto& gridlet) { return std::uint32_t{gridlet.is_selected(row)}; });
}
std::int32_t FNX_GridletSetAllEvents(HWND window) {
    return ask_gridlet(window, -1, [](auto&) { return 1; });
}

// ---- formatted texts, whose windows take messages from any thread

std::int32_t FNX_RteLineCount(HWND window) { return ask_text(window, rich_text::message::line_count); }
std::int32_t FNX_RteLineLength(HWND window, std::int32_t line) {
    return ask_text(window, rich_text::message::line_length, 0, line);
}

namespace {
// The character travels in wparam and the line in lparam. The callers take a negative answer as a
// refusal and stop there.
std::int32_t place_caret(HWND window, std::int32_t line, std::int32_t character) {
    return ask_text(window, rich_text::message::place_caret, static_cast<WPARAM>(character), line);
}
// Selects from the caret onwards, so place_caret has to succeed first. With further_lines 0,
// `characters` is a count; otherwise it is the character in the last line at which the selection
// ends.
std::int32_t select(HWND window, std::int32_t characters, std::int32_t further_lines) {
    return ask_text(window, rich_text::message::select_text, static_cast<WPARAM>(characters), further_lines);
}
}  // namespace

std::int32_t FNX_RteGetLine(HWND window, std::int32_t line, char16_t* text, std::uint32_t size) {
    // The message for the text names no line, so the caret is moved to the start of the wanted
    // line first. It is not put back afterwards.
    if (place_caret(window, line, 1) < 0) return -1;
    return ask_text(window, rich_text::message::line_text, size, reinterpret_cast<LPARAM>(text));
}
std::int32_t FNX_RteGetSelection(HWND window, std::int32_t* from_line, std::int32_t* from_character,
                                 std::int32_t* to_line, std::int32_t* to_character) {
    rich_text::position_record places{from_line, from_character, to_line, to_character, 4};
    ask_text(window, rich_text::message::position, 0, reinterpret_cast<LPARAM>(&places));
    return 1;
}
std::int32_t FNX_RteSetSelection(HWND window, std::int32_t from_line, std::int32_t from_character,
                                 std::int32_t to_line, std::int32_t to_character) {
    // An end counts only if both its numbers are positive. Both 0 means no selection, just a new
    // place for the caret; any other mixture is refused, like a start below 1, before the window
    // is touched.
    const bool has_end = to_line > 0 && to_character > 0;
    if (from_line < 1 || from_character < 1 || (!has_end && (to_line != 0 || to_character != 0))) return -1;
    if (!has_end) return place_caret(window, from_line, from_character);
    // minmax returns references to the two parameters, so `first` and `last` may be used only
    // before the swap below.
    const auto [first, last] = std::minmax(from_character, to_character);
    // Within one line the ends may come in either order and both belong to the selection: from 7
    // to 3 puts the caret at 3 and selects 7 - 3 + 1 = 5 characters.
    if (from_line == to_line)
        return place_caret(window, from_line, first) < 0 ? -1 : select(window, last - first + 1, 0);
    if (from_line > to_line) {
        std::swap(from_line, to_line);
        std::swap(from_character, to_character);
    }
    return place_caret(window, from_line, from_character) < 0
               ? -1
               : select(window, to_character, to_line - from_line);
}
std::int32_t FNX_RteGetCharFormat(HWND window, rich_text::letter_format* format) {
    return ask_text(window, rich_text::message::get_letter_format, 0, reinterpret_cast<LPARAM>(format));
}
std::int32_t FNX_RteGetCurrentBand(HWND window) {
    // Translates the window's numbers 0, 1 and 2 to 3, 1 and 2, which lie in the range that
    // FNX_RteSetCurrentBand takes. The check below keeps any other answer, such as a negative one,
    // from being used as an index.
    constexpr std::int32_t told[] = {3, 1, 2};
    const std::int32_t band = ask_text(window, rich_text::message::edited_band);
    return band >= 0 && band < 3 ? told[band] : -1;
}
std::int32_t FNX_RteSetCurrentBand(HWND window, std::int32_t band) {
    constexpr std::uint32_t messages[] = {rich_text::message::edit_header, rich_text::message::edit_footer,
                                          rich_text::message::edit_body};
    // The number is checked before it picks a message: 1 is the header, 2 the footer and 3 the
    // body, so the order of the array must stay as it is.
    if (band < 1 || band > 3) return -1;
    ask_text(window, messages[band - 1]);
    return 1;
}
