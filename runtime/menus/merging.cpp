// Merges the menus of an embedded document into a window's menu bar, while the user works on it.
#include <algorithm>

#include "objmgr/sessionwindows.h"
#include "shownmenu.h"
#include "toolbarset.h"

namespace {

// Menus with any other value of the attribute are left out of the merged bar.
enum merge_option : std::int32_t { of_files = 0, of_windows = 2, of_program = 4 };

// Lives with the window for as long as the document's menus are merged. `of` is the bar from which
// `shown` was built; it is weak, so the merge doesn't keep the program's bar alive. `sheets` is
// the menu opened by the windows item, or null.
struct merged_menu {
    embed::work_menus own;
    std::weak_ptr<const gui::menu> of;
    std::shared_ptr<gui::menu> shown, sheets;

    void fill(const FN_CTLDATA& window, const gui::menu* bar);
};

// Fills the merged bar. The program's menus go where their attribute `mergeoption` says; only the first
// visible one counts as the menu of files or of windows.
void merged_menu::fill(const FN_CTLDATA& window, const gui::menu* bar) {
    std::vector<gui::menu_item> files, windows, program;
    // Without a bar of the program, only the document's own menus are merged.
    for (const gui::menu_item& each : bar ? bar->items() : std::vector<gui::menu_item>()) {
        const rtmen* const item = menus::record_of(window.session, each.command);
        if (each.hidden || !each.below || !item || !item->object) continue;
        switch (menus::fields_of(window.session, item->object).number(attribute::mergeoption)) {
            case of_files:
                if (files.empty()) files.push_back(each);
                break;
            case of_windows:
                if (windows.empty()) windows.push_back(each);
                break;
            case of_program: program.push_back(each); break;
            default: break;
        }
    }
    const bool has_sheets = window.as_window->is_sheet() || window.as_window->is_frame();
    // A window without sheets has no use for a separate windows menu, so it joins the program's
    // menus. The exchange empties `windows`, which keeps the item from being inserted twice and
    // leaves `sheets` null.
    if (!has_sheets) std::ranges::move(std::exchange(windows, {}), std::back_inserter(program));
    sheets = windows.empty() ? nullptr : windows.front().below;
    // The menu is emptied and filled again in place, so those who already hold `shown` see the
    // change.
    shown->clear();
    if (bar) shown->set_look(bar->look());
    // This order is that of the finished bar, from left to right; -1 appends.
    for (const std::vector<gui::menu_item>& part : {files, own.edit, program, own.object, windows, own.help})
        for (const gui::menu_item& each : part) shown->insert(-1, each);
}

}  // namespace

menus::bar_menus menus::with_work(FN_CTLDATA& window, const bar_menus& of_program) {
    const auto& bar = of_program.bar;
    auto* const merged = window.attached.find<std::optional<merged_menu>>();
    if (!merged || !*merged) return of_program;
    // Builds the bar on first use and again when the program's bar is another one. `shown` needs
    // its own test: with a null bar, an empty `of` would already compare equal.
    if (!(*merged)->shown || (*merged)->of.lock() != bar) {
        (*merged)->of = bar;
        (*merged)->shown = std::make_shared<gui::menu>();
        (*merged)->fill(window, bar.get());
    }
    return {(*merged)->shown, (*merged)->sheets};
}

// Drops any earlier merge. The new one stays unfilled until with_work asks for it; an empty `own`
// just ends the merge.
void menus::merge(FN_CTLDATA& window, std::optional<embed::work_menus> own) {
    auto& merged = window.attached.get<std::optional<merged_menu>>();
    merged.reset();
    if (own) merged = merged_menu{std::move(*own), {}, {}};
}

void menus::bar_has_changed(COB_THIS* session, const gui::menu& bar) {
    windows_of(session)->controls.find([&bar](FN_CTLDATA& each) {
        auto* const merged = each.attached.find<std::optional<merged_menu>>();
        // Only merges built from this bar are refilled. One that hasn't been built yet has an
        // empty `of` and is left to with_work.
        if (merged && *merged && (*merged)->of.lock().get() == &bar) (*merged)->fill(each, &bar);
        return false;
    });
}

void menus::hide_toolbars(FN_CTLDATA& window, bool hidden) {
    ToolBarSet* const set = toolbars::set_of(window);
    if (set && set->is_hidden != hidden) FN_ToolBarShowAll(set, !hidden);
}
