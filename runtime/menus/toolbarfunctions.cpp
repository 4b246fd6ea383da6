// Script functions for the toolbars of a window, which are numbered from 1.
#include "sysfunc/arguments.h"
#include "sysfunc/units.h"
#include "toolbarset.h"

using namespace sysfunc;

namespace {

// The highest toolbar number that the set functions accept. A higher one gets the same false as a
// toolbar that isn't found; the get functions don't test it.
constexpr std::int16_t last_to_set = 16;

// `set` can be filled while `group` is null, when the window has a set but no toolbar with this
// number. That is why the test looks at `group`; once it passes, both pointers are filled.
struct asked_toolbar {
    ToolBarSet* set = nullptr;
    ToolBarGroup* group = nullptr;

    explicit operator bool() const { return group; }
};

// Looks for the toolbar among those of the window that is the session's current object. Toolbars
// are kept by an index from 0, so script number 1 looks for index 0.
asked_toolbar find(COB_THIS* session, std::int32_t number) {
    FN_CTLDATA* const window = app::record_of(session, session->current_object);
    ToolBarSet* const set = window && window->as_window ? toolbars::set_of(*window) : nullptr;
    // Number 0 has to stop here: less one and cast to 16 bits it would become index 65535.
    if (!set || number < 1) return {};
    return {set, set->find(window->window, static_cast<std::uint16_t>(number - 1))};
}

// Keeps the low 16 bits of the value, so -5 is stored as 0xFFFB, which a signed 16-bit int reads
// as -5 again.
void set_int(const variable& target, std::int32_t value) {
    target.set({static_cast<std::uint16_t>(value), value_word::inline16, type_int});
}

}  // namespace

OV_EXPORT std::uint32_t fnGetToolbar(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const asked_toolbar found = find(session, given.int_number());
    if (!session->current_object || given.has_null()) return give_null(session, type_int);
    if (!found) return give_success(session, false);
    const ToolBarBar& bar = *found.group->bar;
    // Each call of `reference` takes the next argument, so the order of these writes is the order
    // of the script's arguments: visible, then side and title if they are given.
    given.reference().set({bar.visible, value_word::inline16, type_boolean});
    if (given.has_more()) {
        const variable side = given.reference();
        // The target keeps its own enumerated type; only the value is replaced.
        side.set({static_cast<std::uint16_t>(bar.side), value_word::inline16 | value_flag::enumerated,
                  side.type()});
    }
    if (given.has_more()) given.reference().set_text(bar.title);
    return give_success(session, true);
}

OV_EXPORT std::uint32_t fnGetToolbarFloatPos(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const asked_toolbar found = find(session, given.int_number());
    if (!session->current_object || given.has_null()) return give_null(session, type_int);
    if (!found) return give_success(session, false);
    // This is the place kept for floating, which is returned whatever side the toolbar is at now.
    const draw::rectangle& place = found.group->bar->floating;
    set_int(given.reference(), FN_ConvertUnits(place.left, x_pixels_to_units));
    set_int(given.reference(), FN_ConvertUnits(place.top, y_pixels_to_units));
    set_int(given.reference(), FN_ConvertUnits(place.width(), x_pixels_to_units));
    set_int(given.reference(), FN_ConvertUnits(place.height(), y_pixels_to_units));
    return give_success(session, true);
}

OV_EXPORT std::uint32_t fnGetToolbarFixedPos(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const asked_toolbar found = find(session, given.int_number());
    if (!session->current_object || given.has_null()) return give_null(session, type_int);
    if (!found) return give_success(session, false);
    // Rows and offsets are kept from 0 but scripts count from 1: a toolbar at the very beginning
    // gives 1 and 1.
    set_int(given.reference(), found.group->bar->row + 1);
    set_int(given.reference(), found.group->bar->offset + 1);
    return give_success(session, true);
}

OV_EXPORT std::uint32_t fnSetToolbar(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::int16_t number = given.int_number();
    const bool visible = given.enumerated() != 0;
    const bool has_side = given.has_more();
    const std::int16_t side = has_side ? given.enumerated() : std::int16_t{0};
    const bool has_title = given.has_more();
    // The title is a copy, so it no longer depends on the argument when the calls below run.
    const std::u16string title(has_title ? given.text() : std::u16string_view());
    if (!session->current_object || given.has_null()) return give_null(session, type_int);
    const asked_toolbar found = number <= last_to_set ? find(session, number) : asked_toolbar();
    // Without a side argument `side` is 0, which passes this test and is then not used.
    if (!found || side < 0 || side > static_cast<std::int16_t>(tool_side::floating))
        return give_success(session, false);
    // The calls below take the id instead of the group, because an earlier call may have changed
    // the groups. `window` tells before each further call whether the set is still there.
    const std::uint16_t id = found.group->id;
    const kept_set window(*found.set);
    toolbars::show_bar(*found.set, id, visible);
    if (window && has_side) toolbars::move_bar(*found.set, id, static_cast<tool_side>(side));
    if (window && has_title) toolbars::set_title(*found.set, id, title);
    return give_success(session, true);
}

OV_EXPORT std::uint32_t fnSetToolbarFloatPos(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::int16_t number = given.int_number();
    // Each call takes the next argument. The variables below are initialised one after another,
    // which fixes the order x, y, width, height; as arguments of a single function call their
    // order would not be certain.
    const auto pixels = [&](unit_conversion kind) { return FN_ConvertUnits(given.int_number(), kind); };
    const int x = pixels(x_units_to_pixels), y = pixels(y_units_to_pixels);
    const int width = pixels(x_units_to_pixels), height = pixels(y_units_to_pixels);
    if (!session->current_object || given.has_null()) return give_null(session, type_int);
    const asked_toolbar found = number <= last_to_set ? find(session, number) : asked_toolbar();
    if (!found) return give_success(session, false);
    // Only the floating place is written, not `side`, so this assignment doesn't itself make a
    // docked toolbar float.
    found.group->bar->floating = draw::rectangle::at({x, y}, {width, height});
    toolbars::arrange(*found.set);
    return give_success(session, true);
}

OV_EXPORT std::uint32_t fnSetToolbarFixedPos(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::int16_t number = given.int_number();
    // Row before offset, as the script passes them. Both become counts from 0: row 3 and offset 1
    // are passed on as 2 and 0.
    const std::int32_t row = given.int_number() - 1, offset = given.int_number() - 1;
    const bool inserts = given.enumerated() != 0;
    if (!session->current_object || given.has_null()) return give_null(session, type_int);
    const asked_toolbar found = number <= last_to_set ? find(session, number) : asked_toolbar();
    if (!found) return give_success(session, false);
    toolbars::set_row(*found.set, found.group->id, row, offset, inserts);
    return give_success(session, true);
}
