// Script functions for the clipboard, keys, the pointer and colours.
#include <algorithm>
#include <optional>

#include "controls/controls.h"
#include "engine/waitingscript.h"
#include "gui/clipboard.h"
#include "gui/dialogs.h"
#include "gui/pointers.h"
#include "objmgr/arrays.h"
#include "objmgr/rtdata.h"
#include "objmgr/sessionwindows.h"
#include "sysfunc/arguments.h"
#include "systemtypes/enumerations.h"
#include "windows/resources/namedpointer.h"
#include "windows/windows.h"

using namespace sysfunc;

namespace {

struct script_pointer {
    std::uint16_t now = 0;  // an item of the enumeration `pointer`; 0 also for a pointer with a name
};

std::uint16_t exchange_pointer(COB_THIS* session, std::uint16_t next) {
    session_windows* const windows = windows_of(session);
    return windows ? std::exchange(windows->attached.get<script_pointer>().now, next) : std::uint16_t{0};
}

int stock_pointer(std::int16_t item) {
    constexpr int by_item[] = {IDC_ARROW,    IDC_CROSS,  IDC_IBEAM,       IDC_SIZENESW, IDC_SIZENS,
                               IDC_SIZENWSE, IDC_SIZEWE, IDC_UPARROW,     IDC_WAIT,     IDC_ARROW,
                               IDC_SIZEALL,  IDC_NO,     IDC_APPSTARTING, IDC_HELP,     IDC_HAND};
    return item >= 0 && item < static_cast<int>(std::size(by_item)) ? by_item[item] : IDC_ARROW;
}

// Reads colours from a script's array. Missing ones are white.
gui::own_colours read_colours(COB_THIS* session, ob_array* from) {
    gui::own_colours own;
    own.fill(draw::white);
    for (std::uint32_t i = 0; from && i < std::min<std::size_t>(own.size(), from->size()); ++i)
        if (const value_record* item = array_item(from, i); item && !item->is_null())
            own[i] = draw::colour::of_number(ot_get_ulong_value(session, item));
    return own;
}

// Writes colours to a script's array. A bounded one gets as many as it has items for.
void write_colours(ob_array* to, const gui::own_colours& own) {
    const std::size_t count = to->is_unbounded() ? own.size() : std::min<std::size_t>(own.size(), to->size());
    for (std::uint32_t i = 0; i < count; ++i)
        if (value_record* const item = array_item(to, i)) {
            item->bits = own[i].number();
            item->flags &= static_cast<std::uint16_t>(~value_flag::null);
        }
}

}  // namespace

OV_EXPORT std::uint32_t fnClipboardSys(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string before = gui::text_on_clipboard();
    if (!given.has_more()) return give_text(session, before);
    const std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_string);
    gui::put_text_on_clipboard(text);
    return give_text(session, before);
}

OV_EXPORT std::uint32_t fnKeyDown(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* const key = given.value();
    if (given.has_null()) return give_null(session, type_boolean);
    const bool is_named = key->flags & value_flag::enumerated;
    return give_boolean(session, GetKeyState(is_named ? key->as_int() : ot_get_int_value(session, key)) < 0);
}

OV_EXPORT std::uint32_t fnSetPointer(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* wanted = given.value();
    std::uint16_t next = 0;
    if (!given.has_null() && wanted->type == type_string) {
        const char16_t* const name = ot_get_string_value(session, wanted);
        const named_pointer found = windows::find_pointer(session, name ? name : u"");
        if (found.picture)
            gui::show_pointer_now(found.picture, found.picture->hot_spot().value_or(draw::point()));
        else if (found.stock)
            gui::show_pointer_now(found.stock);
    } else if (!given.has_null()) {
        next = static_cast<std::uint16_t>(wanted->as_int());
        gui::show_pointer_now(stock_pointer(wanted->as_int()));
    }
    const std::uint16_t before = exchange_pointer(session, next);
    constexpr std::uint16_t item = value_word::inline16 | value_flag::enumerated;
    const std::uint16_t flags = given.has_null() ? item | value_flag::null : item;
    return give(session, {before, flags, system_type::pointer::id});
}

OV_EXPORT std::uint32_t fnRgb(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const auto part = [&] { return static_cast<std::uint8_t>(given.int_number()); };
    const std::uint8_t red = part(), green = part(), blue = part();
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, static_cast<std::int32_t>(draw::colour{red, green, blue}.number()));
}

OV_EXPORT std::uint32_t fnChooseColor(COB_THIS* session, std::uint32_t count) {
    constexpr std::int16_t chosen = 1, declined = 0, no_dialog = -1;
    if (engine::is_in_formula(session, u"ChooseColor")) return 0;
    arguments given(session, count);
    const variable colour = given.reference();
    const std::optional<variable> list = given.has_more() ? std::optional(given.reference()) : std::nullopt;
    const value_record now = colour.look(), held = list ? list->look() : value_record{};
    const FN_CTLDATA* const owner = app::record_of(FN_RtActiveWnd(session));
    if (now.is_null() || held.is_null() || !owner) return give_int(session, no_dialog);
    ob_array* const array = held.is_array() ? held.pointer<ob_array>() : nullptr;
    gui::own_colours own = read_colours(session, array);
    const auto found =
        gui::choose_colour(owner->window, draw::colour::of_number(ot_get_ulong_value(session, &now)), own);
    if (!found) return give_int(session, declined);
    colour.set_long(static_cast<std::int32_t>(found->number()));
    // Scripts may have run since and changed the array.
    const value_record after = list ? list->look() : value_record{};
    if (after.is_array() && after.bits) write_colours(after.pointer<ob_array>(), own);
    return give_int(session, chosen);
}
