// Ribbon bars: tabs with a page each, on which panels hold buttons, fields and menus.
//
// A bar holds its items whether it has a window or not. Each has a handle, 1 to 32,767, that no other item of
// the session has. Any event may run a script, which may delete the item, replace them all or close the
// window: keep the handle, not the item. Positions count from 1. Where a number is answered, -1 is failure,
// and nothing has changed then.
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

// The numbers are those of programs.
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

// An item by itself; of what it has, its kind uses a part. It is copied into a bar and out of it.
struct item {
    ribbon::kind kind = kind::panel;
    int handle = 0;
#define OV_PROPERTY(type, name, usual, kinds) type name = usual;
#include "gui/ribbon/properties.def"
#undef OV_PROPERTY

    item() = default;
    explicit item(ribbon::kind which) : kind(which) {}
    // Of the texts that programs give in place of an item: the text, the event when it is clicked, the
    // picture; what its kind has no use for is passed over.
    item(ribbon::kind which, std::span<const std::u16string> texts);

    // By which people and searches know it: its text, its label, or the tag of a group.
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

// What a kind of item has, by the names of records and descriptions.
template <class Owner>
struct property {
    std::u16string name;
    std::variant<std::u16string Owner::*, int Owner::*, bool Owner::*> place;
};
std::span<const property<item>> properties_of(kind which);
std::span<const property<menu_item>> properties_of_menu_items();

// What records and items keep as a JSON text: an object with a list. Code that changes one text again and
// again keeps this object, since `read` costs little for a text that it has just given.
class stored_list {
  public:
    [[nodiscard]] bool read(std::u16string_view text);  // false: it isn't one, and the list is empty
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

// A menu: two levels of menu items. Only usual ones of the upper level have others below.
class menu_text : public stored_list {
  public:
    static constexpr int top = -128;  // the parent of the upper level; any other is a position there

    menu_text() : stored_list(u"ribbonmenuitems") {}

    int count(int parent = top) const;  // 0 when there is no such parent
    std::optional<menu_item> at(int parent, int position) const;
    // Answer the position. One goes in before the item that is there, or behind the last.
    int insert(int parent, int position, const menu_item& given);
    int append(int parent, const menu_item& given) { return insert(parent, count(parent) + 1, given); }
    int set(int parent, int position, const menu_item& given);  // what lies below stays. Answers 1
    int remove(int parent, int position);                       // answers how many are left

  private:
    shr::json::item list_of(int parent) const;
};

// The list of a combo box.
class list_text : public stored_list {
  public:
    struct row {
        std::u16string text;
        int picture = -1;  // from 1, of the box's pictures
    };

    list_text() : stored_list(u"items") {}

    int count() const { return document_.count(list()); }
    std::optional<row> at(int position) const;
    int insert(int position, const row& given);
    int append(const row& given) { return insert(count() + 1, given); }
    int remove(int position);
    // The first that begins so, after this position and around the end; after 0 from the first on.
    int find(std::u16string_view letters, int after) const;
};

class items;
struct element;

// The handles of a session. One that is given back is given again after all others.
class handles {
  public:
    std::size_t left() const { return free_.size() + static_cast<std::size_t>(last - given_); }
    items* owner_of(int handle) const;  // null: no item has it

  private:
    friend class items;
    static constexpr int last = 32'767;
    int take(items& owner);  // only when there is one left
    void give_back(int handle);

    int given_ = 0;
    std::deque<int> free_;
    std::unordered_map<int, items*> owners_;
};

// The items of one bar. What holds an item is its parent; 0 is the bar itself, which holds categories, tab
// buttons and the application button.
class items {
  public:
    explicit items(std::shared_ptr<handles> of_session);
    ~items();
    items(const items&) = delete;

    const item* find(int handle) const;
    const item* find(int handle, kind wanted) const;
    // The first, from the beginning of the bar on. A title ignores case and `&`; an empty text finds nothing.
    int find_title(kind wanted, std::u16string_view title) const;
    int find_tag(std::u16string_view tag, std::optional<kind> wanted = {}) const;
    int parent_of(int handle) const;    // 0 also when there is no such item
    bool is_enabled(int handle) const;  // it and what holds it
    const std::vector<int>& in(int handle) const;
    std::vector<int> all() const;  // each one before what it holds
    const std::vector<int>& categories() const { return categories_; }
    const std::vector<int>& tab_buttons() const { return tab_buttons_; }
    int application_button() const {  // 0: none
        return application_buttons_.empty() ? 0 : application_buttons_.front();
    }

