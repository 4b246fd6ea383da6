// Which types a way out of the session carries, such as messages to other programs.
//
// One walk over arrays and structures serves all ways, and each names only its leaves. Who serves asks before
// a routine runs, whose work would count though the caller hears of a failure, and so do the writers of
// descriptions. What only a value tells, such as what an any holds, is found when it is written.
#pragma once

#include "objmgr/calls.h"
#include "objmgr/crossing.h"
#include "objmgr/fields.h"

namespace objmgr {

class carrier {
  public:
    // One of them is any, for whatever it may hold.
    virtual bool carries(std::uint16_t simple_type) const = 0;
    // Of a class that is no enumeration: whether its values go as their fields, which are looked at then.
    virtual bool copies(COB_THIS* session, ob_class_hndl declared) const {
        return obIsClassAutoinstantiate(session, declared);
    }
    // Whether values say of which type they are.
    virtual bool tells_types() const { return true; }
    // Of all others: whether there are objects that go, of the class or a descendant.
    virtual bool carries_objects(COB_THIS* session, ob_class_hndl declared) const = 0;

  protected:
    ~carrier() = default;
};

std::u16string parameter_name(const ob_group* group, const ob_prototype_argument& parameter);
// The class that a declaration in the group means.
ob_class_hndl class_declared(COB_THIS* session, const ob_group* group, std::uint16_t type);
declared_place place_of_field(COB_THIS* session, const ob_field_info& field);
// What such a place may have in it that is not carried, as it is declared: "datastore", "longlong weight" for
// a field of a structure. Empty when everything is.
std::u16string find_not_carried(COB_THIS* session, const carrier& way, const declared_place& place);
// The same for all that a call of the routine gives back, as a sentence for the caller.
std::u16string why_not_answered(COB_THIS* session, const carrier& way, ob_group* group,
                                const ob_prototype& prototype);

}  // namespace objmgr
