#include "eventarguments.h"

#include "app/records/dragstate.h"
#include "app/records/families.h"
#include "engine/routineexec.h"
#include "gui/keys.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "sysfunc/units.h"
#include "values/assign.h"
#include "values/convert.h"
#include "win/guard.h"

bool app::read_memory(LPARAM address, void* target, std::size_t size) {
    return address && !win::guard([=] { std::memcpy(target, reinterpret_cast<const void*>(address), size); });
}

bool app::write_memory(LPARAM address, const void* source, std::size_t size) {
    return address && !win::guard([=] { std::memcpy(reinterpret_cast<void*>(address), source, size); });
}

std::u16string app::read_text(LPARAM address, std::size_t most) {
    std::u16string text;
    char16_t unit = 0;
    for (; text.size() < most && app::read_memory(address, &unit, sizeof unit) && unit;
         address += sizeof unit)
        text += unit;
    return text;
}

OB_OBJECT* app::dragged_object(COB_THIS* session) {
    const auto* const state =
        windows_of(session) ? windows_of(session)->attached.find<app::drag_state>() : nullptr;
    const FN_CTLDATA* const dragged = state ? app::record_of(state->dragged) : nullptr;
    return dragged ? dragged->object : nullptr;
}

namespace app {

namespace {

bool is_across(argument_source source) {
    return source == argument_source::rectangle_left || source == argument_source::rectangle_right ||
           source == argument_source::position_x || source == argument_source::position_width;
}

std::int64_t units_of(std::int64_t pixels, bool across) {
    return FN_ConvertUnits(static_cast<std::int32_t>(pixels), across ? x_pixels_to_units : y_pixels_to_units);
}

// Reads a field of the rectangle or WINDOWPOS that a message points to.
std::int64_t field_at(LPARAM address, argument_source source) {
    using enum argument_source;
    if (source >= rectangle_left && source <= rectangle_bottom) {
        std::int32_t sides[4]{};
        app::read_memory(address, sides, sizeof sides);
        return units_of(sides[static_cast<int>(source) - static_cast<int>(rectangle_left)],
                        is_across(source));
    }
    WINDOWPOS place{};
    app::read_memory(address, &place, sizeof place);
    switch (source) {
        case position_behind: return reinterpret_cast<std::intptr_t>(place.hwndInsertAfter);
        case position_x: return units_of(place.x, true);
        case position_y: return units_of(place.y, false);
        case position_width: return units_of(place.cx, true);
        case position_height: return units_of(place.cy, false);
        default: return place.flags;
    }
}

}  // namespace

event_arguments::event_arguments(COB_THIS* session, OB_OBJECT* object, std::uint16_t event, WPARAM wparam,
                                 LPARAM lparam)
    : session_(session),
      control_(record_of(session, object)),
      event_(event),
      wparam_(wparam),
      lparam_(lparam),
      declared_(event == no_event ? std::span<const event_argument>() : arguments_of_event(event)) {
    for (std::size_t i = 0; i < declared_.size(); ++i) {
        values_[i] = value_of(declared_[i]);
        is_told_ |= declared_[i].source == argument_source::told;
    }
    if (is_told_ && control_) control_->family.tell_arguments(*control_, event, lparam, values());
    for (std::size_t i = 0; i < declared_.size(); ++i) {
        if (!declared_[i].by_reference) continue;
        variables_[i] = values_[i];
        const rt_reference reference{0, &variables_[i]};
        rtReferenceArgCreate(session, &values_[i], &reference);
    }
}

event_arguments::~event_arguments() {
    for (std::size_t i = 0; i < declared_.size(); ++i) {
        if (!declared_[i].by_reference) continue;
        rtReferenceArgFree(session_, &values_[i]);
        ot_free_out_node(session_, &variables_[i]);
    }
}

value_record event_arguments::number(const event_argument& declared, std::int64_t value) const {
    const auto bits = static_cast<std::uint64_t>(value);
    switch (declared.type) {
        case type_long:
        case type_ulong: return {static_cast<std::uint32_t>(bits), value_word::inline32, declared.type};
        case type_longptr: return {bits, value_word::inline64, declared.type};
        case type_boolean: return {bits != 0, value_word::inline16, declared.type};
        default: {
            const std::uint16_t kind = is_class_type(declared.type)
                                           ? value_word::inline16 | value_flag::enumerated
                                           : value_word::inline16;
            return {static_cast<std::uint16_t>(bits), kind, declared.type};
        }
    }
}

std::int64_t event_arguments::plain_source(argument_source source) {
    using enum argument_source;
    switch (source) {
        case w: return static_cast<std::int64_t>(wparam_);
        case l: return lparam_;
        case low_w: return static_cast<std::int16_t>(wparam_);
        case high_w: return static_cast<std::int16_t>(wparam_ >> 16);
        case low_l: return static_cast<std::int16_t>(lparam_);
        case high_l: return static_cast<std::int16_t>(lparam_ >> 16);
        case x_l: return units_of(static_cast<std::int16_t>(lparam_), true);
        case y_l: return units_of(static_cast<std::int16_t>(lparam_ >> 16), false);
        case keys: return (GetKeyState(VK_SHIFT) < 0 ? 1 : 0) | (GetKeyState(VK_CONTROL) < 0 ? 2 : 0);
        case chosen: return control_ ? control_->family.chosen_item(*control_) : -1;
        case pointed: return control_ ? control_->family.pointed_item(*control_) : -1;
        case given:
        case told: return 0;
        default: return field_at(lparam_, source);
    }
}

value_record event_arguments::value_of(const event_argument& declared) {
    using enum argument_source;
    if (declared.type == type_string) {
        value_record text{0, value_word::heap, type_string};
        const bool is_there = lparam_ && (declared.source == text_l || declared.source == buffer_w);
        if (!is_there && declared.source != told) text.flags |= value_flag::null;
        if (is_there) {
            const std::u16string read =
                declared.source == buffer_w ? app::read_text(lparam_, wparam_) : app::read_text(lparam_);
            text.set_pointer(ob_dup_string(session_, read.c_str()));
        }
        return text;
    }
    if (declared.source == dragged) {
        value_record source{0, value_word::heap, declared.type};
        source.set_pointer(app::dragged_object(session_));
        if (!source.bits) source.flags |= value_flag::null;
        return source;
    }
    if (declared.type == type_datetime || (is_class_type(declared.type) && declared.source == given))
        return {0, value_word::heap | value_flag::null, declared.type};
    const std::int64_t value = plain_source(declared.source);
    // An unsigned argument can't be -1: it gets 0 for no item.
    const bool is_no_item = declared.source == pointed && declared.type == type_ulong && value < 0;
    return number(declared, is_no_item ? 0 : value);
}

// Writes a text back to where the message points, where there is room for `room` units with the final zero.
void event_arguments::write_text(const value_record& value, std::size_t room) {
    const auto* text = value.is_null() ? nullptr : value.pointer<const char16_t>();
    std::u16string_view left = text ? text : u"";
    if (!room) return;
    std::u16string whole(left.substr(0, room - 1));
    app::write_memory(lparam_, whole.c_str(), (whole.size() + 1) * sizeof(char16_t));
}

void event_arguments::write_back() {
    using enum argument_source;
    std::int32_t sides[4];
    bool has_sides = false;
    for (std::size_t i = 0; i < declared_.size(); ++i) {
        const event_argument& each = declared_[i];
        if (!each.by_reference) continue;
        const value_record& value = variables_[i];
        if (each.source == buffer_w) {
            write_text(value, wparam_);
        } else if (each.source == text_l) {
            // The message doesn't say how much room there is, but the old text has fitted.
            const std::size_t old = app::read_text(lparam_).size();
            if (old) write_text(value, old + 1);
        } else if (each.source >= rectangle_left && each.source <= rectangle_bottom) {
            if (!has_sides && !app::read_memory(lparam_, sides, sizeof sides)) return;
            has_sides = true;
            sides[static_cast<int>(each.source) - static_cast<int>(rectangle_left)] = FN_ConvertUnits(
                value.as_long(), is_across(each.source) ? x_units_to_pixels : y_units_to_pixels);
        }
    }
    if (has_sides) app::write_memory(lparam_, sides, sizeof sides);
    if (is_told_ && control_)
        control_->family.take_arguments(*control_, event_, lparam_,
                                        std::span(variables_).first(declared_.size()));
}

}  // namespace app
