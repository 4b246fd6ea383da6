// Ribbon bars: tabs with a page each, on which panels hold buttons, fields and menus.
//
// A bar holds its items whether it has a window or not. Each has a handle, 1 to 32,767, that no other item of
// the session has. Any event may run a script, which may delete the item, replace them all or close the
// window: keep the handle, not the item. Positions count from 1. Functions that return a number return -1 on
// failure, and have changed nothing then.
//
// All of a session's bars belong to one thread.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>
#include <vector>

#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/picture.h"
#include "shr/json.h"
#include "shr/textfile.h"
#include "win/message.h"

namespace gui::ribbon {

// Kinds of items, by the numbers that programs use for them.
enum class kind : std::int8_t {
    application_button,
    tab_button,
    category,
    panel,
    group,
    large_button,
    small_button,
    check_box,
    combo_box,
    spin
};
inline constexpr int kinds = 10;
std::u16string_view name_of(kind which);  // "largebutton"
constexpr bool is_field(kind which) { return which == kind::combo_box || which == kind::spin; }

// The data of one item; each kind uses a part of it. Items are copied into a bar and out of it.
struct item {
    ribbon::kind kind = kind::panel;
    int handle = 0;
#define OV_PROPERTY(type, name, usual, kinds) type name = usual;
#include "gui/ribbon/properties.def"
#undef OV_PROPERTY

    item() = default;
    explicit item(ribbon::kind which) : kind(which) {}
    // Makes an item from the texts that programs may give in its place: text (for fields the label), event
    // when it is clicked, picture. Texts that its kind has no use for are ignored.
    item(ribbon::kind which, std::span<const std::u16string> texts);

    // Returns the name by which users and searches know the item: its text, its label, or the tag of a group.
    const std::u16string& title() const;
};

struct menu_item {
    enum { usual, separator, heading, types };
    int type = usual;
    std::u16string text, tag, picture_name, clicked, selected, shortcut;
    bool checked = false, enabled = true, visible = true;

    menu_item() = default;
    explicit menu_item(std::span<const std::u16string> texts);  // text, clicked, picture
};

// A member of an item, and its name in the records of programs and in descriptions.
template <class Owner>
struct property {
    std::u16string name;
    std::variant<std::u16string Owner::*, int Owner::*, bool Owner::*> place;
};
std::span<const property<item>> properties_of(kind which);
std::span<const property<menu_item>> properties_of_menu_items();

// A list that is kept as a JSON text in records and items. Code that changes one text again and again keeps
// this object, since `read` returns at once for the text that `text` has just returned.
class stored_list {
  public:
    // Returns false for a text that holds no such list; the list is empty then.
    [[nodiscard]] bool read(std::u16string_view text);
    const std::u16string& text() const;

  protected:
    explicit stored_list(std::u16string_view key);
    shr::json::item list() const { return document_.find(document_.root(), key_); }
    shr::json::document& changing() {
        text_.clear();
        return document_;
    }

    shr::json::document document_;

  private:
    std::u16string_view key_;
    mutable std::u16string text_;  // empty: not written yet
};

// A menu: two levels of menu items. Only upper items of type `usual` can have items below them.
class menu_text : public stored_list {
  public:
    // As `parent` this means the upper level; other values are positions of upper items.
    static constexpr int top = -128;

    menu_text() : stored_list(u"ribbonmenuitems") {}

    int count(int parent = top) const;  // 0 when there is no such parent
    std::optional<menu_item> at(int parent, int position) const;
    // Insert an item before the one at this position, or at the end, and return the position.
    int insert(int parent, int position, const menu_item& given);
    int append(int parent, const menu_item& given) { return insert(parent, count(parent) + 1, given); }
    int set(int parent, int position, const menu_item& given);  // returns 1; the items below it stay
    int remove(int parent, int position);                       // returns how many are left

