// Bars as descriptions: items become elements, and elements items. What has its usual value is left out.
#include "gui/ribbon/description.h"

#include <algorithm>
#include <charconv>

#include "gui/ribbon.h"
#include "shr/textview.h"
#include "win/file.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace gui::ribbon {

struct items::branch {
    item content;
    std::vector<branch> items;
};

namespace {

constexpr std::u16string_view menu_type = u"ribbonmenuitem", master_type = u"masteritem",
                              recent_type = u"recentitem";
constexpr std::u16string_view setting_names[] = {u"setting30", u"setting31", u"setting32"};

// Menus and lists are elements, not values.
bool is_value(std::u16string_view name) {
    constexpr std::u16string_view others[] = {u"menu", u"listitems", u"masteritems", u"recentitems"};
    return std::ranges::find(others, name) == std::end(others);
}

std::optional<int> number_in(const std::u16string& text) {
    const std::string digits = win::to_utf8(text);
    int read = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), read);
    return error == std::errc() && end == digits.data() + digits.size() ? std::optional(read) : std::nullopt;
}

template <class Owner>
struct value_writer {
    element& to;
    const std::u16string& name;
    const Owner& from;
    const Owner usual;

    void operator()(std::u16string Owner::*place) {
        if (from.*place != usual.*place) to.values.push_back({name, from.*place});
    }
    void operator()(int Owner::*place) {
        if (from.*place != usual.*place) to.values.push_back({name, shr::digits(from.*place), false});
    }
    void operator()(bool Owner::*place) {
        if (from.*place != usual.*place) to.values.push_back({name, from.*place ? u"true" : u"false", false});
    }
};

// Stores a text as a value; returns false when it doesn't fit the type.
template <class Owner>
struct value_reader {
    const std::u16string& text;
    Owner& to;

    bool operator()(std::u16string Owner::*place) {
        to.*place = text;
        return true;
    }
    bool operator()(int Owner::*place) {
        const std::optional<int> number = number_in(text);
        if (number) to.*place = *number;
        return number.has_value();
    }
    bool operator()(bool Owner::*place) {
        to.*place = text == u"true" || text == u"1";
        return to.*place || text == u"false" || text == u"0";
    }
};

template <class Owner>
void write_values(element& to, std::span<const property<Owner>> all, const Owner& from, const Owner& usual) {
    for (const property<Owner>& each : all)
        if (is_value(each.name)) std::visit(value_writer<Owner>{to, each.name, from, usual}, each.place);
}

template <class Owner>
bool read_values(const element& from, std::span<const property<Owner>> all, Owner& to) {
    return std::ranges::all_of(all, [&](const property<Owner>& each) {
        const element::value* const given = is_value(each.name) ? from.find(each.name) : nullptr;
        return !given || std::visit(value_reader<Owner>{given->text, to}, each.place);
    });
}

void write_menu(element& to, const std::u16string& text, std::u16string_view type) {
    menu_text menu;
    if (!menu.read(text)) return;
    const auto write = [&menu](element& into, std::u16string_view its_type, int parent, int position) {
        into.below.push_back({std::u16string(its_type), {}, {}});
        write_values<menu_item>(into.below.back(), properties_of_menu_items(), *menu.at(parent, position),
                                {});
    };
    for (int above = 1; above <= menu.count(); ++above) {
        write(to, type, menu_text::top, above);
        for (int below = 1; below <= menu.count(above); ++below)
            write(to.below.back(), menu_type, above, below);
    }
}

bool read_menu(const element& from, std::u16string_view type, std::u16string& text) {
    menu_text menu;
    const auto read = [&menu](const element& each, int parent) {
        menu_item made;
        return read_values(each, properties_of_menu_items(), made) && made.type >= 0 &&
               made.type < menu_item::types && menu.append(parent, made) > 0;
    };
    for (const element& above : from.below) {
        if (above.type != type) continue;
        if (!read(above, menu_text::top)) return false;
        for (const element& below : above.below)
            if (below.type == menu_type && !read(below, menu.count())) return false;
    }
    if (menu.count()) text = menu.text();
    return true;
}

void write_list(element& to, const std::u16string& text) {
    list_text list;
    if (!list.read(text)) return;
    for (int position = 1; position <= list.count(); ++position) {
        const list_text::row row = *list.at(position);
        element& made = to.below.emplace_back(element{std::u16string(row_type), {}, {}});
        made.values.push_back({u"text", row.text});
        if (row.picture > 0) made.values.push_back({u"pictureindex", shr::digits(row.picture), false});
    }
}

