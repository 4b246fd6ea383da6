// What classes have for scripts: lines to read, and how scripts write it.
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
    std::vector<shown_member> below = {};  // the values that a property can have, as in "enum 1 -- round"
};
struct class_members {
    std::vector<shown_member> properties, events, functions;
};

// How scripts begin to write it: "OLECustomControl", and "OLECustomControl.object" for what it holds.
std::u16string_view word_for(com::class_kind kind);
std::u16string object_word_for(com::class_kind kind);

// The kind tells how scripts reach the object. A class without a type library is asked through an object of
// its own, which ends at once.
class_members members_of(const CLSID& id, com::class_kind kind);

class_members members_of(IUnknown& object, com::class_kind kind);
// Declares the object's events as those of a class of the session, whose scripts then hear of them. False
// when one can't be.
[[nodiscard]] bool declare_events(COB_THIS* session, std::uint32_t class_handle, IUnknown& object);

// The type library that the registry names for a class.
automation::outcome find_library(const CLSID& id, com::reference<ITypeLib>& library);

// A dialog with all classes and their members, or with the class of that name alone.
void browse_classes(HWND owner, const std::u16string& name);
// With this class alone, which need not be registered: its members are those of the object.
void browse_class(HWND owner, const com::class_entry& its_class, const com::reference<IUnknown>& object);

}  // namespace ole
