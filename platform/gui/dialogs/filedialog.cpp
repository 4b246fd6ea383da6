#include "gui/dialogs/filedialog.h"

#include <algorithm>

#include "gui/controls/button/button.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/controls/listview/listview.h"
#include "gui/dialogs/questions.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/words.h"
#include "shr/text.h"
#include "win/path.h"

namespace gui {

namespace {

// Returns the name in one line, without characters that a list or a field can't show.
std::u16string shown(std::u16string_view name) {
    std::u16string text(name);
    std::ranges::replace_if(
        text, [](char16_t unit) { return unit < u' '; }, u' ');
    return text;
}

std::u16string_view ending_of(std::u16string_view name) {
    const std::size_t dot = name.rfind(u'.');
    return dot == name.npos || !dot ? std::u16string_view() : name.substr(dot + 1);
}

bool exists(std::u16string_view path) { return win::is_directory(path) || SearchPathW(path, {}).has_value(); }

std::u16string in_quotes(std::u16string_view name) {
    return std::u16string(u"“").append(shown(name)).append(u"”");
}

std::u16string title_of(const file_question& question) {
    if (!question.title.empty()) return question.title;
    switch (question.what) {
        case file_question::kind::open: return word(u"Open");
        case file_question::kind::save: return word(u"Save");
        default: return word(u"Choose a folder");
    }
}

}  // namespace

file_dialog::file_dialog(HWND owner, const file_question& question)
    : dialog(owner, title_of(question), {680, 440}, true), question_(question) {
    question_.title = title_of(question);
    if (!IsWindow(window())) return;
    make_controls();
    const std::u16string current = GetCurrentDirectoryW().value_or(u"/");
    std::u16string begin = question.folder.empty() ? current : whole_path(question.folder, current);
    std::u16string name;
    if (!question.name.empty()) {
        const std::u16string path = whole_path(question.name, begin);
        const bool names_folder = win::is_directory(path);
        begin = names_folder ? path : folder_of(path);
        if (!names_folder) name = name_of(path);
    }
    while (!win::is_directory(begin)) begin = folder_of(begin);
    go_to(begin, name);
    if (is(file_question::kind::folder) || name.empty()) return;
    show_name(name);
    // What people change is the name, not its ending.
    const std::size_t ending = ending_of(name).size();
    edit::select(name_, {0, name.size() - (ending ? ending + 1 : 0)});
}

const file_filter* file_dialog::filter() const {
    const auto at = static_cast<std::size_t>(chosen_in(filter_));
    return at < question_.filters.size() ? &question_.filters[at] : nullptr;
}

void file_dialog::go_to(std::u16string folder, std::u16string_view then_choose) {
    folder_ = std::move(folder);
    read();
    fill_rows(then_choose);
    show_path();
    mark_place();
    typed_ = false;
    if (is(file_question::kind::folder))
        show_name(folder_);
    else if (!is(file_question::kind::save))
        show_name({});
}

void file_dialog::read() {
    auto found = read_folder(folder_);
    refuse(found ? u"" : word(u"Could not read the contents of the folder"));
    entries_ = std::move(found).value_or(std::vector<folder_entry>());
    sort();
}

void file_dialog::sort() {
    const auto before = [this](const folder_entry& a, const folder_entry& b) {
        if (sorted_by_ == sizes && a.size != b.size) return a.size < b.size;
        if (sorted_by_ == times && a.changed != b.changed) return a.changed < b.changed;
        return shr_text_compare_no_case(a.name.c_str(), b.name.c_str()) < 0;
    };
    std::ranges::sort(entries_, [&](const folder_entry& a, const folder_entry& b) {
        if (a.is_folder != b.is_folder) return a.is_folder;
        return down_ ? before(b, a) : before(a, b);
    });
}

void file_dialog::fill_rows(std::u16string_view then_choose) {
    const file_filter* const wanted = filter();
    filling_ = true;
    SendMessageW(rows_, WM_SETREDRAW, false, 0);
    SendMessageW(rows_, LVM_DELETEALLITEMS, 0, 0);
    int count = 0, marked_row = 0;
    std::uint32_t mark = LVIS_FOCUSED;
    for (std::size_t at = 0; at < entries_.size(); ++at) {
        const folder_entry& each = entries_[at];
        if (each.hidden() && !shows_hidden_) continue;
        if (!each.is_folder && (is(file_question::kind::folder) || (wanted && !fits(each.name, *wanted))))
            continue;
        const std::u16string texts = shown(each.name) + u'\t' +
                                     (each.is_folder ? std::u16string() : size_text(each.size)) + u'\t' +
                                     time_text(each.changed);
        const place_kind kind = each.is_folder ? place_kind::folder : place_kind::file;
        list_view::insert(rows_, count, texts, static_cast<int>(kind), static_cast<std::intptr_t>(at));
        if (each.name == then_choose) {
            marked_row = count;
            // Enter would open a chosen folder, instead of saving in this one.
            if (!each.is_folder || !is(file_question::kind::save)) mark |= LVIS_SELECTED;
        }
        ++count;
    }
    list_view::mark(rows_, marked_row, mark);
    SendMessageW(rows_, WM_SETREDRAW, true, 0);
    list_view::stretch_column(rows_, names, 120);
    filling_ = false;
}

std::vector<const folder_entry*> file_dialog::chosen_rows() const {
    std::vector<const folder_entry*> found;
    LVITEMW item{};
    item.mask = LVIF_PARAM;
    for (std::intptr_t row = -1;
         (row = SendMessageW(rows_, LVM_GETNEXTITEM, static_cast<WPARAM>(row), LVIS_SELECTED)) >= 0;) {
        item.iItem = static_cast<int>(row);
        SendMessageW(rows_, LVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&item));
        found.push_back(&entries_[static_cast<std::size_t>(item.lParam)]);
    }
    return found;
}

