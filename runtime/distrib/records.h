// The format of data on sockets: a record before each message. Its numbers have their lowest byte first:
//
//     offset  0  4  size of the message, 0 when none follows
//             4  4  1 when a message follows
//             8  4  1 farewell, 2 answer to a farewell, 3 question whether the other end is alive, 4 answer
//                   to that, also sent at once behind a first request; otherwise 0
//            12  8  a number in a farewell, which the answer returns
//            20  8  1 from a sender that answers questions, 0 from older ones, which are never asked
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "message.h"

namespace distrib {

inline constexpr std::uint32_t largest_message = 1u << 30;

enum class say : std::uint32_t { nothing, farewell, farewell_answer, question, answer };

struct [[gnu::packed]] record {
    std::uint32_t size = 0, has_message = 0;
    say said = say::nothing;
    std::uint64_t number = 0, answers_questions = 1;
};
static_assert(sizeof(record) == 28);

// Puts records and messages together from bytes that arrive in any pieces.
class record_reader {
  public:
    // Where the next bytes are to be put; never empty while the stream is good.
    std::span<char> room();
    void add(std::size_t count);

    struct arrived {
        record head;
        message_bytes message;
    };
    // Returns the next complete record with its message, if there is one.
    std::optional<arrived> next(std::uint32_t largest = largest_message);
    // Whether a message has arrived in part.
    bool is_inside() const { return head_.has_value(); }
    // Whether the data is no record, or announces a message that is too large.
    bool is_broken() const { return is_broken_; }

  private:
    bool begin_message(std::uint32_t largest);

    // Receives records, and what arrives together with them.
    std::array<char, 4096> buffer_;
    std::size_t start_ = 0, end_ = 0;

    std::optional<record> head_;
    message_bytes message_;  // filled up to filled_
    std::size_t filled_ = 0;
    bool is_broken_ = false;
};

}  // namespace distrib
