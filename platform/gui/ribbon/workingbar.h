// The bar that the user of a thread works with, as long as this is more than a press on a button: pages are
// open in windows of their own, a field of it has the focus, or keys choose its items. Meanwhile keys and
// presses come here first. A press elsewhere ends it, and so does another window that becomes active; a field
// keeps the focus then, unless its page closes. Menus open above it, and get all input first.
#pragma once

#include <algorithm>

#include "gui/ribbon/itemwindow.h"
#include "gui/ribbon/keytips.h"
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
    // Null when the user works with no bar.
    static std::shared_ptr<working_bar> current();
    static std::shared_ptr<working_bar> begin(const std::shared_ptr<bar>& with);
    static void close_pages();

    // Opens a page below the cell, which stays marked. The page of a category opens below all tabs.
    void open_page(item_window& from, const cell& opener, page_content what);
    bool has_open(int opener) const;
    void close_page(HWND window);
    void end_when_idle();
    void leave_field();  // what was typed there counts

    // Keys choose among the items of a window of the bar; with tips, letters do, too.
    void begin_keys(HWND in, bool with_tips, int marked = 0);
    void end_keys();
    bool take_letter(char16_t letter);  // false when no tip has it
    void cells_changed(HWND in);

    HWND owner() const override { return bar_->window(); }
    HWND window() const override;
    bool lets_pass(const input& what) override;
    bool stays_below_menus() const override { return true; }
    bool holds_pointer(HWND window) const override {
        return std::ranges::count(pages_, window, &opened::window) != 0;
    }
    bool wants(const input& what) const override;
    void take(const input& what) override;
    void close() override;
    void leave() override;

  private:
    struct opened {
        HWND window;
        HWND from;
        int opener;
        page_content what;
    };

    explicit working_bar(const std::shared_ptr<bar>& with) : bar_(with) {}
    int level_at(draw::point on_screen) const;  // -1: none
    draw::rectangle opener_place(const opened& page) const;
    void close_beyond(std::size_t count);
    // Also ends the work with the bar, unless pages are left, or a field or the keys still need it.
    void close_to(std::size_t count);
    page_window* page_with_focus() const;
    void end(bool leaves_field);

    // keys.cpp
    item_window* with_keys() const;
    void press_key(const input& what);
    bool is_for_window(const input& what) const;
    void press_letter(const input& what);
    void type_into_marked(const input& what);
    void step_back();
    void go_on(int step);
    void go_across(int step);
    void go_down(int step);
    void act(int handle, bool on_arrow);
    void give_back_focus() const;  // workingbar.cpp

    std::shared_ptr<bar> bar_;
    std::vector<opened> pages_;
    HWND keys_in_ = nullptr;  // the window whose items the keys choose
    key_tips tips_;
    bool menu_key_ = false;  // is held, and no other key was pressed since
    bool over_ = false;
};

}  // namespace gui::ribbon
