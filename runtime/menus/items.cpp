// Reads from the fields of a menu item how it looks.
#include "objmgr/arrays.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "shownmenu.h"
#include "systemtypes/windows.h"
#include "windows/resources/resources.h"

namespace menus {

namespace {

constexpr std::u16string_view separator = u"-";

// Whether this is the menu's default item: the first visible one with the attribute `default`.
bool is_usual(COB_THIS* session, const rtmen& item, const visible_fields& fields) {
    // An item qualifies only while it is visible itself, so a hidden default passes the role on to
    // the next visible one.
    if (!fields.is_true(attribute::default_) || !fields.is_true(attribute::visible)) return false;
    const auto& siblings = item.in->items();
    // `place` counts the items that come earlier in the same menu, so only those are searched.
    // With a hidden default at place 0 and a visible default at place 1, the item at place 1 is
    // the usual one and a visible default at place 2 is not. `item.in` must be set and hold at
    // least `place` items.
    return std::none_of(siblings.begin(), siblings.begin() + item.place, [&](const gui::menu_item& each) {
        const rtmen* before = record_of(session, each.command);
        if (!before || !before->object) return false;
        const visible_fields its_fields = fields_of(session, before->object);
        return its_fields.is_true(attribute::default_) && its_fields.is_true(attribute::visible);
    });
}

// An empty result means that the field still holds its usual value, so the menu sets no colour of
// its own there.
std::optional<draw::colour> chosen_colour(const visible_fields& fields, attribute name,
                                          std::int32_t usual_one) {
    const std::int32_t colour = fields.number(name);
    return colour == usual_one ? std::nullopt : std::optional(colour_of_script(colour));
}

draw::font_request font_of(const visible_fields& fields) {
    draw::font_request request;
    request.face = fields.text(attribute::facename);
    request.weight = fields.number(attribute::fontweight);
    request.italic = fields.is_true(attribute::italic);
    request.underlined = fields.is_true(attribute::underline);
    return request;
}

// Whether the menu has colours of its own instead of the theme's.
bool has_look(const visible_fields& fields) { return fields.number(attribute::menustyle) == 1; }

}  // namespace

visible_fields fields_of(COB_THIS* session, OB_OBJECT* item) {
    // The class lookup is dereferenced at once, so `item` must be an object whose system class has
    // a visible class.
    return {session, item, *find_visible_class(ob_get_obinst_system_class(session, item))};
}

std::vector<OB_OBJECT*> parts_of(COB_THIS* session, OB_OBJECT* menu) {
    std::vector<OB_OBJECT*> parts;
    std::uint32_t count = 0;
    ob_array* list = ob_get_array_field(session, menu, system_type::menu::field::item, &count);
    // A missing list gives no parts. Elements without an object are skipped, so a place in the
    // result can be lower than the element's place in the array.
    for (std::uint32_t i = 0; list && i < count; ++i)
        if (const value_record& each = *array_item(list, i); holds_object(each) && each.bits)
            parts.push_back(each.pointer<OB_OBJECT>());
    return parts;
}

// Reads `item.below` to tell a plain item from one that opens a menu, so the submenu has to be
// attached before this is called.
gui::menu_item item_of(COB_THIS* session, const rtmen& item) {
    gui::menu_item shown;
    shown.command = item.command;
    // Without an object there are no fields to read; the entry keeps its command and stays hidden.
    if (!item.object) {
        shown.hidden = true;
        return shown;
    }
    const visible_fields fields = fields_of(session, item.object);
    shown.below = item.below;
    shown.text = fields.text(attribute::text);
    // A lone dash is a line only inside a dropped menu. In the bar, or on an item that opens a
    // menu, it remains ordinary text.
    shown.separator = !item.stands_in_bar && !item.below && shown.text == separator;
    shown.hidden = !fields.is_true(attribute::visible);
    shown.enabled = fields.is_true(attribute::enabled);
    shown.checked = !item.below && fields.is_true(attribute::checked);
    shown.usual = is_usual(session, item, fields);
    shown.shortcut = static_cast<std::uint32_t>(fields.number(attribute::shortcut));
    const std::u16string picture = fields.text(attribute::itempicturename);
    if (!picture.empty() && fields.is_true(attribute::showpictures))
        shown.picture = windows::find_picture(session, picture);
    return shown;
}

// Starts from the look of the menu above, so whatever isn't replaced here is inherited.
gui::menu_look look_of(COB_THIS* session, OB_OBJECT* menu, const gui::menu_look& above) {
    constexpr std::int32_t menu_text = 0x08000007, menu_ground = 0x08000004, chosen = 0x0800000D;
    const visible_fields own = fields_of(session, menu);
    const std::vector<OB_OBJECT*> parts = parts_of(session, menu);
    // A menu without a look of its own takes the one of its first part. Only an empty menu is left
    // with its own fields in that case.
    const visible_fields fields = parts.empty() || has_look(own) ? own : fields_of(session, parts.front());
    gui::menu_look look = above;
    // The heading is the one thing that isn't inherited; otherwise a submenu would repeat the
    // title of the menu above it.
    look.heading.clear();
    if (has_look(fields)) {
        // The sign of the stored size doesn't matter: 12 and -12 both ask for -12.
        look.font = windows::find_font(font_of(fields), -std::abs(fields.number(attribute::textsize)));
        look.text = chosen_colour(fields, attribute::textcolor, menu_text);
        look.background = chosen_colour(fields, attribute::backcolor, menu_ground);
        look.chosen = chosen_colour(fields, attribute::highlightcolor, chosen);
        // Whether there is a title can be decided by the first part, but the text always comes
        // from the menu itself.
        if (fields.is_true(attribute::showtitlebar)) look.heading = own.text(attribute::titletext);
    }
    return look;
}

}  // namespace menus
