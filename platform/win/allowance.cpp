#include "win/allowance.h"

#include <algorithm>

namespace win {

namespace {

// Every file may cost two seconds of work and the memory of the largest picture, and more for each of its
// bytes: a scanned page of white paper has 200 pixels in one byte.
constexpr std::int64_t least_work = 200'000'000, least_memory = 400'000'000, for_each_byte = 250;

thread_local constinit allowance* open = nullptr;

std::int64_t for_bytes(std::uint64_t size) {
    return static_cast<std::int64_t>(std::min<std::uint64_t>(size, INT64_MAX / 1000)) * for_each_byte;
}

bool take(std::int64_t& from, std::int64_t amount) {
    if (amount > from) return false;
    from -= amount;
    return true;
}

}  // namespace

allowance::allowance(std::uint64_t size)
    : work(least_work + for_bytes(size)), memory(least_memory + for_bytes(size)) {}

void allowance::add(std::uint64_t size) {
    work = std::min(work, INT64_MAX / 2) + for_bytes(size);
    memory = std::min(memory, INT64_MAX / 2) + for_bytes(size);
}

opened_allowance::opened_allowance(std::uint64_t size) : own_(size), is_first_(!open) {
    if (is_first_) open = &own_;
}

opened_allowance::opened_allowance(allowance& kept) : own_(0), is_first_(!open) {
    if (is_first_) open = &kept;
}

opened_allowance::~opened_allowance() {
    if (is_first_) open = nullptr;
}

bool allow_work(std::int64_t units) { return !open || take(open->work, units); }
bool allow_memory(std::int64_t bytes) { return !open || take(open->memory, bytes); }
std::int64_t work_left() { return open ? open->work : INT64_MAX; }

void add_to_allowance(std::uint64_t size) {
    if (open) open->add(size);
}

}  // namespace win