  private:
    shr::json::item list_of(int parent) const;
};

// The list of a combo box.
class list_text : public stored_list {
  public:
    struct row {
        std::u16string text;
        int picture = -1;  // number of a picture of the combo box, from 1; -1: none
    };

    list_text() : stored_list(u"items") {}

    int count() const { return document_.count(list()); }
    std::optional<row> at(int position) const;
    int insert(int position, const row& given);
    int append(const row& given) { return insert(count() + 1, given); }
    int remove(int position);
    // Finds the next row that begins with the letters, after this position and around the end; -1: none.
    int find(std::u16string_view letters, int after) const;
};

class items;
struct element;

// The handles of a session. A handle that was given back is used again only when all others have been used.
class handles {
  public:
    std::size_t left() const { return free_.size() + static_cast<std::size_t>(last - given_); }
    items* owner_of(int handle) const;  // null: no item has it

  private:
    friend class items;
    static constexpr int last = 32'767;
    int take(items& owner);  // call it only while `left` is above 0
    void give_back(int handle);

    int given_ = 0;
    std::deque<int> free_;
    std::unordered_map<int, items*> owners_;
};

// The items of one bar, as a tree. Parent 0 is the bar: categories, tab buttons, application button.
class items {
  public:
    explicit items(std::shared_ptr<handles> of_session);
    ~items();
    items(const items&) = delete;

    const item* find(int handle) const;
    const item* find(int handle, kind wanted) const;
    // Find the first item from the bar's beginning on. A title ignores case and `&`; empty finds nothing.
    int find_title(kind wanted, std::u16string_view title) const;
    int find_tag(std::u16string_view tag, std::optional<kind> wanted = {}) const;
    int parent_of(int handle) const;    // 0 also when there is no such item
    bool is_enabled(int handle) const;  // the item and all its parents
    const std::vector<int>& in(int handle) const;
    std::vector<int> all() const;  // parents before their children
    const std::vector<int>& categories() const { return categories_; }
    const std::vector<int>& tab_buttons() const { return tab_buttons_; }
    int application_button() const {  // 0: none
        return application_buttons_.empty() ? 0 : application_buttons_.front();
    }

    // Return the handle; -1 when the item can't stand there, or no handle is left. A damaged menu or list
    // counts as empty.
    int insert_before(int before, int parent, const item& given);
    int insert_first(int parent, const item& given);
    int insert_last(int parent, const item& given);
    // Return whether it could be done. `set` needs an item of the same kind, and keeps handle and children.
    bool set(int handle, const item& given);
    bool remove(int handle);
    bool set_application_button(const item& given);  // replaces the present one

    // Returns the chosen category; 0 when none is visible.
    int active() const;
    void set_active(int category);

    // Write all items as a description, and read one. Reading replaces all items, which get new handles, or
    // changes nothing when it fails.
    enum class format : unsigned char { json, xml };
    std::u16string description(format how) const;
    [[nodiscard]] bool save(format how, std::u16string_view path, shr::encoding bytes) const;
    [[nodiscard]] bool describe(format how, std::u16string_view text);
    [[nodiscard]] bool load(format how, std::u16string_view path);

    // Numbers that programs set, which are saved with the items. They don't change how the bar looks.
    std::array<int, 3> settings{};
    static bool may_be_negative(std::size_t setting) { return setting == 2; }

    // Sets a function that is called after each change.
    void when_changed(std::function<void()> call) { changed_ = std::move(call); }
    unsigned version() const { return version_; }  // differs after each change

  private:
    struct node {
        item content;
        int parent = 0;
        std::vector<int> items;
    };
    struct branch;  // an item with all that it holds, before it has handles

    static bool can_hold(std::optional<kind> above, kind which);
    static bool read(const element& from, std::optional<kind> above, std::vector<branch>& to);
    static std::size_t count(const std::vector<branch>& all);
    void plant(const std::vector<branch>& all, int parent);
    std::string description(format how, shr::encoding bytes) const;
    bool describe(const std::optional<element>& root);

