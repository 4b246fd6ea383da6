// Script functions that add, change and read items of a ribbon bar.
#include "bars.h"
#include "records.h"
#include "sysfunc/units.h"
#include "systemtypes/ribbon.h"

using namespace ribbon;
using sysfunc::arguments;

namespace {

using shared_bar = std::shared_ptr<gui::ribbon::bar>;

shared_bar bar_of(COB_THIS* session) { return ribbon::bar_of(session, session->current_object); }

std::uint32_t answer(COB_THIS* session, const arguments& given, int result) {
    return given.has_null() ? sysfunc::give_null(session, type_int)
                            : sysfunc::give_int(session, static_cast<std::int16_t>(result));
}
std::uint32_t answer_long(COB_THIS* session, const arguments& given, int result) {
    return given.has_null() ? sysfunc::give_null(session, type_long) : sysfunc::give_long(session, result);
}

// Fills in sizes that the script has left open with those on the screen.
void tell_sizes(const gui::ribbon::bar& bar, item& combo) {
    const auto [label, box, height] = bar.sizes_of(combo);
    if (combo.auto_size || combo.label_width <= 0)
        combo.label_width = FN_ConvertUnits(label, x_pixels_to_units);
    if (combo.auto_size || combo.width <= 0) combo.width = FN_ConvertUnits(box, x_pixels_to_units);
    if (combo.height <= 0) combo.height = FN_ConvertUnits(height, y_pixels_to_units);
}

// Stores an item in the variable that is the last argument. Returns 1, or -1 after a failure.
int give_item(COB_THIS* session, arguments& given, const shared_bar& bar, int handle) {
    const sysfunc::variable to = given.reference();
    const item* const found = bar->items.find(handle);
    if (!found) return -1;
    item told = *found;
    if (told.kind == kind::combo_box) tell_sizes(*bar, told);
    return give(session, to, told) ? 1 : -1;
}

int find(const gui::ribbon::items& in, kind wanted, COB_THIS* session, const value_record& key) {
    if (key.type == type_string)
        return in.find_title(wanted, static_cast<const char16_t*>(ot_get_valptr(session, &key)));
    const std::int32_t handle = ot_get_long_value(session, &key);
    return in.find(handle, wanted) ? handle : 0;
}

std::uint32_t get(COB_THIS* session, std::uint32_t count, kind wanted) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    const value_record* const key = given.value();
    if (given.has_null()) return answer(session, given, -1);
    return answer(session, given, give_item(session, given, bar, find(bar->items, wanted, session, *key)));
}

enum class place { before, first, last };

std::uint32_t insert(COB_THIS* session, std::uint32_t count, kind which, place where) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_long(session, -1);
    arguments given(session, count);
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
    if (!made || given.has_null()) return answer_long(session, given, -1);
    gui::ribbon::items& to = bar->items;
    return answer_long(session, given,
                       where == place::before  ? to.insert_before(before, parent, *made)
                       : where == place::first ? to.insert_first(parent, *made)
                                               : to.insert_last(parent, *made));
}

// Changes an item, of any kind if `wanted` is empty. The handle comes first or is in the item's object.
std::uint32_t set(COB_THIS* session, std::uint32_t count, std::optional<kind> wanted) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    const std::int32_t named = count > 1 ? given.long_number() : 0;
    const value_record* const told = given.value();  // may be of any type
    const std::optional<item> made =
        told && holds_object(*told) ? item_of(session, told->pointer<OB_OBJECT>()) : std::nullopt;
    if (given.has_null() || !made || (wanted && made->kind != *wanted)) return answer(session, given, -1);
    return answer(session, given, bar->items.set(count > 1 ? named : made->handle, *made) ? 1 : -1);
}

std::uint32_t remove(COB_THIS* session, std::uint32_t count, std::optional<kind> wanted) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    const std::int32_t handle = given.long_number();
    const bool is_there = !wanted || bar->items.find(handle, *wanted);
    return answer(session, given, !given.has_null() && is_there && bar->items.remove(handle) ? 1 : -1);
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
    const shared_bar bar = bar_of(session);
    if (!bar || count != numbers + 1) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    std::array<std::int32_t, numbers> told;
    for (std::int32_t& each : told) each = given.long_number();
    if (given.has_null()) return answer(session, given, -1);
    return answer(session, given, give_item(session, given, bar, find(bar->items, told)));
}

