// Messages between processes: a header of 18 bytes, then a body for the service that the header names.
//
//     offset  0  2  length of the header, 18
//             2  6  "SMIMSG"
//             8  1  bit 0 reply, bit 1 succeeded, bit 2 more replies to the same request follow
//             9  1  service
//            10  4  sequence number; a reply has that of its request
//            14  4  milliseconds of the sender's clock
//
// Numbers have their highest byte first, texts are UTF-16 in the same order. What one operation writes, the
// reader's operation of the same name reads.
//
// A message is written by one thread and never changes once it has been sent: then threads share it.
//
// Large blobs may be lent to a message instead of being copied. They only need to last until it has been
// sent, since links that can't send them at once take a copy.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "objmgr/status.h"
#include "shr/datetime.h"
#include "shr/decimal.h"

namespace distrib {

inline constexpr std::size_t message_header_size = 18;

inline constexpr ob_status message_ends_early = status::code(0x80042801);
inline constexpr ob_status wrong_header_length = status::code(0x8004212d);
inline constexpr ob_status wrong_signature = status::code(0x8004212e);
inline constexpr ob_status no_header = status::code(0x8004212f);

struct message_header {
    bool is_reply = false, succeeded = false, more = false;
    std::uint8_t service = 0;
    std::uint32_t sequence = 0, time = 0;
};

// Throws std::bad_alloc.
void* allocate_for_message(std::size_t size);
void free_of_message(void* block);

// Reads a message body, which comes from outside. When a part is missing, failed() becomes true and all that
// follows reads as 0 or empty, so check once before using the values. The message must outlive the reader.
class message_reader {
  public:
    explicit message_reader(std::string_view rest) : rest_(rest) {}

    bool failed() const { return failed_; }
    void fail();
    std::size_t size_left() const { return rest_.size(); }
    // Returns 0 at the end.
    std::uint8_t next_byte() const { return rest_.empty() ? 0 : static_cast<std::uint8_t>(rest_.front()); }

    std::uint8_t read_byte() { return static_cast<std::uint8_t>(read_number(1)); }
    bool read_boolean() { return read_byte() != 0; }
    std::uint16_t read_uint16() { return static_cast<std::uint16_t>(read_number(2)); }
    std::int16_t read_int16() { return static_cast<std::int16_t>(read_uint16()); }
    std::uint32_t read_uint32() { return static_cast<std::uint32_t>(read_number(4)); }
    std::int32_t read_int32() { return static_cast<std::int32_t>(read_uint32()); }
    float read_float();
    double read_double();
    char16_t read_char() { return read_uint16(); }
    // Returns std::nullopt for a null text.
    std::optional<std::u16string> read_text();
    shr_dec read_decimal();
    shr_datetime read_datetime();
    // The result points into the message.
    std::string_view read_blob() { return read_bytes(read_uint32()); }
    std::string_view read_bytes(std::size_t count);

  private:
    std::uint64_t read_number(std::size_t size);

    std::string_view rest_;
    bool failed_ = false;
};

// Takes memory from a heap that keeps freed blocks, since one large message is often followed by others.
template <typename Item>
struct message_memory {
    using value_type = Item;
    message_memory() = default;
    template <typename Other>
    message_memory(const message_memory<Other>&) {}

    Item* allocate(std::size_t count) {
        return static_cast<Item*>(allocate_for_message(count * sizeof(Item)));
    }
    void deallocate(Item* block, std::size_t) { free_of_message(block); }
    friend bool operator==(message_memory, message_memory) { return true; }
};
using message_bytes = std::basic_string<char, std::char_traits<char>, message_memory<char>>;

class message {
  public:
    // For a message that has arrived; see header_status().
    explicit message(message_bytes bytes);
    // When the sequence number is 0, the request takes a new one.
    static message request(std::uint8_t service, std::uint32_t sequence = 0);
    static message reply(std::uint8_t service, std::uint32_t sequence, bool succeeded, bool more = false);

    // 0, or what is wrong with the header, which is then empty.
    ob_status header_status() const { return header_status_; }
    const message_header& header() const { return header_; }
    // The message's own bytes, without lent parts.
    std::string_view bytes() const { return bytes_; }
    // size() and from() include lent parts. from() returns the bytes at an offset, up to the end of their
    // part.
    std::size_t size() const;
    std::string_view from(std::size_t place) const;
    bool has_lent_parts() const { return !lent_.empty(); }
    message_reader body() const;

    // Allows write_blob() to lend blobs from now on.
    void borrow() { borrows_ = true; }
    void write_byte(std::uint8_t value) { write_number(value, 1); }
    void write_boolean(bool value) { write_byte(value); }
    void write_uint16(std::uint16_t value) { write_number(value, 2); }
    void write_int16(std::int16_t value) { write_uint16(static_cast<std::uint16_t>(value)); }
    void write_uint32(std::uint32_t value) { write_number(value, 4); }
    void write_int32(std::int32_t value) { write_uint32(static_cast<std::uint32_t>(value)); }
    void write_float(float value);
    void write_double(double value);
    void write_char(char16_t value) { write_uint16(value); }
    void write_text(std::optional<std::u16string_view> text);
    void write_decimal(const shr_dec& value);
    void write_datetime(const shr_datetime& value);
    void write_blob(std::string_view bytes);
    void write_bytes(std::string_view bytes);

  private:
    struct lent_part {
        std::size_t place;  // offset in bytes_ where the part belongs
        std::string_view bytes;
    };

    explicit message(const message_header& header);
    void write_number(std::uint64_t value, std::size_t size);

    message_bytes bytes_;
    std::vector<lent_part> lent_;
    bool borrows_ = false;
    message_header header_;
    ob_status header_status_ = status::ok;
};

using message_pointer = std::shared_ptr<const message>;
// Returns the message itself, or a copy that owns the bytes of all parts.
message_pointer without_lent_parts(message_pointer message);

}  // namespace distrib
