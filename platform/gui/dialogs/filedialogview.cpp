// Where the parts of the file dialog stand, and how they look.
#include <algorithm>

#include "draw/painter.h"
#include "draw/picturelist.h"
#include "gui/controls/button/button.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/controls/listview/listview.h"
#include "gui/dialogs/filedialog.h"
#include "gui/menu.h"
#include "gui/theme/theme.h"
#include "gui/tips.h"
#include "gui/words.h"

namespace gui {

namespace {

constexpr int places_width = 150, step_margin = 9, step_gap = 14, size_width = 80, time_width = 125;

std::shared_ptr<draw::picture_list> place_pictures() {
    auto all = std::make_shared<draw::picture_list>(draw::size{16, 16});
    for (int kind = 0; kind <= static_cast<int>(place_kind::above); ++kind)
        all->add(picture_of(static_cast<place_kind>(kind)));
    return all;
}

}  // namespace

void file_dialog::make_controls() {
    up_ = add(u"button", BS_OWNERDRAW | WS_TABSTOP, u"", up);
    button::draw_as(up_, button::picture_button{
                             .picture = picture_of(place_kind::above), .original_size = true, .flat = true});
    set_tip(up_, u"The folder above (Alt+Up)");
    for (std::size_t step = 0; step < std::size(path_); ++step) {
        path_[step] = add(u"button", BS_OWNERDRAW, u"", first_step + static_cast<int>(step));
        button::draw_as(path_[step], button::flat_face{});
    }
    new_folder_ = add_button(u"Create &Folder", new_folder);
    place_rows_ =
        add(u"listbox", LBS_NOTIFY | LBS_NOINTEGRALHEIGHT | WS_VSCROLL | WS_TABSTOP, u"", place_list);
    rows_ = add(u"listview",
                LVS_REPORT | LVS_SHOWSELALWAYS | WS_TABSTOP | (question_.several ? 0 : LVS_SINGLESEL), u"",
                file_rows, WS_EX_CLIENTEDGE);
    name_label_ = add_label(is(file_question::kind::folder) ? u"Fol&der:" : u"&Name:");
    name_ = add_edit(name_field);
    filter_ = add_drop_down(filter_list);
    hidden_ = add(u"button", BS_AUTOCHECKBOX | WS_TABSTOP, word(u"Show &Hidden Files"), hidden);
    note_ = add_note();
    const char16_t* const verbs[]{u"&Open", u"&Save", u"&Select"};
    accept_ = add_button(verbs[static_cast<int>(question_.what)], IDOK, true);
    cancel_ = add_button(u"Cancel", IDCANCEL);

    show(filter_, !question_.filters.empty());
    show(new_folder_, !is(file_question::kind::open));
    std::vector<std::u16string> filters;
    for (const file_filter& each : question_.filters) filters.push_back(each.title);
    fill(filter_, filters, 0);
    add_columns();
    fill_places();
    SetFocus(name_);
}

void file_dialog::add_columns() {
    list_view::set_pictures(rows_, LVSIL_SMALL, place_pictures());
    SendMessageW(rows_, LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_FULLROWSELECT, LVS_EX_FULLROWSELECT);
    list_view::insert_column(rows_, names, {.title = word(u"Name")});
    list_view::insert_column(rows_, sizes,
                             {.title = word(u"Size"), .width = size_width, .across = draw::align::right});
    list_view::insert_column(rows_, times, {.title = word(u"Modified"), .width = time_width});
}

void file_dialog::fill_places() {
    look own = look_of(place_rows_);
    own.background = theme::colours().face;
    set_look(place_rows_, own);
    list_box::show_pictures(place_rows_, {place_pictures(), {20, 16}});
    SendMessageW(place_rows_, LB_SETITEMHEIGHT, 0, 26);
    places_ = known_places();
    for (const known_place& each : places_) {
        const auto row =
            SendMessageW(place_rows_, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(each.title.c_str()));
        SendMessageW(place_rows_, LB_SETITEMDATA, static_cast<WPARAM>(row), static_cast<int>(each.kind) + 1);
    }
}

void file_dialog::mark_place() {
    const auto found = std::ranges::find(places_, folder_, &known_place::path);
    SendMessageW(
        place_rows_, LB_SETCURSEL,
        found == places_.end() ? static_cast<WPARAM>(-1) : static_cast<WPARAM>(found - places_.begin()), 0);
}

void file_dialog::arrange(draw::size room) {
    const int right = room.width - margin, left = margin + places_width + gap;
    int top = margin;
    const int new_width = theme::usual_font()->width(win::text_of(new_folder_)) + 24;
    const int path_right = is(file_question::kind::open) ? right : right - new_width - gap;
    place(up_, {margin, top, margin + button_height, top + button_height});
    place(new_folder_, {right - new_width, top, right, top + button_height});
    path_area_ = {margin + button_height + gap / 2, top, path_right, top + button_height};
    top += button_height + gap;

    int bottom = room.height - margin - button_height - gap;
    place(note_, {left, bottom - 16, right, bottom});
    bottom -= 16 + gap / 2;
    const int filter_width = question_.filters.empty() ? 0 : 190;
    place(filter_, {right - filter_width, bottom - row_height, right, bottom + 200});
    const int label_width = std::max(44, theme::usual_font()->width(win::text_of(name_label_)) + 4);
    place(name_label_, {left, bottom - row_height + 5, left + label_width, bottom});
    place(name_, {left + label_width + gap / 2, bottom - row_height,
                  right - filter_width - (filter_width ? gap : 0), bottom});
    bottom -= row_height + gap;

    places_area_ = {margin, top, margin + places_width, bottom + gap + row_height};
    place(place_rows_, places_area_);
    place(rows_, {left, top, right, bottom});
    list_view::stretch_column(rows_, names, 120);

    const int hidden_top = room.height - margin - button_height + 5;
    place(hidden_, {margin, hidden_top, left + 120, hidden_top + 18});
    place_buttons({cancel_, accept_});
    show_path();
    InvalidateRect(window(), nullptr, true);
}

// Shows the last folders of the path that there is room for, each as a button.
void file_dialog::show_path() {
    std::vector<std::u16string> all{folder_};
    while (all.back() != u"/") all.push_back(folder_of(all.back()));
    steps_.clear();
    std::vector<int> widths;
    int used = 2 * step_margin;
    for (const std::u16string& each : all) {
        const int width =
            theme::usual_font()->width(each == u"/" ? word(u"Computer") : std::u16string(name_of(each))) +
            2 * step_margin;
        used += width + step_gap;
        if (steps_.size() == std::size(path_) || (used > path_area_.width() && !steps_.empty())) break;
        steps_.insert(steps_.begin(), each);
        widths.insert(widths.begin(), std::min(width, path_area_.width() - 2 * step_margin));
    }
    int x = path_area_.left + 3;
    for (std::size_t step = 0; step < std::size(path_); ++step) {
        const bool shown = step < steps_.size();
        show(path_[step], shown);
        if (!shown) continue;
        const std::u16string name(steps_[step] == u"/" ? word(u"Computer")
                                                       : std::u16string(name_of(steps_[step])));
        SetWindowTextW(path_[step], without_marks(name).c_str());
        place(path_[step], {x, path_area_.top + 3, x + widths[step], path_area_.bottom - 3});
        x += widths[step] + step_gap;
    }
    const draw::rectangle& area = path_area_;
    const RECT changed{area.left, area.top, area.right, area.bottom};
    InvalidateRect(window(), &changed, true);
}

void file_dialog::paint(draw::painter& on) {
    theme::paint(on, theme::part::field, theme::state::normal, path_area_);
    int x = path_area_.left + 3;
    for (std::size_t step = 0; step + 1 < steps_.size(); ++step) {
        RECT place{};
        GetClientRect(path_[step], &place);
        x += place.right;
        theme::paint(on, theme::part::arrow_right, theme::state::normal,
                     {x, path_area_.top, x + step_gap, path_area_.bottom});
        x += step_gap;
    }
}

}  // namespace gui
