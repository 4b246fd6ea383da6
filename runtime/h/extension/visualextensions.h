// Extensions that show a window of their own: their extension object makes the window and tells which event a
// message is. After a crash there is no window and no event.
#pragma once

#include "objmgr/session.h"
#include "win/types.h"

namespace extension {
// Returns the extension object of a visual object; null for all other objects.
void* visual_part_of(OB_OBJECT* object);
// Returns the name of the window class that the extension object wants.
std::u16string window_class_of(void* extension);
}  // namespace extension
OV_EXPORT HWND ObHvppCreateControl(void* extension, std::uint32_t extended_style, const char16_t* text,
                                   std::uint32_t style, std::int32_t x, std::int32_t y, std::int32_t width,
                                   std::int32_t height, HWND parent, HMODULE module);
// Returns the token of the message's event in the lower half; -1 when it is none.
OV_EXPORT std::int32_t ObHvppGetEventID(void* extension, HWND window, std::uint32_t message,
                                        std::uintptr_t wparam, std::intptr_t lparam);
// Lets the library of the class draw an object without its window. The arguments after class_id are passed on
// unchanged.
OV_EXPORT void DrawHvppObject(COB_THIS* session, void* device_context, std::int32_t x, std::int32_t y,
                              std::int32_t width, std::int32_t height, std::uint16_t group_id,
                              std::uint16_t class_id, std::uint64_t first, std::uint64_t second,
                              std::uint32_t last, std::uint32_t flag, std::uint32_t other_flag,
                              std::uint32_t more);
