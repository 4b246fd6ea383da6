#include <span>

#include "draw/text.h"
#include "gui/clipboard.h"
#include "gui/controls/button/button.h"
#include "gui/controls/edit/edit.h"
#include "gui/dialogs/dialog.h"
#include "gui/drawings.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/theme/theme.h"
#include "gui/typing.h"
#include "win/cause.h"
#include "win/sync.h"

namespace gui {

namespace {

struct choice {
    int answer;
    const char16_t* text;
};

std::span<const choice> choices_of(std::uint32_t style) {
    static constexpr choice agree[]{{IDOK, u"OK"}, {IDCANCEL, u"Cancel"}},
        go_on[]{{IDABORT, u"&Abort"}, {IDRETRY, u"&Retry"}, {IDIGNORE, u"&Ignore"}},
        decide[]{{IDYES, u"&Yes"}, {IDNO, u"&No"}, {IDCANCEL, u"Cancel"}},
        again[]{{IDRETRY, u"&Retry"}, {IDCANCEL, u"Cancel"}};
    switch (style & 0xF) {
        case MB_OKCANCEL: return agree;
        case MB_ABORTRETRYIGNORE: return go_on;
        case MB_YESNOCANCEL: return decide;
        case MB_YESNO: return std::span(decide).first(2);
        case MB_RETRYCANCEL: return again;
        default: return std::span(agree).first(1);
    }
}

constexpr draw::size sign_size{32, 32};

// Returns the name of the picture that the style asks for; empty for none.
std::string_view sign_of(std::uint32_t style) {
    switch (style & 0xF0) {
        case MB_ICONHAND: return "error";
        case MB_ICONQUESTION: return "question";
        case MB_ICONEXCLAMATION: return "warning";
        case MB_ICONASTERISK: return "information";
        default: return {};
    }
}

class message_box final : public dialog {
  public:
    message_box(HWND owner, std::u16string_view text, std::u16string_view title, std::uint32_t style)
        : message_box(owner, text, title, style, place_for(text, style)) {}

  private:
    struct places {
        draw::rectangle text;
        draw::size inner;
        bool scrolls;
    };

    message_box(HWND owner, std::u16string_view text, std::u16string_view title, std::uint32_t style,
                const places& found)
        : dialog(owner, title, found.inner),
          copied_(std::u16string(title).append(u"\r\n\r\n").append(text)),
          sign_(drawing_of(sign_of(style))),
          choices_(choices_of(style)) {
        if (!window()) return;
        place(found.scrolls ? add_long_text(text) : add_text(text, style), found.text);
        const std::size_t wanted = style & MB_DEFBUTTON3   ? 2
                                   : style & MB_DEFBUTTON2 ? 1
                                                           : 0,
                          usual = wanted < choices_.size() ? wanted : 0;
        for (std::size_t i = 0; i < choices_.size(); ++i)
            buttons_[i] = add_button(choices_[i].text, choices_[i].answer, i == usual);
        if (!answer_to_closing())
            set_style(window(), {style_of(window()).style & ~WS_SYSMENU, WS_EX_DLGMODALFRAME});
        SetFocus(buttons_[usual]);
    }

    // Makes the text as wide as is easily read; it scrolls when the screen is not high enough.
    static places place_for(std::u16string_view text, std::uint32_t style) {
        constexpr int widest = 480, least = 200;
        const int highest = GetSystemMetrics(SM_CYSCREEN) * 6 / 10;
        draw::size room = draw::measure(*theme::usual_font(), text, {.wrap = true}, widest);
        const bool scrolls = room.height > highest;
        if (scrolls) room = {widest + GetSystemMetrics(SM_CXVSCROLL) + margin, highest};
        const draw::size sign = sign_of(style).empty() ? draw::size{} : sign_size;
        const int left = sign.empty() ? 2 * margin : 3 * margin + sign.width,
                  top = 2 * margin + std::max(0, (sign.height - room.height) / 2),
                  buttons = static_cast<int>(choices_of(style).size()) * (least_button + gap);
        room.width = std::max({room.width, least, buttons - left + margin});
        return {draw::rectangle::at({left, top}, room),
                {left + room.width + 2 * margin,
                 std::max(top + room.height, 2 * margin + sign.height) + 3 * margin + button_height},
                scrolls};
    }

    HWND add_text(std::u16string_view text, std::uint32_t style) {
        const HWND made = add(u"button", BS_OWNERDRAW, without_marks(text), 0,
                              style & MB_RTLREADING ? WS_EX_RTLREADING : 0);
        button::label look;
        look.across = style & MB_RIGHT ? draw::align::right : draw::align::left;
        button::draw_as(made, look);
        return made;
    }
    HWND add_long_text(std::u16string_view text) {
        return add(u"edit", ES_MULTILINE | ES_READONLY | WS_VSCROLL | WS_TABSTOP, text, 0, WS_EX_CLIENTEDGE);
    }

    // Returns the answer of the button that changes nothing; 0 when there is none.
    int answer_to_closing() const {
        const choice& last = choices_.back();
        return last.answer == IDCANCEL || choices_.size() == 1 ? last.answer : 0;
    }

    void arrange(draw::size) override { place_buttons({buttons_[2], buttons_[1], buttons_[0]}); }
    void paint(draw::painter& on) override {
        if (sign_) on.put({2 * margin, 2 * margin}, *sign_, {.area = sign_size});
    }
    void told(int id, int code) override {
        if (code) return;
        const int answer = id == IDCANCEL ? answer_to_closing() : id;
        if (answer) end(answer);
    }
    bool needs_alt() const override { return false; }
    // Arrows lead from button to button.
    bool press_key(HWND from, std::uintptr_t key) override {
        if (key == VK_SHIFT || key == VK_CONTROL) return false;
        const bool copies = key == u'C' && GetKeyState(VK_CONTROL) < 0,
                   moves = key == VK_TAB || (key >= VK_PRIOR && key <= VK_DOWN);
        if (!notice_.takes_key(copies || moves)) {
            if (key == VK_RETURN) MessageBeep(0);  // for those who type from paper
            lead_letter(from, nullptr);
            return true;
        }
        const auto at = std::ranges::find(buttons_, from);
        if (at == buttons_.end()) return false;
        if (copies) put_text_on_clipboard(copied_);
        if (GetKeyState(VK_CONTROL) < 0) return copies;
        const bool back = key == VK_LEFT || key == VK_UP;
        if (!back && key != VK_RIGHT && key != VK_DOWN) return false;
        const auto place = at - buttons_.begin(), count = static_cast<std::ptrdiff_t>(choices_.size());
        SetFocus(buttons_[static_cast<std::size_t>((place + (back ? count - 1 : 1)) % count)]);
        return true;
    }

    const std::u16string copied_;
    const std::shared_ptr<const draw::picture> sign_;
    const std::span<const choice> choices_;
    std::array<HWND, 3> buttons_{};
    notice notice_{win::is_by_user()};
};

}  // namespace

int ask(HWND owner, std::u16string_view text, std::u16string_view title, std::uint32_t style) {
    wait_for_pause();
    message_box box(owner, text, title, style);
    MessageBeep(style & 0xF0);
    return box.run();
}

}  // namespace gui
