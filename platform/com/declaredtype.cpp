#include "com/declaredtype.h"

#include <deque>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <unordered_map>

namespace com {

namespace {

// Names have numbers from 1 on, for as long as the program runs.
class known_names {
  public:
    // Returns 0 when there are too many names.
    std::uint16_t number_of(std::u16string_view name) {
        {
            const std::shared_lock reading(lock_);
            if (const auto found = numbers_.find(name); found != numbers_.end()) return found->second;
        }
        const std::scoped_lock writing(lock_);
        if (const auto found = numbers_.find(name); found != numbers_.end()) return found->second;
        if (names_.size() == UINT16_MAX) return 0;
        const auto number = static_cast<std::uint16_t>(names_.size() + 1);
        numbers_.emplace(names_.emplace_back(name), number);
        return number;
    }
    std::u16string_view name_of(std::uint16_t number) {
        const std::shared_lock reading(lock_);
        return number && number <= names_.size() ? std::u16string_view(names_[number - 1u])
                                                 : std::u16string_view();
    }

  private:
    std::shared_mutex lock_;
    std::deque<std::u16string> names_;  // a deque, since numbers_ has views of its texts
    std::unordered_map<std::u16string_view, std::uint16_t> numbers_;
};
known_names& names() {
    static auto* const all = new known_names;
    return *all;
}

// A checksum of the value and this name. The address of an array is left out, since copies lie elsewhere.
std::uint32_t seal_of(const VARIANT& value, std::uint16_t name) {
    constexpr std::uint64_t mixing = 0x9E3779B97F4A7C15;
    const bool is_array = value.vt & VT_ARRAY;
    const std::uint64_t contents = is_array ? 0 : value.ullVal;
    const std::uint64_t mixed = (contents * mixing ^ (std::uint64_t{value.vt} << 16 | name)) * mixing;
    return static_cast<std::uint32_t>(mixed >> 32);
}

}  // namespace

std::u16string_view declared_type(const VARIANT& value) {
    if (value.vt == VT_DECIMAL || !value.wReserved1) return {};
    const std::uint32_t seal = std::uint32_t{value.wReserved2} << 16 | value.wReserved3;
    return seal == seal_of(value, value.wReserved1) ? names().name_of(value.wReserved1)
                                                    : std::u16string_view();
}

void tell_declared_type(VARIANT& value, std::u16string_view name) {
    if (value.vt == VT_DECIMAL || name.empty()) return;
    const std::uint16_t number = names().number_of(name);
    const std::uint32_t seal = seal_of(value, number);
    value.wReserved1 = number;
    value.wReserved2 = static_cast<std::uint16_t>(seal >> 16);
    value.wReserved3 = static_cast<std::uint16_t>(seal);
}

}  // namespace com
