// What classes have for scripts: lines to read, and how scripts write it.
#pragma once

#include <string>
#include <vector>

#include "com/classes.h"
#include "gui/window.h"

struct COB_THIS;

namespace ole {

struct shown_member {
    std::u16string line;    // as in "long Add(long a, REF string b)"
    std::u16string script;  // as in "OLEObject.Add(a, b)"
    std::u16string name = {};
};
struct class_members {
    std::vector<shown_member> properties, events, functions;
};

// The kind tells how scripts reach the object. A class without a type library is asked through an object of
// its own, which ends at once.
class_members members_of(const CLSID& id, com::class_kind kind);

class_members members_of(IUnknown& object, com::class_kind kind);
// Its events as those of a class of the session, whose scripts then hear of them. False when one can't be.
[[nodiscard]] bool declare_events(COB_THIS* session, std::uint32_t class_handle, IUnknown& object);

// A dialog with the members of all classes, which begins with the class of that name.
void browse_classes(HWND owner, const std::u16string& name);

}  // namespace ole
