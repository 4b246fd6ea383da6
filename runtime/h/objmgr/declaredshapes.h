// How a caller has declared the structures and enumerations of a call.
//
// They travel as their fields and numbers, and the other program may have others under the same names. So the
// caller tells what his look like, and whoever serves compares them before the routine runs:
//
//     point x:2 y:2;tone low=0 high=1;
//
// Behind a field stands its type, if the values do not tell it themselves. Older callers tell nothing.
#pragma once

#include "objmgr/carriedtypes.h"

namespace objmgr {

class declared_shapes {
  public:
    declared_shapes(COB_THIS* session, const carrier& way) : session_(session), way_(way) {}

    // With all that lies in it.
    void add(const declared_place& place);
    // Of what is declared as any, the type that the value has.
    void add(const declared_place& place, const value_record& value);
    // One that is read or written itself.
    void add_attribute(std::u16string_view name, const declared_place& place);
    // What the routine gives back.
    void add_answer(ob_group* group, const ob_prototype& prototype);
    const std::string& text() const { return text_; }

  private:
    void add_class(ob_class_hndl declared);

    COB_THIS* const session_;
    const carrier& way_;
    std::vector<ob_class_hndl> seen_;
    std::string text_;
};

// The first type that is declared otherwise here: a name that both know stands elsewhere, or a field has
// another type. Empty when all that is known here fits.
std::u16string find_other_shape(COB_THIS* session, const carrier& way, std::string_view told,
                                const declared_place* of_attribute = nullptr);
inline std::u16string declared_otherwise(const std::u16string& type) {
    return type + u" is declared otherwise at the other end";
}

}  // namespace objmgr
