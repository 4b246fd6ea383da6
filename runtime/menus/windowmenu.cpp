// Makes, shows and destroys the menu of a window.
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "shownmenu.h"
#include "toolbarset.h"

namespace {

struct menu_of_window {
    std::unique_ptr<menus::shown_menu> shown;
};

// Shows the menu; the window's inner area changes without an event "size".
void show_in_bar(const kept_control& window, const std::shared_ptr<gui::menu>& menu) {
    if (window->as_window->is_sheet()) return;
    window->as_window->sets_menu = true;
    gui::set_menu_bar(window->window, menus::with_work(*window, {menu, nullptr}).bar);
    if (window) window->as_window->sets_menu = false;
}

}  // namespace

OB_OBJECT* menus::object_of(FN_CTLDATA& window) {
    const visible_fields fields(window);
    return fields.text(attribute::menuname).empty() ? nullptr : fields.object(attribute::menuobject);
}

std::shared_ptr<gui::menu> menus::menu_of(const FN_CTLDATA& window) {
    const auto* const found = window.attached.find<menu_of_window>();
    return found && found->shown ? found->shown->menu() : nullptr;
}

void menus::show_bar(FN_CTLDATA& window) { show_in_bar(kept_control(&window), menus::menu_of(window)); }

std::deque<rtmen>* menus::items_of(const FN_CTLDATA& window) {
    const auto* const found = window.attached.find<menu_of_window>();
    return found && found->shown ? &found->shown->items() : nullptr;
}

bool menus::create_bar(FN_CTLDATA& window) {
    OB_OBJECT* const object = menus::object_of(window);
    if (!object || window.as_window->kind == window_kind::child) return true;
    const kept_control kept(&window);
    auto made = menus::shown_menu::make(window.session, object, &window, menus::shown_menu::shown_as::bar);
    if (!made) return false;
    const auto menu = made->menu();
    const auto before = std::exchange(window.attached.get<menu_of_window>().shown, std::move(made));
    show_in_bar(kept, menu);
    if (kept) toolbars::make_toolbars(window);
    ToolBarSet* const set = kept ? toolbars::set_of(window) : nullptr;
    // The first toolbar may stand where that of another window was.
    if (const ToolBarGroup* const first = set ? set->find(window.window, 0) : nullptr)
        toolbars::tell_moved(*set, first->id);
    return true;
}

void menus::destroy_bar(FN_CTLDATA& window) {
    const kept_control kept(&window);
    auto* const found = window.attached.find<menu_of_window>();
    const auto before = found ? std::move(found->shown) : nullptr;
    if (!before) return;
    toolbars::remove_toolbars(window);
    if (kept) show_in_bar(kept, nullptr);
}
