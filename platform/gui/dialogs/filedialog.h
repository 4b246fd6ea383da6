// The dialog for files and folders: places at the left, the path above, the folder's content in the middle,
// the name below. What the user does stands in filedialog.cpp, places and look in filedialogview.cpp.
//
// The name that is typed counts; as long as none was typed, the rows that are chosen count, so that names
// work that can't be typed.
#pragma once

#include <vector>

#include "gui/dialogs/dialog.h"
#include "gui/dialogs/folder.h"

namespace gui {

class file_dialog final : public dialog {
  public:
    file_dialog(HWND owner, const file_question& question);

    std::vector<std::u16string> chosen;

  protected:
    void arrange(draw::size room) override;
    void paint(draw::painter& on) override;
    void told(int id, int code) override;
    std::intptr_t notified(const NMHDR& header) override;
    bool press_key(HWND control, std::uintptr_t key) override;
    bool press_alt_key(std::uintptr_t key) override;
    void go_on(int what) override;

  private:
    enum ids : int {
        name_field = 100,
        filter_list,
        place_list,
        file_rows,
        up,
        new_folder,
        hidden,
        first_step
    };
    enum column { names, sizes, times };
    enum steps : int { show_chosen, open_row };  // for `later`

    bool is(file_question::kind what) const { return question_.what == what; }

    // filedialog.cpp
    void go_to(std::u16string folder, std::u16string_view then_choose = {});
    void read();  // reads the folder anew
    void fill_rows(std::u16string_view then_choose);
    void sort();
    std::vector<const folder_entry*> chosen_rows() const;
    void show_name(std::u16string_view name);
    void show_chosen_names();
    void accept();
    void accept_rows(const std::vector<const folder_entry*>& rows);
    void accept_typed(const std::u16string& typed);
    std::vector<std::u16string> typed_paths(const std::u16string& typed) const;
    std::u16string with_extension(std::u16string path) const;
    bool may_take(std::u16string& path);
    bool may_open(std::u16string& path);
    bool may_save(std::u16string& path);
    void finish(std::vector<std::u16string> paths);
    void make_folder();
    bool refuse(std::u16string text);  // tells why below the name; answers false
    const file_filter* filter() const;

    // filedialogview.cpp
    void make_controls();
    void add_columns();
    void fill_places();
    void show_path();
    void mark_place();

    file_question question_;
    std::u16string folder_;
    std::vector<folder_entry> entries_;
    std::vector<known_place> places_;
    column sorted_by_ = names;
    bool down_ = false, shows_hidden_ = false;
    bool typed_ = false, filling_ = false, will_show_ = false;

    HWND up_, path_[8]{}, new_folder_, place_rows_, rows_, name_label_, name_, filter_, hidden_, note_,
        accept_, cancel_;
    std::vector<std::u16string> steps_;  // the folders that the buttons of the path lead to
    draw::rectangle path_area_, places_area_;
};

}  // namespace gui
