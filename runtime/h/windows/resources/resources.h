// What programs name: pictures, pointers, icons, colours and fonts.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/picture.h"
#include "gui/programcolours.h"
#include "objmgr/session.h"
#include "win/types.h"

// Stock names end with "!", others are files. Null for what can't be found or read. Whoever
// holds a picture keeps it for all who ask for it meanwhile.
std::shared_ptr<const draw::picture> FN_ResPicture(COB_THIS* session, std::u16string_view name);
namespace windows {
std::string find_bytes(COB_THIS* session, const std::u16string& name);  // empty for no such file
}
void FN_ResSetPointer(COB_THIS* session, HWND window, std::u16string_view name);
void FN_ResSetIcon(COB_THIS* session, HWND window, std::u16string_view name);
// Colours as scripts give them, with the flags of programcolours.h; the answer has none.
OV_EXPORT std::uint32_t FN_ResGetColor(std::uint32_t colour);
inline draw::colour colour_of_script(std::int32_t colour) {
    return draw::colour::of_number(FN_ResGetColor(static_cast<std::uint32_t>(colour)));
}
// Sizes below 0 are points.
std::shared_ptr<const draw::font> FN_ResFont(draw::font_request request, std::int32_t size);
