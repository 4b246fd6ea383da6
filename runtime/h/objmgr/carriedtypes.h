// Finds out which types can leave the session by a certain way, such as in messages to other programs.
//
// One function walks over arrays and structures for all ways; a way's `carrier` only judges the types in
// them. Servers ask before a routine runs, since its effects would stay although the caller gets an error.
// What an `any` holds is only known when it is written, and is checked then.
#pragma once

#include "objmgr/calls.h"
#include "objmgr/crossing.h"
#include "objmgr/fields.h"

namespace objmgr {

class carrier {
  public:
    // Whether values of a simple type are carried; type_any stands for whatever it may hold.
    virtual bool carries(std::uint16_t simple_type) const = 0;
    // Whether objects of a class that is no enumeration travel as copies of their fields, each checked, too.
    virtual bool copies(COB_THIS* session, ob_class_hndl declared) const {
        return obIsClassAutoinstantiate(session, declared);
    }
    // Whether written values contain their type.
    virtual bool tells_types() const { return true; }
    // Whether any objects of the class or a descendant are carried. Asked when copies() is false.
    virtual bool carries_objects(COB_THIS* session, ob_class_hndl declared) const = 0;

  protected:
    ~carrier() = default;
};

std::u16string parameter_name(const ob_group* group, const ob_prototype_argument& parameter);
// Returns the class that `type` means in a declaration of the group.
ob_class_hndl class_declared(COB_THIS* session, const ob_group* group, std::uint16_t type);
declared_place place_of_field(COB_THIS* session, const ob_field_info& field);
// Returns the declaration of what can't be carried in the place: "datastore", or "longlong weight" for a
// field of a structure. Empty when everything can.
std::u16string find_not_carried(COB_THIS* session, const carrier& way, const declared_place& place);
// Returns why the routine's result or an argument by reference can't be carried, as a sentence, or nothing.
std::u16string why_not_answered(COB_THIS* session, const carrier& way, ob_group* group,
                                const ob_prototype& prototype);

}  // namespace objmgr