bool read_list(const element& from, std::u16string& text) {
    list_text list;
    for (const element& each : from.below) {
        if (each.type != row_type) continue;
        list_text::row row;
        if (const element::value* const given = each.find(u"text")) row.text = given->text;
        if (const element::value* const given = each.find(u"pictureindex")) {
            const std::optional<int> picture = number_in(given->text);
            if (!picture) return false;
            row.picture = *picture;
        }
        list.append(row);
    }
    if (list.count()) text = list.text();
    return true;
}

element element_of(const items& from, int handle) {
    const item& given = *from.find(handle);
    element made{std::u16string(name_of(given.kind)), {}, {}};
    write_values(made, properties_of(given.kind), given, item(given.kind));
    write_menu(made, given.menu, menu_type);
    write_menu(made, given.master_items, master_type);
    write_menu(made, given.recent_items, recent_type);
    write_list(made, given.list_items);
    for (const int each : from.in(handle)) made.below.push_back(element_of(from, each));
    return made;
}

std::optional<kind> kind_named(std::u16string_view name) {
    for (int each = 0; each < kinds; ++each)
        if (name_of(static_cast<kind>(each)) == name) return static_cast<kind>(each);
    return std::nullopt;
}

}  // namespace

// Returns false when an item stands where it can't, or a panel or group holds an element of an unknown type.
// Elsewhere unknown elements are left out.
bool items::read(const element& from, std::optional<kind> above, std::vector<branch>& to) {
    for (const element& each : from.below) {
        const std::optional<kind> type = kind_named(each.type);
        if (!type && above != kind::panel && above != kind::group) continue;
        if (!type || !can_hold(above, *type)) return false;
        branch& made = to.emplace_back(branch{item(*type), {}});
        if (!read_values(each, properties_of(*type), made.content) ||
            !read_menu(each, menu_type, made.content.menu) ||
            !read_menu(each, master_type, made.content.master_items) ||
            !read_menu(each, recent_type, made.content.recent_items) ||
            !read_list(each, made.content.list_items) || !read(each, type, made.items))
            return false;
    }
    return true;
}

std::size_t items::count(const std::vector<branch>& all) {
    std::size_t sum = all.size();
    for (const branch& each : all) sum += count(each.items);
    return sum;
}

void items::plant(const std::vector<branch>& all, int parent) {
    for (const branch& each : all) plant(each.items, add(parent, SIZE_MAX, each.content));
}

std::string items::description(format how, shr::encoding bytes) const {
    element root{std::u16string(root_type), {}, {}};
    for (std::size_t i = 0; i < settings.size(); ++i)
        if (settings[i])
            root.values.push_back({std::u16string(setting_names[i]), shr::digits(settings[i]), false});
    for (const std::vector<int>* const list : {&application_buttons_, &tab_buttons_, &categories_})
        for (const int each : *list) root.below.push_back(element_of(*this, each));
    return how == format::json ? write_json(root, bytes) : write_xml(root, bytes);
}

std::u16string items::description(format how) const {
    return win::from_utf8(description(how, shr::encoding::utf8));
}

bool items::save(format how, std::u16string_view path, shr::encoding bytes) const {
    const bool has_mark = shr::unit_size(bytes) > 1;
    return win::save_file(path,
                          std::string(has_mark ? shr::byte_order_mark(bytes) : "") + description(how, bytes));
}

bool items::describe(const std::optional<element>& root) {
    std::vector<branch> all;
    if (!root || !read(*root, std::nullopt, all) || count(all) > handles_->left() + nodes_.size())
        return false;
    std::array<int, 3> given{};
    for (std::size_t i = 0; i < given.size(); ++i)
        if (const element::value* const value = root->find(setting_names[i])) {
            const std::optional<int> number = number_in(value->text);
            if (!number || (*number < 0 && !may_be_negative(i))) return false;
            given[i] = *number;
        }
    settings = given;
    forget_all();
    plant(all, 0);
    changed();
    return true;
}

bool items::describe(format how, std::u16string_view text) {
    const std::string bytes = win::to_utf8(text);
    return describe(how == format::json ? read_json(bytes) : read_xml(bytes, shr::xml::encoding::utf8));
}

bool items::load(format how, std::u16string_view path) {
    const std::optional<std::string> bytes = win::read_file(path);
    return bytes &&
           describe(how == format::json ? read_json(*bytes) : read_xml(*bytes, shr::xml::encoding::declared));
}

}  // namespace gui::ribbon
