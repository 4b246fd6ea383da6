// Lets components call objects of scripts, in this program or over D-Bus.
//
// Components see only public members (reflect/publicmembers.h). Calls, type information and the bus use the
// same description, whose ids stand for the members. An object belongs to its session's thread and is called
// there. After each call the thread has its former session again, and the caller gets an exception that no
// script has handled.
#pragma once

#include <span>

#include "com/com.h"
#include "objmgr/objects.h"

// Tells a component when it enters and leaves a transaction.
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

// Returns the component for an object, null for a structure. It stays the same as long as any program holds
// it, so that two can be compared, and it holds `keeper`, such as the owner of the session.
com::reference<IDispatch> callable_for(COB_THIS* session, OB_OBJECT* object, IUnknown* keeper = nullptr);
// Returns the session's object behind a component; null for others, and when the object has ended.
OB_OBJECT* object_behind(COB_THIS* session, IUnknown& component);
// Returns the session of a component's object; null for others, and when the session has ended.
COB_THIS* session_behind(IUnknown& component);
// Tells that the next call comes from a script: decimals in results of type any then stay decimals, which
// other callers get as doubles.
void expect_script(IUnknown& component);

// If several functions share a name, returns the id of the one that a script's direct call with these
// arguments would run; otherwise `id`.
DISPID function_meant(COB_THIS* session, IUnknown& component, DISPID id,
                      std::span<const value_record* const> arguments);

}  // namespace comserver
