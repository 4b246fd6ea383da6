// The bar that the user of a thread works with, as long as this is more than a press on a button: pages are
// open in windows of their own, or a field of it has the focus. Meanwhile keys and presses come here first. A
// press elsewhere ends it, and so does another window that becomes active.
//
// Menus open above it and go before it.
#pragma once

#include "gui/ribbon/itemwindow.h"
#include "gui/window/parts.h"

namespace gui::ribbon {

// What a page shows: the panels of a category, or some by themselves.
struct page_content {
    int category = 0;
    std::vector<int> panels;
};

class page_window;

class working_bar final : public input_taker, public std::enable_shared_from_this<working_bar> {
  public:
    // Null when nobody works with a bar.
    static std::shared_ptr<working_bar> current();
    static std::shared_ptr<working_bar> begin(const std::shared_ptr<bar>& with);
    static void close_pages();

    // Below the cell, which stays marked; the page of a category below all tabs.
    void open_page(item_window& from, const cell& opener, page_content what);
    bool has_open(int opener) const;
    void close_page(HWND window);
    void end_when_idle();

    HWND owner() const override { return bar_->window(); }
    HWND window() const override;
    bool lets_pass(const input& what) override;
    bool stays_below_menus() const override { return true; }
    bool wants(const input& what) const override;
    void take(const input& what) override;
    void close() override;

  private:
    struct opened {
        HWND window;
        HWND from;
        int opener;
    };

    explicit working_bar(const std::shared_ptr<bar>& with) : bar_(with) {}
    int level_at(draw::point on_screen) const;  // -1: none
    draw::rectangle opener_place(const opened& page) const;
    void close_beyond(std::size_t count);
    page_window* page_with_focus() const;
    void give_back_focus() const;

    std::shared_ptr<bar> bar_;
    std::vector<opened> pages_;
    bool over_ = false;
};

}  // namespace gui::ribbon
