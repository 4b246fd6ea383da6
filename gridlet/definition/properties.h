// The table of properties: which values each takes, and which kinds of elements have it.
#pragma once

#include <cstdint>
#include <string_view>

namespace gridlet {

enum class property : std::uint8_t {
#define PROPERTY(name, takes, of, unset) name,
#include "properties.def"
#undef PROPERTY
};

// The kinds of elements that have properties, as bits.
namespace kinds {
enum kind : std::uint16_t {
    whole = 1,
    column = 2,
    computed = 4,
    text = 8,
    line = 16,
    box = 32,
    picture = 64,
    button = 128,
    graph = 256,
    document = 512,
    field = column | computed | document,
    drawn = text | line | box | picture | button | graph,
    shown = field | drawn
};
}
using element_kind = kinds::kind;

enum class property_value : std::uint8_t {
    yes_or_no,
    number,
    text,
    expression,
    pairs,  // "o" = "open", "p" = "paid"
    band,   // as in the band's first line: "header city"
    style,
    editor,
    alignment
};

struct property_row {
    gridlet::property property;
    std::u16string_view name;
    property_value takes;
    std::uint16_t of;
    std::u16string_view unset;
};

const property_row& row_of(property each);
// `name` must be in small letters. Returns null when elements of this kind have no such property.
const property_row* find_property(std::u16string_view name, element_kind of);
// Returns the allowed words, each followed by a blank; empty when the property takes other values.
std::u16string_view words_of(property_value kind);

}  // namespace gridlet
