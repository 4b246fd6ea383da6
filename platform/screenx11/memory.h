// Memory for the pixels of surfaces. New memory is dear, so that of a closed surface serves the next one. The
// display reads it in place, where it can take files from us.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace x11 {

struct pixel_memory {
    std::uint32_t* pixels = nullptr;
    std::size_t count = 0;
    int file = -1;              // what the display maps
    std::uint32_t segment = 0;  // the display's name for it; only the display's thread uses it
    pixel_memory() = default;
    pixel_memory(const pixel_memory&) = delete;
    ~pixel_memory();
};

// Safe for all threads. What is handed out comes back when its last user drops it.
class memory_pool : public std::enable_shared_from_this<memory_pool> {
  public:
    std::shared_ptr<pixel_memory> take(std::size_t count);  // throws bad_alloc
    // What was given up and the display still has, to be forgotten by it.
    std::vector<std::uint32_t> dropped_segments();

  private:
    void put_back(std::unique_ptr<pixel_memory>);

    std::mutex lock_;
    std::vector<std::unique_ptr<pixel_memory>> free_;  // oldest first
    std::vector<std::uint32_t> dropped_;
};

}  // namespace x11
