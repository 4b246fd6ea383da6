// A dialog with several pages, of which one shows at a time. Each has a tab; Ctrl+Tab leads to the next one.
//
//     settings::settings(HWND owner) : sheet(owner, u"Settings", {400, 300}) {
//         name_ = add_edit(0);
//         add_page(u"General", {name_});
//         ...
//         show_page(0);
//     }
#pragma once

#include <vector>

#include "gui/dialogs/dialog.h"

namespace gui {

class sheet : public dialog {
  protected:
    sheet(HWND owner, std::u16string_view title, draw::size inner);

    // Adds a page of controls, which must have been added to the dialog in their tab order.
    void add_page(std::u16string_view title, std::vector<HWND> controls);
    int page() const { return page_; }
    void show_page(int page);
    virtual void page_shows() {}

    // Places the tabs, and answers the room for controls above the buttons of the dialog.
    draw::rectangle place_pages(draw::size room) const;

    std::intptr_t notified(const NMHDR& what) override;
    bool press_key(HWND, std::uintptr_t key) override;

  private:
    void show_its_controls();

    HWND tabs_;
    std::vector<std::vector<HWND>> pages_;
    int page_ = 0;
};

}  // namespace gui
