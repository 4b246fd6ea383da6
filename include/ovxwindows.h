// What extensions with windows may call: a window of their own, and painting. The runtime exports it all.
//
// CreateControl makes the window. It lies in the given parent and ends with it, or before the object that it
// stands for. When its procedure crashes, the message has no answer and the program goes on.
//
// Places and sizes are in pixels, colours 0x00BBGGRR, texts UTF-16 whatever the library has elsewhere. All
// calls belong to the thread of the session.
#pragma once

#include <cstdint>

#include "export.h"

using OVWindow = void*;   // as CreateControl gets and answers it
using OVPainter = void*;  // the device context that OVX_DrawVisualObject gets
using OVColour = std::uint32_t;
inline constexpr OVColour ov_no_colour = 0xFFFFFFFF;

// The messages that most windows answer. With those of the pointer, the lower half of lparam is x and the
// next one y. WM_CREATE comes first, WM_NCDESTROY last.
enum : std::uint32_t {
    ov_message_created = 0x0001,  // -1 refuses
    ov_message_sized = 0x0005,
    ov_message_focus_comes = 0x0007,
    ov_message_focus_goes = 0x0008,
    ov_message_paint = 0x000F,
    ov_message_gone = 0x0082,
    ov_message_key = 0x0100,     // wparam: which
    ov_message_letter = 0x0102,  // wparam: UTF-16
    ov_message_command = 0x0111,
    ov_message_pointer_moves = 0x0200,
    ov_message_button_down = 0x0201,
    ov_message_button_up = 0x0202
};

// The first of 25 events, ovm_uonexternal01, that GetEventID may answer when its window has told something.
inline constexpr std::int32_t ov_event_external01 = 582;

// The owner is what the window was made with. What it does not answer itself goes to ovx_default_answer.
using OVWindowProcedure = std::intptr_t (*)(void* owner, OVWindow window, std::uint32_t message,
                                            std::uintptr_t wparam, std::intptr_t lparam);

// Null when there is none. The rest are the arguments of CreateControl.
OV_EXPORT OVWindow ovx_create_window(OVWindowProcedure procedure, void* owner, std::uint32_t extended_style,
                                     const char16_t* text, std::uint32_t style, std::int32_t x,
                                     std::int32_t y, std::int32_t width, std::int32_t height,
                                     OVWindow parent);
OV_EXPORT std::intptr_t ovx_default_answer(OVWindow window, std::uint32_t message, std::uintptr_t wparam,
                                           std::intptr_t lparam);
// Tells the program that something has happened in the window. GetEventID is asked which event that is: it
// gets ov_message_command with the code in the third and fourth byte of wparam. Codes 25 to 28 are taken.
OV_EXPORT void ovx_tell(OVWindow window, std::uint16_t code);
OV_EXPORT void ovx_get_size(OVWindow window, std::int32_t* width, std::int32_t* height);
OV_EXPORT void ovx_take_focus(OVWindow window);
// Its paint message comes when the program has nothing else to do.
OV_EXPORT void ovx_repaint(OVWindow window);

// While the window answers its paint message.
OV_EXPORT OVPainter ovx_painter_of(OVWindow window);
OV_EXPORT void ovx_draw_line(OVPainter on, std::int32_t from_x, std::int32_t from_y, std::int32_t to_x,
                             std::int32_t to_y, OVColour colour, std::int32_t thickness);
// ov_no_colour leaves out the border or what is inside.
OV_EXPORT void ovx_draw_rectangle(OVPainter on, std::int32_t x, std::int32_t y, std::int32_t width,
                                  std::int32_t height, OVColour border, OVColour inside);
// One line in the middle of the area, in the usual font. Too long a text ends with dots.
OV_EXPORT void ovx_draw_text(OVPainter on, std::int32_t x, std::int32_t y, std::int32_t width,
                             std::int32_t height, const char16_t* text, OVColour colour);
