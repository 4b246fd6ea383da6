// What the class texts say of all that people see: the fields of each class by the names of its attributes,
// the styles that they stand for, the control that the window layer makes, and the events. One piece of code
// thus serves all classes:
//
//     const visible_class* its_class = find_visible_class(system_type::commandbutton::id);
//     std::uint8_t field = its_class->field_of(attribute::text);
//
// The tables are made of runtime/classes/*.txt and never change. A descendant has all rows of its ancestor.
#pragma once

#include <cstdint>
#include <span>

#include "classattributes.h"  // enum class attribute: one for each name of a field

inline constexpr std::uint16_t no_event = 0xFFFF;
inline constexpr std::uint8_t no_field = 0xFF;

enum class style_word : std::uint8_t {
    style,
    extended,
    flags  // a third one, which list views and tabs have
};

// A field that decides bits of a style.
struct style_rule {
    std::uint8_t field;
    style_word word;
    bool is_of_truth;
    std::span<const std::uint32_t> bits;  // for the values 0, 1 and so on

    // Where only truth counts, all values but 0 are 1; else one beyond the bits is 0.
    std::uint32_t bits_for(int value) const;
    std::uint32_t mask() const;
};

struct code_row {
    std::int32_t code;
    std::uint16_t event;
};

// What controls tell their parent: the code of WM_COMMAND or of a scroll message with its sign, or that of
// WM_NOTIFY, which is below 0.
struct control_kind {
    static constexpr std::int32_t no_code = 0x7FFFFFFF;

    std::span<const code_row> codes;     // sorted
    std::span<const code_row> messages;  // of their own, from 0x400 on; sorted
    // Codes for what the runtime tells in a control's place.
    std::int32_t drag_enter, drag_within, drag_leave, drag_drop;
    std::int32_t got_focus, lost_focus;

    std::uint16_t event_of_code(std::int32_t code) const;
    std::uint16_t event_of_message(std::uint32_t message) const;
};

struct visible_class {
    std::uint16_t id;
    const char16_t* control;                     // what the window layer calls it; null when it makes none
    std::uint32_t style, extended_style, flags;  // that every such control has
    const control_kind* kind;                    // null when it tells its parent nothing
    std::span<const style_rule> styles;
    std::span<const attribute> attributes;  // by field
    std::span<const std::uint8_t> fields;   // by attribute

    std::uint8_t field_of(attribute wanted) const { return fields[static_cast<std::size_t>(wanted)]; }
    bool has(attribute wanted) const { return field_of(wanted) != no_field; }
};

// By the id of the system class, also of the application; null for what is never seen.
const visible_class* find_visible_class(std::uint16_t class_id);

// The event that a window message stands for. From 0x400 on programs have 75 of their own, but for controls
// these are messages that each kind knows by itself.
std::uint16_t event_of_message(std::uint32_t message);
// The name of the event that an item of `trigevent` means, in whatever class; null for no item.
const char16_t* event_by_value(std::int16_t item);