std::uint32_t give_count(COB_THIS* session, std::size_t found) {
    return sysfunc::give_long(session, static_cast<std::int32_t>(found));
}

std::uint32_t choose(COB_THIS* session, std::uint32_t count, bool by_position) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    const std::int32_t told = given.long_number();
    if (given.has_null()) return answer(session, given, -1);
    const int category = by_position ? at(bar->items.categories(), told) : told;
    return answer(session, given,
                  bar->items.find(category, kind::category) && bar->choose(category) ? 1 : -1);
}

}  // namespace

#define OV_ITEM(name, which)                                                                         \
    OV_EXPORT std::uint32_t fnRibbonBarGet##name(COB_THIS* session, std::uint32_t count) {           \
        return get(session, count, kind::which);                                                     \
    }                                                                                                \
    OV_EXPORT std::uint32_t fnRibbonBarInsert##name(COB_THIS* session, std::uint32_t count) {        \
        return insert(session, count, kind::which, place::before);                                   \
    }                                                                                                \
    OV_EXPORT std::uint32_t fnRibbonBarInsert##name##First(COB_THIS* session, std::uint32_t count) { \
        return insert(session, count, kind::which, place::first);                                    \
    }                                                                                                \
    OV_EXPORT std::uint32_t fnRibbonBarInsert##name##Last(COB_THIS* session, std::uint32_t count) {  \
        return insert(session, count, kind::which, place::last);                                     \
    }                                                                                                \
    OV_EXPORT std::uint32_t fnRibbonBarSet##name(COB_THIS* session, std::uint32_t count) {           \
        return set(session, count, kind::which);                                                     \
    }                                                                                                \
    OV_EXPORT std::uint32_t fnRibbonBarDelete##name(COB_THIS* session, std::uint32_t count) {        \
        return remove(session, count, kind::which);                                                  \
    }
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

OV_EXPORT std::uint32_t fnRibbonBarSetItem(COB_THIS* session, std::uint32_t count) {
    return set(session, count, {});
}
OV_EXPORT std::uint32_t fnRibbonBarDeleteItem(COB_THIS* session, std::uint32_t count) {
    return remove(session, count, {});
}

OV_EXPORT std::uint32_t fnRibbonBarGetItem(COB_THIS* session, std::uint32_t count) {
    return get_by<1>(session, count, [](const auto&, const auto& told) { return told[0]; });
}
OV_EXPORT std::uint32_t fnRibbonBarGetItemParent(COB_THIS* session, std::uint32_t count) {
    return get_by<1>(session, count, [](const auto& in, const auto& told) { return in.parent_of(told[0]); });
}
OV_EXPORT std::uint32_t fnRibbonBarGetChildItemByIndex(COB_THIS* session, std::uint32_t count) {
    return get_by<2>(session, count,
                     [](const auto& in, const auto& told) { return at(in.in(told[0]), told[1]); });
}
OV_EXPORT std::uint32_t fnRibbonBarGetCategoryByIndex(COB_THIS* session, std::uint32_t count) {
    return get_by<1>(session, count,
                     [](const auto& in, const auto& told) { return at(in.categories(), told[0]); });
}
OV_EXPORT std::uint32_t fnRibbonBarGetTabButtonByIndex(COB_THIS* session, std::uint32_t count) {
    return get_by<1>(session, count,
                     [](const auto& in, const auto& told) { return at(in.tab_buttons(), told[0]); });
}
OV_EXPORT std::uint32_t fnRibbonBarGetActiveCategory(COB_THIS* session, std::uint32_t count) {
    return get_by<0>(session, count, [](const auto& in, const auto&) { return in.active(); });
}
OV_EXPORT std::uint32_t fnRibbonBarGetApplicationButton(COB_THIS* session, std::uint32_t count) {
    return get_by<0>(session, count, [](const auto& in, const auto&) { return in.application_button(); });
}

