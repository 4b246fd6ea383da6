// A scroll bar as a window of its own, upright when the lowest bit of its style is set. Range and position
// are those of SetScrollInfo with SB_CTL; its parent gets WM_HSCROLL or WM_VSCROLL and moves the thumb.
#include "gui/controls/common.h"
#include "gui/keys.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

class scroll_bar_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override {
        switch (number) {
            case WM_ERASEBKGND: return 1;
            case WM_LBUTTONDOWN:
            case WM_LBUTTONDBLCLK: {
                if (style() & WS_TABSTOP && !take_press()) return 0;
                POINT place{place_in(second).x, place_in(second).y};
                if (ClientToScreen(window(), &place)) press_bar(window(), SB_CTL, {place.x, place.y});
                return 0;
            }
            case WM_MOUSEMOVE:
            case WM_MOUSELEAVE: invalidate(); return 0;
            case WM_KEYDOWN:
                if (const int code = code_of(first); code >= 0) {
                    tell(code);
                    if (!gone()) tell(SB_ENDSCROLL);
                    return 0;
                }
                break;
            default: break;
        }
        return control::handle(number, first, second);
    }

  protected:
    void paint(draw::painter& on) override { paint_bar(on, window(), SB_CTL); }

  private:
    static int code_of(std::uintptr_t key) {
        switch (key) {
            case VK_LEFT:
            case VK_UP: return SB_LINEUP;
            case VK_RIGHT:
            case VK_DOWN: return SB_LINEDOWN;
            case VK_PRIOR: return SB_PAGEUP;
            case VK_NEXT: return SB_PAGEDOWN;
            case VK_HOME: return SB_TOP;
            case VK_END: return SB_BOTTOM;
            default: return -1;
        }
    }

    void tell(int code) {
        SendMessageW(GetParent(window()), style() & 1 ? WM_VSCROLL : WM_HSCROLL, static_cast<WPARAM>(code),
                     reinterpret_cast<LPARAM>(window()));
    }
};

}  // namespace

std::unique_ptr<control> make_scroll_bar(HWND window) { return std::make_unique<scroll_bar_control>(window); }

}  // namespace gui
