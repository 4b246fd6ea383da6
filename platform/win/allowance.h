// What comes from outside may be small and cost much: a few commands paint for hours, and one picture may be
// named a thousand times. So code that reads a document, letter, page or message opens an allowance for it
// before anything else, by the size of what came, and whatever is read within it draws on that, on the same
// thread. A class that reads has one as a member.
//
// It counts work, not seconds, so that a busy machine reads the same documents: a unit is a pixel, cell or
// letter that is made, for about 10 ns. Memory counts when it stays with the document.
#pragma once

#include <cstdint>

namespace win {

struct allowance {
    explicit allowance(std::uint64_t size);
    void add(std::uint64_t size);  // of another file that belongs to it

    std::int64_t work, memory;  // that are left
};

// Opens one as long as it lives. Within another one it has none of its own: that one goes on to count.
class opened_allowance {
  public:
    explicit opened_allowance(std::uint64_t size);
    // One that is kept, such as that of a document whose pictures are drawn one by one.
    explicit opened_allowance(allowance& kept);
    ~opened_allowance();
    opened_allowance(const opened_allowance&) = delete;
    opened_allowance& operator=(const opened_allowance&) = delete;

  private:
    allowance own_;
    bool is_first_;
};

// These draw on the open one. What it has too little left for is refused and costs nothing, so something
// smaller may still fit. Without one everything is allowed.
[[nodiscard]] bool allow_work(std::int64_t units);
[[nodiscard]] bool allow_memory(std::int64_t bytes);
std::int64_t work_left();
// Another file that the open one's document names.
void add_to_allowance(std::uint64_t size);

}  // namespace win
