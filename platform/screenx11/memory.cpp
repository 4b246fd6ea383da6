/*
 * Lends out pixel buffers that are backed by files, and takes them back through the deleter of the
 * shared pointer. At most four free ones are kept. When the oldest is unmapped, its segment number
 * stays in dropped_ until somebody fetches it with dropped_segments.
 */
#include "screenx11/memory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <new>

namespace x11 {

namespace {

constexpr std::size_t most_free = 4;

// Makes new memory. Getting the wanted pages at once costs half of getting each when it is first painted.
std::unique_ptr<pixel_memory> make(std::size_t count, std::size_t wanted) {
    auto made = std::make_unique<pixel_memory>();
    made->file = memfd_create("pixels", MFD_CLOEXEC);
    const std::size_t bytes = count * sizeof(std::uint32_t);
    // When this throws, the destructor of made closes the file.
    if (made->file < 0 || ftruncate(made->file, static_cast<off_t>(bytes)) != 0) throw std::bad_alloc();
    void* const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED, made->file, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    madvise(memory, wanted * sizeof(std::uint32_t), MADV_POPULATE_WRITE);  // a hint; older systems refuse it
    made->pixels = static_cast<std::uint32_t*>(memory);
    made->count = count;
    return made;
}

}  // namespace

pixel_memory::~pixel_memory() {
    if (pixels) munmap(pixels, count * sizeof *pixels);
    if (file >= 0) close(file);
}

std::shared_ptr<pixel_memory> memory_pool::take(std::size_t count) {
    std::unique_ptr<pixel_memory> found;
    {
        const std::lock_guard guard(lock_);
        // Finds the smallest buffer that is large enough, but none of more than about eight times
        // the size, so a small surface doesn't tie up a huge one.
        auto best = free_.end();
        for (auto one = free_.begin(); one != free_.end(); ++one)
            if ((*one)->count >= count && (*one)->count / 8 <= count &&
                (best == free_.end() || (*one)->count < (*best)->count))
                best = one;
        if (best != free_.end()) {
            found = std::move(*best);
            free_.erase(best);
        }
    }
    // Leaves some room to grow, since users drag windows larger.
    constexpr std::size_t step = 64 * 1024;
    // Rounded to whole steps: 100000 pixels give 190536 / 65536 = 2 steps, so 131072. Even a count
    // of 0 gives one step, since mmap refuses an empty range.
    if (!found) found = make((count + count / 4 + step) / step * step, count);
    // The deleter holds the pool, which thus outlives its buffers. The pool itself must be owned
    // by a shared pointer.
    return {found.release(), [pool = shared_from_this()](pixel_memory* memory) {
                pool->put_back(std::unique_ptr<pixel_memory>(memory));
            }};
}

void memory_pool::put_back(std::unique_ptr<pixel_memory> memory) {
    std::unique_ptr<pixel_memory> oldest;  // unmapped after the lock is released
    const std::lock_guard guard(lock_);
    free_.push_back(std::move(memory));
    if (free_.size() <= most_free) return;
    oldest = std::move(free_.front());
    free_.erase(free_.begin());
    if (oldest->segment) dropped_.push_back(oldest->segment);
}

std::vector<std::uint32_t> memory_pool::dropped_segments() {
    const std::lock_guard guard(lock_);
    return std::exchange(dropped_, {});
}

}  // namespace x11
