// Items of ribbon bars as scripts have them: objects of the classes ribbonlargebuttonitem and its kin, whose
// fields are called as the items' properties are. Menus and lists are texts in them.
#pragma once

#include "gui/ribbon.h"
#include "objmgr/objects.h"
#include "sysfunc/objectfields.h"

namespace ribbon {

using gui::ribbon::item;
using gui::ribbon::kind;
using gui::ribbon::menu_item;
using sysfunc::object_fields;

// Nothing for an object of another class.
std::optional<item> item_of(COB_THIS* session, OB_OBJECT* record);
std::optional<item> item_of(COB_THIS* session, OB_OBJECT* record, kind wanted);
std::optional<menu_item> menu_item_of(COB_THIS* session, OB_OBJECT* record);

// The one kind that a variable is declared for; nothing when it takes others, too.
std::optional<kind> kind_held_by(COB_THIS* session, const sysfunc::variable& held);

// The object that the variable holds, or a new one when it holds none of the class. False when it can't hold
// such an object; then it keeps what it has.
bool give(COB_THIS* session, const sysfunc::variable& to, const item& given);
// Only into an object that is there.
bool give(COB_THIS* session, const sysfunc::variable& to, const menu_item& given);

// What the variable holds, when it is an object of that system class.
OB_OBJECT* record_in(COB_THIS* session, const sysfunc::variable& held, std::uint16_t class_id);

}  // namespace ribbon
