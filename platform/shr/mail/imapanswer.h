// Reads the answers of IMAP servers.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace shr::mail {

// Splits the stream into answers: lines without their end, with all literals that stand in them.
class answer_reader {
  public:
    void add(std::string_view bytes) { bytes_ += bytes; }
    // Returns nothing until a whole answer has come.
    std::optional<std::string> next();
    // Whether an answer is longer than any should be.
    bool is_broken() const { return is_broken_; }

  private:
    std::string bytes_;
    std::size_t line_ = 0;      // where the unfinished line begins
    std::size_t searched_ = 0;  // no line end before this
    bool is_broken_ = false;
};

// Reads the words of an answer: atoms, texts in quotes, literals, and lists as they stand.
class word_reader {
  public:
    explicit word_reader(std::string_view answer) : rest_(answer) {}
    // Returns nothing at the end, or where the answer makes no sense.
    std::optional<std::string> next();
    std::string_view rest() const { return rest_; }

  private:
    std::optional<std::string> quoted();
    std::optional<std::string> literal();
    std::optional<std::string> list();

    std::string_view rest_;
};

std::optional<std::uint32_t> number_in(std::string_view digits);
// Returns the values of a code: 3 for UIDVALIDITY in "* OK [UIDVALIDITY 3] ...". Nothing without the code.
std::optional<std::vector<std::uint32_t>> code_values(std::string_view answer, std::string_view code);
// Adds the numbers of a "* SEARCH" answer.
void add_search(std::string_view answer, std::vector<std::uint32_t>& numbers);

// The contents of an answer "* 3 FETCH (...)".
struct fetched {
    std::uint32_t uid = 0;
    std::string flags;  // "\Seen \Answered"
    std::string date;   // 17-Jul-1996 02:44:25 -0700
    std::optional<std::string> bytes;

    bool has(std::string_view flag) const;
};
std::optional<fetched> read_fetch(std::string_view answer);

// Returns the seconds since 1970; nothing when the text is no date.
std::optional<std::int64_t> moment_of(std::string_view date);

}  // namespace shr::mail
