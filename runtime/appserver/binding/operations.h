// The names by which clients call the members of a class.
#pragma once

#include <string>

#include "objmgr/calls.h"

namespace appserver {

// The ending of operations that also send which of their values are null (nullflags.h).
inline constexpr std::string_view tells_nulls = "__N";

// A signature as a part of a name: "BCa.b[2,3]" becomes "BCa__Cb__2_3__".
std::string mangled(std::u16string_view signature);
// The name with the signature, which this system's clients always use: several functions may have one name.
std::string operation_name(const ob_called_routine& routine);
std::string operation_name(const ob_called_routine& routine, std::u16string_view signature);
std::string plain_operation_name(const ob_called_routine& routine);
// The name that a proxy's function has at the other end; empty for the usual one.
std::string alias_of(const ob_called_routine& routine);
// Whether an argument by reference only returns a value, as "out" does in IDL.
bool is_out(const ob_called_routine& routine, const ob_prototype_argument& argument);

}  // namespace appserver
