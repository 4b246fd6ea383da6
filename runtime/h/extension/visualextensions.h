// Extensions that show a window of their own: what stands behind an object of theirs makes the window and
// tells which event a message is. A crash gives no window and no event.
#pragma once

#include "objmgr/session.h"
#include "win/types.h"

namespace extension {
// What an extension has made for the object; null for all other objects.
void* visual_part_of(OB_OBJECT* object);
// The window class that it wants.
std::u16string window_class_of(void* extension);
}  // namespace extension
OV_EXPORT HWND ObHvppCreateControl(void* extension, std::uint32_t extended_style, const char16_t* text,
                                   std::uint32_t style, std::int32_t x, std::int32_t y, std::int32_t width,
                                   std::int32_t height, HWND parent, HMODULE module);
// The token of the event in the lower half; -1 for none.
OV_EXPORT std::int32_t ObHvppGetEventID(void* extension, HWND window, std::uint32_t message,
                                        std::uintptr_t wparam, std::intptr_t lparam);
// Lets the library of the class draw an object without its window. All that follows the class goes to it as
// it is.
OV_EXPORT void DrawHvppObject(COB_THIS* session, void* device_context, std::int32_t x, std::int32_t y,
                              std::int32_t width, std::int32_t height, std::uint16_t group_id,
                              std::uint16_t class_id, std::uint64_t first, std::uint64_t second,
                              std::uint32_t last, std::uint32_t flag, std::uint32_t other_flag,
                              std::uint32_t more);
