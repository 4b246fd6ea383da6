// The status bar: the position of the caret, and the document's name.
#include "bars.h"
#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/theme/theme.h"
#include "gui/windowclass.h"
#include "gui/words.h"
#include "richcontrol.h"
#include "shr/textview.h"

namespace rich_text {

namespace {

constexpr int margin = 8;

// Painting and the name for screen readers both take their texts from here, so they say the same.
// An empty text, such as that of a document without a name, gets no field.
std::vector<std::u16string> texts_of(rich_control& text) {
    const auto [at_line, character] = text.counted(text.selected().end);
    const std::u16string line = shr::digits(at_line), column = shr::digits(character);
    // Without a translation for the words this is empty, and the numbers alone are shown, as in
    // 12:5.
    const std::u16string place = gui::word_or_nothing(u"Line " + line + u", column " + column);
    // Pages are counted from 0 inside and from 1 for the reader.
    const auto page = static_cast<int>(text.page()) + 1, pages = static_cast<int>(text.on_papers().pages());
    return {gui::numbered(u"Page", page, pages), place.empty() ? line + u':' + column : place,
            text.its_settings().document_name};
}

class status_bar final : public gui::control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override {
        // Only fills in the description. The message still goes on to the base class, which gives
        // the answer.
        if (gui::accessible* const what = number == WM_GETOBJECT ? gui::asked_by(first) : nullptr) {
            what->role = gui::accessible_role::status_bar;
            if (rich_control* const text = control_of(GetParent(window())))
                for (const std::u16string& each : texts_of(*text)) what->name += each + u"  ";
        }
        return control::handle(number, first, second);
    }

  protected:
    void paint(draw::painter& on) override {
        gui::theme::paint(on, gui::theme::part::status_bar, gui::theme::state::normal, area());
        rich_control* const text = control_of(GetParent(window()));
        if (!text) return;
        int left = 0;
        for (const std::u16string& each : texts_of(*text)) {
            if (each.empty()) continue;
            // A text 50 pixels wide gets a field of 66, with a margin on each side.
            const int right = left + font().width(each) + 2 * margin;
            // Ends the text at the bar's edge, so that a long name is shortened there and not
            // merely cut off.
            on.write({left + margin, 0, std::min(right, area().right), area().bottom}, each, font(),
                     gui::theme::colours().text,
                     {.down = draw::level::middle, .single = true, .too_long = draw::shorten::end});
            gui::theme::paint(on, gui::theme::part::status_field, gui::theme::state::normal,
                              {left, 0, right, area().bottom});
            left = right;
        }
    }
};

const bool is_known = gui::register_kind(status_bar_kind, gui::procedure_of<status_bar>);

}  // namespace

}  // namespace rich_text