OV_EXPORT std::uint32_t fnRibbonBarGetItemByTag(COB_THIS* session, std::uint32_t count) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    const std::u16string tag(given.text());
    if (given.has_null()) return answer(session, given, -1);
    const sysfunc::variable to = given.reference();
    const item* const found = bar->items.find(bar->items.find_tag(tag, kind_held_by(session, to)));
    return answer(session, given, found && give(session, to, item(*found)) ? 1 : -1);
}

OV_EXPORT std::uint32_t fnRibbonBarGetChildItemCount(COB_THIS* session, std::uint32_t count) {
    const shared_bar bar = bar_of(session);
    if (!bar || count != 1) return sysfunc::give_long(session, -1);
    arguments given(session, count);
    const std::int32_t handle = given.long_number();
    const bool is_there = bar->items.find(handle) != nullptr;
    return answer_long(session, given, is_there ? static_cast<int>(bar->items.in(handle).size()) : -1);
}
OV_EXPORT std::uint32_t fnRibbonBarGetCategoryCount(COB_THIS* session, std::uint32_t) {
    const shared_bar bar = bar_of(session);
    return bar ? give_count(session, bar->items.categories().size()) : sysfunc::give_long(session, -1);
}
OV_EXPORT std::uint32_t fnRibbonBarGetTabButtonCount(COB_THIS* session, std::uint32_t) {
    const shared_bar bar = bar_of(session);
    return bar ? give_count(session, bar->items.tab_buttons().size()) : sysfunc::give_long(session, -1);
}
OV_EXPORT std::uint32_t fnRibbonBarGetCategoryIndex(COB_THIS* session, std::uint32_t count) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_long(session, -1);
    arguments given(session, count);
    const std::int32_t handle = given.long_number();
    const std::vector<int>& all = bar->items.categories();
    const auto found = std::ranges::find(all, handle);
    return answer_long(session, given, found == all.end() ? -1 : static_cast<int>(found - all.begin()) + 1);
}

OV_EXPORT std::uint32_t fnRibbonBarSetActiveCategory(COB_THIS* session, std::uint32_t count) {
    return choose(session, count, false);
}
OV_EXPORT std::uint32_t fnRibbonBarSetActiveCategoryByIndex(COB_THIS* session, std::uint32_t count) {
    return choose(session, count, true);
}

OV_EXPORT std::uint32_t fnRibbonBarSetApplicationButton(COB_THIS* session, std::uint32_t count) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    const auto made = item_of(session, given.object(), kind::application_button);
    return answer(session, given, made && bar->items.set_application_button(*made) ? 1 : -1);
}
OV_EXPORT std::uint32_t fnRibbonBarRemoveApplicationButton(COB_THIS* session, std::uint32_t) {
    const shared_bar bar = bar_of(session);
    return sysfunc::give_success(session, bar && bar->items.remove(bar->items.application_button()));
}

// Stores a button's menu in the object that the variable holds.
OV_EXPORT std::uint32_t fnRibbonBarGetMenuByButtonHandle(COB_THIS* session, std::uint32_t count) {
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    const item* const button = bar->items.find(given.long_number());
    if (given.has_null()) return answer(session, given, -1);
    OB_OBJECT* const menu = record_in(session, given.reference(), system_type::ribbonmenu::id);
    if (!menu || !button || button->menu.empty()) return answer(session, given, -1);
    object_fields(session, menu).set_text(system_type::ribbonmenu::field::menu, button->menu);
    return answer(session, given, 1);
}
OV_EXPORT std::uint32_t fnRibbonBarGetApplicationMenuByButtonHandle(COB_THIS* session, std::uint32_t count) {
    using field = system_type::ribbonapplicationmenu::field;
    const shared_bar bar = bar_of(session);
    if (!bar) return sysfunc::give_int(session, -1);
    arguments given(session, count);
    const item* const button = bar->items.find(given.long_number(), kind::application_button);
    if (given.has_null()) return answer(session, given, -1);
    OB_OBJECT* const menu = record_in(session, given.reference(), system_type::ribbonapplicationmenu::id);
    if (!menu || !button) return answer(session, given, -1);
    object_fields(session, menu).set_text(field::masteritems, button->master_items);
    object_fields(session, menu).set_text(field::recentitems, button->recent_items);
    object_fields(session, menu).set_text(field::recenttitle, button->recent_title);
    return answer(session, given, 1);
}
