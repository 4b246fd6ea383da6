#include "gui/controls/ranges.h"
#include "gui/dialogs.h"
#include "gui/dialogs/dialog.h"
#include "gui/words.h"

namespace gui {

class long_work::window final : public dialog {
  public:
    window(HWND owner, std::u16string_view title)
        : dialog(owner, title, {320, 2 * margin + row_height + bar_height + 2 * gap + button_height}) {
        label_ = add_label(u"");
        bar_ = add(u"progress", PBS_SMOOTH, u"", 0);
        cancel_ = add_button(u"Cancel", IDCANCEL);
    }

    bool is_cancelled() const { return is_cancelled_; }
    void tell(const std::u16string& text, int done, int all) {
        SetWindowTextW(label_, text.c_str());
        progress::set_range(bar_, 0, all);
        SendMessageW(bar_, PBM_SETPOS, static_cast<WPARAM>(done), 0);
    }

  protected:
    void arrange(draw::size room) override {
        const int right = room.width - margin, bar_top = margin + row_height;
        place(label_, {margin, margin, right, bar_top});
        place(bar_, {margin, bar_top, right, bar_top + bar_height});
        place_buttons({cancel_});
    }
    void told(int id, int code) override {
        is_cancelled_ |= id == IDCANCEL && !code;
        dialog::told(id, code);
    }

  private:
    static constexpr int bar_height = 14;

    HWND label_, bar_, cancel_;
    bool is_cancelled_ = false;
};

long_work::long_work(HWND owner, std::u16string_view title) : owner_(owner), title_(word(title)) {}
long_work::~long_work() = default;

bool long_work::goes_on(std::u16string_view what, int step, int steps) {
    constexpr std::chrono::milliseconds unnoticed(500);
    if (!owner_ || std::chrono::steady_clock::now() - start_ < unnoticed) return true;
    if (!shown_) {
        shown_ = std::make_unique<window>(owner_, title_);
        shown_->open();
    }
    shown_->tell(numbered(what, step, steps), step - 1, steps);
    const auto is_idle = [](void*) {
        MSG next;
        return !PeekMessageW(&next, nullptr, 0, 0, PM_NOREMOVE);
    };
    return run_messages_until(is_idle, nullptr) && !shown_->is_cancelled();
}

}  // namespace gui