void file_dialog::show_name(std::u16string_view name) {
    filling_ = true;
    SetWindowTextW(name_, shown(name).c_str());
    filling_ = false;
    typed_ = false;
}

void file_dialog::show_chosen_names() {
    std::vector<const folder_entry*> rows = chosen_rows();
    if (is(file_question::kind::folder))
        return show_name(rows.empty() ? folder_ : joined(folder_, rows[0]->name));
    std::erase_if(rows, [](const folder_entry* each) { return each->is_folder; });
    // A typed name, or one to save under, stays until a file is chosen.
    if (rows.empty() && (typed_ || is(file_question::kind::save))) return;
    if (rows.size() < 2) return show_name(rows.empty() ? std::u16string() : rows[0]->name);
    std::u16string all;
    for (const folder_entry* each : rows) all.append(all.empty() ? u"\"" : u" \"").append(each->name) += u'"';
    show_name(all);
}

bool file_dialog::refuse(std::u16string text) {
    SetWindowTextW(note_, without_marks(text).c_str());
    return false;
}

void file_dialog::accept() {
    const std::u16string typed = win::text_of(name_);
    const std::vector<const folder_entry*> rows = chosen_rows();
    refuse(u"");
    if (typed_ && !typed.empty()) return accept_typed(typed);
    if (!rows.empty()) return accept_rows(rows);
    if (is(file_question::kind::folder)) return finish({folder_});
    if (!typed.empty()) accept_typed(typed);
}

void file_dialog::accept_rows(const std::vector<const folder_entry*>& rows) {
    if (rows.size() == 1 && rows[0]->is_folder && !is(file_question::kind::folder))
        return go_to(joined(folder_, rows[0]->name));
    std::vector<std::u16string> paths;
    for (const folder_entry* each : rows)
        if (each->is_folder == is(file_question::kind::folder)) paths.push_back(joined(folder_, each->name));
    if (paths.empty() || (is(file_question::kind::save) && !may_save(paths[0]))) return;
    finish(std::move(paths));
}

// Several names stand in quotation marks.
std::vector<std::u16string> file_dialog::typed_paths(const std::u16string& typed) const {
    std::vector<std::u16string> paths;
    if (question_.several && typed.starts_with(u'"')) {
        for (std::size_t at = 0; (at = typed.find(u'"', at)) != typed.npos;) {
            const std::size_t end = std::min(typed.find(u'"', at + 1), typed.size());
            if (end > at + 1)
                paths.push_back(whole_path(std::u16string_view(typed).substr(at + 1, end - at - 1), folder_));
            at = end + 1;
        }
        if (!paths.empty()) return paths;
    }
    return {whole_path(typed, folder_)};
}

void file_dialog::accept_typed(const std::u16string& typed) {
    std::vector<std::u16string> paths = typed_paths(typed);
    if (paths.size() == 1 && win::is_directory(paths[0])) {
        if (is(file_question::kind::folder)) return finish(std::move(paths));
        go_to(paths[0]);
        return show_name({});
    }
    for (std::u16string& each : paths)
        if (!may_take(each)) return;
    finish(std::move(paths));
}

std::u16string file_dialog::with_extension(std::u16string path) const {
    if (!ending_of(name_of(path)).empty()) return path;
    std::u16string_view ending = question_.extension;
    // The chosen file type decides when it has one extension, such as "*.pdf".
    if (const file_filter* const chosen_filter = filter()) {
        const std::vector<std::u16string>& all = chosen_filter->patterns;
        if (all.size() == 1 && all[0].starts_with(u"*.") && all[0].find_first_of(u"*?[", 2) == all[0].npos)
            ending = std::u16string_view(all[0]).substr(2);
    }
    while (ending.starts_with(u'.')) ending.remove_prefix(1);
    if (ending.empty() || ending.find_first_of(u"*?[/\\") != ending.npos) return path;
    return path.append(u".").append(ending);
}

bool file_dialog::may_take(std::u16string& path) {
    if (is(file_question::kind::folder))
        return refuse(u"There is no folder " + in_quotes(name_of(path)) + u".");
    if (question_.folder_must_exist && !win::is_directory(folder_of(path)))
        return refuse(u"There is no folder " + in_quotes(folder_of(path)) + u".");
    return is(file_question::kind::open) ? may_open(path) : may_save(path);
}

