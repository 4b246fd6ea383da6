// Themes of programs: JSON with colours by the names of colours.def, and what differs for single controls.
//
//     {"colours": {"face": "#26272B", "text": "#E8E8EC"},
//      "elements": {"commandbutton": {"colours": {"button": "#34353A"}},
//                   "w_order.sle_name": {"text": "#FFFFFF", "ground": "#203040"},
//                   "w_old": {"applies": false}}}
//
// Fonts and sizes stay as they are: forms were laid out with them.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "gui/theme/theme.h"

namespace gui::theme {

struct element {
    const palette* colours = nullptr;          // the theme's colours with this element's changes
    std::optional<draw::colour> text, ground;  // in place of the control's own
    bool applies = true;                       // false: the control and its children have the built-in look
};

class theme_file {
  public:
    // Returns null when anything in the file is wrong.
    static std::shared_ptr<const theme_file> read(std::string_view bytes, std::u16string_view folder = {});

    const std::u16string& folder() const { return folder_; }
    const palette& colours() const { return *colours_; }
    // Finds the changes for a control, in capitals or small letters. Null when there are none.
    const element* find(std::u16string_view name) const;

  private:
    std::u16string folder_;
    const palette* colours_ = nullptr;
    std::map<std::u16string, element, std::less<>> elements_;  // keys in small letters
};

// The program's theme on all threads; null: the built-in look. `apply` tells all windows by WM_THEMECHANGED.
std::shared_ptr<const theme_file> current();
void apply(std::shared_ptr<const theme_file> chosen);

}  // namespace gui::theme
