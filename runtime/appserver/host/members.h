// The members that clients may use: public functions and events, and public variables as attributes.
//
// Quillon clients name a function with its signature. When no other function of the class has its name, the
// name alone is enough, except for "remove", which ends the instance.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "objmgr/calls.h"
#include "objmgr/fields.h"
#include "objmgr/objects.h"
#include "objmgr/prototypes.h"

namespace appserver {

inline constexpr std::string_view ending_operation = "remove";

struct member {
    enum kinds { routine, read, write } kind;
    std::uint16_t number;      // slot, or field
    bool tells_nulls = false;  // the operation has null flags (nullflags.h)
};

// Returns the classes of a program that are components: those that descend from `nonvisualobject` and from no
// other system class, except for classes that functions declare to throw.
std::map<ob_class_hndl, std::u16string> hosted_classes(COB_THIS* session);

// Returns the routines that clients may call, by slot.
std::map<std::uint16_t, ob_called_routine> public_routines(COB_THIS* session,
                                                           const OB_RUNTIME_CLASS& its_class);
// Calls `use` for each field that does not come from a system class, whether public or not.
void each_own_field(COB_THIS* session, const OB_RUNTIME_CLASS& its_class,
                    const std::function<void(std::uint16_t number, const ob_field_info& field)>& use);
inline bool is_for_others(const ob_field_info& field) {
    return field.access == access_public && !(field.flags & field_is_indirect);
}

class component_members {
  public:
    component_members(COB_THIS* session, const OB_RUNTIME_CLASS& its_class);
    std::optional<member> find(std::string_view operation) const;

  private:
    void add_routines(COB_THIS* session, const OB_RUNTIME_CLASS& its_class);
    void add_fields(COB_THIS* session, const OB_RUNTIME_CLASS& its_class);

    std::map<std::string, member, std::less<>> all_;
};

}  // namespace appserver
