// System events by name, and what each of them takes. The class texts declare them.
#pragma once

#include <cstdint>
#include <span>

#include "export.h"

// The names of events are in lower case.
inline constexpr std::uint32_t no_system_event = 0xFFFFFFFF;
OV_EXPORT std::uint32_t FN_SysEvtSrch(const char16_t* name);
OV_EXPORT const char16_t* FN_SysEvtName(std::uint32_t token);
// Returns the number of tokens, from 0 on. FN_SysEvtNameSorted has fewer rows: reserved tokens have no name.
OV_EXPORT std::uint32_t FN_SysEvtCount();
OV_EXPORT const char16_t* FN_SysEvtNameSorted(std::uint32_t row);
// Gets one argument of an event, from 0; the flag 1 says that it is passed by reference. With -1 gets the
// number of arguments and the type of the result. Returns 0 when there is no such event or argument.
OV_EXPORT std::uint32_t FN_LookupEventDecl(std::uint32_t token, std::uint32_t* count, std::uint16_t* type,
                                           std::uint32_t* flags, const char16_t** name,
                                           std::int32_t argument);

// Where the value of an event's argument comes from: the parameters of the message, w and l, or a function
// that is asked. Its declared type tells how much of a parameter counts.
enum class argument_source : std::uint8_t {
    given,  // by the code that fires the event
    w,
    l,
    low_w,
    high_w,
    low_l,
    high_l,
    x_l,       // the lower half of l, in pixels; scripts get units
    y_l,       // the upper half of l, likewise
    keys,      // 1 while Shift is down, 2 while Ctrl is
    text_l,    // the text at l. By reference it is written back as far as there is room
    buffer_w,  // as text_l, with room for w letters
    // The rectangle at l. By reference it is written back.
    rectangle_left,
    rectangle_top,
    rectangle_right,
    rectangle_bottom,
    // The WINDOWPOS at l.
    position_behind,
    position_x,
    position_y,
    position_width,
    position_height,
    position_flags,
    dragged,  // the object that is being dragged
    chosen,   // the selected item of the control, from 1, or -1
    pointed,  // the control's item under the pointer
    told,     // what the control tells with its notification
};
struct event_argument {
    std::uint16_t type;
    bool by_reference;
    const char16_t* name;
    argument_source source;
};
std::span<const event_argument> arguments_of_event(std::uint16_t token);
