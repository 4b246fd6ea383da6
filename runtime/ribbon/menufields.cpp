// Script functions for the menus of ribbon buttons and for the lists of combo boxes.
#include "bars.h"
#include "objmgr/backing.h"
#include "records.h"
#include "systemtypes/ribbon.h"

using namespace ribbon;
using gui::ribbon::list_text;
using sysfunc::arguments;

namespace {

using namespace system_type;
using application_menu = ribbonapplicationmenu::field;
using application_button = ribbonapplicationbuttonitem::field;
using combo_box = ribboncomboboxitem::field;

// Ties a field number of a button's class to the matching number of a menu's class. One table
// serves both directions: get_menu copies from of_button to of_menu, and set_menu copies the other
// way round.
struct field_pair {
    std::uint32_t of_button, of_menu;
};
// One pair is enough for large, small and tab buttons, because the assertion below keeps their
// field numbers equal.
constexpr field_pair button_menu[]{{ribbonlargebuttonitem::field::menu, ribbonmenu::field::menu}};
// The order matters: get_menu judges its result by the first pair, so the master items have to
// stay in front of the recent items and their title.
constexpr field_pair whole_application_menu[]{
    {application_button::masteritems, application_menu::masteritems},
    {application_button::recentitems, application_menu::recentitems},
    {application_button::recenttitle, application_menu::recenttitle}};
// button_menu is written with the large button's number but is also used for small and tab
// buttons. If the menu field of one of them moved, the copies would touch a wrong field, so the
// build stops instead.
static_assert(int{ribbonlargebuttonitem::field::menu} == int{ribbonsmallbuttonitem::field::menu} &&
              int{ribbonlargebuttonitem::field::menu} == int{ribbontabbuttonitem::field::menu});

// Copies a button's menu to a menu object. Returns to the script whether the menu's text can be read.
std::uint32_t get_menu(COB_THIS* session, std::uint32_t count, std::span<const field_pair> fields,
                       std::uint16_t menu_class) {
    arguments given(session, count);
    // The script's variable must already hold an object of menu_class. record_in yields null for
    // an object of another class, and none is created here, so both cases end in a null result.
    OB_OBJECT *const button = session->current_object, *const menu =
                                                           record_in(session, given.reference(), menu_class);
    if (!button || !menu) return sysfunc::give_null(session, type_int);
    for (const field_pair& each : fields)
        object_fields(session, menu)
            .set_text(each.of_menu, object_fields(session, button).text(each.of_button));
    // The texts have been copied by now, so a false result doesn't mean that the menu object is
    // unchanged. Just the first pair's text is parsed: for an application button that is
    // masteritems, and an unreadable list of recent items doesn't show in the result.
    return sysfunc::give_success(
        session, gui::ribbon::menu_text().read(object_fields(session, button).text(fields[0].of_button)));
}

// The reverse of get_menu. The texts are copied without being parsed, so success means that both
// objects were there and says nothing about whether the menu's text can be read.
std::uint32_t set_menu(COB_THIS* session, std::uint32_t count, std::span<const field_pair> fields) {
    arguments given(session, count);
    OB_OBJECT *const button = session->current_object, *const menu = given.object();
    if (!button || !menu) return sysfunc::give_null(session, type_int);
    for (const field_pair& each : fields)
        object_fields(session, button)
            .set_text(each.of_button, object_fields(session, menu).text(each.of_menu));
    return sysfunc::give_success(session, true);
}

// Changes the list of a combo box's object, and that of the ribbon bar's item that is connected with it.
template <class Change>
std::uint32_t change_list(COB_THIS* session, arguments& given, const Change& change) {
    // The callers have taken their values out of `given` before this point and captured them in
    // `change`; here it is just asked for nulls. A null argument therefore ends the call before a
    // list is touched.
    if (given.has_null() || !session->current_object) return sysfunc::give_null(session, type_int);
    OB_OBJECT* const record = session->current_object;
    // `change` works on a parsed copy and returns a negative number when it fails. It can run
    // twice, here and on the bar's list below, so it must not take arguments from `given` itself.
    list_text list;
    const int result =
        list.read(object_fields(session, record).text(combo_box::listitems)) ? change(list) : -1;
    // Nothing has been stored yet, so after a failure both the object and the bar keep their
    // lists.
    if (result < 0) return sysfunc::give_int(session, -1);
    object_fields(session, record).set_text(combo_box::listitems, list.text());
    // Handle 0 means that the object isn't connected with an item; then the change ends with the
    // object's own field.
    const int handle = ob_get_int_field(session, record, combo_box::boxhandle);
    if (gui::ribbon::items* const items = handle ? items_with(session, handle) : nullptr)
        if (const item* const shown = items->find(handle, kind::combo_box)) {
            // The change is repeated on the item's own list instead of copying the object's list
            // over it, so rows that just the bar has survive. The item is copied first because
            // find gives read access only, and set takes the whole item. If this second change
            // fails, the object keeps its new list and the script still gets the first result.
            item changed = *shown;
            list_text its;
            if (its.read(changed.list_items) && change(its) >= 0) {
                changed.list_items = its.text();
                items->set(handle, changed);
            }
        }
    return sysfunc::give_int(session, static_cast<std::int16_t>(result));
}

// The list of the current object; empty when there is no object or its text can't be read.
struct current_list : list_text {
    // Parses the field anew for each construction. It is a copy for reading: a change to it
    // wouldn't reach the object, which is why functions that alter the list go through
    // change_list.
    explicit current_list(COB_THIS* session) {
        if (session->current_object)
            (void)read(object_fields(session, session->current_object).text(combo_box::listitems));
    }
};

const struct : object_backing {
    // When a script connects an object with an item, the object's rows are added to the item's list, and the
    // object gets the whole list.
    void assigned(COB_THIS* session, OB_OBJECT* record, std::uint32_t field) const override {
        // Fields other than boxhandle yield 0 and so end at the check below, among them listitems,
        // which this method writes itself. The handle is read back from the object, so the new
        // value has to be in the field by the time of this call.
        const int handle = field == combo_box::boxhandle ? ob_get_int_field(session, record, field) : 0;
        gui::ribbon::items* const items = handle ? items_with(session, handle) : nullptr;
        const item* const shown = items ? items->find(handle, kind::combo_box) : nullptr;
        list_text own, its;
        // Both lists must be readable before either is changed; otherwise the object and the item
        // keep what they have.
        if (!shown || !own.read(object_fields(session, record).text(combo_box::listitems)) ||
            !its.read(shown->list_items))
            return;
        // Positions start at 1, and the loop ends at the first position without a row. With A and
        // B in the bar and C in the object, the joined list is A, B, C: the item's rows keep their
        // positions and the object's rows move behind them.
        for (int position = 1; const auto row = own.at(position); ++position) its.append(*row);
        item changed = *shown;
        changed.list_items = its.text();
        // The object gets the joined list only after the bar has accepted it, so a refused change
        // doesn't leave them with different results.
        if (items->set(handle, changed))
            object_fields(session, record).set_text(combo_box::listitems, changed.list_items);
    }
} tied_lists;

}  // namespace

