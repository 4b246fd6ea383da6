// Keys that choose an item without opening its menu.
#include <algorithm>

#include "gui/controls/writtentext.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/window/parts.h"
#include "shr/textview.h"

namespace gui {

namespace {

struct step {
    std::shared_ptr<menu> in;
    int place;
};

// Finds the items that lead from the bar down to the one with the shortcut.
bool find_path(const std::shared_ptr<menu>& in, std::uint32_t shortcut, std::vector<step>& path) {
    for (int place = 0; place < static_cast<int>(in->items().size()); ++place) {
        const menu_item& item = in->items()[static_cast<std::size_t>(place)];
        path.push_back({in, place});
        if (item.below ? find_path(item.below, shortcut, path) : !item.separator && item.shortcut == shortcut)
            return true;
        path.pop_back();
    }
    return false;
}

const menu_item& item_of(const step& at) { return at.in->items()[static_cast<std::size_t>(at.place)]; }

}  // namespace

std::uint32_t shortcut_of(const MSG& message) {
    if ((message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) || is_written(message)) return 0;
    const auto held = [](int key, std::uint32_t bit) { return GetKeyState(key) < 0 ? bit : 0; };
    return static_cast<std::uint8_t>(message.wParam) | held(VK_CONTROL, shortcut_control) |
           held(VK_MENU, shortcut_alt) | held(VK_SHIFT, shortcut_shift);
}

std::u16string name_of_shortcut(std::uint32_t shortcut) {
    struct named_key {
        std::uint16_t key;
        const char16_t* name;
    };
    static constexpr named_key names[]{{VK_DELETE, u"Del"},  {VK_INSERT, u"Ins"},    {VK_BACK, u"Backspace"},
                                       {VK_TAB, u"Tab"},     {VK_RETURN, u"Enter"},  {VK_ESCAPE, u"Esc"},
                                       {VK_SPACE, u"Space"}, {VK_PRIOR, u"Page Up"}, {VK_NEXT, u"Page Down"},
                                       {VK_END, u"End"},     {VK_HOME, u"Home"},     {VK_LEFT, u"Left"},
                                       {VK_UP, u"Up"},       {VK_RIGHT, u"Right"},   {VK_DOWN, u"Down"}};
    const auto key = static_cast<std::uint16_t>(shortcut & 0xFF);
    std::u16string name;
    if (const auto* const found = std::ranges::find(names, key, &named_key::key); found != std::end(names))
        name = found->name;
    else if (key >= VK_F1 && key <= VK_F24)
        name = u'F' + shr::digits(key - VK_F1 + 1);
    else if ((key >= u'0' && key <= u'9') || (key >= u'A' && key <= u'Z'))
        name = static_cast<char16_t>(key);
    if (name.empty()) return name;
    const auto held = [&](std::uint32_t bit, const char16_t* text) { return shortcut & bit ? text : u""; };
    return std::u16string(held(shortcut_control, u"Ctrl+")) + held(shortcut_alt, u"Alt+") +
           held(shortcut_shift, u"Shift+") + name;
}

bool take_shortcut(HWND window, const std::shared_ptr<menu>& shown, const MSG& message) {
    const std::uint32_t shortcut = shortcut_of(message);
    std::vector<step> path;
    if (!shortcut || !shown || !IsWindowEnabled(window) || !find_path(shown, shortcut, path)) return false;
    for (std::size_t depth = 0; depth + 1 < path.size(); ++depth) {
        SendMessageW(window, WM_INITMENUPOPUP, path[depth + 1].in->number(),
                     path[depth].in->position_of(path[depth].place));
        if (!IsWindow(window)) return true;
    }
    // The menus may have other items now.
    path.clear();
    if (!find_path(shown, shortcut, path)) return true;
    if (std::ranges::all_of(path, [](const step& at) { return item_of(at).enabled; }))
        PostMessageW(window, WM_COMMAND, 1u << 16 | item_of(path.back()).command, 0);
    return true;
}

}  // namespace gui
