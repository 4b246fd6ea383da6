// Items of ribbon bars as scripts have them: objects of classes such as ribbonlargebuttonitem, whose fields
// have the names of the items' properties. Menus and lists are texts in these fields.
#pragma once

#include "gui/ribbon.h"
#include "objmgr/objects.h"
#include "sysfunc/objectfields.h"

namespace ribbon {

using gui::ribbon::item;
using gui::ribbon::kind;
using gui::ribbon::menu_item;
using sysfunc::object_fields;

// These return nothing for an object of another class.
std::optional<item> item_of(COB_THIS* session, OB_OBJECT* record);
std::optional<item> item_of(COB_THIS* session, OB_OBJECT* record, kind wanted);
std::optional<menu_item> menu_item_of(COB_THIS* session, OB_OBJECT* record);

// Returns the only kind of item that the variable can hold; nothing when it can hold several.
std::optional<kind> kind_held_by(COB_THIS* session, const sysfunc::variable& held);

// Stores an item in the object that the variable holds, or in a new one if it holds none of this class.
// Returns false, and changes nothing, when the variable can't hold such an object.
bool give(COB_THIS* session, const sysfunc::variable& to, const item& given);
// Here the variable must hold an object already.
bool give(COB_THIS* session, const sysfunc::variable& to, const menu_item& given);

// Returns the object in the variable if it is of that system class, otherwise null.
OB_OBJECT* record_in(COB_THIS* session, const sysfunc::variable& held, std::uint16_t class_id);

}  // namespace ribbon
