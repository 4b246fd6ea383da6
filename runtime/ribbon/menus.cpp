// Script functions for the menus of ribbon bars, which objects store as texts.
#include "objmgr/attachments.h"
#include "records.h"
#include "systemtypes/ribbon.h"

using namespace ribbon;
using gui::ribbon::menu_text;
using sysfunc::arguments;

namespace {

using namespace system_type;

// Reads a menu. A text that is null or too short for an item is an empty menu.
bool read(std::u16string_view text, menu_text& menu) {
    // A text of two characters is replaced by an empty one, while three are passed on for parsing.
    // An empty text is still handed to menu.read instead of returning early, because change passes
    // in a menu that holds the previous edit and must be emptied.
    constexpr std::size_t shortest = 3;
    return menu.read(text.size() < shortest ? std::u16string_view() : text);
}

// The menu that was changed last. Scripts change a menu item by item, so it needn't be read again each time.
struct last_menu {
    // Attached to the session, so it outlives a single call. change still hands it the field's
    // current text each time, since the next call may concern another object or field. get and
    // give_count use a menu of their own and leave this one alone.
    menu_text menu;
};

// Identifies an item by its position, and by that of the item above it, if there is one.
struct item_place {
    int parent = menu_text::top, position = 0;
};
// `numbers` is how many numeric arguments there are, and has_position says whether the last of
// them is a position. A number beyond that is the parent and comes first: (4) means position 4 at
// the top level, (2, 4) means position 4 below item 2.
item_place read_place(arguments& given, std::uint32_t numbers, bool has_position) {
    item_place place;
    if (numbers > has_position) place.parent = given.long_number();
    if (has_position) place.position = given.long_number();
    return place;
}

// Says which field holds the menu and which type the script function returns. The type also
// decides the type of a null result, so it has to match the function's declaration.
struct edited_menu {
    std::uint32_t field;
    std::uint16_t result = type_long;
};

// Changes the menu in a field of the current object. A text that can't be read stays as it is.
template <class Change>
std::uint32_t change(COB_THIS* session, std::uint32_t count, edited_menu where, const Change& change) {
    arguments given(session, count);
    OB_OBJECT* const record = session->current_object;
    menu_text& menu = session->attached->get<last_menu>().menu;
    int result = -1;
    // The callback takes the arguments, so it runs before the null check below. It has to return
    // -1 for a null argument without touching the menu. The result also stays -1 when there is no
    // object or the text can't be read.
    if (record && read(object_fields(session, record).text(where.field), menu)) result = change(given, menu);
    if (given.has_null()) return sysfunc::give_null(session, where.result);
    // Zero counts as success too. After a negative result the field keeps its old text, whatever
    // the session's menu holds.
    if (result >= 0) object_fields(session, record).set_text(where.field, menu.text());
    return where.result == type_int ? sysfunc::give_int(session, static_cast<std::int16_t>(result))
                                    : sysfunc::give_long(session, result);
}

std::uint32_t add_separator(COB_THIS* session, std::uint32_t count, std::uint32_t field) {
    return change(session, count, {field}, [&](arguments& given, menu_text& menu) {
        // The parent is optional; without it the line is appended at the top level.
        const int parent = given.has_more() ? given.long_number() : int{menu_text::top};
        menu_item line;
        line.type = menu_item::separator;
        return given.has_null() ? -1 : menu.append(parent, line);
    });
}

std::uint32_t remove(COB_THIS* session, std::uint32_t count, std::uint32_t field) {
    return change(session, count, {field}, [&](arguments& given, menu_text& menu) {
        // The script passes nothing but numbers here, so the whole count goes to read_place: one
        // is a position, two are a parent and a position.
        const item_place place = read_place(given, count, true);
        return given.has_null() ? -1 : menu.remove(place.parent, place.position);
    });
}

// at_position takes an optional parent and a position. The other two take just an optional parent
// and work out the position themselves.
enum class insertion { at_position, first, last };

std::optional<menu_item> read_item(COB_THIS* session, arguments& given) {
    // The type of the next argument decides between the two forms. An argument that isn't a string
    // is taken as a menu item's object, and menu_item_of yields nothing if it is null or of
    // another class. Otherwise the remaining arguments are all taken as texts, in order.
    if (given.next_type() != type_string) return menu_item_of(session, given.object());
    std::vector<std::u16string> texts;
    while (given.has_more()) texts.emplace_back(given.text());
    return menu_item(texts);
}

std::uint32_t insert(COB_THIS* session, std::uint32_t count, std::uint32_t field, insertion how) {
    return change(session, count, {field}, [&](arguments& given, menu_text& menu) {
        // The numbers come first, followed by an item's object or by the texts for a new one.
        std::uint32_t numbers = 0;
        item_place place;
        // The number of texts varies, so the count can't tell how many numbers there are; the
        // types do. Each new number becomes the position and moves the previous one to the parent.
        // (5, "a") ends as top level and 5; (2, 5, "a") goes through top level and 2 to parent 2
        // and position 5.
        for (; given.has_more() && given.next_type() != type_string && !is_class_type(given.next_type());
             ++numbers)
            place = {numbers ? place.position : int{menu_text::top}, given.long_number()};
        const std::optional<menu_item> made = read_item(session, given);
        // This comes before the menu is altered, so a missing item or a null argument leaves it as
        // it was.
        if (!made || given.has_null()) return -1;
        if (how == insertion::at_position) return menu.insert(place.parent, place.position, *made);
        // For first and last a single number is the parent, but the loop above has put it in
        // place.position. With (2, "a") and three items below item 2, last inserts at position 4
        // and first at position 1.
        const int parent = numbers ? place.position : int{menu_text::top};
        return menu.insert(parent, how == insertion::first ? 1 : menu.count(parent) + 1, *made);
    });
}

std::uint32_t set(COB_THIS* session, std::uint32_t count, std::uint32_t field) {
    return change(session, count, {field, type_int}, [&](arguments& given, menu_text& menu) {
        // The last argument is the item's object, so it isn't counted among the numbers. Two
        // arguments mean a position and an object; three have the parent in front.
        const item_place place = read_place(given, count - 1, true);
        const std::optional<menu_item> made = menu_item_of(session, given.object());
        return made && !given.has_null() ? menu.set(place.parent, place.position, *made) : -1;
    });
}

std::uint32_t get(COB_THIS* session, std::uint32_t count, std::uint32_t field) {
    arguments given(session, count);
    const item_place place = read_place(given, count - 1, true);
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    menu_text menu;
    const bool is_read = read(object_fields(session, session->current_object).text(field), menu);
    const auto found = is_read ? menu.at(place.parent, place.position) : std::nullopt;
    // The item is written into the object that the script's variable already holds. The result is
    // false if the menu can't be read, there is no such item, or the variable holds no menu item.
    return sysfunc::give_success(session, found && give(session, given.reference(), *found));
}

std::uint32_t give_count(COB_THIS* session, std::uint32_t count, std::uint32_t field) {
    arguments given(session, count);
    const int parent = given.has_more() ? given.long_number() : int{menu_text::top};
    if (given.has_null()) return sysfunc::give_null(session, type_long);
    menu_text menu;
    const bool is_read = read(object_fields(session, session->current_object).text(field), menu);
    // A menu that can't be read counts as having no items. Null is returned for a null parent
    // only.
    return sysfunc::give_long(session, is_read ? menu.count(parent) : 0);
}

}  // namespace

