// The dialog with the classes that are registered here or on D-Bus, and what they have for scripts.
#include <algorithm>
#include <map>
#include <optional>

#include "com/ids.h"
#include "com/registry.h"
#include "embed/controllist.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/treeview/treeview.h"
#include "gui/dialogs/dialog.h"
#include "gui/drawings.h"
#include "ole/classmembers.h"
#include "win/registry.h"

namespace ole {

namespace {

using com::class_kind;
using lines = std::vector<shown_member>;

// The lines at the top of the tree.
struct root {
    class_kind kind;
    const char16_t* title;
    std::string_view drawing;
};
// Entries keep pointers to these, so the array must outlive the dialog. browse_classes searches
// them in this order, so a class found under several kinds is shown under the first.
constexpr root roots[] = {{class_kind::insertable, u"Insertable Objects", "ole"},
                          {class_kind::control, u"OLE Custom Controls", "commandbutton"},
                          {class_kind::programmable, u"Programmable Objects", "toolkitcodeinsight"}};

// A subkey Version with the text 1.0 gives "Version = 1.0", and one without text just its name. A
// key that can't be opened or read gives no lines.
lines lines_below(const std::u16string& key) {
    lines found;
    const auto opened = RegOpenKeyExW(HKEY_CLASSES_ROOT, key);
    if (!opened) return found;
    for (const std::u16string& name : RegEnumKeyExW(*opened).value_or(std::vector<std::u16string>())) {
        const std::u16string value = com::registered_text(key + u'\\' + name);
        const std::u16string title = name == u"TypeLib" ? name + u" - GUID" : name;
        found.push_back({value.empty() ? name : title + u" = " + value, u"", name});
    }
    return found;
}

lines name_of_library(const CLSID& id) {
    com::reference<ITypeLib> library;
    com::bstr name;
    // The index -1 asks for the name of the library itself, not of a type in it.
    const bool is_told = find_library(id, library) == automation::outcome::ok &&
                         SUCCEEDED(library->GetDocumentation(-1, name.receive(), nullptr, nullptr, nullptr));
    return is_told ? lines{{u"TypeLib = " + std::u16string(name.view()), u""}} : lines();
}

// Returns the registry's entries for a class; none for a class on the bus.
lines information_on(const CLSID& id) {
    const std::u16string key = com::class_key(id);
    lines found = lines_below(key);
    // Returning before the GUID is added keeps the list empty, so that add_group leaves the whole
    // group out.
    if (found.empty()) return found;
    for (shown_member& each : found) {
        if (each.name == u"TypeLib") each.below = name_of_library(id);
        if (each.name == u"Orvant") each.below = lines_below(key + u"\\Orvant");
    }
    found.insert(found.begin(), {u"GUID = " + com::text_of(id), u""});
    return found;
}

// Fills its tree as lines are opened: a root gets its classes, a class its groups with all their
// lines. Each line's data leads to an entry that tells what the line is and which script text
// belongs to it. Entries are added and never removed while the dialog lives.
class class_browser final : public gui::dialog {
  public:
    explicit class_browser(HWND owner);

    void show_all();
    // Shows only that class, with all its groups open.
    void show(const root& kind, const com::class_entry& its_class, const com::reference<IUnknown>& object);

  protected:
    void arrange(draw::size room) override;
    std::intptr_t notified(const NMHDR& what) override;

  private:
    // What a line of the tree stands for.
    struct entry {
        std::u16string script = {};
        const root* kind = nullptr;  // set for roots and classes
        std::optional<com::class_entry> its_class = {};
        com::reference<IUnknown> object = nullptr;  // an object of the class, which tells its members
        bool is_loaded = false;
    };

    struct group {
        const char16_t* title;
        std::string_view drawing, drawing_of_lines;
        std::u16string script;  // for lines that have none of their own
    };

