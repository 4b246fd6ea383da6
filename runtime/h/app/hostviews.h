// What launchers and development environments ask of the windows and menus of a session. The session's thread
// calls them. What doesn't exist answers 0.
#pragma once

#include "objmgr/rtdata.h"
#include "values/value.h"

OV_EXPORT OB_OBJECT* FN_GetApplicationObInst(COB_THIS* session);
// Windows that the session opens belong to this one from now on.
OV_EXPORT FN_RTDATA* FN_RunSetHelperWindow(COB_THIS* session, HWND window);

// Whether the session shows an object in this window.
OV_EXPORT std::uint32_t FN_RtHandle(COB_THIS* session, HWND window);
// The number of a window's menu. Its shortcuts are in it, so the same number stands for them.
OV_EXPORT std::uintptr_t FN_RtWndMenu(HWND window);
OV_EXPORT std::uintptr_t FN_RtWndAccel(HWND window);
// 0 and 1 the session, 2 its FN_RTDATA, 3 and 4 the record of what the window shows.
OV_EXPORT void* FN_RtWndProp(HWND window, std::uint32_t selector);

// An event that a host lets an object have. Record and texts lie in the session's heap; the call frees them.
struct FN_EVENT_CALL {
    COB_THIS* session;
    OB_OBJECT* object;
    std::uint32_t value;  // as scripts name events by number; counts without a name
    char16_t* name;
    std::uint16_t unused;
    std::uint32_t flags;
    std::uintptr_t wparam;
    std::intptr_t lparam;
};
inline constexpr std::uint32_t event_has_parameters = 1, event_has_text = 2;  // lparam leads to it
// 0 when the event ran, or nothing runs now.
OV_EXPORT std::uint32_t fnHandleTriggerEventMsg(FN_EVENT_CALL* call);
// Wakes the loop that runs what is posted to the object's session. The window of the object gets the value.
OV_EXPORT std::uint32_t FN_PostedRoutine(COB_THIS* session, OB_OBJECT* object, std::intptr_t value);

#pragma pack(push, 2)
struct FN_SHOWN_OBJECT {
    std::uint16_t unused;
    const char16_t* name;  // of its class
    std::uint16_t unused_too;
    std::uint16_t system_class;
    value_record value;  // of the global variable of that name
    std::byte rest[88];
};
#pragma pack(pop)
static_assert(sizeof(FN_SHOWN_OBJECT) == 114 && offsetof(FN_SHOWN_OBJECT, value) == 14);

// The open windows, or their menus, that stand in a global variable. The caller frees the list in the
// session's heap.
OV_EXPORT FN_SHOWN_OBJECT* FN_RtWndInfo(COB_THIS* session, std::uint32_t* count);
OV_EXPORT FN_SHOWN_OBJECT* FN_RtMenuInfo(COB_THIS* session, std::uint32_t* count);

OV_EXPORT HWND GR_GetHandle(COB_THIS* session, OB_OBJECT* control);
OV_EXPORT std::uint32_t GR_IsGridlet(COB_THIS* session, OB_OBJECT* control);

// For the whole process. Nothing here depends on it.
OV_EXPORT std::uint32_t fnSetOVorLYFlag(std::uint32_t flag);
OV_EXPORT std::uint32_t fnGetOVorLYFlag();
