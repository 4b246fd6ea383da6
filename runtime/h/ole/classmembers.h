// The members of classes, as lines for the class browser, and the text that scripts write for each.
#pragma once

#include <string>
#include <vector>

#include "automation/outcomes.h"
#include "com/classes.h"
#include "com/typeinfo.h"
#include "gui/window.h"

struct COB_THIS;

namespace ole {

struct shown_member {
    std::u16string line;    // as in "long Add(long a, REF string b)"
    std::u16string script;  // as in "OLEObject.Add(a, b)"
    std::u16string name = {};
    std::vector<shown_member> below = {};  // the values that a property can have, such as "enum 1 -- round"
};
struct class_members {
    std::vector<shown_member> properties, events, functions;
};

// How `shown_member::script` begins: "OLECustomControl", or "OLECustomControl.object" for the object in a
// control.
std::u16string_view word_for(com::class_kind kind);
std::u16string object_word_for(com::class_kind kind);

// `kind` says how each `shown_member::script` begins. A class without a type library is described by a new
// object of it, which then ends.
class_members members_of(const CLSID& id, com::class_kind kind);

class_members members_of(IUnknown& object, com::class_kind kind);
// Declares the object's events in a class of the session, so that its scripts can handle them. Returns false
// when one can't be declared.
[[nodiscard]] bool declare_events(COB_THIS* session, std::uint32_t class_handle, IUnknown& object);

// Loads the type library that the registry names for a class.
automation::outcome find_library(const CLSID& id, com::reference<ITypeLib>& library);

// Shows a dialog with the members of the class of that name, or with all classes.
void browse_classes(HWND owner, const std::u16string& name);
// Shows only this class, which need not be registered, with the members of the object.
void browse_class(HWND owner, const com::class_entry& its_class, const com::reference<IUnknown>& object);

}  // namespace ole
