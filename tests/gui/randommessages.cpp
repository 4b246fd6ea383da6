// Random messages and clicks to each kind of control. Only the address sanitizer and the checks of the
// libraries judge the outcome.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "form.h"

namespace {

using namespace tests;

constexpr const char16_t* kinds[]{
#define OV_KIND(name, maker) name,
#include "gui/kinds.def"
#undef OV_KIND
};

// Numbers that controls take themselves, and some that all windows know.
constexpr std::uint32_t numbers[]{
#define OV_NUMBER(name, value) value,
#define OV_CODE(name, value)
#include "gui/numbers.def"
#undef OV_NUMBER
#undef OV_CODE
    WM_SIZE,       WM_SETFOCUS,      WM_KILLFOCUS,  WM_ENABLE,     WM_SETREDRAW,   WM_SETTEXT,
    WM_GETTEXT,    WM_KEYDOWN,       WM_KEYUP,      WM_CHAR,       WM_LBUTTONDOWN, WM_LBUTTONUP,
    WM_MOUSEMOVE,  WM_LBUTTONDBLCLK, WM_MOUSEWHEEL, WM_MOUSELEAVE, WM_HSCROLL,     WM_VSCROLL,
    WM_TIMER,      WM_CUT,           WM_COPY,       WM_PASTE,      WM_CLEAR,       WM_UNDO,
    WM_CANCELMODE, WM_CAPTURECHANGED};

// What a message finds where it expects an address: room to write, and a text that ends.
struct memory {
    alignas(8) char16_t units[4096];

    void fill(std::mt19937& random) {
        for (char16_t& unit : units)
            unit = static_cast<char16_t>(random() % 8 ? u'a' + random() % 30 : random());
        units[0] = static_cast<char16_t>(random() % 4000);
        units[random() % 4000] = 0;
        units[4095] = 0;
    }
};

enum class takes : unsigned char { address = 1, count_and_address = 2, two_addresses = 3 };
const std::map<std::uint32_t, takes> addresses{
    {WM_SETTEXT, takes::address},      {WM_GETTEXT, takes::count_and_address},
    {EM_GETSEL, takes::two_addresses}, {EM_REPLACESEL, takes::address},
    {EM_GETLINE, takes::address},      {EM_SETTABSTOPS, takes::count_and_address},
    {EM_SETCUEBANNER, takes::address}};

// Those of other kinds may take any address, so each kind gets only its own.
bool meant_for(std::u16string_view kind, std::uint32_t number) {
    if (number >= 0xF0 && number <= 0xF5) return kind == u"button";
    if ((number >= 0xB0 && number <= 0xD3) || number == EM_SETCUEBANNER) return kind == u"edit";
    return number < 0x0140 || (number >= WM_MOUSEMOVE && number <= WM_CAPTURECHANGED) ||
           (number >= WM_CUT && number <= WM_UNDO) || number == WM_MOUSELEAVE;
}

std::uintptr_t any_value(std::mt19937& random) {
    constexpr std::uintptr_t usual[]{0,      1,       2,          7,          0x20,       0x7FFF,
                                     0xFFFF, 0x10001, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, ~0ULL};
    return random() % 3 ? usual[random() % std::size(usual)] : random() % 0x400000;
}

TEST(Controls, RandomMessagesAndClicks) {
    const char* const wish = std::getenv("OV_RANDOM_MESSAGES");
    const int rounds = wish ? std::atoi(wish) : 20;
    const auto room = std::make_unique<memory>();
    for (int round = 0; round < rounds; ++round) {
        std::mt19937 random(static_cast<std::uint32_t>(round));
        form form;
        user user;
        for (const char16_t* const kind : kinds) {
            const HWND window =
                form.add(kind, random() % 0x4000 | (random() % 4 << 20), u"Some text", {10, 10, 200, 100},
                         random() & (WS_EX_CLIENTEDGE | WS_EX_RTLREADING | WS_EX_RIGHT));
            if (std::u16string_view(kind) == u"edit") SendMessageW(window, EM_LIMITTEXT, 20000, 0);
            for (int step = 0; step < 400 && IsWindow(window); ++step) {
                const std::uint32_t number = numbers[random() % std::size(numbers)];
                if (!meant_for(kind, number)) continue;
                std::uintptr_t first = any_value(random);
                auto second = static_cast<std::intptr_t>(any_value(random));
                if (const auto found = addresses.find(number); found != addresses.end()) {
                    room->fill(random);
                    const auto address = reinterpret_cast<std::intptr_t>(room->units);
                    second = random() % 8 ? address : 0;
                    if (found->second == takes::count_and_address) first %= 1000;
                    if (found->second == takes::two_addresses) first = static_cast<std::uintptr_t>(address);
                }
                SendMessageW(window, number, first, second);
                if (step % 40 == 0)
                    user.click({window, {static_cast<int>(random() % 180), static_cast<int>(random() % 80)}});
                if (step % 16 == 0) UpdateWindow(form.window);
            }
            if (IsWindow(window)) DestroyWindow(window);
        }
    }
}

}  // namespace
