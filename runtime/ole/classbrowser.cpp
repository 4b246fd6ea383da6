// The dialog with the classes that are registered here or on the bus, and what they have for scripts.
#include <algorithm>
#include <optional>

#include "com/ids.h"
#include "com/registry.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/treeview/treeview.h"
#include "gui/dialogs/dialog.h"
#include "ole/classmembers.h"
#include "win/registry.h"

namespace ole {

namespace {

using com::class_kind;

std::vector<shown_member> lines_below(const std::u16string& key) {
    std::vector<shown_member> lines;
    const auto opened = RegOpenKeyExW(HKEY_CLASSES_ROOT, key);
    if (!opened) return lines;
    for (const std::u16string& name : RegEnumKeyExW(*opened).value_or(std::vector<std::u16string>())) {
        const std::u16string value = com::registered_text(key + u'\\' + name);
        const std::u16string title = name == u"TypeLib" ? name + u" - GUID" : name;
        lines.push_back({value.empty() ? name : title + u" = " + value, u""});
    }
    return lines;
}

// As the registry has it; a name on the bus has nothing there.
std::vector<shown_member> information_on(const CLSID& id) {
    const std::u16string key = com::class_key(id);
    std::vector<shown_member> lines = lines_below(key);
    if (lines.empty()) return lines;
    lines.insert(lines.begin(), {u"GUID = " + com::text_of(id), u""});
    for (shown_member& each : lines_below(key + u"\\Orvant")) lines.push_back(std::move(each));
    return lines;
}

class class_browser final : public gui::dialog {
  public:
    class_browser(HWND owner, const std::u16string& name);

  protected:
    void arrange(draw::size room) override;
    std::intptr_t notified(const NMHDR& what) override;

  private:
    // What a line of the tree stands for.
    struct entry {
        class_kind kind = class_kind::all;
        std::optional<com::class_entry> its_class = {};
        std::u16string script = {};
        bool is_loaded = false;
    };

    int add_line(int parent, std::u16string_view label, entry what, bool children);
    void load(int item);
    void load_classes(int root, class_kind kind);
    void load_members(int item, const com::class_entry& its_class, class_kind kind);
    void add_group(int parent, std::u16string_view title, const std::vector<shown_member>& lines);
    void show_script(int item);
    bool show_class(class_kind kind, const std::u16string& name);
    entry* entry_of(int item);

    std::vector<entry> entries_;
    HWND tree_, script_, accept_;
};

class_browser::class_browser(HWND owner, const std::u16string& name)
    : dialog(owner, u"OLE Object Browser", {460, 420}, true),
      tree_(add(u"treeview", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS | WS_TABSTOP,
                u"", 0, WS_EX_CLIENTEDGE)),
      script_(add_edit(0, ES_READONLY)),
      accept_(add_button(u"OK", IDOK, true)) {
    constexpr std::pair<const char16_t*, class_kind> roots[] = {
        {u"Insertable Objects", class_kind::insertable},
        {u"OLE Custom Controls", class_kind::control},
        {u"Programmable Objects", class_kind::programmable}};
    const bool is_open =
        std::ranges::any_of(roots, [&](const auto& root) { return show_class(root.second, name); });
    if (!is_open)
        for (const auto& [title, kind] : roots) add_line(0, title, {kind}, true);
    SendMessageW(tree_, TVM_SELECTITEM, gui::TVGN_CARET, gui::tree_view::next(tree_, gui::TVGN_ROOT));
    show_script(gui::tree_view::next(tree_, gui::TVGN_CARET));
    SetFocus(tree_);
}

void class_browser::arrange(draw::size room) {
    const int below = room.height - 2 * margin - button_height;
    place(tree_, {margin, margin, room.width - margin, below - row_height - gap});
    place(script_, {margin, below - row_height, room.width - margin, below});
    place_buttons({accept_});
}

int class_browser::add_line(int parent, std::u16string_view label, entry what, bool children) {
    entries_.push_back(std::move(what));
    return gui::tree_view::insert(tree_, parent, gui::tree_view::last,
                                  {.label = std::u16string(label),
                                   .children = children,
                                   .data = static_cast<std::intptr_t>(entries_.size())});
}

class_browser::entry* class_browser::entry_of(int item) {
    const auto shown = gui::tree_view::get(tree_, item);
    return shown && shown->data ? &entries_[static_cast<std::size_t>(shown->data) - 1] : nullptr;
}

void class_browser::load(int item) {
    entry* const own = entry_of(item);
    if (!own || std::exchange(own->is_loaded, true)) return;
    const entry asked = *own;
    if (asked.its_class)
        load_members(item, *asked.its_class, asked.kind);
    else if (asked.kind != class_kind::all)
        load_classes(item, asked.kind);
}

void class_browser::load_classes(int root, class_kind kind) {
    for (const com::class_entry& each : com::classes(kind))
        add_line(root, each.name, {kind, each, each.prog_id}, true);
}

void class_browser::load_members(int item, const com::class_entry& its_class, class_kind kind) {
    const class_members members = members_of(its_class.id, kind);
    if (!IsWindow(tree_)) return;
    add_group(item, u"Class Information", information_on(its_class.id));
    add_group(item, u"Properties", members.properties);
    add_group(item, u"Events", members.events);
    add_group(item, u"Functions", members.functions);
}

void class_browser::add_group(int parent, std::u16string_view title, const std::vector<shown_member>& lines) {
    if (lines.empty()) return;
    const int group = add_line(parent, title, {}, true);
    for (const shown_member& each : lines) add_line(group, each.line, {.script = each.script}, false);
}

// That class alone, with all its groups open. False when it is not of the kind.
bool class_browser::show_class(class_kind kind, const std::u16string& name) {
    const auto all = com::classes(kind);
    const auto found = std::ranges::find(all, name, &com::class_entry::prog_id);
    if (found == all.end()) return false;
    const int item = add_line(0, found->name, {kind, *found, found->prog_id}, true);
    load(item);
    gui::tree_view::expand_all(tree_, item);
    return true;
}

void class_browser::show_script(int item) {
    if (const entry* const chosen = entry_of(item)) SetWindowTextW(script_, chosen->script.c_str());
}

std::intptr_t class_browser::notified(const NMHDR& what) {
    const bool expands = what.code == TVN_ITEMEXPANDINGW;
    if (what.hwndFrom != tree_ || !(expands || what.code == TVN_SELCHANGEDW)) return 0;
    const int item = reinterpret_cast<const gui::NMTREEVIEW&>(what).new_item;
    expands ? load(item) : show_script(item);
    return 0;
}

}  // namespace

void browse_classes(HWND owner, const std::u16string& name) {
    if (gui::has_screen()) class_browser(owner, name).run();
}

}  // namespace ole
