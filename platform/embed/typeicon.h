// Icons of documents with their names below, for controls that show no page.
#pragma once

#include "embed/storedpicture.h"
#include "gui/window.h"

namespace embed {

// Paints in the middle of the area. `type` is a media type; an empty one has the icon of any file.
void paint_icon(draw::painter& on, const draw::rectangle& area, const std::string& type,
                std::u16string_view name, const gui::look& look);
// Makes a picture to be stored.
stored_picture icon_with_name(const std::string& type, std::u16string_view name);

}  // namespace embed
