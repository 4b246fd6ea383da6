#pragma once

#include <cstddef>
#include <functional>
#include <random>
#include <string_view>

namespace shr {

// For tables of texts that come from outside. The hashes differ between processes, so that nobody can choose
// texts with equal ones, which would make each search slow.
struct text_hash {
    std::size_t operator()(std::u16string_view text) const {
        static const std::size_t seed = std::random_device()();
        return std::_Hash_bytes(text.data(), text.size() * sizeof text[0], seed);
    }
};

}  // namespace shr
