// Themes of programs: JSON with colours by the names of colours.def, and what differs for single controls.
//
//     {"colours": {"face": "#26272B", "text": "#E8E8EC"},
//      "elements": {"commandbutton": {"colours": {"button": "#34353A"}},
//                   "w_order.sle_name": {"text": "#FFFFFF", "ground": "#203040"}, "w_old": {"applies":
//                   false}}}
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
    const palette* colours = nullptr;          // those of the theme with its own changes
    std::optional<draw::colour> text, ground;  // in place of the control's own
    bool applies = true;                       // else the control has the built-in look, and what lies in it
};

class theme_file {
  public:
    // Null when anything in it is wrong.
    static std::shared_ptr<const theme_file> read(std::string_view bytes, std::u16string_view folder = {});

    const std::u16string& folder() const { return folder_; }
    const palette& colours() const { return *colours_; }
    // Case makes no difference in names. Null when there is none.
    const element* find(std::u16string_view name) const;

  private:
    std::u16string folder_;
    const palette* colours_ = nullptr;
    std::map<std::u16string, element, std::less<>> elements_;  // by names in small letters
};

// The program's theme, on all threads; null for the built-in look. All windows are told by WM_THEMECHANGED.
std::shared_ptr<const theme_file> current();
void apply(std::shared_ptr<const theme_file> chosen);

}  // namespace gui::theme
