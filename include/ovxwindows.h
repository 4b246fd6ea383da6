// Functions for extensions with windows: making a window, and painting. The runtime exports them.
//
// Call ovx_create_window in CreateControl. The window ends with its parent, or else just before the object
// that has made it. When its procedure crashes, the message gets no answer and the program goes on.
//
// Positions and sizes are in pixels, colours 0x00BBGGRR, and texts always UTF-16, also in libraries with
// 8-bit texts. Call all functions on the thread of the session.
#pragma once

#include <cstdint>

#include "export.h"

using OVWindow = void*;   // the window handles of CreateControl
using OVPainter = void*;  // the device context that OVX_DrawVisualObject gets
using OVColour = std::uint32_t;
inline constexpr OVColour ov_no_colour = 0xFFFFFFFF;

// The messages that most windows handle. For those of the pointer, the lower 16 bits of lparam are x and the
// next 16 y. ov_message_created comes first, ov_message_gone last.
enum : std::uint32_t {
    ov_message_created = 0x0001,  // the result -1 refuses the window
    ov_message_sized = 0x0005,
    ov_message_focus_comes = 0x0007,
    ov_message_focus_goes = 0x0008,
    ov_message_paint = 0x000F,
    ov_message_gone = 0x0082,
    ov_message_key = 0x0100,     // wparam: the key
    ov_message_letter = 0x0102,  // wparam: a UTF-16 unit
    ov_message_command = 0x0111,
    ov_message_pointer_moves = 0x0200,
    ov_message_button_down = 0x0201,
    ov_message_button_up = 0x0202
};

// The first of 25 events, ovm_uonexternal01, that GetEventID may return for a message of ovx_tell.
inline constexpr std::int32_t ov_event_external01 = 582;

// `owner` is the argument of ovx_create_window. Return ovx_default_answer for messages you don't handle.
using OVWindowProcedure = std::intptr_t (*)(void* owner, OVWindow window, std::uint32_t message,
                                            std::uintptr_t wparam, std::intptr_t lparam);

// Returns null on failure. The arguments after `owner` are those of CreateControl.
OV_EXPORT OVWindow ovx_create_window(OVWindowProcedure procedure, void* owner, std::uint32_t extended_style,
                                     const char16_t* text, std::uint32_t style, std::int32_t x,
                                     std::int32_t y, std::int32_t width, std::int32_t height,
                                     OVWindow parent);
OV_EXPORT std::intptr_t ovx_default_answer(OVWindow window, std::uint32_t message, std::uintptr_t wparam,
                                           std::intptr_t lparam);
// Tells the program that something has happened in the window. GetEventID is then called to find the event:
// it gets ov_message_command, with the code in the third and fourth byte of wparam. Codes 25 to 28 are taken.
OV_EXPORT void ovx_tell(OVWindow window, std::uint16_t code);
OV_EXPORT void ovx_get_size(OVWindow window, std::int32_t* width, std::int32_t* height);
OV_EXPORT void ovx_take_focus(OVWindow window);
// The window gets its paint message when the program has nothing else to do.
OV_EXPORT void ovx_repaint(OVWindow window);

// Returns a painter for the window; only while it handles ov_message_paint.
OV_EXPORT OVPainter ovx_painter_of(OVWindow window);
OV_EXPORT void ovx_draw_line(OVPainter on, std::int32_t from_x, std::int32_t from_y, std::int32_t to_x,
                             std::int32_t to_y, OVColour colour, std::int32_t thickness);
// ov_no_colour leaves out the border, or leaves the inside as it is.
OV_EXPORT void ovx_draw_rectangle(OVPainter on, std::int32_t x, std::int32_t y, std::int32_t width,
                                  std::int32_t height, OVColour border, OVColour inside);
// Draws one line in the middle of the area, in the usual font. A text that is too long ends with dots.
OV_EXPORT void ovx_draw_text(OVPainter on, std::int32_t x, std::int32_t y, std::int32_t width,
                             std::int32_t height, const char16_t* text, OVColour colour);
