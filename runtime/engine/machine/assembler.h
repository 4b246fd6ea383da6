// Writes x86-64 machine code: the few instructions that translated code needs. The constants below describe
// them, so one function writes them all:
//
//     code.emit(add, rcx, r8);                    // the lower 32 bits; the upper half becomes 0
//     code.emit(wide(load), rax, memory{rdx, 8});
//
// The last operand may be a register or a place in memory. Distances of jumps and the places of constants are
// filled in at the end.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace engine::machine {

// Registers for whole numbers and addresses, and then those for floating-point numbers.
enum reg : std::uint8_t {
    rax,
    rcx,
    rdx,
    rbx,
    rsp,
    rbp,
    rsi,
    rdi,
    r8,
    r9,
    r10,
    r11,
    r12,
    r13,
    r14,
    r15,  // clang-format off
    xmm0, xmm1, xmm2, xmm3, xmm4, xmm5, xmm6, xmm7, xmm8, xmm9, xmm10, xmm11, xmm12, xmm13, xmm14, xmm15,
    no_register
};  // clang-format on

constexpr bool is_real(reg each) { return each >= xmm0; }

struct memory {
    reg base;
    std::int32_t distance = 0;
    reg index = no_register;
    std::uint8_t scale = 0;  // 0 to 3: the index counts 1, 2, 4 or 8 bytes

    memory part(std::int32_t further) const { return {base, distance + further, index, scale}; }
};

struct opcode {
    std::uint8_t byte;
    std::uint8_t prefix = 0;
    bool is_escaped = false;  // the byte 0F stands in front
    bool is_wide = false;     // works on 64 bits
    std::uint8_t digit = 0;   // further bits of opcodes that name one register
};
constexpr opcode wide(opcode narrow) {
    narrow.is_wide = true;
    return narrow;
}
constexpr opcode narrow(opcode wide) {
    wide.is_wide = false;
    return wide;
}

// These load the last operand into the register.
inline constexpr opcode load{0x8B}, load_int{0xBF, 0, true}, load_uint{0xB7, 0, true},
    load_byte{0xB6, 0, true}, load_long{0x63, 0, false, true}, load_address{0x8D, 0, false, true};
// Loads a word of the thread's own data, at an offset. The word at 0 is the address of the data.
inline constexpr opcode load_of_thread{0x8B, 0x64, false, true};
// These store the register at the place.
inline constexpr opcode store{0x89}, store_int{0x89, 0x66}, store_real{0x11, 0xF2, true};
inline constexpr opcode add{0x03}, subtract{0x2B}, subtract_borrow{0x1B}, join{0x0B}, intersect{0x23},
    differ{0x33}, compare{0x3B}, compare_int{0x3B, 0x66}, test{0x85}, multiply{0xAF, 0, true},
    highest_bit{0xBD, 0, true}, lowest_bit{0xBC, 0, true};
// These work on the last operand alone.
inline constexpr opcode negate{0xF7, 0, false, false, 3}, multiply_rax{0xF7, 0, false, false, 4},
    divide_rax{0xF7, 0, false, false, 7};
inline constexpr opcode shift_left{0xC1, 0, false, false, 4}, shift_right{0xC1, 0, false, false, 5},
    shift_signed{0xC1, 0, false, false, 7};
inline constexpr opcode rotate{0xC1, 0, false, false, 0};
inline constexpr opcode load_real{0x10, 0xF2, true}, copy_real{0x28, 0x66, true}, add_real{0x58, 0xF2, true},
    subtract_real{0x5C, 0xF2, true}, multiply_real{0x59, 0xF2, true}, divide_real{0x5E, 0xF2, true},
    root_of_real{0x51, 0xF2, true}, compare_real{0x2E, 0x66, true}, differ_real{0x57, 0x66, true},
    intersect_real{0x54, 0x66, true}, real_of_long{0x2A, 0xF2, true}, long_of_real{0x2C, 0xF2, true},
    real_of_bits{0x6E, 0x66, true, true}, double_of_single{0x5A, 0xF3, true},
    single_of_double{0x5A, 0xF2, true};
