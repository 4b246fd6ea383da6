// Assignments to the fields of menu items that are shown, and script functions that do the same.
#include "objmgr/backing.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "shownmenu.h"
#include "sysfunc/arguments.h"
#include "toolbarset.h"

namespace {

void show(COB_THIS* session, const rtmen& item) {
    item.in->replace(item.place, menus::item_of(session, item));
    if (!item.parent) menus::bar_has_changed(session, *item.in);
}

template <typename Call>
void for_each_beside(COB_THIS* session, const rtmen& item, Call&& call) {
    for (std::size_t place = 0; place < item.in->items().size(); ++place) {
        const rtmen* const each = menus::record_of(session, item.in->items()[place].command);
        if (each && each != &item && each->object) call(*each, menus::fields_of(session, each->object));
    }
}

// Only one item of a menu is the default one. When this item becomes the default, the others lose the
// attribute. Items that had the attribute are shown again, also when this item appears or is hidden.
void choose_usual(COB_THIS* session, const rtmen& item, attribute changed) {
    const bool takes_over =
        changed == attribute::default_ && menus::fields_of(session, item.object).is_true(attribute::default_);
    for_each_beside(session, item, [&](const rtmen& each, const visible_fields& fields) {
        if (!fields.is_true(attribute::default_)) return;
        if (takes_over) fields.set(attribute::default_, 0);
        show(session, each);
    });
}

void change_heading(COB_THIS* session, const rtmen& item) {
    gui::menu_look look = item.below->look();
    look.heading = menus::look_of(session, item.object, look).heading;
    item.below->set_look(std::move(look));
}

// Whether an attribute belongs to a whole menu. These are read only when the menu is made.
bool is_of_menu(attribute changed) {
    switch (changed) {
        case attribute::menustyle:
        case attribute::textcolor:
        case attribute::backcolor:
        case attribute::highlightcolor:
        case attribute::textsize:
        case attribute::fontweight:
        case attribute::facename:
        case attribute::italic:
        case attribute::underline:
        case attribute::titlecolor:
        case attribute::picturebackcolor:
        case attribute::showtitlebar:
        case attribute::showpictures:
        case attribute::titlegradient:
        case attribute::picturegradient: return true;
        default: return false;
    }
}

}  // namespace

void menus::item_assigned(COB_THIS* session, OB_OBJECT* object, attribute changed) {
    if (is_of_menu(changed) || !windows_of(session)) return;
    std::vector<std::uint16_t> shown;
    for (const rtmen* item : menus::table_of(session).of_object(object)) {
        if (changed == attribute::titletext && item->below) change_heading(session, *item);
        if (!item->in) continue;
        if (changed == attribute::checked && item->below)
            menus::fields_of(session, object).set(attribute::checked, 0);
        if (changed == attribute::default_ || changed == attribute::visible)
            choose_usual(session, *item, changed);
        show(session, *item);
        // Changing a toolbar may run a script that destroys items.
        shown.push_back(item->command);
    }
    for (const std::uint16_t command : shown)
        if (const rtmen* const item = menus::record_of(session, command); item && item->object)
            toolbars::item_changed(session, *item, changed);
}

namespace backing {

const object_backing& menus() {
    static constexpr struct : object_backing {
        void assigned(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) const override {
            if (!windows_of(session) || !windows_of(session)->application_is_active) return;
            const auto attributes =
                find_visible_class(ob_get_obinst_system_class(session, object))->attributes;
            if (field < attributes.size()) menus::item_assigned(session, object, attributes[field]);
        }
        // Hides the item of an object that is destroyed.
        void ends(COB_THIS* session, OB_OBJECT* object) const override {
            auto* const table =
                windows_of(session) ? windows_of(session)->attached.find<::menus::item_table>() : nullptr;
            if (!table) return;
            for (rtmen* item : table->of_object(object)) {
                ob_clear_instance_ref_no_del(session, &item->object);
                item->object = nullptr;
                if (item->in) show(session, *item);
            }
            table->by_object.erase(object);
        }
    } of_menus;
    return of_menus;
}

}  // namespace backing

namespace {

constexpr std::int16_t done = 1, not_done = -1;

// Checks or unchecks an item, unless it opens a menu or is hidden.
std::uint32_t check(COB_THIS* session, bool checked) {
    OB_OBJECT* const object = session->current_object;
    if (!object) return sysfunc::give_null(session, type_int);
    const rtmen* const item = menus::record_of(session, object);
    const visible_fields fields = menus::fields_of(session, object);
    if (!item || !item->in || item->below || !fields.is_true(attribute::visible))
        return sysfunc::give_int(session, not_done);
    fields.set(attribute::checked, checked);
    menus::item_assigned(session, object, attribute::checked);
    return sysfunc::give_int(session, done);
}

std::uint32_t enable(COB_THIS* session, bool enabled) {
    OB_OBJECT* const object = session->current_object;
    if (!object) return sysfunc::give_null(session, type_int);
    menus::fields_of(session, object).set(attribute::enabled, enabled);
    menus::item_assigned(session, object, attribute::enabled);
    return sysfunc::give_success(session, menus::record_of(session, object));
}

}  // namespace

OV_EXPORT std::uint32_t fnCheck(COB_THIS* session, std::uint32_t) { return check(session, true); }
OV_EXPORT std::uint32_t fnUnCheck(COB_THIS* session, std::uint32_t) { return check(session, false); }
OV_EXPORT std::uint32_t fnEnable(COB_THIS* session, std::uint32_t) { return enable(session, true); }
OV_EXPORT std::uint32_t fnDisable(COB_THIS* session, std::uint32_t) { return enable(session, false); }
