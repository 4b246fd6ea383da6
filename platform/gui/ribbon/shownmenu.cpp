/*
 * Turns the texts of a button into a menu of windows and, in step with it, a list of what its
 * commands mean. Items of the top, items below them and recent items all pass through make(),
 * which appends a choice and takes the new length of the list as the command. So command n belongs
 * to choices[n - 1], whatever submenu it lies in. The button's own items come first and the recent
 * ones after them; finish() moves the result out and so has to be the last call.
 */
#include "gui/ribbon/shownmenu.h"

namespace gui::ribbon {

namespace {

class menu_maker {
  public:
    menu_maker(const bar& its_bar, int button) : bar_(its_bar), button_(button) {}

    void add(const std::u16string& text) {
        menu_text items;
        if (!items.read(text)) return;
        // An item is made before those below it: if the first has two below it, these get commands
        // 2 and 3, and the second item at the top gets 4.
        for (int above = 1; above <= items.count(); ++above) {
            gui::menu_item made = make(*items.at(menu_text::top, above), {button_, menu_text::top, above});
            if (items.count(above)) made.below = std::make_shared<gui::menu>();
            for (int below = 1; below <= items.count(above); ++below)
                made.below->insert(-1, make(*items.at(above, below), {button_, above, below}));
            menu_.shown->insert(-1, std::move(made));
        }
    }

    // Adds the recent items, of which the first have the keys 1 to 9.
    void add_recent(const std::u16string& title, const std::u16string& text) {
        // Without recent items neither the separator nor the heading appears. Both are inserted
        // without make(), so they use up no command.
        menu_text items;
        if (!items.read(text) || !items.count()) return;
        if (!menu_.shown->items().empty()) menu_.shown->insert(-1, {.separator = true});
        if (!title.empty()) menu_.shown->insert(-1, {.text = title, .heading = true});
        for (int position = 1; position <= items.count(); ++position) {
            // Recent items carry two numbers, the button and the position, while those of the menu
            // carry three.
            gui::menu_item made = make(*items.at(menu_text::top, position), {button_, position});
            // Other marks are dropped so that the digit is the only key: "Re&port" at position 3
            // becomes "&3 Report".
            if (position < 10)
                made.text = std::u16string{u'&', static_cast<char16_t>(u'0' + position), u' '} +
                            gui::without_marks(made.text);
            menu_.shown->insert(-1, std::move(made));
        }
    }

    shown_menu finish() { return std::move(menu_); }

  private:
    gui::menu_item make(const menu_item& given, std::vector<int> numbers) {
        // The choice has to be appended before the size is read below; thus the first command is
        // 1, and 0 can stand for none.
        menu_.choices.push_back({given.clicked, given.selected, std::move(numbers)});
        gui::menu_item made{.text = given.text,
                            .command = static_cast<std::uint16_t>(menu_.choices.size()),
                            .shortcut = bar_.owner().shortcut(given.shortcut),
                            .separator = given.type == menu_item::separator,
                            .enabled = given.enabled,
                            .hidden = !given.visible,
                            .checked = given.checked,
                            .heading = given.type == menu_item::heading};
        if (!given.picture_name.empty()) made.picture = bar_.picture(given.picture_name);
        return made;
    }

    const bar& bar_;
    const int button_;
    shown_menu menu_{0, std::make_shared<gui::menu>(), {}};
};

}  // namespace

shown_menu menu_of(const bar& its_bar, const item& button) {
    menu_maker made(its_bar, button.handle);
    made.add(button.kind == kind::application_button ? button.master_items : button.menu);
    made.add_recent(button.recent_title, button.recent_items);
    return made.finish();
}

}  // namespace gui::ribbon
