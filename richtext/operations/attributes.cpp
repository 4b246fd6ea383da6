// Reads and sets attributes for scripts.
#include "../document/texts.h"
#include "control.h"
#include "gui/theme/theme.h"

namespace rich_text {

namespace {

// Reads or changes a setting by its member.
template <class Type>
std::int32_t setting(HWND window, Type settings::*which, std::int32_t* value, std::int32_t how) {
    return with(window, [&](rich_control& control) {
        settings all = control.its_settings();
        if (how == mode::read) {
            *value = static_cast<std::int32_t>(all.*which);
        } else {
            if constexpr (std::is_same_v<Type, bool>)
                all.*which = *value != 0;
            else
                all.*which = static_cast<Type>(*value);
            control.set(all);
        }
    });
}

std::int32_t name(HWND window, std::u16string settings::*which, char16_t* text, std::int32_t how,
                  std::int32_t size) {
    return with(window, [&](rich_control& control) {
        settings all = control.its_settings();
        if (how == mode::read) return fill(text, size, all.*which);
        all.*which = text ? text : u"";
        control.set(all);
        return answer::done;
    });
}

// Reads or changes a length of the page setup, in the control's unit.
std::int32_t page_length(HWND window, std::int32_t page_setup::*which, std::int32_t* value, std::int32_t how,
                         std::int32_t smallest) {
    return with(window, [&](rich_control& control) {
        page_setup page = control.edited().page();
        const std::int32_t unit = control.its_settings().unit;
        if (how == mode::read) {
            *value = to_unit(unit, page.*which);
            return answer::done;
        }
        const std::int32_t wanted = from_unit(unit, *value);
        if (wanted < smallest || wanted > page_setup::largest) return answer::failed;
        page.*which = wanted;
        page.has_size |= which == &page_setup::width || which == &page_setup::height;
        control.edited().set_page(page);
        return answer::done;
    });
}

constexpr std::int32_t smallest_paper = units_per_inch / 2;

// Returns the range of `length` characters that begins at character `number`, counted from 1.
range selected_from(rich_control& control, std::int32_t number, std::size_t length) {
    const story& in = control.edited_story();
    const std::size_t begin = static_cast<std::size_t>(std::max(number, 1) - 1);
    return {place_of(in, begin), place_of(in, begin + length)};
}

}  // namespace

}  // namespace rich_text

using namespace rich_text;

#define SETTING(entry, member)                                                            \
    std::int32_t RTC_Attr_##entry(HWND control, std::int32_t* value, std::int32_t mode) { \
        return setting(control, &settings::member, value, mode);                          \
    }
SETTING(HeaderFooter, has_bands)
SETTING(HScrollBar, horizontal_bar)
SETTING(InputFieldBackColor, field_ground)
SETTING(InputFieldNamesVisible, shows_field_names)
SETTING(InputFieldsVisible, shows_fields)
SETTING(PictureFrame, frames_pictures)
SETTING(PopMenu, has_menu)
SETTING(ReadOnly, is_read_only)
SETTING(RulerBar, ruler)
SETTING(StatusBar, status_bar)
SETTING(ToolBar, tool_bar)
SETTING(UndoDepth, undo_depth)
SETTING(VScrollBar, vertical_bar)
SETTING(WordWrap, wraps_words)
#undef SETTING

std::int32_t RTC_Attr_Unit(HWND control, std::int32_t* unit, std::int32_t mode) {
    if (mode == mode::write && *unit != 0 && *unit != 1) return answer::failed;
    return setting(control, &settings::unit, unit, mode);
}

std::int32_t RTC_Attr_BackColor(HWND control, std::int32_t* colour, std::int32_t mode) {
    const std::int32_t result = setting(control, &settings::ground, colour, mode);
    if (mode == mode::read || result != answer::done) return result;
    const auto number = static_cast<std::uint32_t>(*colour);
    gui::look look = gui::look_of(control);
    look.see_through = number & transparent_colour;
    look.background = gui::theme::colour_of_program(number);
    gui::set_look(control, look);
    return result;
}

std::int32_t RTC_Attr_ControlCharsVisible(HWND window, std::int32_t* flag, std::int32_t mode) {
    return with(window, [&](rich_control& control) {
        settings all = control.its_settings();
        if (mode == mode::read) {
            *flag = all.shows_returns && all.shows_spaces && all.shows_tabs;
        } else {
            all.shows_returns = all.shows_spaces = all.shows_tabs = *flag != 0;
            control.set(all);
        }
        return answer::done;
    });
}

std::int32_t RTC_Attr_DocumentName(HWND control, char16_t* text, std::int32_t mode, std::int32_t size) {
    return name(control, &settings::document_name, text, mode, size);
}

std::int32_t RTC_Attr_Pointer(HWND control, char16_t* text, std::int32_t mode, std::int32_t size) {
    return name(control, &settings::pointer, text, mode, size);
}

std::int32_t RTC_Attr_Modified(HWND window, std::int32_t* flag, std::int32_t mode) {
    return with(window, [&](rich_control& control) {
        if (mode == mode::read)
            *flag = control.is_modified();
        else
            control.set_modified(*flag != 0);
    });
}

std::int32_t RTC_Attr_Margin(HWND control, std::int32_t* width, std::int32_t side, std::int32_t mode) {
    std::int32_t page_setup::*which = nullptr;
    switch (side) {
        case side::left: which = &page_setup::left; break;
        case side::right: which = &page_setup::right; break;
        case side::top: which = &page_setup::top; break;
        case side::bottom: which = &page_setup::bottom; break;
        default: return answer::failed;
    }
    return page_length(control, which, width, mode, 0);
}

std::int32_t RTC_Attr_PaperWidth(HWND control, std::int32_t* width, std::int32_t mode) {
    return page_length(control, &page_setup::width, width, mode, smallest_paper);
}

std::int32_t RTC_Attr_PaperHeight(HWND control, std::int32_t* height, std::int32_t mode) {
    return page_length(control, &page_setup::height, height, mode, smallest_paper);
}

// 1: landscape.
std::int32_t RTC_Attr_PaperOrientation(HWND window, std::int32_t* orientation, std::int32_t mode) {
    return with(window, [&](rich_control& control) {
        page_setup page = control.edited().page();
        const bool lies = page.width > page.height;
        if (mode == mode::read) {
            *orientation = lies;
        } else if (lies != (*orientation == 1)) {
            std::swap(page.width, page.height);
            page.has_size = true;
            control.edited().set_page(page);
        }
    });
}

std::int32_t RTC_Attr_SelectStart(HWND window, std::int32_t* start, std::int32_t mode) {
    return with(window, [&](rich_control& control) {
        if (mode == mode::read)
            *start =
                static_cast<std::int32_t>(position_of(control.edited_story(), control.selected().begin) + 1);
        else
            control.choose(selected_from(control, *start, 0));
    });
}

std::int32_t RTC_Attr_SelectLength(HWND window, std::int32_t* length, std::int32_t mode) {
    return with(window, [&](rich_control& control) {
        const story& in = control.edited_story();
        if (mode == mode::read) {
            *length = static_cast<std::int32_t>(length_of(in, control.selected()));
        } else {
            const auto start = static_cast<std::int32_t>(position_of(in, control.selected().begin) + 1);
            control.choose(selected_from(control, start, static_cast<std::size_t>(std::max(*length, 0))));
        }
    });
}
