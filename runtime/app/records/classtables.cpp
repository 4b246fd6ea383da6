#include "app/records/classtables.h"

#include <algorithm>
#include <array>

#include "gui/numbers.h"
#include "systemtypes/events.h"
#include "win/message.h"
#include "win/window.h"

// The generated tables may use any of these constants.
#include "gui/controls/numbers.def"

namespace {

struct named_value {
    std::int16_t value;
    const char16_t* name;
};
struct kind_row {
    std::uint16_t first, codes, messages;
    std::int32_t drag_enter, drag_within, drag_leave, drag_drop, got_focus, lost_focus;
};
struct style_row {
    std::uint8_t field;
    style_word word;
    bool is_of_truth;
    std::uint16_t first, count;
};
struct class_row {
    std::uint16_t id;
    const char16_t* control;
    std::uint32_t style, extended_style, flags;
    std::int32_t kind;
    std::uint16_t first_style, styles, first_attribute, attributes;
};

#include "classtables.inc"

constexpr std::size_t attribute_count = static_cast<std::size_t>(attribute::none_) + 1;

// The class texts (runtime/classes/*.txt) list codes in an order that suits readers.
constexpr auto sorted_codes = [] {
    auto rows = std::to_array(code_rows);
    for (const kind_row& each : kind_rows) {
        const auto codes = std::span(rows).subspan(each.first, each.codes);
        std::ranges::sort(codes, {}, &code_row::code);
    }
    return rows;
}();

constexpr auto kinds = [] {
    std::array<control_kind, std::size(kind_rows)> made{};
    for (std::size_t i = 0; i < made.size(); ++i) {
        const kind_row& row = kind_rows[i];
        const auto rows = std::span(sorted_codes).subspan(row.first);
        made[i] = {rows.first(row.codes), rows.subspan(row.codes, row.messages),
                   row.drag_enter,        row.drag_within,
                   row.drag_leave,        row.drag_drop,
                   row.got_focus,         row.lost_focus};
    }
    return made;
}();

constexpr auto styles = [] {
    std::array<style_rule, std::size(style_rows)> made{};
    for (std::size_t i = 0; i < made.size(); ++i) {
        const style_row& row = style_rows[i];
        made[i] = {row.field, row.word, row.is_of_truth, std::span(style_bits).subspan(row.first, row.count)};
    }
    return made;
}();

constexpr auto fields = [] {
    std::array<std::array<std::uint8_t, attribute_count>, std::size(class_rows)> made{};
    for (std::size_t i = 0; i < made.size(); ++i) {
        made[i].fill(no_field);
        for (std::uint8_t field = 0; field < class_rows[i].attributes; ++field) {
            const attribute name = attribute_rows[class_rows[i].first_attribute + field];
            if (name != attribute::none_) made[i][static_cast<std::size_t>(name)] = field;
        }
    }
    return made;
}();

constexpr auto classes = [] {
    std::array<visible_class, std::size(class_rows)> made{};
    for (std::size_t i = 0; i < made.size(); ++i) {
        const class_row& row = class_rows[i];
        made[i] = {row.id,
                   row.control,
                   row.style,
                   row.extended_style,
                   row.flags,
                   row.kind < 0 ? nullptr : &kinds[static_cast<std::size_t>(row.kind)],
                   std::span(styles).subspan(row.first_style, row.styles),
                   std::span(attribute_rows).subspan(row.first_attribute, row.attributes),
                   fields[i]};
    }
    std::ranges::sort(made, {}, &visible_class::id);
    return made;
}();

constexpr auto message_events = [] {
    std::array<std::uint16_t, 0x400> made{};
    made.fill(no_event);
    for (const code_row& each : message_rows) made[static_cast<std::size_t>(each.code)] = each.event;
    return made;
}();

std::uint16_t find(std::span<const code_row> rows, std::int32_t code) {
    const auto found = std::ranges::lower_bound(rows, code, {}, &code_row::code);
    return found != rows.end() && found->code == code ? found->event : no_event;
}

}  // namespace

std::uint32_t style_rule::bits_for(int value) const {
    if (is_of_truth) value = value != 0;
    return bits[value < 0 || static_cast<std::size_t>(value) >= bits.size()
                    ? 0
                    : static_cast<std::size_t>(value)];
}

std::uint32_t style_rule::mask() const {
    std::uint32_t all = 0;
    for (std::uint32_t each : bits) all |= each;
    return all;
}

std::uint16_t control_kind::event_of_code(std::int32_t code) const { return find(codes, code); }
std::uint16_t control_kind::event_of_message(std::uint32_t message) const {
    return find(messages, static_cast<std::int32_t>(message));
}

const visible_class* find_visible_class(std::uint16_t class_id) {
    const auto found = std::ranges::lower_bound(classes, class_id, {}, &visible_class::id);
    return found != classes.end() && found->id == class_id ? found : nullptr;
}

std::uint16_t event_of_message(std::uint32_t message) {
    if (message < message_events.size()) return message_events[message];
    const std::size_t custom = message - message_events.size();
    return custom <= ovm_custom75 - ovm_custom01 ? static_cast<std::uint16_t>(ovm_custom01 + custom)
                                                 : no_event;
}

const char16_t* event_by_value(std::int16_t item) {
    const auto found = std::ranges::lower_bound(events_by_value, item, {}, &named_value::value);
    return found != std::end(events_by_value) && found->value == item ? found->name : nullptr;
}
