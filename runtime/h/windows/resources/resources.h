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

namespace windows {
// Stock names end with "!", others are files. Null for what can't be found or read. A picture that is held is
// shared with all that ask for it meanwhile.
std::shared_ptr<const draw::picture> find_picture(COB_THIS* session, std::u16string_view name);
std::string find_bytes(COB_THIS* session, const std::u16string& name);  // empty for no such file
void set_pointer(COB_THIS* session, HWND window, std::u16string_view name);
void set_icon(COB_THIS* session, HWND window, std::u16string_view name);
}  // namespace windows
// Colours as scripts give them, with the flags of programcolours.h; the answer has none.
OV_EXPORT std::uint32_t FN_ResGetColor(std::uint32_t colour);
inline draw::colour colour_of_script(std::int32_t colour) {
    return draw::colour::of_number(FN_ResGetColor(static_cast<std::uint32_t>(colour)));
}
namespace windows {
// Sizes below 0 are points.
std::shared_ptr<const draw::font> find_font(draw::font_request request, std::int32_t size);
}  // namespace windows
