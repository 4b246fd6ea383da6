// A dialog with some lists, each with a label before it.
#include "gui/dialogs.h"
#include "gui/dialogs/dialog.h"

namespace gui {

namespace {

class list_dialog final : public dialog {
  public:
    list_dialog(HWND owner, std::u16string_view title, std::span<list_question> questions)
        : dialog(owner, title, {360, height_for(questions.size())}), questions_(questions) {
        for (const list_question& each : questions) {
            labels_.push_back(add_label(each.label));
            lists_.push_back(add(u"combobox", CBS_DROPDOWNLIST | WS_VSCROLL | WS_TABSTOP, u"", 0));
            for (const std::u16string& item : each.items)
                SendMessageW(lists_.back(), CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(item.c_str()));
            SendMessageW(lists_.back(), CB_SETCURSEL, static_cast<WPARAM>(each.chosen), 0);
        }
        accept_ = add_button(u"OK", IDOK, true);
        cancel_ = add_button(u"Cancel", IDCANCEL);
        if (!lists_.empty()) SetFocus(lists_.front());
    }

  protected:
    void arrange(draw::size room) override {
        constexpr int labels = 84, list_height = 200;
        for (std::size_t i = 0; i < lists_.size(); ++i) {
            const int top = margin + static_cast<int>(i) * (row_height + gap);
            place(labels_[i], {margin, top + 5, margin + labels, top + row_height});
            place(lists_[i], {margin + labels, top, room.width - margin, top + list_height});
        }
        place_buttons({cancel_, accept_});
    }
    void told(int id, int code) override {
        if (id == IDOK && !code)
            for (std::size_t i = 0; i < lists_.size(); ++i)
                questions_[i].chosen = static_cast<int>(SendMessageW(lists_[i], CB_GETCURSEL, 0, 0));
        dialog::told(id, code);
    }

  private:
    static int height_for(std::size_t lists) {
        return 2 * margin + static_cast<int>(lists) * (row_height + gap) + gap + button_height;
    }

    std::span<list_question> questions_;
    std::vector<HWND> labels_, lists_;
    HWND accept_, cancel_;
};

}  // namespace

bool choose_from_lists(HWND owner, std::u16string_view title, std::span<list_question> questions) {
    return has_screen() && list_dialog(owner, title, questions).run() == IDOK;
}

}  // namespace gui
