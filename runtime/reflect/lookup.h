// Finds types, classes and functions by name.
//
// A class that is nested in another one has that one's name and a "`" in front.
#pragma once

#include "definition.h"
#include "places.h"

namespace reflection {

// Return a type for which is_none() is true when there is none of that name.
described_type find_class_type(COB_THIS* runtime, const char16_t* name);
described_type find_type(COB_THIS* runtime, const char16_t* name);

// These give null when there is nothing of the name, or the session is closed.
slots::counted<OVIClassDef> find_class_definition(OVSession* session, const char16_t* name);
slots::counted<OVITypeDef> find_type_definition(OVSession* session, const char16_t* name);
// The definition of a global function.
slots::counted<OVIScriptDef> find_script_definition(OVSession* session, const char16_t* name);

}  // namespace reflection
