// Classes whose members are looked up when a program runs, since other programs or libraries have them. Their
// class texts (runtime/classes/*.txt) say `open`, and what a script writes becomes a call of one of five
// functions:
//
//     o.name            getproperty("name")
//     o.name = 5        setproperty("name", 5)
//     o.name[2]         getpropertyitem("name", 1, {2})
//     o.name[2] = 5     setpropertyitem("name", 1, {2}, 5)
//     o.name(a, b)      invokemethod("name", 2, {a, b})
//
// A call goes by name, like one with `dynamic`, and the engine finds that the class has no such function. So
// an item of the array is a reference packet where the script gave a variable. A call that stands as a
// statement has `asstatement` as its last argument.
#pragma once

#include <algorithm>

#include "objmgr/backing.h"
#include "objmgr/calls.h"
#include "objmgr/linker.h"
#include "systemtypes.h"

// Null for other classes.
inline const open_class* find_open_class(COB_THIS* session, ob_class_hndl handle) {
    const ob_class_id id = ob_get_system_class(session, handle);
    const auto* found = std::ranges::find(open_classes, id, &open_class::id);
    return found == std::end(open_classes) ? nullptr : found;
}

namespace objmgr {

// Returns the class's function for all such calls (backing.h), null when it has none or a descendant has a
// script in place of `invokemethod`. Callers may remember it for the class.
object_backing::member_call* find_open_call(COB_THIS* session, const OB_RUNTIME_CLASS& its_class);
bool run_open_call(COB_THIS* session, object_backing::member_call& call, OB_OBJECT* object,
                   const named_operands& called);

}  // namespace objmgr
