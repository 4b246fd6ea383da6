// Lists of files, and the file that the user selects there. Folders are shown in brackets. A file may have
// such a name, too, so the row's data says whether it is a folder. The listed folder becomes the current one,
// so that the names can be opened as they are.
#include <algorithm>
#include <filesystem>

#include "controls/controls.h"
#include "gui/controls/combobox/combobox.h"
#include "method.h"
#include "rowmessages.h"
#include "shr/text.h"
#include "systemtypes/lists.h"
#include "win/path.h"
#include "win/utf8.h"

using namespace ctlmethods;

namespace {

enum file_types : std::uint16_t { read_only = 1, hidden = 2, folders = 16, nothing_else = 0x8000 };
constexpr std::intptr_t folder_row = -1;

bool fits(std::u16string_view name, std::u16string_view pattern) {
    constexpr std::size_t none = std::u16string_view::npos;
    std::size_t at = 0, in_pattern = 0, star = none, from = 0;
    while (at < name.size()) {
        if (in_pattern < pattern.size() && pattern[in_pattern] == u'*') {
            star = in_pattern++;
            from = at;
        } else if (in_pattern < pattern.size() &&
                   (pattern[in_pattern] == u'?' || pattern[in_pattern] == name[at])) {
            ++at, ++in_pattern;
        } else if (star != none) {
            // Lets the last star match one more letter.
            in_pattern = star + 1;
            at = ++from;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of(u'*', in_pattern) == none;
}

struct entry {
    std::u16string name;
    bool is_folder;
};

std::vector<entry> entries_of(std::u16string_view folder, std::u16string_view pattern, std::uint16_t types) {
    namespace fs = std::filesystem;
    std::vector<entry> found;
    const fs::path place(win::native_path(folder));
    if (types & folders && place != place.root_path()) found.push_back({u"..", true});
    const auto names = win::names_in(place.native());
    if (!names) return found;
    for (const std::string& native : *names) {
        std::error_code unknown;
        const fs::file_status state = fs::status(place / native, unknown);
        const bool is_folder = fs::is_directory(state), is_hidden = native.starts_with('.'),
                   is_read_only = (state.permissions() & fs::perms::owner_write) == fs::perms::none;
        if (is_hidden && !(types & hidden)) continue;
        if (is_folder ? !(types & folders) : is_read_only && !(types & read_only)) continue;
        const bool is_usual = !is_folder && !is_hidden && !is_read_only;
        if (is_usual && types & nothing_else) continue;
        std::u16string name = win::from_utf8(native);
        if (is_folder || fits(name, pattern)) found.push_back({std::move(name), is_folder});
    }
    std::ranges::stable_sort(found, [](const entry& a, const entry& b) {
        if (a.is_folder != b.is_folder) return a.is_folder;
        return shr_text_compare(a.name.c_str(), b.name.c_str()) < 0;
    });
    return found;
}

const row_messages& messages_of(const FN_CTLDATA& list) {
    const bool is_list_box =
        list.class_id() == system_type::listbox::id || list.class_id() == system_type::picturelistbox::id;
    return is_list_box ? list_rows : drop_down_rows;
}

bool fill(FN_CTLDATA& list, std::u16string_view path, std::uint16_t types, FN_CTLDATA* label) {
    std::u16string folder(path), pattern = u"*";
    if (path.empty() || !win::is_directory(path)) {
        const std::size_t name = path.find_last_of(u"/\\") + 1;
        folder = path.substr(0, name);
        if (name < path.size()) pattern = path.substr(name);
        if (pattern == u"*.*") pattern = u"*";
    }
    std::optional<std::u16string> whole = GetFullPathNameW(folder.empty() ? u"." : folder);
    if (whole && whole->size() > 1 && whole->back() == u'/') whole->pop_back();
    if (!whole || !SetCurrentDirectoryW(*whole)) return false;
    const row_messages& rows = messages_of(list);
    const kept_control kept(&list), kept_label(label);
    send(list.window, rows.reset);
    for (const entry& each : entries_of(*whole, pattern, types)) {
        if (!kept) return false;
        const std::u16string shown = each.is_folder ? u"[" + each.name + u"]" : each.name;
        const std::int64_t place = send(list.window, rows.add, 0, shown);
        if (kept && place >= 0 && each.is_folder) send(list.window, rows.set_data, place, folder_row);
    }
    if (kept_label && label->window) SetWindowTextW(label->window, whole->c_str());
    if (kept_label) visible_fields(*label).set(attribute::text, *whole);
    return true;
}

}  // namespace

OV_EXPORT std::uint32_t fnDirList(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"DirList")) return 0;
    OB_OBJECT* const object = session->current_object;
    sysfunc::arguments given(session, count);
    const std::u16string_view path = given.text();
    const std::uint16_t types = given.uint_number();
    OB_OBJECT* const label = given.has_more() ? given.object() : nullptr;
    if (!object || given.has_null()) return sysfunc::give_null(session, type_boolean);
    FN_CTLDATA* const list = app::record_of(session, object);
    return sysfunc::give_boolean(
        session,
        list && list->window && fill(*list, path, types, label ? app::record_of(session, label) : nullptr));
}

OV_EXPORT std::uint32_t fnDirSelect(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"DirSelect")) return 0;
    OB_OBJECT* const object = session->current_object;
    sysfunc::arguments given(session, count);
    const sysfunc::variable name = given.reference();
    if (!object || name.look().is_null()) return sysfunc::give_null(session, type_boolean);
    const FN_CTLDATA* const list = app::record_of(session, object);
    if (!list || !list->window) return sysfunc::give_boolean(session, false);
    const bool is_list_box = messages_of(*list).sorts_inserted;
    const HWND window = list->window;
    const int row =
        is_list_box ? gui::list_box::first_chosen(window) : static_cast<int>(send(window, CB_GETCURSEL));
    std::u16string chosen;
    bool is_folder = false;
    if (row >= 0) {
        is_folder = send(window, is_list_box ? LB_GETITEMDATA : CB_GETITEMDATA, row) == folder_row;
        chosen = is_list_box ? gui::list_box::text(window, row) : gui::combo_box::text(window, row);
        if (is_folder && chosen.size() > 2) chosen = chosen.substr(1, chosen.size() - 2) + u"\\";
    }
    name.set_text(chosen);
    return sysfunc::give_boolean(session, is_folder);
}
