// Objects of other components for native libraries: what the script class oleobject is made of.
//
// A dispatcher is the client of one such object, and belongs to the thread that made it. Functions answer 0
// when they are done. Otherwise the lower half is the code that scripts get, -9 for a general failure, and
// the upper half the status that tells more; both are signed. Without a dispatcher that is -4072.
#pragma once

#include <cstdint>

#include "export.h"

class IDispatch;
class OB_OBJECT;
struct COB_THIS;
struct ob_array;
struct value_record;
struct win_window_handle;
namespace automation {
class dispatcher;
}

// Texts that are null or empty are not given.
struct ole_connect_request {
    const char16_t *class_name, *file, *server;
};
// The result of a call is that of the running system function.
struct ole_call_request {
    COB_THIS* session;
    const char16_t* name;
    std::int16_t count;
    ob_array* arguments;
    std::uint32_t class_handle;  // of the object that calls
};
struct ole_property_request {
    COB_THIS* session;
    const value_record* value;  // to be assigned
    const char16_t* name;
    std::int16_t count;
    const std::int32_t* subscripts;
    std::uint32_t class_handle;
};
struct ole_members_request {
    win_window_handle* box;
    std::uint32_t is_drop_down;
    std::uint32_t kind;  // 0: functions, 2: what can be read, 7: all
};

// Each needs its OVROI_DispatcherDestroy.
OV_EXPORT_RESULT std::uint32_t OVROI_DispatcherCreate(automation::dispatcher** created);
OV_EXPORT std::uint32_t OVROI_DispatcherDestroy(automation::dispatcher* dispatcher);
// Answers how many still hold it.
OV_EXPORT std::uint32_t OVROI_DispatcherRelease(automation::dispatcher* dispatcher);
// A new oleobject with the same connection.
OV_EXPORT std::uint32_t OVROI_DispatcherCreateObInst(automation::dispatcher* source, COB_THIS* session,
                                                     OB_OBJECT** object);
OV_EXPORT std::uint32_t OVROI_DispatcherDisconnect(automation::dispatcher* dispatcher,
                                                   std::uint32_t not_of_control);
OV_EXPORT std::uint32_t OVROI_DispatcherClear(automation::dispatcher* dispatcher);  // never that of a control
OV_EXPORT std::uint32_t OVROI_DispatcherGetInterface(automation::dispatcher* dispatcher, IDispatch** lent);

// To an object that the caller has.
OV_EXPORT std::uint32_t OVROI_DispatcherAssign(automation::dispatcher* dispatcher, IDispatch* interface);
OV_EXPORT std::uint32_t OVROI_DispatcherOpenNew(automation::dispatcher* dispatcher,
                                                const char16_t* class_name);
OV_EXPORT std::uint32_t OVROI_DispatcherOpen(automation::dispatcher* dispatcher,
                                             const ole_connect_request* request);
OV_EXPORT std::uint32_t OVROI_DispatcherOpenNewRemote(automation::dispatcher* dispatcher,
                                                      const ole_connect_request* request);
OV_EXPORT std::uint32_t OVROI_DispatcherOpenRemote(automation::dispatcher* dispatcher,
                                                   const ole_connect_request* request);

OV_EXPORT std::uint32_t OVROI_DispatcherCallMethod(automation::dispatcher* dispatcher,
                                                   const ole_call_request* request);
OV_EXPORT std::uint32_t OVROI_DispatcherGetProperty(automation::dispatcher* dispatcher,
                                                    const ole_property_request* request);
OV_EXPORT std::uint32_t OVROI_DispatcherSetProperty(automation::dispatcher* dispatcher,
                                                    const ole_property_request* request);

// Fill a list box with the members of the object, or with the names of all classes.
OV_EXPORT std::uint32_t OVROI_DispatcherListBox(automation::dispatcher* dispatcher,
                                                const ole_members_request* request);
OV_EXPORT std::uint32_t OVROI_DispatcherClassNameListBox(win_window_handle* box, std::uint32_t is_drop_down);
