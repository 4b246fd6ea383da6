// Memory for the pixels of surfaces. New memory is expensive, so the next surface reuses that of a closed
// one. The display reads it in place, where it can take file descriptors from us.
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
    int file = -1;              // the memory's file, which the display maps
    std::uint32_t segment = 0;  // the display's number for the memory; only the display's thread uses it
    pixel_memory() = default;
    pixel_memory(const pixel_memory&) = delete;
    ~pixel_memory();
};

// May be used on all threads. Memory comes back to the pool when its last user drops it.
class memory_pool : public std::enable_shared_from_this<memory_pool> {
  public:
    std::shared_ptr<pixel_memory> take(std::size_t count);  // throws bad_alloc
    // Returns the segments that the pool has given up and the display still maps, and forgets them.
    std::vector<std::uint32_t> dropped_segments();

  private:
    void put_back(std::unique_ptr<pixel_memory>);

    std::mutex lock_;
    std::vector<std::unique_ptr<pixel_memory>> free_;  // oldest first
    std::vector<std::uint32_t> dropped_;
};

}  // namespace x11
