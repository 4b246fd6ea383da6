#include <gtest/gtest.h>

#include "win/win.h"

namespace {

// The messages that windows got. A window's name is its creation parameter.
std::string journal;
std::uint32_t refused;

LRESULT write_down(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_NCCREATE)
        SetWindowLongPtrW(
            window, 8,
            reinterpret_cast<std::intptr_t>(reinterpret_cast<CREATESTRUCTW*>(lparam)->lpCreateParams));
    const char* verb = message == WM_NCCREATE    ? "+"
                       : message == WM_CREATE    ? "create "
                       : message == WM_DESTROY   ? "destroy "
                       : message == WM_NCDESTROY ? "-"
                                                 : nullptr;
    if (verb)
        journal += verb + std::string(reinterpret_cast<const char*>(GetWindowLongPtrW(window, 8))) + " ";
    if (message == refused) return message == WM_CREATE ? -1 : 0;
    return DefWindowProcW(window, message, wparam, lparam);
}

struct Windows : testing::Test {
    Windows() {
        const WNDCLASSW description{0,       write_down, 0,       16,      nullptr,
                                    nullptr, nullptr,    nullptr, nullptr, u"Journal"};
        RegisterClassW(&description);
        journal.clear();
        refused = 0;
    }
    ~Windows() override { EXPECT_TRUE(UnregisterClassW(u"Journal", nullptr)) << "a window was left"; }

    static HWND make(const char* name, HWND parent = nullptr, std::uint32_t style = 0) {
        return CreateWindowExW(0, u"Journal", u"Title", style, 1, 2, 3, 4, parent, nullptr, nullptr,
                               const_cast<char*>(name));
    }
};

TEST_F(Windows, LiveAndEndWithTheirFamily) {
    const HWND outer = make("outer"), child = make("child", outer, WS_CHILD),
               inner = make("inner", child, WS_CHILD);
    const HWND second = make("second", outer, WS_CHILD), owned = make("owned", inner);
    EXPECT_EQ(GetParent(child), outer);
    EXPECT_EQ(GetParent(owned), outer) << "only outermost windows own others";
    EXPECT_EQ(GetWindow(owned, GW_OWNER), outer);
    EXPECT_EQ(GetWindow(outer, GW_CHILD), child);
    EXPECT_EQ(GetWindow(child, GW_HWNDNEXT), second);
    EXPECT_EQ(GetAncestor(inner, GA_ROOT), outer);
    EXPECT_EQ(GetAncestor(owned, GA_ROOT), owned);
    EXPECT_EQ(GetAncestor(owned, GA_ROOTOWNER), outer);
    EXPECT_TRUE(IsChild(outer, inner));
    EXPECT_FALSE(IsChild(inner, outer));
    EXPECT_FALSE(IsChild(outer, owned));
    EXPECT_FALSE(SetParent(child, inner)) << "no window lies inside itself";
    journal.clear();
    EXPECT_TRUE(DestroyWindow(outer));
    EXPECT_EQ(
        journal,
        "destroy owned -owned destroy outer destroy child destroy inner destroy second -inner -child -second "
        "-outer ");
    for (HWND window : {outer, child, inner, second, owned}) EXPECT_FALSE(IsWindow(window));
    EXPECT_FALSE(DestroyWindow(outer));
}

TEST_F(Windows, MayRefuseToBeMade) {
    refused = WM_NCCREATE;
    EXPECT_FALSE(make("a"));
    refused = WM_CREATE;
    EXPECT_FALSE(make("b"));
    EXPECT_EQ(journal, "+a -a +b create b destroy b -b ");
    EXPECT_FALSE(
        CreateWindowExW(0, u"No Such Class", u"", 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_CANNOT_FIND_WND_CLASS);
    EXPECT_FALSE(make("c", nullptr, WS_CHILD)) << "a child needs a parent";
}

WNDPROC replaced;

TEST_F(Windows, KeepWhatIsHungOnThem) {
    const HWND window = make("a", HWND_MESSAGE);
    EXPECT_EQ(SetWindowLongPtrW(window, GWLP_USERDATA, 5), 0);
    EXPECT_EQ(SetWindowLongPtrW(window, GWLP_USERDATA, 6), 5);
    EXPECT_EQ(GetWindowLongPtrW(window, 0), 0);
    SetLastError(0);
    EXPECT_EQ(SetWindowLongPtrW(window, 9, 1), 0);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_INDEX) << "the extra bytes end at 16";
    EXPECT_TRUE(SetPropW(window, u"Theme", &journal));
    EXPECT_EQ(GetPropW(window, u"THEME"), &journal);
    EXPECT_EQ(RemovePropW(window, u"Theme"), &journal);
    EXPECT_FALSE(GetPropW(window, u"Theme"));
    char16_t text[16];
    EXPECT_EQ(GetWindowTextW(window, text, 16), 5);
    EXPECT_EQ(GetClassNameW(window, text, 16), 7);
    EXPECT_EQ(std::u16string(text), u"Journal");

    const WNDPROC subclass = [](HWND target, std::uint32_t message, WPARAM wparam, LPARAM lparam) -> LRESULT {
        return message == WM_USER ? 42 : CallWindowProcW(replaced, target, message, wparam, lparam);
    };
    replaced = reinterpret_cast<WNDPROC>(
        SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(subclass)));
    EXPECT_EQ(replaced, write_down);
    EXPECT_EQ(SendMessageW(window, WM_USER, 0, 0), 42);
    EXPECT_EQ(SendMessageW(window, WM_GETTEXTLENGTH, 0, 0), 5);
    DestroyWindow(window);
}

TEST_F(Windows, MayAnswerAnyLengthOfTheirText) {
    const HWND window = make("a", HWND_MESSAGE);
    const WNDPROC answer = [](HWND, std::uint32_t, WPARAM, LPARAM) -> LRESULT { return -5; };
    SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(answer));
    EXPECT_EQ(win::text_of(window), u"");
    DestroyWindow(window);
}

TEST_F(Windows, DoNotGetTheNumberOfAnother) {
    std::vector<HWND> seen;
    for (int count = 0; count < 5000; ++count) {
        seen.push_back(make("a"));
        DestroyWindow(seen.back());
    }
    std::sort(seen.begin(), seen.end());
    EXPECT_EQ(std::adjacent_find(seen.begin(), seen.end()), seen.end());
}

TEST_F(Windows, GoWithTheirThreads) {
    HWND left = nullptr;
    const HANDLE thread = CreateThread(
        0,
        [](void* window) -> std::uint32_t {
            *static_cast<HWND*>(window) = make("left");
            return 0;
        },
        &left, nullptr);
    WaitForSingleObject(thread, INFINITE);
    CloseHandle(thread);
    EXPECT_TRUE(left);
    EXPECT_FALSE(IsWindow(left));
    EXPECT_EQ(journal, "+left create left ");
}

}  // namespace
