// Memory for machine code that is made while a program runs: first writable, then executable, never both.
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

    // Copies the code and returns its address, valid as long as this object; null when the system refuses.
    const std::byte* add(std::span<const std::byte> code);

  private:
    // Each piece of code takes whole pages, since only a whole page can be made executable.
    struct block {
        std::byte* start;
        std::size_t size, used;
    };
    std::vector<block> blocks_;
};

}  // namespace win
