// What keys do in every control in which the user can write.
#pragma once

#include <span>

#include "form.h"
#include "gui/controls/edit/edit.h"
#include "gui/window/parts.h"
#include "win/utf8.h"

namespace tests {

inline std::pair<std::size_t, std::size_t> selected(HWND text) {
    const gui::edit::selection found = gui::edit::selected(text);
    return {found.begin, found.end};
}
using places = std::pair<std::size_t, std::size_t>;

// In the texts, | stands for the caret, [ and ] around a selection.
struct key_case {
    const char16_t* before;
    const char* keys;
    const char16_t* after;
};

inline void begin_with(HWND control, std::u16string text) {
    std::size_t from = text.find(u'|'), to = from;
    if (from == std::u16string::npos) {
        from = text.find(u'[');
        text.erase(from, 1);
        to = text.find(u']');
        text.erase(to, 1);
    } else {
        text.erase(from, 1);
    }
    SetWindowTextW(control, text.c_str());
    gui::edit::select(control, {from, to});
}
inline std::u16string with_marks(HWND control) {
    std::u16string text = text_of(control);
    const auto [from, to] = selected(control);
    if (from == to) return text.insert(from, u"|");
    return text.insert(to, u"]").insert(from, u"[");
}

inline void press_keys(const char16_t* kind, std::uint32_t style, std::span<const key_case> cases) {
    form form;
    user user;
    const HWND control = form.add(kind, style, u"", {10, 10, 200, 132});
    SetFocus(control);
    for (const key_case& each : cases) {
        begin_with(control, each.before);
        user.press(each.keys);
        EXPECT_EQ(with_marks(control), each.after) << each.keys;
    }
}

inline constexpr key_case keys_in_texts[]{
    {u"|", "A Shift+B", u"aB|"},
    {u"ab|c", "Backspace", u"a|c"},
    {u"ab|c", "Delete", u"ab|"},
    {u"a[bc]d", "Delete", u"a|d"},
    {u"a[bc]d", "X", u"ax|d"},
    {u"a[bc]d", "Left", u"a|bcd"},
    {u"a[bc]d", "Right", u"abc|d"},
    {u"a|bcd", "Shift+Right Shift+Right", u"a[bc]d"},
    {u"abc|d", "Shift+Home", u"[abc]d"},
    {u"ab|cd", "End", u"abcd|"},
    {u"one two|", "Ctrl+Left", u"one |two"},
    {u"one two|", "Ctrl+Left Ctrl+Left", u"|one two"},
    {u"|one, two", "Ctrl+Right", u"one|, two"},
    {u"one  |two", "Ctrl+Backspace", u"|two"},
    {u"|one two", "Ctrl+Delete", u"|two"},
    {u"a|b", "Ctrl+A", u"[ab]"},
    {u"a\U0001F600|b", "Backspace", u"a|b"},
    {u"a|\U0001F600b", "Right", u"a\U0001F600|b"},
    {u"e\u0301|", "Left", u"|e\u0301"},
    {u"|", "A B Ctrl+Z", u"|"},
    {u"[one] two", "A B Ctrl+Z", u"[one] two"},
    {u"|", "A B Ctrl+Z Ctrl+Y", u"ab|"},
    {u"[one] two", "Delete Delete Ctrl+Z", u"| two"},
    {u"|", "A B Backspace Ctrl+Z", u"ab|"},
    {u"|", "A B Backspace Ctrl+Z Ctrl+Z", u"|"},
    {u"one two|", "Ctrl+Backspace Ctrl+Z A", u"one twoa|"},
    {u"abc|", "Backspace Backspace Ctrl+Z", u"abc|"},
    {u"ab|", "C Left Right D Ctrl+Z", u"abc|"},
};

inline constexpr key_case keys_in_lines[]{
    {u"ab|cd", "Enter", u"ab\r\n|cd"},
    {u"ab\r\n|cd", "Backspace", u"ab|cd"},
    {u"ab|\r\ncd", "Delete", u"ab|cd"},
    {u"ab|\r\ncd", "Right", u"ab\r\n|cd"},
    {u"ab\r\nc|d", "Up", u"a|b\r\ncd"},
    {u"abcd|\r\nx\r\nabcd", "Down Down", u"abcd\r\nx\r\nabcd|"},
    {u"abcd|\r\nx\r\nabcd", "Down Home", u"abcd\r\n|x\r\nabcd"},
    {u"ab\r\nc|d", "Shift+Up", u"a[b\r\nc]d"},
    {u"ab\r\ncd|", "Ctrl+Home", u"|ab\r\ncd"},
    {u"|ab\r\ncd", "Ctrl+End", u"ab\r\ncd|"},
    {u"a|", "Tab B", u"a\tb|"},
    {u"a[b]c", "Ctrl+Tab", u"a\t|c"},
    {u"a[b]c", "Ctrl+I Ctrl+J Ctrl+M", u"a[b]c"},
};

// Texts in the parts that a double click marks. Ctrl+Right goes from part to part, and skips spaces.
inline const std::vector<std::u16string> parts_of_texts[]{
    {u"Otto", u" ", u"Klein"},
    {u"Müller", u"-", u"Lüdenscheid", u",", u" ", u"A4"},
    {u"l'eau", u"  ", u"d’or", u"..."},
    {u"1.234,50", u" ", u"€", u" ", u"1\u00A0234,50", u"\u00A0", u"EUR"},
    {u"31.12.2026", u" ", u"10", u":", u"30"},
    {u"otto", u".", u"klein", u"@", u"firm", u".", u"de"},
    {u"(", u"e\u0301te\u0301", u")", u" ", u"x", u"\U0001F44D\U0001F3FD"},
    {u"שלום", u" ", u"עולם"},
    {u"東京", u"へ", u"行く", u"。"},
};

inline void mark_words(const char16_t* kind, std::uint32_t style) {
    form form;
    user user;
    const HWND control = form.add(kind, style, u"", {10, 10, 300, 132});
    SetFocus(control);
    const auto caret_at = [&](std::size_t place) {
        gui::edit::select(control, {place, place});
        return draw::point{gui::mine().caret.left, (gui::mine().caret.top + gui::mine().caret.bottom) / 2};
    };
    for (const auto& parts : parts_of_texts) {
        std::u16string text;
        for (const std::u16string& part : parts) text += part;
        SetWindowTextW(control, text.c_str());
        std::size_t begin = 0;
        for (const std::u16string& part : parts) {
            const std::size_t end = begin + part.size();
            if (part.find_first_not_of(u" \u00A0") == 0) {
                gui::edit::select(control, {begin, begin});
                user.press("Ctrl+Right Ctrl+Left");
                EXPECT_EQ(selected(control), places(begin, begin)) << win::to_utf8(text) << " at " << begin;
            }
            for (std::size_t at = begin; at < end; at = draw::next_letter(text, at)) {
                const draw::point one = caret_at(at), other = caret_at(draw::next_letter(text, at));
                for (const int x : {std::min(one.x, other.x) + 1, std::max(one.x, other.x) - 1}) {
                    user.click({control, {280, one.y}});
                    user.double_click({control, {x, one.y}});
                    EXPECT_EQ(selected(control), places(begin, end))
                        << win::to_utf8(text) << " at " << at << ", x " << x;
                }
            }
            begin = end;
        }
    }
}

}  // namespace tests
