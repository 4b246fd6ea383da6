// Memory for machine code that is made while a program runs. It is written first, then made executable, and
// never both at once.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace win {

class code_memory {
  public:
    code_memory() = default;
    ~code_memory();
    code_memory(const code_memory&) = delete;
    code_memory& operator=(const code_memory&) = delete;

    // Null when the system refuses it. The code stays where it is as long as this object.
    const std::byte* add(std::span<const std::byte> code);

  private:
    // Whole pages, since these change from one to the other.
    struct block {
        std::byte* start;
        std::size_t size, used;
    };
    std::vector<block> blocks_;
};

}  // namespace win
