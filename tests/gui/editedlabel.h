// The user edits the label of an item, and the program changes the other items meanwhile.
#pragma once

#include <algorithm>
#include <functional>
#include <random>
#include <span>
#include <string>

#include "draw/draw.h"
#include "user.h"

namespace tests {

inline void use_larger_font(HWND view, int by) {
    draw::font_request font;
    font.pixels = 12 + by;
    gui::set_look(view, {.font = draw::find_font(font)});
}

// `edit` opens an edit over the item. After any of the changes, which get random numbers, the edit must still
// have the focus and its text, and stand where a new one would open.
inline void expect_edit_to_stay(std::mt19937& random, const std::function<HWND()>& edit,
                                std::span<const std::function<void(int)>> changes) {
    user user;
    const auto place_of = [](HWND window) {
        RECT place{};
        GetWindowRect(window, &place);
        return draw::rectangle{place.left, place.top, 0, place.bottom};  // the edit grows with its text
    };
    const HWND first = edit();
    user.type(u"x");
    std::string steps;
    for (auto count = 1 + random() % 5; count; --count) {
        const std::size_t which = random() % changes.size();
        const int any = static_cast<int>(random() % 60);
        steps += std::to_string(which) + ':' + std::to_string(any) + ' ';
        changes[which](any);
    }
    user.wait();
    ASSERT_EQ(GetFocus(), first) << steps;
    user.type(u"y");
    EXPECT_EQ(text_of(first), u"xy");
    const draw::rectangle place = place_of(first), around = place_of(GetParent(first));
    EXPECT_TRUE(place.left >= around.left && place.top >= around.top && place.top < around.bottom) << steps;
    user.press("Escape");
    EXPECT_EQ(place, place_of(edit())) << steps;
}

}  // namespace tests