// These work on eight units of 16 bits. bits_of_units makes a number with two bits for each unit.
inline constexpr opcode load_units{0x6F, 0xF3, true}, store_units{0x7F, 0xF3, true},
    compare_units{0x75, 0x66, true}, bits_of_units{0xD7, 0x66, true};
inline constexpr opcode bits_of_real{0x7E, 0x66, true, true};  // from the first operand to the last
// Returns how many bytes an instruction reads or writes in a frame; 0 if it only takes the address. Not for
// instructions on bytes and units, which are not used there.
constexpr std::int32_t width_of(opcode op) {
    if (op.byte == load_address.byte) return 0;
    if (op.is_wide || op.prefix == load_real.prefix) return 8;
    const bool is_short =
        op.byte == load_int.byte || op.byte == load_uint.byte || op.prefix == store_int.prefix;
    return is_short ? 2 : 4;
}

// Numbered as by the processor: conditions that differ in the lowest bit are opposites.
enum condition : std::uint8_t {
    overflows = 0,
    is_below = 2,
    is_not_below,
    is_equal,
    is_unequal,
    is_not_above,
    is_above,  // clang-format off
    is_negative, is_not_negative, is_unordered, is_ordered, is_less, is_not_less, is_not_greater, is_greater,
    always
};  // clang-format on
constexpr condition opposite(condition when) { return static_cast<condition>(when ^ 1); }
constexpr opcode load_if(condition when) { return {static_cast<std::uint8_t>(0x40 | when), 0, true}; }

class assembler {
  public:
    enum class label : std::uint32_t {};

    void emit(opcode op, reg first, reg last);
    void emit(opcode op, reg first, const memory& last);
    // These take a number as the second operand.
    void emit_number(opcode op, reg to, std::int32_t number);
    void emit_number(opcode op, const memory& to, std::int32_t number);
    void test_byte(const memory& tested, std::uint8_t bits);
    void store_number(const memory& to, std::int32_t number, bool is_wide = false);
    void load_number(reg to, std::uint64_t number);
    template <typename T>
    void load_pointer(reg to, T* pointed) {
        load_number(to, reinterpret_cast<std::uint64_t>(pointed));
    }
    void shift(opcode op, reg shifted, std::uint8_t by);
    void set_if(condition when, reg to);                  // to 1 or 0
    void find_highest_bit(reg to, reg number);            // of a number above 0
    void extend_rax(bool is_wide);                        // into rdx, for a division
    void round_real(reg to, reg from, std::uint8_t how);  // needs SSE4.1

    // Returns a place in memory that has these 8 bytes.
    memory constant(std::uint64_t bits);

    label new_label();
    void place(label here);
    void jump(condition when, label to);
    void jump(reg to);
    void jump(const memory& to);
    void end();  // writes a return instruction

    // Returns the finished code, which runs at any address.
    std::span<const std::byte> finish();
    std::uint32_t distance_of(label placed) const { return places_[static_cast<std::uint32_t>(placed)]; }

  private:
    void byte(std::uint32_t value) { code_.push_back(static_cast<std::byte>(value)); }
    template <typename T>
    void number(T value) {
        const auto* bytes = reinterpret_cast<const std::byte*>(&value);
        code_.insert(code_.end(), bytes, bytes + sizeof value);
    }
    void begin(opcode op, std::uint8_t first, std::uint8_t index, std::uint8_t last);
    void operand(std::uint8_t first, const memory& last);

    struct distance {
        std::uint32_t at;  // where its 4 bytes are in the code
        label to;
    };
    std::vector<std::byte> code_;
    std::vector<std::uint32_t> places_;  // where the labels are in the code
    std::vector<distance> distances_;
    std::vector<std::pair<std::uint64_t, label>> constants_;
};

}  // namespace engine::machine
