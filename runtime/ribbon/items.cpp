// Script functions that add, change and read items of a ribbon bar.
#include "bars.h"
#include "records.h"
#include "sysfunc/units.h"
#include "systemtypes/ribbon.h"

using namespace ribbon;
using sysfunc::arguments;

namespace {

using gui::ribbon::bar;

// Gives 1 if `work` succeeds with the ribbon bar and the function's arguments, -1 if it fails or there is no
// bar, and null if an argument is null.
template <typename function>
std::uint32_t give_success(COB_THIS* session, std::uint32_t count, const function& work) {
    const std::shared_ptr<bar> with = bar_of(session, session->current_object);
    if (!with) return sysfunc::give_success(session, false);
    arguments given(session, count);
    const bool is_done = work(*with, given);
    return given.has_null() ? sysfunc::give_null(session, type_int) : sysfunc::give_success(session, is_done);
}

// Gives the number that `work` returns, in the same way.
template <typename function>
std::uint32_t give_number(COB_THIS* session, std::uint32_t count, const function& work) {
    const std::shared_ptr<bar> with = bar_of(session, session->current_object);
    if (!with) return sysfunc::give_long(session, -1);
    arguments given(session, count);
    const std::int32_t number = work(*with, given);
    return given.has_null() ? sysfunc::give_null(session, type_long) : sysfunc::give_long(session, number);
}

// Fills in sizes that the script has left open with those on the screen.
void tell_sizes(const bar& in, item& combo) {
    const auto [label, box, height] = in.sizes_of(combo);
    if (combo.auto_size || combo.label_width <= 0)
        combo.label_width = FN_ConvertUnits(label, x_pixels_to_units);
    if (combo.auto_size || combo.width <= 0) combo.width = FN_ConvertUnits(box, x_pixels_to_units);
    if (combo.height <= 0) combo.height = FN_ConvertUnits(height, y_pixels_to_units);
}

// Stores an item in the variable that is the last argument.
bool give_item(COB_THIS* session, arguments& given, const bar& in, int handle) {
    const sysfunc::variable to = given.reference();
    const item* const found = in.items.find(handle);
    if (!found) return false;
    item told = *found;
    if (told.kind == kind::combo_box) tell_sizes(in, told);
    return give(session, to, told);
}

int find(const gui::ribbon::items& in, kind wanted, COB_THIS* session, const value_record& key) {
    if (key.type == type_string)
        return in.find_title(wanted, static_cast<const char16_t*>(ot_get_valptr(session, &key)));
    const std::int32_t handle = ot_get_long_value(session, &key);
    return in.find(handle, wanted) ? handle : 0;
}

std::uint32_t get(COB_THIS* session, std::uint32_t count, kind wanted) {
    return give_success(session, count, [&](const bar& in, arguments& given) {
        const value_record* const key = given.value();
        return !given.has_null() && give_item(session, given, in, find(in.items, wanted, session, *key));
    });
}

enum class place { before, first, last };

std::uint32_t insert(COB_THIS* session, std::uint32_t count, kind which, place where) {
    return give_number(session, count, [&](bar& in, arguments& given) {
        const bool has_parent = which != kind::category && which != kind::tab_button;
        const std::int32_t parent = has_parent ? given.long_number() : 0,
                           before = where == place::before ? given.long_number() : 0;
        std::optional<item> made;
        if (given.next_type() == type_string) {
            std::vector<std::u16string> texts;
            while (given.has_more()) texts.emplace_back(given.text());
            made.emplace(which, texts);
        } else if (given.has_more()) {
            made = item_of(session, given.object(), which);
        }
        if (!made || given.has_null()) return -1;
        return where == place::before  ? in.items.insert_before(before, parent, *made)
               : where == place::first ? in.items.insert_first(parent, *made)
                                       : in.items.insert_last(parent, *made);
    });
}

// Changes an item, of any kind if `wanted` is empty. The handle comes first or is in the item's object.
std::uint32_t set(COB_THIS* session, std::uint32_t count, std::optional<kind> wanted) {
    return give_success(session, count, [&](bar& in, arguments& given) {
        const std::int32_t named = count > 1 ? given.long_number() : 0;
        const value_record* const told = given.value();  // may be of any type
        const std::optional<item> made =
            told && holds_object(*told) ? item_of(session, told->pointer<OB_OBJECT>()) : std::nullopt;
        return !given.has_null() && made && (!wanted || made->kind == *wanted) &&
               in.items.set(count > 1 ? named : made->handle, *made);
    });
}

std::uint32_t remove(COB_THIS* session, std::uint32_t count, std::optional<kind> wanted) {
    return give_success(session, count, [&](bar& in, arguments& given) {
        const std::int32_t handle = given.long_number();
        const bool is_there = !wanted || in.items.find(handle, *wanted);
        return !given.has_null() && is_there && in.items.remove(handle);
    });
}

// Returns the element at a position from 1 on; 0 when there is none.
int at(const std::vector<int>& all, std::int64_t position) {
    return position >= 1 && position <= static_cast<std::int64_t>(all.size())
               ? all[static_cast<std::size_t>(position - 1)]
               : 0;
}

// Finds an item by the numbers that are the function's first arguments.
template <std::size_t numbers>
std::uint32_t get_by(COB_THIS* session, std::uint32_t count,
                     int (*find)(const gui::ribbon::items&, const std::array<std::int32_t, numbers>&)) {
    return give_success(session, count, [&](const bar& in, arguments& given) {
        if (count != numbers + 1) return false;
        std::array<std::int32_t, numbers> told;
        for (std::int32_t& each : told) each = given.long_number();
        return !given.has_null() && give_item(session, given, in, find(in.items, told));
    });
}

std::uint32_t choose(COB_THIS* session, std::uint32_t count, bool by_position) {
    return give_success(session, count, [&](bar& in, arguments& given) {
        const std::int32_t told = given.long_number();
        const int category = by_position ? at(in.items.categories(), told) : told;
        return !given.has_null() && in.items.find(category, kind::category) && in.choose(category);
    });
}

}  // namespace