namespace backing {

// The object has static storage and no data members of its own, so the reference can be kept and
// shared between sessions.
const object_backing& ribbon_lists() { return tied_lists; }

}  // namespace backing

// The arguments after the function's name are its last parameters. Large, small and tab buttons
// share one table and expect a ribbonmenu; the application button copies three fields and expects
// a ribbonapplicationmenu.
OV_SYSTEM_FUNCTION(fnRibbonLargeButtonItemGetMenu, get_menu, button_menu, ribbonmenu::id)
OV_SYSTEM_FUNCTION(fnRibbonSmallButtonItemGetMenu, get_menu, button_menu, ribbonmenu::id)
OV_SYSTEM_FUNCTION(fnRibbonTabButtonItemGetMenu, get_menu, button_menu, ribbonmenu::id)
OV_SYSTEM_FUNCTION(fnRibbonApplicationButtonItemGetMenu, get_menu, whole_application_menu,
                   ribbonapplicationmenu::id)
OV_SYSTEM_FUNCTION(fnRibbonLargeButtonItemSetMenu, set_menu, button_menu)
OV_SYSTEM_FUNCTION(fnRibbonSmallButtonItemSetMenu, set_menu, button_menu)
OV_SYSTEM_FUNCTION(fnRibbonTabButtonItemSetMenu, set_menu, button_menu)
OV_SYSTEM_FUNCTION(fnRibbonApplicationButtonItemSetMenu, set_menu, whole_application_menu)

OV_EXPORT std::uint32_t fnRibbonApplicationMenuClearRecentItems(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const menu = session->current_object;
    if (menu) object_fields(session, menu).set_text(application_menu::recentitems, {});
    // Without a current object the result is false, not null as in the two title functions below.
    // The title of the recent items is kept.
    return sysfunc::give_success(session, menu);
}
OV_EXPORT std::uint32_t fnRibbonApplicationMenuGetRecentTitle(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    OB_OBJECT* const menu = session->current_object;
    if (!menu) return sysfunc::give_null(session, type_int);
    // The title goes into the variable that the script passed by reference; the return value just
    // reports success.
    given.reference().set_text(object_fields(session, menu).text(application_menu::recenttitle));
    return sysfunc::give_success(session, true);
}
OV_EXPORT std::uint32_t fnRibbonApplicationMenuSetRecentTitle(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string title(given.text());
    OB_OBJECT* const menu = session->current_object;
    // A null title gives a null result and leaves the old title in place.
    if (!menu || given.has_null()) return sysfunc::give_null(session, type_int);
    object_fields(session, menu).set_text(application_menu::recenttitle, title);
    return sysfunc::give_success(session, true);
}

