// The names that members of a class have for others.
#pragma once

#include <string>

#include "objmgr/calls.h"

namespace appserver {

// Operations whose names end so tell which of their values are null.
inline constexpr std::string_view tells_nulls = "__N";

// A signature as a part of a name: "BCa.b[2,3]" becomes "BCa__Cb__2_3__".
std::string mangled(std::u16string_view signature);
// With its signature, as clients of this system always call it: a class may have several of one name.
std::string operation_name(const ob_called_routine& routine);
std::string operation_name(const ob_called_routine& routine, std::u16string_view signature);
std::string plain_operation_name(const ob_called_routine& routine);
// The name that a proxy's function has at the other end; empty for the usual one.
std::string alias_of(const ob_called_routine& routine);
// Whether an argument by reference only brings something back.
bool is_out(const ob_called_routine& routine, const ob_prototype_argument& argument);

}  // namespace appserver
