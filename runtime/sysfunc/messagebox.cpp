// The message box. Without windows it is a text on the terminal, and the user types the answer: the beginning
// of a button's name, or nothing for the button that is the default one.
#include <unistd.h>

#include <cstdio>
#include <iostream>
#include <mutex>

#include "arguments.h"
#include "formatting.h"
#include "win/utf8.h"

namespace {

constexpr std::int16_t not_answered = -1;

using button_set = std::vector<std::string_view>;

button_set buttons_of(std::int32_t number) {
    switch (number) {
        case 1: return {"OK", "Cancel"};
        case 2: return {"Retry", "Cancel"};
        case 3: return {"Abort", "Retry", "Ignore"};
        case 4: return {"Yes", "No"};
        case 5: return {"Yes", "No", "Cancel"};
        default: return {"OK"};
    }
}

// The number of the button that the answer means, from 1; 0 for none.
std::size_t find_button(const button_set& buttons, std::string_view answer, std::size_t usual) {
    if (answer.empty()) return usual;
    for (std::size_t i = 0; i < buttons.size(); ++i)
        if (answer.size() <= buttons[i].size() &&
            strncasecmp(answer.data(), buttons[i].data(), answer.size()) == 0)
            return i + 1;
    return 0;
}

std::int16_t show(const std::string& title, const std::string& text, const button_set& buttons,
                  std::size_t usual) {
    static std::mutex one_at_a_time;
    std::scoped_lock lock(one_at_a_time);
    std::printf("%s\n%s\n", title.c_str(), text.c_str());
    bool somebody_is_there = isatty(STDIN_FILENO) && isatty(STDOUT_FILENO);
    std::size_t pressed = 0;
    while (!pressed) {
        for (std::size_t i = 0; i < buttons.size(); ++i)
            std::printf(i + 1 == usual ? "[%s] " : "%s ", std::string(buttons[i]).c_str());
        if (!somebody_is_there) std::printf("\n");
        std::fflush(stdout);
        std::string answer;
        if (!somebody_is_there || !std::getline(std::cin, answer)) return not_answered;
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

}  // namespace

// The terminal shows no icon.
OV_EXPORT std::uint32_t fnMessageBox(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    std::u16string_view title = given.text();
    const value_record* text = given.value();
    if (given.has_more()) given.enumerated();
    button_set buttons = buttons_of(given.has_more() ? given.enumerated() : 0);
    auto usual = static_cast<std::size_t>(given.has_more() ? given.int_number() : 1);
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    if (usual < 1 || usual > buttons.size()) usual = 1;
    return sysfunc::give_int(
        session, show(win::to_utf8(title), win::to_utf8(text_of(session, *text)), buttons, usual));
}
