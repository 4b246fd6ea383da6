// The combo boxes and spins of a page: controls of their own that lie on it. The item has what they show;
// they tell it what the user has done, and call its events.
//
// What is typed counts when the user has done: with Enter or Tab, or when the focus or the field goes; and
// before a command runs (gui/typing.h). Esc brings back what stood there when typing began, and a script that
// gives the item another text ends it.
#pragma once

#include <vector>

#include "gui/ribbon/layout.h"
#include "gui/window.h"

namespace gui::ribbon {

class fields {
  public:
    fields(HWND page, std::shared_ptr<bar> of) : page_(page), bar_(std::move(of)) {}

    // Makes, places and fills the fields of these cells, and ends all others.
    void arrange(const std::vector<cell>& cells);
    HWND window_of(int handle) const;
    int item_of(HWND window) const;  // the item of a field's window, or of a window in that; 0: none
    void answer(HWND field, std::uint16_t code);
    int typed_one() const;  // the field whose typed text isn't taken yet; 0: none
    void take(int handle);  // takes what is typed; the user may go on, or give it up
    void finish(int handle, bool takes_it);

  private:
    struct field {
        HWND window = nullptr;
        item shown;                       // the item as the window shows it
        std::optional<item> before = {};  // the item when the user began to type, until that is done
        bool is_typed = false;
    };

    struct told {
        std::u16string event;
        std::vector<int> numbers;
    };

    field make(const item& which) const;
    void end(std::vector<field>&& rest);
    void take_look(HWND window) const;
    void fill(field& which, const item& now);
    void fill_list(field& which, const item& now);
    field* find(int handle);
    std::u16string text_of(const field& which) const;
    void take_row(field& which);
    told take_typed(const field& which);
    static told told_of(const item& next);
    void write_anew(field& which, const item& next);
    void store(const item& next);
    void leave(HWND window) const;

    HWND page_;
    std::shared_ptr<bar> bar_;
    std::vector<field> fields_;
    unsigned arranged_ = 0;
    bool takes_row_ = false;  // the open list closes because a row was taken
};

}  // namespace gui::ribbon
