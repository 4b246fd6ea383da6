// Finds pictures, pointers, icons, colours and fonts as programs name them.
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
// Finds a stock picture, whose name ends with "!", or reads a file. Returns null when that fails. While a
// picture is in use, further calls return the same one. With `enough`, a photograph may have only the pixels
// that this area needs, and is no longer shared.
std::shared_ptr<const draw::picture> find_picture(COB_THIS* session, std::u16string_view name,
                                                  draw::size enough = {});
std::string find_bytes(COB_THIS* session, const std::u16string& name);  // empty when there is no such file
void set_pointer(COB_THIS* session, HWND window, std::u16string_view name);
void set_icon(COB_THIS* session, HWND window, std::u16string_view name);
}  // namespace windows
// Converts a script's colour, which may have flags of programcolours.h, to red, green and blue.
OV_EXPORT std::uint32_t FN_ResGetColor(std::uint32_t colour);
inline draw::colour colour_of_script(std::int32_t colour) {
    return draw::colour::of_number(FN_ResGetColor(static_cast<std::uint32_t>(colour)));
}
namespace windows {
// A size below 0 is in points, one above 0 in pixels.
std::shared_ptr<const draw::font> find_font(draw::font_request request, std::int32_t size);
}  // namespace windows
