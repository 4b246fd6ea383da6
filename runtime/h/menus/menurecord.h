// The record in which a host gets a menu item.
#pragma once

#include "menus/menus.h"

inline constexpr std::uint32_t MF_DEFAULT = 0x1000;

#pragma pack(push, 1)
struct FN_MENU_RECORD {
    HWND owner;
    std::uintptr_t command_menu, menu, below;  // the menus' numbers
    std::uint16_t command;
    std::int32_t position;  // -1 for a hidden item
    std::uint32_t is_in_bar;
    FN_MENU_RECORD *parent, *first_below, *first, *next;
    const char16_t* text;  // belongs to the object
    std::uint32_t visible, enabled;
    std::uint16_t flags;  // MF_ values
    std::uint32_t shortcut;
    std::intptr_t user_data;
    void* renderer;
    std::int32_t picture_setting;
    OB_OBJECT** parts;  // ends with null; lies in the session's heap
    OB_OBJECT* object;
    std::uint32_t picture_colour, unused;
};
#pragma pack(pop)
static_assert(sizeof(FN_MENU_RECORD) == 140);

// Fills in the record from the item's object: text, state, shortcut and parts. Returns 0 when it is no menu.
OV_EXPORT std::uint32_t FN_FieldGetMN(COB_THIS* session, OB_OBJECT* item, FN_MENU_RECORD* record,
                                      std::uint32_t is_first);
