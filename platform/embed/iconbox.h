// Shows in a dialog the icon that an object would have.
#pragma once

#include <memory>

#include "embed/typeicon.h"
#include "gui/controls/button/button.h"

namespace embed {

class icon_box {
  public:
    // `window` is a button that its owner draws.
    void show_in(HWND window) {
        window_ = window;
        const auto paint = [window, kept = shown_](draw::painter& on, const draw::rectangle& area) {
            if (kept->has_icon) paint_icon(on, area, kept->type, kept->name, gui::look_of(window));
        };
        gui::button::draw_as(window, gui::button::drawing{paint});
    }
    void set(const std::string& type, std::u16string_view name) {
        change({type, std::u16string(name), true});
    }
    void clear() { change({}); }

  private:
    struct icon {
        std::string type;
        std::u16string name;
        bool has_icon = false;
    };
    void change(icon now) {
        *shown_ = std::move(now);
        InvalidateRect(window_, nullptr, true);
    }

    HWND window_ = nullptr;
    std::shared_ptr<icon> shown_ = std::make_shared<icon>();
};

}  // namespace embed
