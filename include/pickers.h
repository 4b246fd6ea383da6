// What a host drops down from a button of its toolbars: buttons, a palette, or colours.
//
// Each is a window of a class of its own, made with the record of that class as creation parameter, for
// instance when a `tool_arrow_notice` arrives:
//
//     colour_well well{.set = tools, .notified = frame, .command = 7, .button = told.place};
//     CreateWindowExW(0, u"Well32_100", u"", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, frame, nullptr, nullptr,
//     &well);
//
// The window ends with a choice, or when the user turns to something else. What was chosen is put into the
// button with the record's command, whose owner is the window that is notified.
#pragma once

#include "interopstring.h"
#include "toolbars.h"

// Where it opens: beside, above or below the button.
enum : std::uint16_t { picker_below = 0, picker_left = 1, picker_above = 2, picker_right = 3 };

// "ButtonDD32_100": buttons for commands, with the pictures and texts that the set has for them. The choice
// is posted as WM_COMMAND.
struct drop_down_buttons {
    std::int32_t count, columns;
    const std::uint16_t* commands;
    ToolBarSet* set;
    HWND notified;
    std::uint16_t command;
    HMODULE modules[2];  // are not asked for texts
    RECT button;         // on the screen
    std::uint16_t side;
    const void* items;  // null
};
static_assert(sizeof(drop_down_buttons) == 88);

// The settings of the caller. What only others call has no name here.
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
    // Below 0 when there is no such value.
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

// "CPalette32_100": buttons in four columns, from the values 000, 001, ... of the key Palettes\Palette1. Each
// is "kind,name,command,label"; the last one may be of kind 2, which has a name alone. The choice is posted
// as WM_COMMAND.
struct palette_buttons {
    char16_t name[12];
    ToolBarSet* set;
    HWND notified;
    std::uint16_t command;
    RECT button;
    std::uint16_t side;
    palette_store* store;
};

// "Well32_100": colours, 16 of them from the user's settings (`color1` and so on in the section `colors`).
// The window is asked by WM_NOTIFY whether it can do without "none", and gets a `tool_colour_notice` in the
// end.
inline constexpr std::int32_t well_needs_no_none = -1000;
struct colour_well {
    std::uint32_t colour;  // of the button now, written when the window is made
    ToolBarSet* set;
    HWND notified;
    std::uint32_t command;
    RECT button;
    std::uint16_t side;
};
