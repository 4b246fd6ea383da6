#pragma once

#include <cstddef>
#include <functional>
#include <random>
#include <string_view>

namespace shr {

// For tables of texts that come from outside. The hashes differ between processes, so that nobody can choose
// texts with equal ones, which would make each search slow.
class text_hash {
  public:
    std::size_t operator()(std::u16string_view text) const {
        return std::_Hash_bytes(text.data(), text.size() * sizeof text[0], seed_);
    }

  private:
    static std::size_t seed_of_process() {
        static const std::size_t seed = std::random_device()();
        return seed;
    }
    // Each table keeps its seed, since two libraries that use it may each have a seed of their own.
    std::size_t seed_ = seed_of_process();
};

}  // namespace shr
