// A small document can be costly to read: a few commands may paint for hours, and one picture may be named a
// thousand times. So code that reads a document, letter, page or message first opens an allowance for it, by
// its size. All that is read until it is closed, on the same thread, draws on it. A class that reads has one
// as a member.
//
// An allowance counts work, not seconds, so that a busy machine reads the same documents: a unit is a pixel,
// cell or letter that is made, and takes about 10 ns. Memory counts when it stays with the document.
#pragma once

#include <cstdint>

namespace win {

struct allowance {
    explicit allowance(std::uint64_t size);
    void add(std::uint64_t size);  // adds what another file of the document may cost

    std::int64_t work, memory;  // what is left, in units and bytes
};

// Opens an allowance for its own lifetime. Does nothing while another one is open, which goes on to count.
class opened_allowance {
  public:
    explicit opened_allowance(std::uint64_t size);
    // Goes on with an allowance from before, such as a document's, whose pictures are drawn one by one.
    explicit opened_allowance(allowance& kept);
    ~opened_allowance();
    opened_allowance(const opened_allowance&) = delete;
    opened_allowance& operator=(const opened_allowance&) = delete;

  private:
    allowance own_;
    bool is_first_;
};

// Take work or memory from the open allowance. They return false, and take nothing, when less than that is
// left; something smaller may still fit. Without an open allowance everything is allowed.
[[nodiscard]] bool allow_work(std::int64_t units);
[[nodiscard]] bool allow_memory(std::int64_t bytes);
std::int64_t work_left();
// Adds the size of another file that belongs to the document to the open allowance.
void add_to_allowance(std::uint64_t size);

}  // namespace win
