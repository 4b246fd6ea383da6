// Status codes of the object manager and the engine, and the values that stand for "none".
#pragma once

#include <cstdint>

// Negative is failure. Codes that begin with 0x0004 say that an optional call found nothing to do.
enum [[nodiscard]] ob_status : std::int32_t{};
// A status that callers may ignore.
using ob_minor_status = std::int32_t;

namespace status {

constexpr ob_status code(std::uint32_t bits) { return static_cast<ob_status>(bits); }

inline constexpr ob_status ok = code(0);
inline constexpr ob_status fail = code(0x80004005);
inline constexpr ob_status no_interface = code(0x80004002);
inline constexpr ob_status out_of_memory = code(0x8007000E);
inline constexpr ob_status not_supported = code(0x80040C40);
inline constexpr ob_status routine_not_found = code(0x80040C41);
inline constexpr ob_status system_function = code(0x80040C42);
inline constexpr ob_status argument_count = code(0x80040C43);
inline constexpr ob_status not_accessible = code(0x80040C46);
inline constexpr ob_status reference_argument = code(0x80040C47);
inline constexpr ob_status ambiguous = code(0x80040C48);
inline constexpr ob_status no_exported_object = code(0x80040C49);
inline constexpr ob_status no_vtable_entry = code(0x80040C4A);
inline constexpr ob_status send_again = code(0x80040C60);
inline constexpr ob_status unwound = code(0x80040C61);
inline constexpr ob_status stopping = code(0x80040C62);
inline constexpr ob_status no_session = code(0x80040C65);
inline constexpr ob_status no_shared_object = code(0x80040C66);
inline constexpr ob_status shared_name = code(0x80040C67);
inline constexpr ob_status no_reply = code(0x80040C70);
inline constexpr ob_status unexpected_reply = code(0x80040C72);
inline constexpr ob_status nothing_ran = code(0x00040C51);
inline constexpr ob_status nothing_done = code(0x00040C73);

}  // namespace status

// Types of results. Each tells what the number is, and which value stands for none.
using ob_flag = std::uint32_t;      // 1 yes or done, 0 no or failed
using ob_index = std::uint16_t;     // symbol, field, prototype, slot, token or group id; 65535 none
using ob_class_id = std::uint16_t;  // 0xC000 none

// No group id, symbol index, field number, prototype index, vtable slot or event token.
inline constexpr std::uint16_t no_index = 0xFFFF;
inline constexpr std::uint16_t no_class = 0xC000;
// Group id in the low half, class id in the high half.
using ob_class_hndl = std::uint32_t;
inline constexpr ob_class_hndl no_class_handle = 0xC0000000;

constexpr ob_class_hndl class_handle(std::uint16_t group_id, std::uint16_t class_id) {
    return static_cast<ob_class_hndl>(class_id) << 16 | group_id;
}
constexpr std::uint16_t group_of(ob_class_hndl handle) { return static_cast<std::uint16_t>(handle); }
constexpr std::uint16_t class_of(ob_class_hndl handle) { return static_cast<std::uint16_t>(handle >> 16); }

// What the two top bits of a class id say about where its type lives.
constexpr bool is_system_class(std::uint16_t class_id) { return class_id >> 14 == 1; }
constexpr bool is_group_class(std::uint16_t class_id) { return class_id >> 14 == 2; }
constexpr bool is_class_type(std::uint16_t type) { return type >= 0x4000; }
constexpr std::uint16_t class_index(std::uint16_t class_id) { return class_id & 0x3FFF; }
