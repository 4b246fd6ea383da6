// The menus that are open on a thread, one beside the other, and the bar that they belong to. Until they are
// closed, keys and pointer come here before any window gets them; all other messages go on, and each one sent
// from here may close everything.
#pragma once

#include "gui/menus/menubar.h"
#include "gui/menus/openmenu.h"
#include "gui/pointers.h"
#include "gui/window/parts.h"

namespace gui {

class open_menus final : public input_taker, public std::enable_shared_from_this<open_menus> {
  public:
    enum class by : unsigned char {
        pointer,
        key,      // a letter: opens the menu with its first item chosen
        bar_key,  // only marks the item in the bar
    };
    static void begin_in_bar(HWND owner, const std::shared_ptr<menu_bar>& bar, int item, by how);
    static std::shared_ptr<open_menus> begin(HWND owner, const std::shared_ptr<menu>& shown,
                                             const menu_anchor& anchor, bool by_key = false);
    void press(HWND menu_window, int item);  // as a click on an item of an open menu
    void lost(HWND menu_window);             // it was destroyed from outside

    HWND owner() const override { return owner_; }
    std::shared_ptr<input_taker> below() const override { return below_; }
    HWND window() const override { return levels_.empty() ? owner_ : levels_.back(); }
    bool wants(const input& what) const override;
    void take(const input& what) override;
    void close() override;
    bool over() const { return over_; }

  private:
    struct spot {
        int level = nowhere;
        int item = -1;
    };
    static constexpr int nowhere = -2, in_bar = -1;

    explicit open_menus(HWND owner) : owner_(owner) {}
    static std::shared_ptr<open_menus> start(HWND owner);
    open_menu* level(int number) const;  // null when there is none
    int deepest() const { return static_cast<int>(levels_.size()) - 1; }
    bool open(const std::shared_ptr<menu>& shown, int position, const menu_anchor& anchor);
    void close_beyond(int last);
    bool tell(std::uint32_t message, WPARAM first, LPARAM second);
    void tell_chosen(const menu& in, int item, bool by_pointer);
    void choose(int number, int item, bool by_pointer);  // marks it
    void open_from(int number, int item, bool by_key);
    void go_to(int bar_item, bool opens, bool by_key);
    void take_item(const menu& in, int item);  // closes all and posts its command

    spot at(draw::point on_screen) const;
    void point_at(draw::point on_screen);
    void press(draw::point on_screen);
    void release(draw::point on_screen);
    void press_key(const input& what);
    void press_letter(const input& what);
    void ask_for_help();  // about the marked item
    void go_across(int step);
    void move(int from, int step);
    void wait_and_settle();
    void settle();
    void stop_timer();

    HWND owner_;
    std::shared_ptr<input_taker> below_;  // gets the input again when all menus are closed
    draw::rectangle opener_;              // a press there closes all
    std::shared_ptr<menu_bar> bar_;
    int bar_item_ = -1;
    std::vector<HWND> levels_;
    opened_pointer pointer_;
    std::uintptr_t timer_ = 0;
    bool over_ = false;
};

}  // namespace gui
