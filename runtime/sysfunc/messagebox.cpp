// The message box. On the terminal it is a text, and the user types the answer: the beginning of a button's
// name, or nothing for the button that is the default one.
#include <unistd.h>

#include <cstdio>
#include <mutex>

#include "engine/waitingscript.h"
#include "formatting.h"
#include "gui/dialogs.h"
#include "gui/window.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "sysfunc/arguments.h"
#include "systemtypes/base.h"
#include "win/utf8.h"

namespace {

constexpr std::int16_t not_answered = -1;

struct button {
    std::string_view name;
    int answer;
};
using button_set = std::vector<button>;

constexpr std::uint32_t button_styles[]{MB_OK,    MB_OKCANCEL,   MB_RETRYCANCEL, MB_ABORTRETRYIGNORE,
                                        MB_YESNO, MB_YESNOCANCEL};
constexpr std::uint32_t icon_styles[]{MB_ICONASTERISK, MB_ICONHAND, MB_ICONEXCLAMATION, MB_ICONQUESTION, 0};

button_set buttons_of(std::uint32_t style) {
    const button ok{"OK", IDOK}, cancel{"Cancel", IDCANCEL}, retry{"Retry", IDRETRY}, yes{"Yes", IDYES},
        no{"No", IDNO};
    switch (style) {
        case MB_OKCANCEL: return {ok, cancel};
        case MB_RETRYCANCEL: return {retry, cancel};
        case MB_ABORTRETRYIGNORE: return {{"Abort", IDABORT}, retry, {"Ignore", IDIGNORE}};
        case MB_YESNO: return {yes, no};
        case MB_YESNOCANCEL: return {yes, no, cancel};
        default: return {ok};
    }
}

// Returns the first style for unknown numbers.
template <std::size_t Count>
std::uint32_t style_at(const std::uint32_t (&styles)[Count], std::int32_t number) {
    return styles[number > 0 && static_cast<std::size_t>(number) < Count ? number : 0];
}

// Returns the number of the button that the answer means, from 1; 0 for none.
std::size_t find_button(const button_set& buttons, std::string_view answer, std::size_t usual) {
    if (answer.empty()) return usual;
    for (std::size_t i = 0; i < buttons.size(); ++i)
        if (answer.size() <= buttons[i].name.size() &&
            strncasecmp(answer.data(), buttons[i].name.data(), answer.size()) == 0)
            return i + 1;
    return 0;
}

// False at the end of the input. std::cin would have to be made at the start of every program.
bool read_line(std::string& line) {
    for (int unit; (unit = std::getchar()) != '\n'; line += static_cast<char>(unit))
        if (unit == EOF) return !line.empty();
    return true;
}

std::int16_t ask_on_terminal(const std::string& title, const std::string& text, const button_set& buttons,
                             std::size_t usual) {
    static std::mutex one_at_a_time;
    std::scoped_lock lock(one_at_a_time);
    std::printf("%s\n%s\n", title.c_str(), text.c_str());
    bool somebody_is_there = isatty(STDIN_FILENO) && isatty(STDOUT_FILENO);
    std::size_t pressed = 0;
    while (!pressed) {
        for (std::size_t i = 0; i < buttons.size(); ++i)
            std::printf(i + 1 == usual ? "[%s] " : "%s ", std::string(buttons[i].name).c_str());
        if (!somebody_is_there) std::printf("\n");
        std::fflush(stdout);
        std::string answer;
        if (!somebody_is_there || !read_line(answer)) return not_answered;
        pressed = find_button(buttons, answer, usual);
    }
    return static_cast<std::int16_t>(pressed);
}

std::u16string text_of(COB_THIS* session, const value_record& value) {
    if (value.type == type_string && !value.is_array())
        if (auto* text = static_cast<const char16_t*>(ot_get_valptr(session, &value))) return text;
    char16_t text[255];
    FN_FormatData(session, &value, text, std::size(text));
    return text;
}

// Makes controls that hold the pointer release it. False when one doesn't, or a message box is open already.
class only_question {
  public:
    explicit only_question(COB_THIS* session) : windows_(windows_of(session)) {
        for (HWND each : {GetFocus(), GetCapture()})
            if (each) SendMessageW(each, WM_CANCELMODE, 0, 0);
        may_ask_ = !GetCapture() && !(windows_ && windows_->asks);
        if (may_ask_ && windows_) windows_->asks = true;
    }
    ~only_question() {
        if (may_ask_ && windows_) windows_->asks = false;
    }
    only_question(const only_question&) = delete;
    only_question& operator=(const only_question&) = delete;

    explicit operator bool() const { return may_ask_; }

  private:
    session_windows* windows_;
    bool may_ask_;
};

std::uint32_t side_of_text(COB_THIS* session) {
    const bool reads_left =
        session->appl_object &&
        ob_get_int_field(session, session->appl_object, system_type::application::field::righttoleft);
    return reads_left ? MB_RIGHT | MB_RTLREADING : 0;
}

// Returns the number of the button that was pressed, from 1; -1 when the box can't open now, or closes by
// itself, such as with the session.
std::int16_t ask(COB_THIS* session, std::u16string_view title, const std::u16string& text,
                 std::uint32_t style, std::size_t usual) {
    const only_question question(session);
    if (!question) return not_answered;
    const button_set buttons = buttons_of(style & 0xF);
    if (usual < 1 || usual > buttons.size()) usual = 1;
    constexpr std::uint32_t usual_styles[]{0, 0, MB_DEFBUTTON2, MB_DEFBUTTON3};
    const std::optional<int> answer =
        engine::ask_user(session, text, title, style | usual_styles[usual] | side_of_text(session));
    if (!answer) return ask_on_terminal(win::to_utf8(title), win::to_utf8(text), buttons, usual);
    const auto pressed = std::ranges::find(buttons, *answer, &button::answer);
    return pressed == buttons.end() ? not_answered : static_cast<std::int16_t>(pressed - buttons.begin() + 1);
}

}  // namespace

OV_EXPORT std::uint32_t fnMessageBox(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string title(given.text());
    const value_record* text = given.value();
    const std::int32_t icon = given.has_more() ? given.enumerated() : 0,
                       buttons = given.has_more() ? given.enumerated() : 0;
    const auto usual = static_cast<std::size_t>(given.has_more() ? given.int_number() : 1);
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    if (engine::is_in_formula(session, u"MessageBox")) return 0;
    return sysfunc::give_int(session,
                             ask(session, title, text_of(session, *text),
                                 style_at(icon_styles, icon) | style_at(button_styles, buttons), usual));
}
