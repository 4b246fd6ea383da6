// Tabs along one side of an area, in which the program shows the page of the chosen one. Places count from 0;
// the first tab that is added is chosen, and none when the chosen one is removed.
//
// The messages are those that programs know, with an `item` as their record. TCM_SETCURSEL sends no
// notification. The user, and `choose`, ask the parent by TCN_SELCHANGING, which refuses with any answer but
// 0, and then tell it by TCN_SELCHANGE.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "draw/picturelist.h"
#include "gui/window.h"

#include "gui/controls/tabs/tabs.def"

namespace gui {

inline constexpr std::uint32_t TCS_MULTILINE = 0x0200, TCS_FIXEDWIDTH = 0x0400, TCS_RAGGEDRIGHT = 0x0800,
                               TCS_FOCUSONBUTTONDOWN = 0x1000;

struct TCHITTESTINFO {
    POINT pt;
    std::uint32_t flags;  // 1: beside all tabs, 4: on a tab
};
struct NMTABS {  // of TCN_SELCHANGING and TCN_SELCHANGE
    NMHDR hdr;
    std::int32_t iNow, iNew;
};
struct NMTCKEYDOWN {
    NMHDR hdr;
    std::uint16_t wVKey;
    std::uint32_t flags;
};

namespace tabs {

struct item {
    std::u16string title, tip;
    int picture = -1;
    std::intptr_t data = 0;
    bool enabled = true, visible = true;  // for the user
    std::optional<draw::colour> text, background;
};
int insert(HWND window, int place, const item&);  // its place
bool set(HWND window, int place, const item&);
std::optional<item> at(HWND window, int place);

// Chooses as a click does, also a tab that is disabled, hidden or chosen already. False when the parent
// refuses, or there is no such tab.
bool choose(HWND window, int place);

enum class side : unsigned char { top, bottom, left, right };
void set_side(HWND window, side);
void set_alignment(HWND window, draw::align);  // of a title in a tab that is longer
void set_pictures(HWND window, std::shared_ptr<draw::picture_list>);
std::shared_ptr<draw::picture_list> pictures(HWND window);

}  // namespace tabs

}  // namespace gui
