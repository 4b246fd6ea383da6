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
            lists_.push_back(add_drop_down(0));
            fill(lists_.back(), each.items, static_cast<std::size_t>(each.chosen));
        }
        accept_ = add_button(u"OK", IDOK, true);
        cancel_ = add_button(u"Cancel", IDCANCEL);
        if (!lists_.empty()) SetFocus(lists_.front());
    }

  protected:
    void arrange(draw::size room) override {
        constexpr int labels = 84;
        for (std::size_t i = 0; i < lists_.size(); ++i) {
            const int top = margin + static_cast<int>(i) * (row_height + gap);
            place_line(labels_[i], labels, lists_[i], {margin, top, room.width - margin, top + list_height});
        }
        place_buttons({cancel_, accept_});
    }
    void told(int id, int code) override {
        if (id == IDOK && !code)
            for (std::size_t i = 0; i < lists_.size(); ++i) questions_[i].chosen = chosen_in(lists_[i]);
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
