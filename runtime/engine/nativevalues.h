// Simple values as C functions see them, on their way there and back.
//
// Each is one word: the number itself, or the address of a text, of a blob's bytes, of a date's record. These
// are the value's own data, so that a function may keep the address of a variable's buffer. Only ANSI text is
// a copy, which lives as long as the call.
//
// An address that comes back is not trusted: it is read under a guard, and a bad one counts as a crash of the
// function.
#pragma once

#include <forward_list>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "values/assign.h"

namespace engine {

inline std::uint64_t word_at(const void* address) { return reinterpret_cast<std::uint64_t>(address); }

class native_values {
  public:
    native_values(COB_THIS* session, bool is_unicode) : session_(session), is_unicode_(is_unicode) {}

    COB_THIS* session() const { return session_; }
    bool is_unicode() const { return is_unicode_; }
    bool met_bad_address() const { return met_bad_address_; }

    // The bytes that the type takes in a structure, which is also its alignment; 0 when C does not know it.
    unsigned size_of(std::uint16_t type) const;
    // Whether the word of the type is an address.
    static bool has_data(std::uint16_t type);

    // Returns the word of a value, converted to the type; 0 for null.
    std::uint64_t word_of(const value_record& value, std::uint16_t type);
    // Gives a variable, field or item data that a function may write into.
    void make_writable(value_record& value);
    // Copies a text in ANSI, with an ending 0 and room for as many bytes as it takes in UTF-16.
    void* ansi_copy(std::u16string_view text);
    // Returns zero bytes that last until the call has ended.
    std::byte* buffer(std::size_t size);

    // These make numbers, booleans, chars and enumerated values from a word.
    void make_plain(expr_stack_slot& slot, std::uint16_t type, std::uint64_t word) const;
    void store_plain(value_record& target, std::uint64_t word) const;
    // The string gets the text at the address in finish(), not at once: a function that sorts moves texts
    // from one variable to another.
    void take_text(value_record& target, std::uint64_t address);
    void finish();
    // Returns the text at the address. Bytes that are invalid in the code page are replaced if
    // `replaces_bad_bytes`; otherwise they make the text empty.
    std::u16string text_at(std::uint64_t address, bool replaces_bad_bytes);
    bool read(void* copy, std::uint64_t address, std::size_t size);

    // An ANSI array of chars has one byte for each item; characters that don't fit are left out.
    static void put_chars(ob_array& chars, std::span<std::byte> bytes);
    static void get_chars(ob_array& chars, std::span<const std::byte> bytes);

  private:
    struct new_text {
        value_record* target;
        std::optional<std::u16string> text;
    };

    std::uint64_t address_of(const value_record& value);
    template <typename Unit>
    std::basic_string_view<Unit> units_at(std::uint64_t address);

    COB_THIS* session_;
    bool is_unicode_;
    bool met_bad_address_ = false;
    std::forward_list<std::vector<std::byte>> buffers_;
    std::vector<new_text> new_texts_;
};

}  // namespace engine
