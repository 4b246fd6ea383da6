// Windows that a host drops down from a button of its toolbars: buttons, a palette, or colours.
//
// Each kind has a window class of its own. The record for that class is the creation parameter of the window,
// which is made for instance when a `tool_arrow_notice` arrives:
//
//     colour_well well{.set = tools, .notified = frame, .command = 7, .button = told.place};
//     CreateWindowExW(0, u"Well32_100", u"", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, frame, nullptr, nullptr,
//     &well);
//
// The window closes after a choice, or when the user turns to something else. The choice is put into the
// button that has the record's `command` and the owner `notified`.
#pragma once

#include "interopstring.h"
#include "toolbars.h"

// At which side of the button the window opens.
enum : std::uint16_t { picker_below = 0, picker_left = 1, picker_above = 2, picker_right = 3 };

// For "ButtonDD32_100": buttons for commands, which look as in the toolbars. The choice is posted as
// WM_COMMAND.
struct drop_down_buttons {
    std::int32_t count, columns;
    const std::uint16_t* commands;
    ToolBarSet* set;
    HWND notified;
    std::uint16_t command;
    HMODULE modules[2];  // not used
    RECT button;         // on the screen
    std::uint16_t side;
    const void* items;  // not used
};
static_assert(sizeof(drop_down_buttons) == 88);

// The host's settings, from which the palette is read. Functions that nothing here calls have no names.
class OV_INTERFACE palette_key : public OVIUnknown {
  public:
    virtual OVRESULT operation3() = 0;
    virtual OVRESULT operation4() = 0;
    virtual OVRESULT operation5() = 0;
    virtual OVRESULT operation6() = 0;
    virtual OVRESULT operation7() = 0;
    virtual OVRESULT operation8() = 0;
    virtual OVRESULT operation9() = 0;
    virtual OVRESULT operation10() = 0;
    virtual OVRESULT operation11() = 0;
    // Returns below 0 when there is no such value.
    virtual OVRESULT GetText(OVIString* name, OVIString** value) = 0;

  protected:
    ~palette_key() = default;
};
class OV_INTERFACE palette_root : public OVIUnknown {
  public:
    virtual OVRESULT operation3() = 0;
    virtual OVRESULT OpenKey(OVIString* path, std::uint32_t access, palette_key** key) = 0;

  protected:
    ~palette_root() = default;
};
class OV_INTERFACE palette_store : public OVIUnknown {
  public:
    virtual OVRESULT GetRoot(const OVIID& id, palette_root** root) = 0;

  protected:
    ~palette_store() = default;
};

// For "CPalette32_100": buttons in four columns, from the values 000, 001, ... of the key Palettes\Palette1.
// Each value is "kind,name,command,label"; one of kind 2 has only a name and ends the list. The choice is
// posted as WM_COMMAND.
struct palette_buttons {
    char16_t name[12];
    ToolBarSet* set;
    HWND notified;
    std::uint16_t command;
    RECT button;
    std::uint16_t side;
    palette_store* store;
};

// For "Well32_100": a choice of colours, 16 of them from the user's settings (`color1` and so on in the
// section `colors`). First it sends WM_NOTIFY with the code well_needs_no_none, to which the host returns 1
// to leave out "none"; after the choice, one with a `tool_colour_notice`.
inline constexpr std::int32_t well_needs_no_none = -1000;
struct colour_well {
    std::uint32_t colour;  // filled in: the present colour of the button
    ToolBarSet* set;
    HWND notified;
    std::uint32_t command;
    RECT button;
    std::uint16_t side;
};
