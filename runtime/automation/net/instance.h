// Objects of .NET that scripts hold.
//
// A `dotnetobject` has an `instance` as its native part. An object that .NET returns becomes an `oleobject`
// that is connected to an `instance`: its members are called by name, as those of components.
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

// Wraps an object of .NET, which ends with the last reference. Components can use it until the session ends.
com::reference<instance> hold(COB_THIS* session, dotnet::runtime& home, dotnet::reference object);
// What a script's object stands for; null when that is no object of .NET.
com::reference<instance> instance_in(COB_THIS* session, OB_OBJECT* object);
// Lets a dotnetobject stand for an object of .NET that a component gives. False for any other object.
bool connect_again(COB_THIS* session, OB_OBJECT* object, const com::reference<IDispatch>& given);

}  // namespace automation::net