#define OV_ITEM(name, which)                                                              \
    OV_SYSTEM_FUNCTION(fnRibbonBarGet##name, get, kind::which)                            \
    OV_SYSTEM_FUNCTION(fnRibbonBarInsert##name, insert, kind::which, place::before)       \
    OV_SYSTEM_FUNCTION(fnRibbonBarInsert##name##First, insert, kind::which, place::first) \
    OV_SYSTEM_FUNCTION(fnRibbonBarInsert##name##Last, insert, kind::which, place::last)   \
    OV_SYSTEM_FUNCTION(fnRibbonBarSet##name, set, kind::which)                            \
    OV_SYSTEM_FUNCTION(fnRibbonBarDelete##name, remove, kind::which)
OV_ITEM(TabButton, tab_button)
OV_ITEM(Category, category)
OV_ITEM(Panel, panel)
OV_ITEM(Group, group)
OV_ITEM(LargeButton, large_button)
OV_ITEM(SmallButton, small_button)
OV_ITEM(CheckBox, check_box)
OV_ITEM(ComboBox, combo_box)
OV_ITEM(Spin, spin)
#undef OV_ITEM

OV_SYSTEM_FUNCTION(fnRibbonBarSetItem, set, {})
OV_SYSTEM_FUNCTION(fnRibbonBarDeleteItem, remove, {})

OV_SYSTEM_FUNCTION(fnRibbonBarGetItem, get_by<1>, [](const auto&, const auto& told) { return told[0]; })
OV_SYSTEM_FUNCTION(fnRibbonBarGetItemParent, get_by<1>,
                   [](const auto& in, const auto& told) { return in.parent_of(told[0]); })
OV_SYSTEM_FUNCTION(fnRibbonBarGetChildItemByIndex, get_by<2>,
                   [](const auto& in, const auto& told) { return at(in.in(told[0]), told[1]); })
OV_SYSTEM_FUNCTION(fnRibbonBarGetCategoryByIndex, get_by<1>,
                   [](const auto& in, const auto& told) { return at(in.categories(), told[0]); })
OV_SYSTEM_FUNCTION(fnRibbonBarGetTabButtonByIndex, get_by<1>,
                   [](const auto& in, const auto& told) { return at(in.tab_buttons(), told[0]); })
OV_SYSTEM_FUNCTION(fnRibbonBarGetActiveCategory, get_by<0>,
                   [](const auto& in, const auto&) { return in.active(); })
OV_SYSTEM_FUNCTION(fnRibbonBarGetApplicationButton, get_by<0>,
                   [](const auto& in, const auto&) { return in.application_button(); })

OV_EXPORT std::uint32_t fnRibbonBarGetItemByTag(COB_THIS* session, std::uint32_t count) {
    return give_success(session, count, [&](const bar& in, arguments& given) {
        const std::u16string tag(given.text());
        if (given.has_null()) return false;
        const sysfunc::variable to = given.reference();
        const item* const found = in.items.find(in.items.find_tag(tag, kind_held_by(session, to)));
        return found && give(session, to, item(*found));
    });
}

OV_EXPORT std::uint32_t fnRibbonBarGetChildItemCount(COB_THIS* session, std::uint32_t count) {
    return give_number(session, count, [&](const bar& in, arguments& given) {
        if (count != 1) return -1;
        const std::int32_t handle = given.long_number();
        return in.items.find(handle) ? static_cast<int>(in.items.in(handle).size()) : -1;
    });
}
OV_EXPORT std::uint32_t fnRibbonBarGetCategoryCount(COB_THIS* session, std::uint32_t count) {
    return give_number(session, count, [](const bar& in, const arguments&) {
        return static_cast<int>(in.items.categories().size());
    });
}
OV_EXPORT std::uint32_t fnRibbonBarGetTabButtonCount(COB_THIS* session, std::uint32_t count) {
    return give_number(session, count, [](const bar& in, const arguments&) {
        return static_cast<int>(in.items.tab_buttons().size());
    });
}
OV_EXPORT std::uint32_t fnRibbonBarGetCategoryIndex(COB_THIS* session, std::uint32_t count) {
    return give_number(session, count, [](const bar& in, arguments& given) {
        const std::vector<int>& all = in.items.categories();
        const auto found = std::ranges::find(all, given.long_number());
        return found == all.end() ? -1 : static_cast<int>(found - all.begin()) + 1;
    });
}

OV_SYSTEM_FUNCTION(fnRibbonBarSetActiveCategory, choose, false)
OV_SYSTEM_FUNCTION(fnRibbonBarSetActiveCategoryByIndex, choose, true)

OV_EXPORT std::uint32_t fnRibbonBarSetApplicationButton(COB_THIS* session, std::uint32_t count) {
    return give_success(session, count, [&](bar& in, arguments& given) {
        const auto made = item_of(session, given.object(), kind::application_button);
        return made && in.items.set_application_button(*made);
    });
}
OV_EXPORT std::uint32_t fnRibbonBarRemoveApplicationButton(COB_THIS* session, std::uint32_t count) {
    return give_success(session, count, [](bar& in, const arguments&) {
        return in.items.remove(in.items.application_button());
    });
}

// Stores a button's menu in the object that the variable holds.
OV_EXPORT std::uint32_t fnRibbonBarGetMenuByButtonHandle(COB_THIS* session, std::uint32_t count) {
    return give_success(session, count, [&](const bar& in, arguments& given) {
        const item* const button = in.items.find(given.long_number());
        if (!button || button->menu.empty()) return false;
        OB_OBJECT* const menu = record_in(session, given.reference(), system_type::ribbonmenu::id);
        if (menu) object_fields(session, menu).set_text(system_type::ribbonmenu::field::menu, button->menu);
        return menu != nullptr;
    });
}
OV_EXPORT std::uint32_t fnRibbonBarGetApplicationMenuByButtonHandle(COB_THIS* session, std::uint32_t count) {
    return give_success(session, count, [&](const bar& in, arguments& given) {
        using menu_type = system_type::ribbonapplicationmenu;
        const item* const button = in.items.find(given.long_number(), kind::application_button);
        OB_OBJECT* const menu = button ? record_in(session, given.reference(), menu_type::id) : nullptr;
        if (!menu) return false;
        const object_fields fields(session, menu);
        fields.set_text(menu_type::field::masteritems, button->master_items);
        fields.set_text(menu_type::field::recentitems, button->recent_items);
        fields.set_text(menu_type::field::recenttitle, button->recent_title);
        return true;
    });
}
