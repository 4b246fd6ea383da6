#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <random>
#include <string_view>

namespace shr {

// For tables of texts that come from outside. The hashes differ between processes, so that nobody can choose
// texts with equal ones, which would make each search slow. A seed for std::_Hash_bytes is not enough: some
// texts have equal hashes with every seed.
class text_hash {
  public:
    std::size_t operator()(std::u16string_view text) const {
        constexpr std::size_t at_once = sizeof(std::uint64_t) / sizeof(char16_t);
        std::uint64_t hash = secrets_.start, last = text.size();
        for (; text.size() >= at_once; text.remove_prefix(at_once)) {
            std::uint64_t units;
            std::memcpy(&units, text.data(), sizeof units);
            hash = mixed(hash ^ units);
        }
        for (char16_t unit : text) last = last << 16 | unit;
        return mixed(hash ^ last);
    }

  private:
    struct secrets {
        std::uint64_t start, factor;
    };
    static std::uint64_t random_number() {
        std::random_device source;
        return std::uint64_t{source()} << 32 | source();
    }
    static const secrets& secrets_of_process() {
        static const secrets all{random_number(), random_number() | 1};
        return all;
    }
    std::uint64_t mixed(std::uint64_t bits) const {
        const auto product = static_cast<unsigned __int128>(bits) * secrets_.factor;
        return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
    }

    // Each table keeps its secrets, since two libraries that use it may each have secrets of their own.
    secrets secrets_ = secrets_of_process();
};

}  // namespace shr
