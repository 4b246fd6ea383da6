// What a session has collected of the type that is being declared.
#pragma once

#include <cstdint>

struct ob_enum_item;
struct ob_prototype;
struct compiler_context;

struct ob_declared {
    ob_enum_item* enum_items;
    std::uint32_t enum_item_count;
    std::uint32_t enum_item_capacity;

    ob_prototype* prototypes;
    std::uint32_t prototype_count;
    std::uint32_t prototype_capacity;
    std::uint16_t current_prototype;  // that was declared or changed last

    std::uint32_t refuse_duplicate_symbols;
    // Takes messages of the compiler while it works.
    void (*compiler_message)(compiler_context* context, std::uint32_t number, const char16_t* text);
};