bool file_dialog::may_open(std::u16string& path) {
    if (exists(path)) return true;
    if (std::u16string longer = with_extension(path); exists(longer)) {
        path = std::move(longer);
        return true;
    }
    const std::u16string name = in_quotes(name_of(path));
    if (question_.must_exist) return refuse(u"There is no file " + name + u".");
    return !question_.ask_before_creating ||
           confirm(window(), question_.title, u"There is no file " + name + u" yet. Create it?", u"&Create");
}

bool file_dialog::may_save(std::u16string& path) {
    path = with_extension(std::move(path));
    if (win::is_directory(path)) return refuse(in_quotes(name_of(path)) + u" is a folder.");
    if (!question_.ask_before_replacing || !exists(path)) return true;
    std::u16string text = word(u"A file named “%s” already exists.  Do you want to replace it?");
    if (const std::size_t name = text.find(u"%s"); name != text.npos)
        text.replace(name, 2, shown(name_of(path)));
    return confirm(window(), question_.title, text, u"&Replace");
}

void file_dialog::finish(std::vector<std::u16string> paths) {
    if (!IsWindow(window())) return;
    chosen = std::move(paths);
    end(IDOK);
}

void file_dialog::make_folder() {
    const auto name = ask_for_text(window(), word(u"Create Folder"), u"Name:", u"New folder", u"&Create");
    if (!name || !IsWindow(window())) return;
    const std::u16string path = joined(folder_, *name);
    if (name->find_first_of(u"/\\") != name->npos || !CreateDirectoryW(path))
        refuse(u"The folder " + in_quotes(*name) + u" can't be created.");
    else
        go_to(path);
}

void file_dialog::told(int id, int code) {
    switch (id) {
        case IDOK: return code ? void() : accept();
        case name_field:
            if (code == EN_CHANGE && !filling_) typed_ = true;
            return;
        case filter_list:
            if (code == CBN_SELCHANGE) fill_rows({});
            return;
        case place_list: {
            const auto row = static_cast<std::size_t>(SendMessageW(place_rows_, LB_GETCURSEL, 0, 0));
            if (code == LBN_SELCHANGE && row < places_.size()) go_to(std::u16string(places_[row].path));
            return;
        }
        case up: return go_to(folder_of(folder_), std::u16string(name_of(folder_)));
        case new_folder: return make_folder();
        case hidden: shows_hidden_ = SendMessageW(hidden_, BM_GETCHECK, 0, 0) != 0; return fill_rows({});
        default: break;
    }
    if (id < first_step) return dialog::told(id, code);
    const auto step = static_cast<std::size_t>(id - first_step);
    if (step >= steps_.size()) return;
    go_to(std::u16string(steps_[step]));
    SetFocus(rows_);
}

std::intptr_t file_dialog::notified(const NMHDR& header) {
    if (header.hwndFrom != rows_) return 0;
    const auto& row = reinterpret_cast<const NMLISTVIEW&>(header);
    switch (header.code) {
        case LVN_ITEMCHANGED:
            if (!filling_ && !std::exchange(will_show_, true)) later(show_chosen);
            break;
        case LVN_COLUMNCLICK: {
            const auto by = static_cast<column>(row.iSubItem);
            down_ = by == sorted_by_ && !down_;
            sorted_by_ = by;
            sort();
            fill_rows({});
            break;
        }
        // Posted, since going to another folder removes the rows that the list is just telling of.
        case NM_DBLCLK: later(open_row); break;
        default: break;
    }
    return 0;
}

void file_dialog::go_on(int what) {
    if (what == show_chosen) {
        will_show_ = false;
        return show_chosen_names();
    }
    const std::vector<const folder_entry*> rows = chosen_rows();
    if (rows.size() != 1) return;
    typed_ = false;
    if (rows[0]->is_folder)
        go_to(joined(folder_, rows[0]->name));
    else
        accept();
}

bool file_dialog::press_key(HWND control, std::uintptr_t key) {
    const bool control_key = GetKeyState(VK_CONTROL) < 0;
    if (key == VK_BACK && control == rows_) {
        told(up, 0);
    } else if (key == VK_DOWN && control == name_ && !control_key) {
        SetFocus(rows_);
        if (chosen_rows().empty()) list_view::mark(rows_, 0);
    } else if (key == VK_RETURN && control == rows_ && !chosen_rows().empty()) {
        typed_ = false;
        chosen_rows().size() > 1 ? accept() : go_on(open_row);
    } else if (key == 'H' && control_key) {
        SendMessageW(hidden_, BM_CLICK, 0, 0);
        if (IsWindow(control)) SetFocus(control);
    } else {
        return false;
    }
    return true;
}

bool file_dialog::press_alt_key(std::uintptr_t key) {
    if (key != VK_UP) return false;
    told(up, 0);
    return true;
}

std::optional<std::vector<std::u16string>> choose_files(HWND owner, const file_question& question) {
    file_dialog it(owner, question);
    if (it.run() != IDOK) return std::nullopt;
    return std::move(it.chosen);
}

}  // namespace gui
