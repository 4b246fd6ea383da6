// What launchers and development environments ask of the windows and menus of a session. They must call these
// functions on the session's thread. Questions about a window or control that doesn't exist give 0.
#pragma once

#include "objmgr/rtdata.h"
#include "values/value.h"

OV_EXPORT OB_OBJECT* FN_GetApplicationObInst(COB_THIS* session);
// Makes this window the owner of the windows that the session opens from now on.
OV_EXPORT FN_RTDATA* FN_RunSetHelperWindow(COB_THIS* session, HWND window);

// Whether the session shows an object in this window.
OV_EXPORT std::uint32_t FN_RtHandle(COB_THIS* session, HWND window);
// The number of a window's menu. The menu holds its shortcuts, so both functions return the same number.
OV_EXPORT std::uintptr_t FN_RtWndMenu(HWND window);
OV_EXPORT std::uintptr_t FN_RtWndAccel(HWND window);
// Returns the session for 0 and 1, its FN_RTDATA for 2, and the window's FN_CTLDATA for 3 and 4.
OV_EXPORT void* FN_RtWndProp(HWND window, std::uint32_t selector);

// An event that a host fires for an object. The record and its texts lie in the session's heap, and
// fnHandleTriggerEventMsg frees them.
struct FN_EVENT_CALL {
    COB_THIS* session;
    OB_OBJECT* object;
    std::uint32_t value;  // the event's number for scripts; used when `name` is null
    char16_t* name;
    std::uint16_t unused;
    std::uint32_t flags;
    std::uintptr_t wparam;
    std::intptr_t lparam;
};
// With event_has_text, `lparam` is the text's address.
inline constexpr std::uint32_t event_has_parameters = 1, event_has_text = 2;
// Returns an event_status: event_ran also when the session is suspended.
OV_EXPORT std::uint32_t fnHandleTriggerEventMsg(FN_EVENT_CALL* call);
// Posts the value to the window that is or holds the object, or else to the active one. This wakes the loop
// that runs the requests posted to the session.
OV_EXPORT std::uint32_t FN_PostedRoutine(COB_THIS* session, OB_OBJECT* object, std::intptr_t value);

#pragma pack(push, 2)
struct FN_SHOWN_OBJECT {
    std::uint16_t unused;
    const char16_t* name;  // of the object's class
    std::uint16_t unused_too;
    std::uint16_t system_class;
    value_record value;  // of the global variable with that name
    std::byte rest[88];
};
#pragma pack(pop)
static_assert(sizeof(FN_SHOWN_OBJECT) == 114 && offsetof(FN_SHOWN_OBJECT, value) == 14);

// List the open windows, or their menus, that a global variable refers to. The caller frees the list.
OV_EXPORT FN_SHOWN_OBJECT* FN_RtWndInfo(COB_THIS* session, std::uint32_t* count);
OV_EXPORT FN_SHOWN_OBJECT* FN_RtMenuInfo(COB_THIS* session, std::uint32_t* count);

// Applies all fields of a control's object to the control again.
OV_EXPORT void FN_CtlRecreate(COB_THIS* session, HWND control);
OV_EXPORT HWND GR_GetHandle(COB_THIS* session, OB_OBJECT* control);
OV_EXPORT std::uint32_t GR_IsGridlet(COB_THIS* session, OB_OBJECT* control);

// Keeps a number for the whole process, which hosts can read again. The runtime itself doesn't use it.
OV_EXPORT std::uint32_t fnSetOVorLYFlag(std::uint32_t flag);
OV_EXPORT std::uint32_t fnGetOVorLYFlag();
