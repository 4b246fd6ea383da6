// What stands behind a dotnetobject (sysfunc/nativepart.h).
#pragma once

#include "instance.h"
#include "systemtypes/ole.h"

namespace automation::net {

struct object_part {
    com::reference<instance> held;    // none until an assembly has made it
    std::u16string class_name, file;  // for a debugger
};
inline constexpr std::uint32_t object_field = system_type::dotnetobject::field::bridge;
// Null for objects of other classes.
object_part* part_in(COB_THIS* session, OB_OBJECT* object);

}  // namespace automation::net
