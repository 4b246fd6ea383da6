// Objects of .NET that scripts hold.
//
// A `dotnetobject` has one as its native part. What .NET gives is an `oleobject`, which is connected to one:
// to components it is an object as theirs are, whose members are called by name.
#pragma once

#include "com/com.h"
#include "dotnet/dotnet.h"
#include "objmgr/objects.h"

namespace automation::net {

class instance : public IDispatch {
  public:
    using parent = IDispatch;
    static constexpr IID id{0x6E0C31B4, 0x52D7, 0x4A8F, {0x9B, 0x1E, 0xC4, 0x07, 0x3D, 0xF8, 0x60, 0x25}};

    virtual dotnet::runtime& home() const = 0;
    virtual dotnet::reference object() const = 0;

  protected:
    ~instance() = default;
};

// Its last holder releases the object. Components can use it as long as there is the session.
com::reference<instance> hold(COB_THIS* session, dotnet::runtime& home, dotnet::reference object);
// Null for objects that stand for none.
com::reference<instance> instance_in(COB_THIS* session, OB_OBJECT* object);
// Lets a dotnetobject stand for what a component gives. False for other objects, and what is none of .NET.
bool connect_again(COB_THIS* session, OB_OBJECT* object, const com::reference<IDispatch>& given);

}  // namespace automation::net