OV_EXPORT std::uint32_t fnRibbonComboBoxItemAddItem(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    // The number is -1 when the script leaves it out. The braces matter: they guarantee evaluation
    // from left to right, so the text is taken before has_more is asked about the next argument.
    const list_text::row row{std::u16string(given.text()), given.has_more() ? given.int_number() : -1};
    return change_list(session, given, [&](list_text& list) { return list.append(row); });
}
OV_EXPORT std::uint32_t fnRibbonComboBoxItemInsertItem(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    // The optional number stands between the text and the position, so the count decides how the
    // second argument is read. With ("a", 3) the row gets -1 and the position is 3; with ("a", 7,
    // 3) the row gets 7 and the position is 3.
    const list_text::row row{std::u16string(given.text()), count > 2 ? given.int_number() : -1};
    const std::int16_t position = given.int_number();
    return change_list(session, given, [&](list_text& list) { return list.insert(position, row); });
}
OV_EXPORT std::uint32_t fnRibbonComboBoxItemDeleteItem(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::int16_t position = given.int_number();
    return change_list(session, given, [&](list_text& list) { return list.remove(position); });
}

OV_EXPORT std::uint32_t fnRibbonComboBoxItemFindItem(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string letters(given.text());
    const std::int16_t after = given.int_number();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    // Without a current object an empty list is searched, so a null result comes from a null
    // argument alone.
    return sysfunc::give_int(session, static_cast<std::int16_t>(current_list(session).find(letters, after)));
}
// Position 0 removes the selection; the text in the box stays.
OV_EXPORT std::uint32_t fnRibbonComboBoxItemSelectItem(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::int16_t position = given.int_number();
    OB_OBJECT* const record = session->current_object;
    if (given.has_null() || !record) return sysfunc::give_null(session, type_int);
    const auto row = current_list(session).at(position);
    // A position without a row is refused before the selection is touched, except 0, which is let
    // through to clear it. With three rows, 3 is selected, 4 gives -1 and 0 removes the selection.
    if (position && !row) return sysfunc::give_int(session, -1);
    ob_set_int_field(session, record, combo_box::selectedposition, position);
    // The row's text is copied into the box's text only if the box can be edited. For position 0
    // there is no row to copy.
    if (row && ob_get_int_field(session, record, combo_box::allowedit))
        object_fields(session, record).set_text(combo_box::text, row->text);
    return sysfunc::give_int(session, position);
}
OV_EXPORT std::uint32_t fnRibbonComboBoxItemSelectedIndex(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const record = session->current_object;
    if (!record) return sysfunc::give_null(session, type_int);
    return sysfunc::give_int(session, ob_get_int_field(session, record, combo_box::selectedposition));
}
OV_EXPORT std::uint32_t fnRibbonComboBoxItemText(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::int16_t position = given.int_number();
    if (given.has_null()) return sysfunc::give_null(session, type_string);
    const auto row = current_list(session).at(position);
    // A position without a row gives an empty string; null is kept for a null argument.
    return sysfunc::give_text(session, row ? row->text : std::u16string());
}
OV_EXPORT std::uint32_t fnRibbonComboBoxItemTotalItems(COB_THIS* session, std::uint32_t) {
    // Without a current object this gives 0, not null, because current_list is then empty.
    return sysfunc::give_int(session, static_cast<std::int16_t>(current_list(session).count()));
}
OV_EXPORT std::uint32_t fnRibbonComboBoxItemSetBoxPictureList(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string names(given.text());
    OB_OBJECT* const record = session->current_object;
    if (given.has_null() || !record) return sysfunc::give_null(session, type_int);
    // The names are stored as one text, without being split or checked, and GetBoxPictureList
    // returns that same text.
    object_fields(session, record).set_text(combo_box::boxpicturelist, names);
    return sysfunc::give_success(session, true);
}
OV_EXPORT std::uint32_t fnRibbonComboBoxItemGetBoxPictureList(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const record = session->current_object;
    if (!record) return sysfunc::give_null(session, type_string);
    return sysfunc::give_text(session, object_fields(session, record).text(combo_box::boxpicturelist));
}

// Spin boxes have these functions, but no list.
#define OV_NOTHING(name)                                             \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t) { \
        ot_no_return_val(session);                                   \
        return 1;                                                    \
    }
// These take no arguments from the call and change nothing; the script gets no value back.
OV_NOTHING(fnRibbonSpinItemAddItem)
OV_NOTHING(fnRibbonSpinItemDeleteItem)
OV_NOTHING(fnRibbonSpinItemInsertItem)
OV_NOTHING(fnRibbonSpinItemTotalItems)
