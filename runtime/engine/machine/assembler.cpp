#include "assembler.h"

#include <algorithm>
#include <cstring>

namespace engine::machine {

namespace {

constexpr std::uint8_t in_register = 3 << 6, by_index = 4, no_index_part = 4;

constexpr std::uint8_t digits(std::uint8_t first, std::uint8_t last) { return (first & 7) << 3 | (last & 7); }
constexpr std::uint8_t extension_of(reg index) { return index == no_register ? 0 : index; }
constexpr bool is_short(std::int32_t number) { return number == static_cast<std::int8_t>(number); }

}  // namespace

void assembler::begin(opcode op, std::uint8_t first, std::uint8_t index, std::uint8_t last) {
    if (op.prefix) byte(op.prefix);
    const std::uint32_t extension =
        op.is_wide << 3 | (first >> 3 & 1) << 2 | (index >> 3 & 1) << 1 | (last >> 3 & 1);
    if (extension) byte(0x40 | extension);
    if (op.is_escaped) byte(0x0F);
    byte(op.byte);
}

void assembler::operand(std::uint8_t first, const memory& last) {
    if (last.base == no_register) {
        byte(digits(first, 5));
        distances_.push_back({static_cast<std::uint32_t>(code_.size()), static_cast<label>(last.distance)});
        return number(std::int32_t{0});
    }
    const std::uint8_t size = is_short(last.distance) ? 1 << 6 : 2 << 6;
    const bool has_index = last.index != no_register || (last.base & 7) == by_index;
    byte(size | digits(first, has_index ? by_index : std::uint8_t{last.base}));
    if (has_index)
        byte(last.scale << 6 |
             digits(last.index == no_register ? no_index_part : std::uint8_t{last.index}, last.base));
    if (is_short(last.distance))
        byte(static_cast<std::uint8_t>(last.distance));
    else
        number(last.distance);
}

void assembler::emit(opcode op, reg first, reg last) {
    begin(op, first, 0, last);
    byte(in_register | digits(op.digit ? op.digit : std::uint8_t{first}, last));
}
void assembler::emit(opcode op, reg first, const memory& last) {
    begin(op, first, extension_of(last.index), extension_of(last.base));
    operand(first, last);
}

void assembler::emit_number(opcode op, reg to, std::int32_t value) {
    if (op.byte == multiply.byte) {
        begin({0x69, 0, false, op.is_wide}, to, 0, to);
        byte(in_register | digits(to, to));
        return number(value);
    }
    const bool tests = op.byte == test.byte, is_small = !tests && is_short(value);
    begin({static_cast<std::uint8_t>(tests ? 0xF7 : is_small ? 0x83 : 0x81), 0, false, op.is_wide}, 0, 0, to);
    byte(in_register | digits(tests ? 0 : op.byte >> 3, to));
    if (is_small)
        byte(static_cast<std::uint8_t>(value));
    else
        number(value);
}
void assembler::emit_number(opcode op, const memory& to, std::int32_t value) {
    const bool tests = op.byte == test.byte;
    begin({static_cast<std::uint8_t>(tests ? 0xF7 : 0x81), 0, false, op.is_wide}, 0, extension_of(to.index),
          to.base);
    operand(tests ? 0 : op.byte >> 3, to);
    number(value);
}
void assembler::test_byte(const memory& tested, std::uint8_t bits) {
    begin({0xF6}, 0, extension_of(tested.index), tested.base);
    operand(0, tested);
    byte(bits);
}
void assembler::store_number(const memory& to, std::int32_t value, bool is_wide) {
    begin({0xC7, 0, false, is_wide}, 0, extension_of(to.index), to.base);
    operand(0, to);
    number(value);
}
void assembler::load_number(reg to, std::uint64_t value) {
    const bool is_wide = value >> 32;
    begin({static_cast<std::uint8_t>(0xB8 | (to & 7)), 0, false, is_wide}, 0, 0, to);
    if (is_wide)
        number(value);
    else
        number(static_cast<std::uint32_t>(value));
}

void assembler::shift(opcode op, reg shifted, std::uint8_t by) {
    emit(op, rax, shifted);
    byte(by);
}

// Clears the register first: the instruction sets only its lowest byte, and would wait for the former number.
void assembler::set_if(condition when, reg to) {
    load_number(to, 0);
    byte(0x40 | to >> 3);
    byte(0x0F);
    byte(0x90 | when);
    byte(in_register | digits(0, to));
}
// Searches in a copy of the number: the instruction also waits for the former number of its result register.
void assembler::find_highest_bit(reg to, reg number) {
    emit(load, to, number);
    emit(highest_bit, to, to);
}
void assembler::extend_rax(bool is_wide) { begin({0x99, 0, false, is_wide}, 0, 0, 0); }
void assembler::round_real(reg to, reg from, std::uint8_t how) {
    begin({0x3A, 0x66, true}, to, 0, from);
    byte(0x0B);
    byte(in_register | digits(to, from));
    byte(how);
}

memory assembler::constant(std::uint64_t bits) {
    auto found = std::ranges::find(constants_, bits, &std::pair<std::uint64_t, label>::first);
    if (found == constants_.end()) found = constants_.insert(found, {bits, new_label()});
    return {no_register, static_cast<std::int32_t>(found->second)};
}

assembler::label assembler::new_label() {
    places_.push_back(0);
    return static_cast<label>(places_.size() - 1);
}
void assembler::place(label here) {
    places_[static_cast<std::uint32_t>(here)] = static_cast<std::uint32_t>(code_.size());
}

void assembler::jump(condition when, label to) {
    if (when != always) byte(0x0F);
    byte(when == always ? 0xE9 : 0x80 | when);
    distances_.push_back({static_cast<std::uint32_t>(code_.size()), to});
    number(std::int32_t{0});
}
void assembler::jump(reg to) {
    begin({0xFF}, 0, 0, to);
    byte(in_register | digits(4, to));
}
void assembler::jump(const memory& to) {
    begin({0xFF}, 0, 0, to.base);
    operand(4, to);
}
void assembler::end() { byte(0xC3); }

std::span<const std::byte> assembler::finish() {
    while (code_.size() % sizeof(std::uint64_t)) byte(0xCC);
    for (const auto& [bits, here] : constants_) {
        place(here);
        number(bits);
    }
    for (const distance& each : distances_) {
        const std::uint32_t value = distance_of(each.to) - (each.at + std::uint32_t{sizeof value});
        std::memcpy(&code_[each.at], &value, sizeof value);
    }
    return code_;
}

}  // namespace engine::machine
