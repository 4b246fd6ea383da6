// Objects of scripts as other components call them, in this program or over the bus.
//
// Only what is public is there (reflect/publicmembers.h). All that a component sees of an object, such as its
// type information and what the bus is told, comes from one description, whose numbers lead to the members.
// An object belongs to its session's thread and is called there. Each call ends with the session that the
// thread had before, and an exception that no script handles is the caller's.
#pragma once

#include <span>

#include "com/com.h"
#include "objmgr/objects.h"

// Components in a transaction are told when it begins and ends for them.
class IObjectControl : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x51372AEC, 0xCAE7, 0x11CF, {0xBE, 0x81, 0x00, 0xAA, 0x00, 0xA2, 0xFA, 0x25}};

    virtual HRESULT Activate() = 0;
    virtual void Deactivate() = 0;
    virtual std::int32_t CanBePooled() = 0;

  protected:
    ~IObjectControl() = default;
};

namespace comserver {

// What components call for the object: the same one as long as any of them holds it, so they can tell whether
// two are one. The keeper stays as long, such as the owner of the session. Null for a structure.
com::reference<IDispatch> callable_for(COB_THIS* session, OB_OBJECT* object, IUnknown* keeper = nullptr);
// The session's own object behind it; null for those of others, and when it has ended.
OB_OBJECT* object_behind(COB_THIS* session, IUnknown& component);
// Whose object it is, or was; null for those of others, and when the session has ended.
COB_THIS* session_behind(IUnknown& component);
// The next call of such an object comes from a script, so an any may bring whatever scripts know.
void expect_script(IUnknown& component);

// Of several functions with one name that which a script's direct call with these arguments would run. The
// number that was given for all others, and for members of other components.
DISPID function_meant(COB_THIS* session, IUnknown& component, DISPID id,
                      std::span<const value_record* const> arguments);

}  // namespace comserver
