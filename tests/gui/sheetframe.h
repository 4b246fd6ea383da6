// A frame that records which sheets become active. Derived classes destroy the window in their own
// destructors, as its messages may still call their functions.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "gui/gui.h"
#include "user.h"

namespace tests {

// The window procedures are static and find their object through `shown_`, so just one frame may
// be alive at a time.
class frame_with_sheets {
  public:
    frame_with_sheets(const char16_t* kind_of_client, const char16_t* title, const draw::rectangle& place)
        : kind_of_client_(kind_of_client) {
        // The classes are registered with the first frame and kept for later ones, as a name can't
        // be registered twice.
        static const bool known = [] {
            WNDCLASSW description{};
            description.lpfnWndProc = frame_procedure;
            description.lpszClassName = u"Sheet Frame";
            // Win32 takes a system colour's index plus one in place of a brush handle.
            description.hbrBackground = reinterpret_cast<void*>(std::intptr_t{COLOR_BTNFACE + 1});
            RegisterClassW(&description);
            description.lpfnWndProc = sheet_procedure;
            description.lpszClassName = u"Sheet";
            return RegisterClassW(&description) != 0;
        }();
        EXPECT_TRUE(known);
        // Must come before the frame is created: WM_CREATE arrives inside CreateWindowExW, and its
        // handler already uses this pointer.
        shown_ = this;
        window =
            CreateWindowExW(0, u"Sheet Frame", title, WS_CAPTION | WS_THICKFRAME | WS_VISIBLE, place.left,
                            place.top, place.width(), place.height(), nullptr, nullptr, nullptr, nullptr);
    }
    virtual ~frame_with_sheets() { shown_ = nullptr; }
    frame_with_sheets(const frame_with_sheets&) = delete;

    std::u16string active() const {
        const auto sheet = reinterpret_cast<HWND>(SendMessageW(client, WM_MDIGETACTIVE, 0, 0));
        return sheet ? text_of(sheet) : u"";
    }

    // `client` is set during WM_CREATE, thus before `window` is.
    HWND window = nullptr, client = nullptr;
    std::string told;                // "+A-A+B": A was active, then B
    std::function<void(HWND)> also;  // called for each entry of `told`

  private:
    virtual void fill(HWND) {}  // adds controls to a new sheet

    static LRESULT frame_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
        if (message == WM_CREATE)
            shown_->client = CreateWindowExW(0, shown_->kind_of_client_, u"", WS_CHILD | WS_VISIBLE, 0, 0, 0,
                                             0, window, nullptr, nullptr, nullptr);
        // The client was made without a size; this call fits it to the frame when WM_SIZE comes.
        return DefFrameProcW(window, shown_ ? shown_->client : nullptr, message, first, second);
    }
    static LRESULT sheet_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
        if (message == WM_CREATE) shown_->fill(window);
        if (message == WM_MDIACTIVATE && shown_) {
            // Both sheets of a change get this message, with the newly active one in `second`:
            // going from A to B, A adds "-A" and B adds "+B".
            const bool on = reinterpret_cast<HWND>(second) == window;
            // Titles have to be ASCII, as each unit is cut down to a char.
            for (const char16_t unit : (on ? u"+" : u"-") + text_of(window))
                shown_->told += static_cast<char>(unit);
            if (shown_->also) shown_->also(window);
        }
        return DefMDIChildProcW(window, message, first, second);
    }

    const char16_t* kind_of_client_;
    static inline frame_with_sheets* shown_ = nullptr;
};

}  // namespace tests
