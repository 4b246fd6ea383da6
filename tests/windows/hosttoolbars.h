// A native program (a host) with toolbars that it fills by itself.
#pragma once

#include <functional>
#include <string>

#include "gui/controls/combobox/combobox.h"
#include "gui/user.h"
#include "toolbars.h"
#include "win/utf8.h"

namespace tests {

inline constexpr std::uint16_t save = 100, print = 101, colour = 102, kinds = 103, city = 104;

// A window with toolbars and a text field. It records in `told` the commands and notices that it gets.
class host_toolbars : public testing::Test {
  protected:
    host_toolbars() {
        WNDCLASSEXW described{};
        described.cbSize = sizeof described;
        described.lpfnWndProc = procedure;
        described.lpszClassName = u"hostwithtools";
        RegisterClassExW(&described);
        shown_ = this;
        open();
    }
    void open() {
        frame = CreateWindowExW(0, u"hostwithtools", u"Host", WS_CAPTION | WS_SYSMENU | WS_VISIBLE, 40, 40,
                                420, 300, nullptr, nullptr, nullptr, nullptr);
        content = CreateWindowExW(0, u"edit", u"", WS_CHILD | WS_VISIBLE, 0, 0, 10, 10, frame, nullptr,
                                  nullptr, nullptr);
        tools = FN_ToolBarInit(nullptr, nullptr, content, 0);
    }
    ~host_toolbars() override {
        end();
        shown_ = nullptr;
    }
    void end() {
        end_tools();
        if (IsWindow(frame)) DestroyWindow(frame);
    }
    void end_tools() { FN_ToolBarUninit(std::exchange(tools, nullptr)); }

    std::uint16_t add_bar(std::uint16_t number = 0, std::uint16_t flags = toolbar_pushes) {
        const toolbar_description described{.kind = 1000,
                                            .number = number,
                                            .owner = frame,
                                            .visible = 1,
                                            .side = 1,
                                            .row = -1,
                                            .title = u"Tools",
                                            .flags = flags};
        return FN_ToolGroupCreate(tools, &described);
    }
    // Adds a toolbar with Save, Print, a colour, a button with an arrow, and a drop-down list.
    std::uint16_t fill() {
        const std::uint16_t bar = add_bar();
        FN_ToolItemAddBitmapByPath(tools, bar, save, u"&Save,Saves the order", u"Save!");
        FN_ToolItemAddBitmapByPath(tools, bar, print, u"Print", u"Print!");
        FN_ToolItemAddBitmap(tools, bar, tool_separator, nullptr, nullptr);
        const toolbar_control has_colour{.kind = tool_colour, .command = colour};
        FN_ToolItemAddControl(tools, bar, &has_colour, u"Colour,Colour of the text");
        const toolbar_control drops{.kind = tool_drops, .command = kinds, .shown = print};
        FN_ToolItemAddControl(tools, bar, &drops, u"Kinds");
        const toolbar_control list{.kind = tool_new_control,
                                   .command = city,
                                   .control = reinterpret_cast<std::uintptr_t>(u"combobox"),
                                   .style = WS_VISIBLE | WS_TABSTOP | CBS_DROPDOWNLIST,
                                   .width = 110};
        FN_ToolItemAddControl(tools, bar, &list, u"City");
        const HWND made = FN_ToolItemHwndFirst(tools, frame, city);
        for (const char16_t* each : {u"Bern", u"Lyon"})
            SendMessageW(made, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(each));
        SendMessageW(made, CB_SETCURSEL, 0, 0);
        user.wait();
        return bar;
    }
    void show(const char* name) {
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/" + name + ".png", frame);
    }
    // Clicks on the text field first, so that no press of an arrow is the second one of a double click.
    void drop(draw::point arrow) {
        user.click(content);
        user.click({frame, arrow});
    }
    static int x_of(int button) { return 10 + 23 * button - 12; }
    std::string done() { return std::exchange(told, {}); }

    tests::user user;
    HWND frame = nullptr, content = nullptr;
    ToolBarSet* tools = nullptr;
    std::string told;
    bool tells_codes = false;  // also records notification codes
    std::function<void(std::uint32_t message)> also;
    // Called when the user presses an arrow, to show what drops down there.
    std::function<void(const tool_arrow_notice&)> drops;

  private:
    static LRESULT procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
        if (shown_) shown_->take(message, first, second);
        return DefWindowProcW(window, message, first, second);
    }
    void take(std::uint32_t message, WPARAM first, LPARAM second) {
        if (message == WM_COMMAND && first < 0x10000) told += " " + std::to_string(first);
        if (message == WM_COMMAND && first >= 0x10000 && tells_codes)
            told += " " + std::to_string(first >> 16) + ":" + std::to_string(first & 0xFFFF);
        if (message == WM_NOTIFY) {
            const int code = reinterpret_cast<const NMHDR*>(second)->code;
            if (code == tool_arrow_pressed) drops(*reinterpret_cast<const tool_arrow_notice*>(second));
            if (code == tool_colour_chosen)
                told +=
                    " colour " + std::to_string(reinterpret_cast<const tool_colour_notice*>(second)->colour);
            if (code == tool_text_chosen) {
                const auto& chosen = *reinterpret_cast<const tool_text_notice*>(second);
                told += " text " + win::to_utf8(chosen.text) + " " + std::to_string(chosen.value);
            }
        }
        if (const auto call = also) call(message);
    }
    static inline host_toolbars* shown_ = nullptr;
};

}  // namespace tests
