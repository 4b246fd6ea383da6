// Tables of the visible classes: the fields of each class by the names of its attributes, the window styles
// that these fields decide, the kind of window that the control has, and its events. One piece of code thus
// serves all classes:
//
//     const visible_class* its_class = find_visible_class(system_type::commandbutton::id);
//     std::uint8_t field = its_class->field_of(attribute::text);
//
// The tables are generated from runtime/classes/*.txt and never change. A class has all rows of its ancestor.
#pragma once

#include <cstdint>
#include <span>

#include "classattributes.h"  // enum class attribute: one for each name of a field

inline constexpr std::uint16_t no_event = 0xFFFF;
inline constexpr std::uint8_t no_field = 0xFF;

enum class style_word : std::uint8_t {
    style,
    extended,
    flags  // a third word of styles, which list views and tabs have
};

// A field whose value decides bits of a style.
struct style_rule {
    std::uint8_t field;
    style_word word;
    bool is_of_truth;
    std::span<const std::uint32_t> bits;  // for the field's values 0, 1 and so on

    // When `is_of_truth` is set, all values but 0 count as 1. A value without bits counts as 0.
    std::uint32_t bits_for(int value) const;
    std::uint32_t mask() const;
};

struct code_row {
    std::int32_t code;
    std::uint16_t event;
};

// The notifications that a kind of control sends to its parent, with their events. The code of WM_COMMAND or
// of a scroll message is a signed 16-bit number; that of WM_NOTIFY is always below 0.
struct control_kind {
    static constexpr std::int32_t no_code = 0x7FFFFFFF;

    std::span<const code_row> codes;     // sorted
    std::span<const code_row> messages;  // the control's own messages, from 0x400 on; sorted
    // Codes that the runtime sends to the parent in the control's place.
    std::int32_t drag_enter, drag_within, drag_leave, drag_drop;
    std::int32_t got_focus, lost_focus;

    std::uint16_t event_of_code(std::int32_t code) const;
    std::uint16_t event_of_message(std::uint32_t message) const;
};

struct visible_class {
    std::uint16_t id;
    const char16_t* control;  // the window class; null when the class has no window of its own
    std::uint32_t style, extended_style, flags;  // what every control of the class has
    const control_kind* kind;                    // null when the control sends its parent no notifications
    std::span<const style_rule> styles;
    std::span<const attribute> attributes;  // indexed by field
    std::span<const std::uint8_t> fields;   // indexed by attribute

    std::uint8_t field_of(attribute wanted) const { return fields[static_cast<std::size_t>(wanted)]; }
    bool has(attribute wanted) const { return field_of(wanted) != no_field; }
};

// Finds a system class by its id, also `application`. Returns null for a class that is never visible.
const visible_class* find_visible_class(std::uint16_t class_id);

// Returns the event of a window message. From 0x400 on programs have 75 messages of their own; when a control
// gets these, control_kind::event_of_message decides instead.
std::uint16_t event_of_message(std::uint32_t message);
// Returns the name of the event that an item of `trigevent` stands for; null when there is no such item.
const char16_t* event_by_value(std::int16_t item);
