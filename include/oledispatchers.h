// Objects of other components, for native libraries: what the script class `oleobject` is made of.
//
// A dispatcher is the connection to one such object, and belongs to the thread that made it. Functions return
// 0 on success. Otherwise the lower 16 bits are the code that scripts get, -9 for a general failure, and the
// upper 16 bits a status with the exact reason; both are signed. -4072 means a null dispatcher.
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

// A null or empty text means that it is not given.
struct ole_connect_request {
    const char16_t *class_name, *file, *server;
};
// A call of a method. Its result becomes that of the system function that is running.
struct ole_call_request {
    COB_THIS* session;
    const char16_t* name;
    std::int16_t count;
    ob_array* arguments;
    std::uint32_t class_handle;  // of the calling object
};
struct ole_property_request {
    COB_THIS* session;
    const value_record* value;  // the value to assign
    const char16_t* name;
    std::int16_t count;
    const std::int32_t* subscripts;
    std::uint32_t class_handle;
};
struct ole_members_request {
    win_window_handle* box;
    std::uint32_t is_drop_down;
    std::uint32_t kind;  // 0: functions, 2: readable properties, 7: all members
};

// Destroy each dispatcher with OVROI_DispatcherDestroy.
OV_EXPORT_RESULT std::uint32_t OVROI_DispatcherCreate(automation::dispatcher** created);
OV_EXPORT std::uint32_t OVROI_DispatcherDestroy(automation::dispatcher* dispatcher);
// Returns the number of references that are left.
OV_EXPORT std::uint32_t OVROI_DispatcherRelease(automation::dispatcher* dispatcher);
// Makes an `oleobject` with the same connection.
OV_EXPORT std::uint32_t OVROI_DispatcherCreateObInst(automation::dispatcher* source, COB_THIS* session,
                                                     OB_OBJECT** object);
OV_EXPORT std::uint32_t OVROI_DispatcherDisconnect(automation::dispatcher* dispatcher,
                                                   std::uint32_t not_of_control);
OV_EXPORT std::uint32_t OVROI_DispatcherClear(automation::dispatcher* dispatcher);  // refused for controls
OV_EXPORT std::uint32_t OVROI_DispatcherGetInterface(automation::dispatcher* dispatcher, IDispatch** lent);

// Connects to an object that the caller has.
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

// These fill a list box with the members of the object, or with the names of all classes.
OV_EXPORT std::uint32_t OVROI_DispatcherListBox(automation::dispatcher* dispatcher,
                                                const ole_members_request* request);
OV_EXPORT std::uint32_t OVROI_DispatcherClassNameListBox(win_window_handle* box, std::uint32_t is_drop_down);
