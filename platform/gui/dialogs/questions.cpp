#include "gui/dialogs/questions.h"

#include "draw/text.h"
#include "gui/controls/edit/edit.h"
#include "gui/dialogs/dialog.h"
#include "gui/menu.h"
#include "gui/theme/theme.h"

namespace gui {

namespace {

constexpr int text_width = 360;

int height_of(std::u16string_view text) {
    return draw::measure(*theme::usual_font(), text, {.wrap = true}, text_width).height;
}

class question final : public dialog {
  public:
    question(HWND owner, std::u16string_view title, std::u16string_view text, std::u16string_view verb,
             std::optional<std::u16string> typed)
        : dialog(owner, title,
                 {text_width + 2 * margin,
                  height_of(text) + 3 * margin + button_height + (typed ? row_height + gap : gap)}),
          text_height_(height_of(text)),
          text_(add_label(without_marks(text))),
          field_(typed ? add_edit(0) : nullptr),
          verb_(add_button(verb, IDOK, typed.has_value())),
          cancel_(add_button(u"Cancel", IDCANCEL, !typed)) {
        if (field_) SetWindowTextW(field_, typed->c_str());
        if (field_) SendMessageW(field_, EM_SETSEL, 0, -1);
        SetFocus(field_ ? field_ : cancel_);
    }

    std::u16string text;

  protected:
    void arrange(draw::size room) override {
        const int bottom = margin + text_height_, right = room.width - margin;
        place(text_, {margin, margin, right, bottom});
        if (field_) place(field_, {margin, bottom + gap, right, bottom + gap + row_height});
        place_buttons({cancel_, verb_});
    }

    void told(int id, int code) override {
        if (id == IDOK && field_) text = win::text_of(field_);
        if (id != IDOK || !field_ || !text.empty()) dialog::told(id, code);
    }

  private:
    int text_height_;
    HWND text_, field_, verb_, cancel_;
};

}  // namespace

bool confirm(HWND owner, std::u16string_view title, std::u16string_view text, std::u16string_view verb) {
    return question(owner, title, text, verb, std::nullopt).run() == IDOK;
}

std::optional<std::u16string> ask_for_text(HWND owner, std::u16string_view title, std::u16string_view label,
                                           std::u16string_view text, std::u16string_view verb) {
    question it(owner, title, label, verb, std::u16string(text));
    return it.run() == IDOK ? std::optional(it.text) : std::nullopt;
}

}  // namespace gui
