// Colours that drop down from a toolbar button: plain ones, the user's own, and those of the desktop.
#include "draw/painter.h"
#include "gui/programcolours.h"
#include "picker.h"
#include "shr/profile.h"
#include "shr/textview.h"

namespace toolbars {

namespace {

namespace theme = gui::theme;

constexpr int users_colours = 16;

struct named_colour {
    std::uint32_t colour;
    std::u16string_view name;
};
constexpr named_colour plain[]{
    {0x000000, u"Black"},  {0xFFFFFF, u"White"},  {0x0000FF, u"Red"},   {0xFF00FF, u"Magenta"},
    {0x00FF00, u"Lime"},   {0x00FFFF, u"Yellow"}, {0xFF0000, u"Blue"},  {0xFFFF00, u"Cyan"},
    {0x000080, u"Maroon"}, {0x800080, u"Purple"}, {0x008000, u"Green"}, {0x008080, u"Olive"},
    {0x800000, u"Navy"},   {0x808000, u"Teal"},   {0x808080, u"Gray"},  {0xC0C0C0, u"Silver"},
    {0xC0DCC0, u"Mint"},   {0xF0CAA6, u"Sky"},    {0xF0FBFF, u"Cream"}, {0xA4A0A0, u"Medium Gray"},
};
constexpr named_colour of_desktop[]{
    {window_colour, u"Window Background"},
    {window_text_colour, u"Window Text"},
    {workspace_colour, u"Application Workspace"},
    {button_face_colour, u"Button Face"},
    {numbered_colour | 0, u"Scroll Bar"},
    {numbered_colour | 1, u"Desktop"},
    {numbered_colour | 2, u"Active Title Bar"},
    {numbered_colour | 3, u"Inactive Title Bar"},
    {numbered_colour | 4, u"Menu Bar"},
    {numbered_colour | 6, u"Window Frame"},
    {numbered_colour | 7, u"Menu Text"},
    {numbered_colour | 9, u"Active Title Bar Text"},
    {numbered_colour | 10, u"Active Border"},
    {numbered_colour | 11, u"Inactive Border"},
    {numbered_colour | 13, u"Highlight"},
    {numbered_colour | 14, u"Highlighted Text"},
    {numbered_colour | 16, u"Button Shadow"},
    {numbered_colour | 17, u"Disabled Text"},
    {numbered_colour | 18, u"Button Text"},
    {numbered_colour | 19, u"Inactive Title Bar Text"},
    {numbered_colour | 20, u"Button Highlight"},
    {numbered_colour | 21, u"Button Dark Shadow"},
    {numbered_colour | 22, u"Button Light Shadow"},
    {numbered_colour | 23, u"Tip Text"},
    {numbered_colour | 24, u"Tip"},
    {numbered_colour | 128, u"Link"},
    {numbered_colour | 129, u"Link under the Pointer"},
    {numbered_colour | 130, u"Active Link"},
    {numbered_colour | 131, u"Visited Link"},
};

std::uint32_t users_colour(int number) {
    constexpr std::int32_t white = 0xFFFFFF;
    const std::u16string key = u"color" + shr::digits(number);
    return mixed_colour | (static_cast<std::uint32_t>(shr_profile_get_int(u"colors", key.c_str(), white)) &
                           colour_below_flags);
}

class well : public picker {
    using picker::picker;

    bool begin(void* record) override {
        constexpr int columns = 10, swatch = 16, between = 4, around = 6;
        auto& given = *static_cast<colour_well*>(record);
        take(given);
        if (!set()) return false;
        given.colour = FN_ToolItemGetColor(set(), notified_, command_);
        const std::uint32_t now = given.colour;
        NMHDR asks{window(), static_cast<std::uintptr_t>(GetDlgCtrlID(window())), well_needs_no_none};
        const bool needs_none =
            !SendMessageW(notified_, WM_NOTIFY, asks.idFrom, reinterpret_cast<LPARAM>(&asks));
        if (gone()) return false;
        for (const named_colour& each : plain) add(each);
        for (int number = 1; number <= users_colours; ++number) add({users_colour(number), u"Custom"});
        for (const named_colour& each : of_desktop) add(each);
        if (needs_none) add({transparent_colour | colour_below_flags, u"None"});
        const auto found = std::ranges::find(colours_, now);
        if (found != colours_.end()) chosen_ = static_cast<int>(found - colours_.begin());
        lay_out(columns, {swatch, swatch}, between, around);
        return true;
    }

    void add(const named_colour& each) {
        cells_.push_back({{}, std::u16string(each.name)});
        colours_.push_back(each.colour);
    }

    void paint_cell(draw::painter& on, int place, theme::state how) override {
        const draw::rectangle& area = cells_[static_cast<std::size_t>(place)].place;
        theme::paint(on, theme::part::tool_button, how, area.shrunk(-2));
        paint_colour(on, area, colours_[static_cast<std::size_t>(place)]);
    }

    void choose(int place) override {
        const std::uint32_t colour = colours_[static_cast<std::size_t>(place)];
        if (ToolBarSet* const its_set = set()) FN_ToolItemSetColor(its_set, notified_, command_, colour);
        tool_colour_notice told{
            {window(), static_cast<std::uintptr_t>(GetDlgCtrlID(window())), tool_colour_chosen}, colour};
        SendMessageW(notified_, WM_NOTIFY, told.header.idFrom, reinterpret_cast<LPARAM>(&told));
    }

    std::vector<std::uint32_t> colours_;
};

}  // namespace

std::unique_ptr<gui::control> make_colour_well(HWND window) { return std::make_unique<well>(window); }

}  // namespace toolbars
