// The messages of a compilation.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace quillon {

enum class message : std::uint32_t {
#define MESSAGE(number, name, text) name = number,
#include "../resources/compilermessages.def"
#undef MESSAGE
};

std::u16string text_of(message number, std::initializer_list<std::u16string_view> arguments);

struct reported {
    message number;
    std::uint32_t line;  // counts from 1
    std::u16string text;
};

// Collects the messages about one text, such as a source file or an expression of a Gridlet. Only the first
// message about a line counts: the others mostly follow from it.
class report {
  public:
    static constexpr std::size_t most = 100;

    void add(std::uint32_t line, message number, std::initializer_list<std::u16string_view> arguments = {});
    // Replaces the message about the line, if there is one.
    void reword(std::uint32_t line, message number,
                std::initializer_list<std::u16string_view> arguments = {});
    // Sets the message to give if the line turns out to have a mistake.
    void explain(std::uint32_t line, message number, std::initializer_list<std::u16string_view> arguments);
    // Suppresses all further messages about the line.
    void hush(std::uint32_t line) { hushed_.insert(line); }
    const std::vector<reported>& all() const { return all_; }
    bool is_empty() const { return all_.empty(); }

  private:
    std::vector<reported> all_;
    std::set<std::uint32_t> hushed_;
    std::map<std::uint32_t, reported> explained_;
};

}  // namespace quillon
