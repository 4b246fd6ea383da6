// What stands behind the objects of a system class: the subsystem that shows them, connects them to a
// database or keeps something else for them. The class text names a function, and the subsystem defines it:
//
//     class pipeline 16538 < nonvisualobject
//       backing pipelines
//
//     const object_backing& backing::pipelines() { ... }
//
// So a new kind of object needs nothing but its own folder and its class. Objects have the backings of all
// their ancestors, too; that of the nearest one is told first. Objects of other sessions and processes have
// none.
#pragma once

#include "objmgr/objects.h"

class object_backing {
  public:
    // Asked before a script's value is stored in a field. False after a runtime error.
    virtual bool can_assign(COB_THIS*, OB_OBJECT*, std::uint32_t) const { return true; }
    // The field has its new value; or one item of it has, if it is an array.
    virtual void assigned(COB_THIS*, OB_OBJECT*, std::uint32_t) const {}
    virtual void item_assigned(COB_THIS*, OB_OBJECT*, std::uint32_t) const {}
    // What String() gives for the object, as a new cell; null for nothing.
    virtual char16_t* text(COB_THIS*, OB_OBJECT*) const { return nullptr; }
    // Of an open class (openclasses.h): does the same as its function `invokemethod`, without an array. The
    // operands are lent. 0 after a runtime error; null where there is no such way.
    using member_call = std::uint32_t(COB_THIS* session, const char16_t* name,
                                      std::span<expr_stack_slot> operands);
    virtual member_call* own_call() const { return nullptr; }
    // The object ends. Its destructor has run, and it still has its fields.
    virtual void ends(COB_THIS*, OB_OBJECT*) const {}

  protected:
    ~object_backing() = default;
};

// The backings of a system class, by its id; none for all other ids (runtime/subsystems.cpp).
std::span<const backing_function> backings_of(std::uint16_t class_id);

// Native code that writes to a field in a script's stead calls these afterwards. Both answer 1.
OV_EXPORT std::uint32_t FN_FieldUpdate(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                       std::uint32_t item);
OV_EXPORT std::uint32_t FN_FieldItemUpdate(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                           std::uint32_t item);

namespace objmgr {

bool can_assign(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
void tell_end(COB_THIS* session, OB_OBJECT* object);
char16_t* text_behind(COB_THIS* session, OB_OBJECT* object);

}  // namespace objmgr