    // Answer the handle. An item that can't stand there, or whose menu or list is damaged, is refused.
    int insert_before(int before, int parent, const item& given);
    int insert_first(int parent, const item& given);
    int insert_last(int parent, const item& given);
    // Answer whether it could be done. An item keeps its kind, its handle and what it holds.
    bool set(int handle, const item& given);
    bool remove(int handle);
    bool set_application_button(const item& given);  // in place of the one that is there

    // The chosen category: 0 when none can be seen.
    int active() const;
    void set_active(int category);

    // All that there is as a description, and back. Reading replaces everything, or nothing; all items then
    // have new handles.
    enum class format : unsigned char { json, xml };
    std::u16string description(format how) const;
    [[nodiscard]] bool save(format how, std::u16string_view path, shr::encoding bytes) const;
    [[nodiscard]] bool describe(format how, std::u16string_view text);
    [[nodiscard]] bool load(format how, std::u16string_view path);

    // Kept and described with the items; no picture of the bar depends on them.
    std::array<int, 3> settings{};
    static bool may_be_negative(std::size_t setting) { return setting == 2; }

    // Called after each change.
    void when_changed(std::function<void()> call) { changed_ = std::move(call); }
    unsigned version() const { return version_; }  // another one after each change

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
    virtual std::uint32_t shortcut(const std::u16string& text) = 0;  // as menus have it; 0: none
    virtual draw::size pixels(draw::size units) = 0;

    // An event of an item, by its name. Its numbers are handles, positions, states.
    virtual void call(const std::u16string& event, std::span<const int> numbers) = 0;
    // Events of the bar itself. Categories are told by their positions.
    virtual bool category_changing(int from, int to) = 0;  // false refuses
    virtual void category_changed(int from, int to) = 0;
    virtual void page_shown(int category) = 0;  // after minimising, restoring or popping up
    virtual void page_hidden(int category) = 0;
    virtual void item_unselected() = 0;
};

// A bar lives as long as the program's object, and shows in a window of the kind "ribbonbar" while it has
// one. The window's look has its font, and the ground behind the tabs.
class bar : public std::enable_shared_from_this<bar> {  // made by std::make_shared
  public:
    bar(std::shared_ptr<handles> of_session, std::shared_ptr<program> owner);
    ~bar();
    bar(const bar&) = delete;

    ribbon::items items;

    // In place of the bar that showed there. False when it is no such window, or this bar has one already.
    bool show_in(HWND window);
    void leave_window();  // which is empty then
    HWND window() const { return window_; }

    // As a click on its tab does. False when it can't be seen, or the program refuses.
    bool choose(int category);
    bool minimized() const { return minimized_; }
    void minimize(bool minimized);
    // The window then always has the best height.
    bool keeps_height() const { return keeps_height_; }
    void keep_height(bool keeps);
    int best_height(const std::shared_ptr<const draw::font>& font) const;
    // Label, box and height of a combo box in pixels, also where its item leaves them open.
    std::array<int, 3> sizes_of(const item& combo) const;

    // True when a key message is a shortcut of an item, also in a menu. One that is disabled then does
    // nothing.
    bool take_shortcut(const MSG& message);

    // For the windows that show it.
    ribbon::program& owner() const { return *program_; }
    std::shared_ptr<const draw::picture> picture(const std::u16string& name) const;
    void act(int handle);        // as a click on a button or a check box
    void highlight(int handle);  // 0: nothing is any more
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
        bool is_enabled;           // in its menu
        std::u16string clicked;    // of an item there
        std::vector<int> numbers;  // {} for the item itself
    };
    std::vector<shortcut> shortcuts_;
    unsigned shortcuts_version_ = 0;
    mutable std::map<std::u16string, std::shared_ptr<const draw::picture>> pictures_;
};

}  // namespace gui::ribbon