    int add_line(int parent, std::u16string_view label, int picture, entry what, bool children);
    int add_class(int parent, const root& kind, const com::class_entry& its_class,
                  const com::reference<IUnknown>& object);
    int drawing(std::string_view word);
    void load(int item);
    void load_members(int item, const entry& of);
    void add_group(int parent, const group& its, const lines& all);
    void add_lines(int parent, const group& its, const lines& all);
    void begin();
    void show_script(int item);
    entry* entry_of(int item);

    std::vector<entry> entries_;
    const std::shared_ptr<draw::picture_list> pictures_ =
        std::make_shared<draw::picture_list>(draw::size{16, 16});
    // The keys are views, so the words must be literals or otherwise outlive the map.
    std::map<std::string_view, int> drawings_;  // index in pictures_
    HWND tree_, script_, accept_;
};

class_browser::class_browser(HWND owner)
    : dialog(owner, u"OLE Object Browser", {460, 420}, true),
      tree_(add(u"treeview", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS | WS_TABSTOP,
                u"", 0, WS_EX_CLIENTEDGE)),
      script_(add_edit(0, ES_READONLY)),
      accept_(add_button(u"OK", IDOK, true)) {
    gui::tree_view::set_pictures(tree_, gui::TVSIL_NORMAL, pictures_);
}

int class_browser::drawing(std::string_view word) {
    const auto [known, is_new] = drawings_.try_emplace(word, 0);
    if (is_new) known->second = pictures_->add(gui::drawing_of(word));
    return known->second;
}

void class_browser::show_all() {
    for (const root& each : roots)
        add_line(0, each.title, drawing(each.drawing), {std::u16string(word_for(each.kind)), &each}, true);
    begin();
}

// kind must be one of roots, since the entry keeps its address. Loading comes before expanding, as
// the new item has no lines yet; a notification that expanding sends then finds it loaded.
void class_browser::show(const root& kind, const com::class_entry& its_class,
                         const com::reference<IUnknown>& object) {
    const int item = add_class(0, kind, its_class, object);
    load(item);
    gui::tree_view::expand_all(tree_, item);
    begin();
}

void class_browser::begin() {
    SendMessageW(tree_, TVM_SELECTITEM, gui::TVGN_CARET, gui::tree_view::next(tree_, gui::TVGN_ROOT));
    show_script(gui::tree_view::next(tree_, gui::TVGN_CARET));
    SetFocus(tree_);
}

// Works from the bottom up. With a height of 300, margin 10, button height 25, row height 20 and
// gap 5, below is 255, the script runs from 235 to 255 and the tree ends at 230.
void class_browser::arrange(draw::size room) {
    const int below = room.height - 2 * margin - button_height;
    place(tree_, {margin, margin, room.width - margin, below - row_height - gap});
    place(script_, {margin, below - row_height, room.width - margin, below});
    place_buttons({accept_});
}

// The data is the entry's index plus 1, so the first line has 1, and 0 means no entry.
int class_browser::add_line(int parent, std::u16string_view label, int picture, entry what, bool children) {
    entries_.push_back(std::move(what));
    return gui::tree_view::insert(tree_, parent, gui::tree_view::last,
                                  {.label = std::u16string(label),
                                   .picture = picture,
                                   .selected_picture = picture,
                                   .children = children,
                                   .data = static_cast<std::intptr_t>(entries_.size())});
}

// Without a toolbox picture the class shows the drawing of its kind. Without a ProgID its script
// text is the bare word ProgID.
int class_browser::add_class(int parent, const root& kind, const com::class_entry& its_class,
                             const com::reference<IUnknown>& object) {
    const auto its_own = embed::toolbox_picture(its_class);
    const std::u16string script = its_class.prog_id.empty() ? u"ProgID" : its_class.prog_id;
    return add_line(parent, its_class.name, its_own ? pictures_->add(its_own) : drawing(kind.drawing),
                    {script, &kind, its_class, object}, true);
}

// The pointer holds until the next add_line, which may move the entries.
class_browser::entry* class_browser::entry_of(int item) {
    const auto shown = gui::tree_view::get(tree_, item);
    return shown && shown->data ? &entries_[static_cast<std::size_t>(shown->data) - 1] : nullptr;
}

void class_browser::load(int item) {
    entry* const own = entry_of(item);
    // Marked before anything is added, so opening a line again adds nothing. Groups and members
    // have no kind, as their lines were added along with them.
    if (!own || std::exchange(own->is_loaded, true) || !own->kind) return;
    // A copy, because adding lines makes entries_ grow, and own could then point to freed memory.
    const entry asked = *own;
    if (asked.its_class) return load_members(item, asked);
    for (const com::class_entry& each : com::classes(asked.kind->kind))
        add_class(item, *asked.kind, each, nullptr);
}

void class_browser::load_members(int item, const entry& of) {
    const class_members members =
        of.object ? members_of(*of.object, of.kind->kind) : members_of(of.its_class->id, of.kind->kind);
    // Asking for the members can run the component's code, and the dialog may be gone by the time
    // that returns.
    if (!IsWindow(tree_)) return;
    // Events belong to the control in the form, the rest to the object inside it, so their script
    // words differ: OLECustomControl and OLECustomControl.object for a control.
    const std::u16string word(word_for(of.kind->kind)), object = object_word_for(of.kind->kind);
    add_group(item, {u"Class Information", "information", "scriptyes", object},
              information_on(of.its_class->id));
    add_group(item, {u"Properties", "properties", "parameter", object}, members.properties);
    add_group(item, {u"Events", "event", "event", word}, members.events);
    add_group(item, {u"Functions", "function", "function", object}, members.functions);
}

void class_browser::add_group(int parent, const group& its, const lines& all) {
    if (all.empty()) return;
    add_lines(add_line(parent, its.title, drawing(its.drawing), {its.script}, true), its, all);
}

// Goes down through the lines below each line, such as the values of a property. The group's
// script stands in where a line has none.
void class_browser::add_lines(int parent, const group& its, const lines& all) {
    for (const shown_member& each : all)
        add_lines(add_line(parent, each.line, drawing(its.drawing_of_lines),
                           {each.script.empty() ? its.script : each.script}, !each.below.empty()),
                  its, each.below);
}

void class_browser::show_script(int item) {
    if (const entry* const chosen = entry_of(item)) SetWindowTextW(script_, chosen->script.c_str());
}

std::intptr_t class_browser::notified(const NMHDR& what) {
    // Loading happens before the line opens, so its children are there in time. Returning 0 lets
    // the tree go on with opening it.
    const bool expands = what.code == TVN_ITEMEXPANDINGW;
    if (what.hwndFrom != tree_ || !(expands || what.code == TVN_SELCHANGEDW)) return 0;
    const int item = reinterpret_cast<const gui::NMTREEVIEW&>(what).new_item;
    expands ? load(item) : show_script(item);
    return 0;
}

}  // namespace

// name is a ProgID. When it is empty or isn't found under one of the roots, the whole tree is
// shown instead of one class.
void browse_classes(HWND owner, const std::u16string& name) {
    if (!gui::has_screen()) return;
    for (const root& each : roots) {
        const auto all = name.empty() ? std::vector<com::class_entry>() : com::classes(each.kind);
        const auto found = std::ranges::find(all, name, &com::class_entry::prog_id);
        if (found == all.end()) continue;
        class_browser browser(owner);
        browser.show(each, *found, nullptr);
        browser.run();
        return;
    }
    class_browser browser(owner);
    browser.show_all();
    browser.run();
}

void browse_class(HWND owner, const com::class_entry& its_class, const com::reference<IUnknown>& object) {
    if (!gui::has_screen()) return;
    class_browser browser(owner);
    // The class counts as a control whatever it is registered as; the search can't fail, since
    // roots has that kind.
    browser.show(*std::ranges::find(roots, class_kind::control, &root::kind), its_class, object);
    browser.run();
}

}  // namespace ole
