// Memory of a compilation: allocated in small pieces, freed as a whole. No destructors run.
#pragma once

#include <cstddef>
#include <cstring>
#include <memory>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

namespace quillon {

class arena {
  public:
    void* take(std::size_t bytes) {
        bytes = (bytes + 7) & ~std::size_t{7};
        if (bytes > left_) {
            left_ = std::max(bytes, block_size);
            blocks_.push_back(std::make_unique_for_overwrite<std::byte[]>(left_));
            next_ = blocks_.back().get();
        }
        void* taken = next_;
        next_ += bytes;
        left_ -= bytes;
        return taken;
    }
    template <typename T, typename... Arguments>
    T* make(Arguments&&... arguments) {
        static_assert(std::is_trivially_destructible_v<T>);
        return new (take(sizeof(T))) T{std::forward<Arguments>(arguments)...};
    }
    template <typename T>
    std::span<T> keep(const std::vector<T>& items) {
        static_assert(std::is_trivially_copyable_v<T>);
        auto* kept = static_cast<T*>(take(items.size() * sizeof(T)));
        if (!items.empty()) std::memcpy(static_cast<void*>(kept), items.data(), items.size() * sizeof(T));
        return {kept, items.size()};
    }
    // Copies the text, with a terminating zero.
    std::u16string_view keep(std::u16string_view text) {
        auto* kept = static_cast<char16_t*>(take((text.size() + 1) * sizeof(char16_t)));
        std::copy(text.begin(), text.end(), kept);
        kept[text.size()] = 0;
        return {kept, text.size()};
    }

  private:
    static constexpr std::size_t block_size = 32 * 1024;

    std::vector<std::unique_ptr<std::byte[]>> blocks_;
    std::byte* next_ = nullptr;
    std::size_t left_ = 0;
};

}  // namespace quillon
