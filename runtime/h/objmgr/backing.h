// Connects the objects of a system class with the subsystem that shows them, links them to a database or
// keeps other data for them. The class text (runtime/classes/*.txt) names a function, and the subsystem
// defines it:
//
//     class pipeline 16538 < nonvisualobject
//       backing pipelines
//
//     const object_backing& backing::pipelines() { ... }
//
// So a new kind of object needs nothing but its own folder and its class. An object has the backings of its
// ancestor classes, too; the nearest class's is called first. Objects of other sessions have none.
#pragma once

#include "objmgr/objects.h"

class object_backing {
  public:
    // Called before a script's value is stored in a field. Returns false after a runtime error.
    virtual bool can_assign(COB_THIS*, OB_OBJECT*, std::uint32_t) const { return true; }
    // Called when a field has its new value, or one item of an array field has.
    virtual void assigned(COB_THIS*, OB_OBJECT*, std::uint32_t) const {}
    virtual void item_assigned(COB_THIS*, OB_OBJECT*, std::uint32_t) const {}
    // Returns what the script function String() gives for the object, as a new cell, or null.
    virtual char16_t* text(COB_THIS*, OB_OBJECT*) const { return nullptr; }
    // For an open class (openclasses.h): does the work of the class's function `invokemethod` on operands,
    // which stay the caller's, instead of an array. Returns 0 after a runtime error. own_call() may be null.
    using member_call = std::uint32_t(COB_THIS* session, const char16_t* name,
                                      std::span<expr_stack_slot> operands);
    virtual member_call* own_call() const { return nullptr; }
    // Called when the object ends: after its destructor, while it still has its fields.
    virtual void ends(COB_THIS*, OB_OBJECT*) const {}

  protected:
    ~object_backing() = default;
};

// The backings of a system class, by its id; none for all other ids (runtime/subsystems.cpp).
std::span<const backing_function> backings_of(std::uint16_t class_id);

// Native code calls these after it has written to a field for a script. Both return 1.
OV_EXPORT std::uint32_t FN_FieldUpdate(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                       std::uint32_t item);
OV_EXPORT std::uint32_t FN_FieldItemUpdate(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                           std::uint32_t item);

namespace objmgr {

bool can_assign(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
void tell_end(COB_THIS* session, OB_OBJECT* object);
char16_t* text_behind(COB_THIS* session, OB_OBJECT* object);

}  // namespace objmgr
