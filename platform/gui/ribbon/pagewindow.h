// Shows panels: in the bar, or in a window of its own that the bar has opened.
#pragma once

#include "gui/ribbon/fields.h"
#include "gui/ribbon/itemwindow.h"
#include "gui/ribbon/workingbar.h"
#include "gui/typing.h"

namespace gui::ribbon {

class page_window final : public item_window, public typed_field {
  public:
    using item_window::item_window;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    void show(std::shared_ptr<ribbon::bar> of, const page_content& what);
    int wanted_width();
    int wanted_height() const { return measure().page(); }
    void finish_field(int handle, bool takes_it);
    void take_typed() override;
    const item* item_of_field(HWND field) const {
        return fields_ ? bar_->items.find(fields_->item_of(field)) : nullptr;
    }
    HWND field_of(int handle) const { return fields_ ? fields_->window_of(handle) : nullptr; }
    int field_with_focus() const { return fields_ ? fields_->item_of(GetFocus()) : 0; }
    int field_beside(int handle, bool backwards);  // the next field or the one before; 0 at the end
    void enter_field(int handle);                  // for a key, or a click on its label

  protected:
    void paint(draw::painter& on) override;
    void lay_out(const measures& by) override;
    void arranged() override;
    void paint_cell(draw::painter& on, const measures& by, const cell& which,
                    const item_state& state) override;
    void act_on(const cell& which, bool on_arrow) override;

  private:
    bool is_opened() const { return !(style() & WS_CHILD); }
    void paint_panel(draw::painter& on, const measures& by, const placed_panel& which, int left);
    std::vector<int> panels() const;

    page_content content_;
    page_layout layout_;
    std::optional<fields> fields_;
};

}  // namespace gui::ribbon
