// Icons of documents with their names below, for controls that show no page.
#pragma once

#include "embed/storedpicture.h"
#include "gui/window.h"

namespace embed {

// In the middle of the area. The type is a media type; an empty one has the icon of any file.
void paint_icon(draw::painter& on, const draw::rectangle& area, const std::string& type,
                std::u16string_view name, const gui::look& look);
// To be stored.
stored_picture icon_with_name(const std::string& type, std::u16string_view name);

}  // namespace embed
