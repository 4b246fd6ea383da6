// What IMAP servers say, for all kinds of them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace shr::mail {

// Cuts the stream into answers: lines without their end, with all literals that stand in them.
class answer_reader {
  public:
    void add(std::string_view bytes) { bytes_ += bytes; }
    // Nothing until more has come.
    std::optional<std::string> next();
    // What comes is longer than any answer should be.
    bool is_broken() const { return is_broken_; }

  private:
    std::string bytes_;
    std::size_t line_ = 0;      // where the line begins that isn't whole yet
    std::size_t searched_ = 0;  // no line end before this
    bool is_broken_ = false;
};

// Words of an answer: atoms, texts in quotes, literals, and lists as they stand.
class word_reader {
  public:
    explicit word_reader(std::string_view answer) : rest_(answer) {}
    // Nothing at the end, or where the answer makes no sense.
    std::optional<std::string> next();
    std::string_view rest() const { return rest_; }

  private:
    std::optional<std::string> quoted();
    std::optional<std::string> literal();
    std::optional<std::string> list();

    std::string_view rest_;
};

std::optional<std::uint32_t> number_in(std::string_view digits);
// "UIDVALIDITY 3" in "* OK [UIDVALIDITY 3] ..." has the values "3"; nothing without the code.
std::optional<std::vector<std::uint32_t>> code_values(std::string_view answer, std::string_view code);
// The numbers of a "* SEARCH" are added.
void add_search(std::string_view answer, std::vector<std::uint32_t>& numbers);

// Of a "* 3 FETCH (...)".
struct fetched {
    std::uint32_t uid = 0;
    std::string flags;  // "\Seen \Answered"
    std::string date;   // 17-Jul-1996 02:44:25 -0700
    std::optional<std::string> bytes;

    bool has(std::string_view flag) const;
};
std::optional<fetched> read_fetch(std::string_view answer);

// Seconds since 1970; nothing for what is no date.
std::optional<std::int64_t> moment_of(std::string_view date);

}  // namespace shr::mail
