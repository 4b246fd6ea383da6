// What classes have for scripts: lines to read, and how scripts write it.
#pragma once

#include <string>
#include <vector>

#include "com/classes.h"
#include "gui/window.h"

namespace ole {

struct shown_member {
    std::u16string line;    // as in "long Add(long a, REF string b)"
    std::u16string script;  // as in "OLEObject.Add(a, b)"
};
struct class_members {
    std::vector<shown_member> properties, events, functions;
};

// The kind tells how scripts reach the object. A class without a type library is asked through an object of
// its own, which ends at once.
class_members members_of(const CLSID& id, com::class_kind kind);

// A dialog with the members of all classes, which begins with the class of that name.
void browse_classes(HWND owner, const std::u16string& name);

}  // namespace ole
