/*
 * Fills a list view with the registered controls and lets the user add or remove one by running
 * the registration code in a control's own shared object. `show_in` has to come first, since it
 * stores the window that the other methods of the list work on. `fill` reads the classes again and
 * rebuilds the rows in the order of `controls_`, so a row's number is also an index, which
 * `chosen` relies on. A successful registration or unregistration is published before the list is
 * filled again.
 */
#include "embed/controllist.h"

#include <algorithm>

#include "com/componentlibrary.h"
#include "com/publishing.h"
#include "com/registry.h"
#include "draw/picturelist.h"
#include "embed/titles.h"
#include "gui/controls/listview/listview.h"
#include "gui/dialogs.h"
#include "gui/dialogs/folder.h"
#include "gui/drawings.h"
#include "shr/format.h"
#include "win/file.h"
#include "win/path.h"

namespace embed {

namespace {

int tell(HWND owner, const std::u16string& text, bool registers, std::uint32_t buttons = MB_OK) {
    return gui::ask(owner, text, registers ? u"OLE Control Register" : u"OLE Control Unregister",
                    buttons | MB_ICONEXCLAMATION);
}

// Steers the loop in `register_new`: `another_file` opens the file dialog again, while the other
// two end it.
enum class answer { done, another_file, given_up };

answer register_file(HWND owner, const std::u16string& path) {
    const std::u16string name(gui::name_of(path));
    const auto refuse = [&](const std::u16string& text) {
        tell(owner, text, true);
        return answer::another_file;
    };
    const com::component_library library(path);
    if (!library.is_loaded()) {
        // The result of `refuse` is dropped here on purpose: the message is shown, but the user
        // isn't asked for another file.
        refuse(name + u" failed to load properly.");
        return answer::given_up;
    }
    if (!library.can_register())
        return refuse(name +
                      u" is not an OLE control that can self-register. Registration procedure not found.");
    // Without the mark the user decides, and any answer but OK leads back to the file dialog.
    if (!library.is_marked() &&
        tell(owner,
             name + u" is not marked as supporting self-registration.\nHowever, the function "
                    u"\"DllRegisterServer\" was found.\n\nDo you want to attempt to register this file as a "
                    u"control?",
             true, MB_OKCANCEL) != IDOK)
        return answer::another_file;
    const HRESULT result = library.add_classes();
    if (SUCCEEDED(result)) return answer::done;
    // `%i` shows the code as a signed number: 0x80004005 appears as -2147467259.
    return refuse(shr::format(u"%s <SCODE=%i> failed to properly self-register.", name.c_str(), result));
}

}  // namespace

std::shared_ptr<const draw::picture> toolbox_picture(const com::class_entry& its_class) {
    const std::u16string named = com::registered_text(com::class_key(its_class.id) + u"\\ToolboxBitmap32");
    if (named.empty()) return nullptr;
    // What follows the first comma is cut off, so "box.bmp,1" gives "box.bmp"; without a comma
    // `find` returns `npos` and the whole text stays. The path is completed from the folder of the
    // control's server.
    const std::u16string path =
        gui::whole_path(named.substr(0, named.find(u',')), gui::folder_of(its_class.server));
    const auto bytes = win::read_plain_file(path);
    return bytes ? draw::read_picture(std::as_bytes(std::span(*bytes))) : nullptr;
}

void control_list::show_in(HWND list) {
    list_ = list;
    gui::list_view::insert_column(list_, 0, {.title = u""});
    fill();
}

void control_list::fill() {
    controls_ = com::classes(com::class_kind::control);
    // Classes without a ProgID are left out, so the list can be empty although controls are
    // registered.
    std::erase_if(controls_, [](const com::class_entry& each) { return each.prog_id.empty(); });
    // Must precede the insertion of rows, or their numbers would no longer match the indices in
    // `controls_`.
    sort_by_title(controls_, &com::class_entry::name);
    const auto pictures = std::make_shared<draw::picture_list>(draw::size{16, 16});
    SendMessageW(list_, LVM_DELETEALLITEMS, 0, 0);
    gui::list_view::set_pictures(list_, gui::LVSIL_SMALL, pictures);
    int row = 0;
    for (const com::class_entry& each : controls_) {
        const auto its_own = toolbox_picture(each);
        gui::list_view::insert(list_, row++, each.name,
                               pictures->add(its_own ? its_own : gui::drawing_of("ole")));
    }
    fit();
    gui::list_view::mark(list_, 0);
}

void control_list::fit() { gui::list_view::stretch_column(list_, 0, 100); }

const com::class_entry* control_list::chosen() const {
    // A negative row turns into a huge number in the cast, so the one comparison below also covers
    // it.
    const auto row = static_cast<std::size_t>(gui::list_view::first_chosen(list_));
    return row < controls_.size() ? &controls_[row] : nullptr;
}

void control_list::register_new(HWND owner) {
    // `owner` is checked again after each step that shows a dialog, since it may be destroyed
    // meanwhile.
    for (answer last = answer::another_file; last == answer::another_file && IsWindow(owner);) {
        const auto files = gui::choose_files(
            owner, {.title = u"Browse", .filters = {{u"OLE Controls", {u"*.so"}}, {u"All Files", {u"*"}}}});
        if (!files || !IsWindow(owner)) return;
        last = register_file(owner, files->front());
        if (last != answer::done) continue;
        com::publish_classes();  // the names that it returns stay with other programs
        if (IsWindow(owner)) fill();
    }
}

void control_list::unregister(HWND owner) {
    const com::class_entry* const row = chosen();
    if (!row) return;
    // A copy, because `row` points into `controls_`, whose elements `fill` replaces.
    const com::class_entry control = *row;
    const com::component_library library(control.server);
    // Choosing the message also does the work: `remove_classes` runs within this expression, only
    // once the library is loaded and has the procedure. Null means success.
    const char16_t* const problem =
        !library.is_loaded() ? u" failed to load properly."
        : library.can_unregister()
            ? FAILED(library.remove_classes()) ? u" failed to properly unregister itself." : nullptr
        : library.is_marked() ? u" is not an OLE control that can unregister itself. Unregistration "
                                u"procedure not found."
                              : u" is not an OLE control that can unregister itself.";
    if (problem) {
        tell(owner, control.name + problem, false);
        return;
    }
    com::publish_classes();  // the names that it returns stay with other programs
    fill();
}

}  // namespace embed