    std::vector<int>* list_for(kind which, int parent);
    int add(int parent, std::size_t place, const item& given);
    int insert(int parent, std::size_t place, const item& given);
    void forget(int handle);
    void forget_all();
    void changed();
    template <class Test>
    int first(const Test& fits) const;

    std::shared_ptr<handles> handles_;
    std::unordered_map<int, node> nodes_;
    std::vector<int> application_buttons_, tab_buttons_, categories_;
    int active_ = 0;
    unsigned version_ = 0;
    std::function<void()> changed_;
};

// What a bar needs of the program. Events run scripts.
class program {
  public:
    virtual ~program() = default;
    virtual std::shared_ptr<const draw::picture> picture(const std::u16string& name) = 0;  // null: none
    // Returns the number that menus have for these keys; 0: none.
    virtual std::uint32_t shortcut(const std::u16string& text) = 0;
    virtual draw::size pixels(draw::size units) = 0;

    // Runs an event of an item. `numbers` are its arguments, such as handles, positions and states.
    virtual void call(const std::u16string& event, std::span<const int> numbers) = 0;
    // Events of the bar itself, with positions of categories.
    virtual bool category_changing(int from, int to) = 0;  // false refuses
    virtual void category_changed(int from, int to) = 0;
    virtual void page_shown(int category) = 0;  // after minimising, restoring or popping up
    virtual void page_hidden(int category) = 0;
    virtual void item_unselected() = 0;
};

// A bar lives as long as the program's object, and shows in a window of the kind "ribbonbar" while it has
// one. Font and background of the tabs are those of the window's look.
class bar : public std::enable_shared_from_this<bar> {  // made by std::make_shared
  public:
    bar(std::shared_ptr<handles> of_session, std::shared_ptr<program> owner);
    ~bar();
    bar(const bar&) = delete;

    ribbon::items items;

    // Replaces the bar in that window. False for another kind of window, or when this bar has one already.
    bool show_in(HWND window);
    void leave_window();  // leaves the window empty
    HWND window() const { return window_; }

    // Chooses a category as a click on its tab does. False when it is hidden, or the program refuses.
    bool choose(int category);
    bool minimized() const { return minimized_; }
    void minimize(bool minimized);
    // Whether the window always gets the best height.
    bool keeps_height() const { return keeps_height_; }
    void keep_height(bool keeps);
    int best_height(const std::shared_ptr<const draw::font>& font) const;
    // Widths of label and box, and the height, of a combo box in pixels, also where its item has none.
    std::array<int, 3> sizes_of(const item& combo) const;

    // Returns true when a key message is a shortcut of an item, also in a menu. A disabled item does nothing.
    bool take_shortcut(const MSG& message);

    // For the windows that show the bar.
    ribbon::program& owner() const { return *program_; }
    std::shared_ptr<const draw::picture> picture(const std::u16string& name) const;
    void act(int handle);        // as a click on a button or a check box
    void highlight(int handle);  // 0: none
    void call(std::u16string event, std::vector<int> numbers) const;
    void tell_page(bool is_shown) const;

  private:
    friend class bar_window;
    int position_of(int category) const;
    void fit_height();

    std::shared_ptr<program> program_;
    HWND window_ = nullptr;
    bool minimized_ = false, keeps_height_ = true;
    int highlighted_ = 0;
    struct shortcut {
        std::uint32_t keys;
        int item;
        bool is_enabled;           // of the menu item
        std::u16string clicked;    // event of the menu item
        std::vector<int> numbers;  // arguments of that event; empty: the shortcut of the item itself
    };
    std::vector<shortcut> shortcuts_;
    unsigned shortcuts_version_ = 0;
    mutable std::map<std::u16string, std::shared_ptr<const draw::picture>> pictures_;
};

}  // namespace gui::ribbon