// Defines three script functions that differ just in where the item goes. The name is pasted into
// the middle: MenuInsert gives fnRibbonMenuInsertItem, fnRibbonMenuInsertItemFirst and
// fnRibbonMenuInsertItemLast.
#define OV_MENU(name, field)                                                        \
    OV_SYSTEM_FUNCTION(fnRibbon##name##Item, insert, field, insertion::at_position) \
    OV_SYSTEM_FUNCTION(fnRibbon##name##ItemFirst, insert, field, insertion::first)  \
    OV_SYSTEM_FUNCTION(fnRibbon##name##ItemLast, insert, field, insertion::last)

OV_MENU(MenuInsert, ribbonmenu::field::menu)
OV_SYSTEM_FUNCTION(fnRibbonMenuAddSeparatorItem, add_separator, ribbonmenu::field::menu)
OV_SYSTEM_FUNCTION(fnRibbonMenuDeleteItem, remove, ribbonmenu::field::menu)
OV_SYSTEM_FUNCTION(fnRibbonMenuSetItem, set, ribbonmenu::field::menu)
OV_SYSTEM_FUNCTION(fnRibbonMenuGetItem, get, ribbonmenu::field::menu)
OV_SYSTEM_FUNCTION(fnRibbonMenuGetItemCount, give_count, ribbonmenu::field::menu)

using application_menu = ribbonapplicationmenu::field;

// Master items and recent items are separate menus in two fields of one object. The same functions
// handle both, and the field number passed here selects the menu.
OV_MENU(ApplicationMenuInsertMaster, application_menu::masteritems)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuAddMasterSeparatorItem, add_separator,
                   application_menu::masteritems)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuDeleteMasterItem, remove, application_menu::masteritems)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuSetMasterItem, set, application_menu::masteritems)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuGetMasterItem, get, application_menu::masteritems)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuGetMasterItemCount, give_count, application_menu::masteritems)

OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuInsertRecentItem, insert, application_menu::recentitems,
                   insertion::at_position)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuInsertRecentItemFirst, insert, application_menu::recentitems,
                   insertion::first)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuInsertRecentItemLast, insert, application_menu::recentitems,
                   insertion::last)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuDeleteRecentItem, remove, application_menu::recentitems)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuSetRecentItem, set, application_menu::recentitems)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuGetRecentItem, get, application_menu::recentitems)
OV_SYSTEM_FUNCTION(fnRibbonApplicationMenuGetRecentItemCount, give_count, application_menu::recentitems)
