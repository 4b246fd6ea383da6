// Maps whose keys are names: case does not matter, and a look-up makes no copy of the name.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "shr/text.h"
#include "shr/textview.h"

namespace objmgr {

struct name_hash {
    using is_transparent = void;
    std::size_t operator()(std::u16string_view name) const {
        std::uint64_t hash = 0xCBF29CE484222325;
        for (char16_t unit : name) hash = (hash ^ shr_fold_case(unit)) * 0x100000001B3;
        return hash ^ hash >> 32;
    }
};

struct name_equal {
    using is_transparent = void;
    bool operator()(std::u16string_view a, std::u16string_view b) const { return shr::same_name(a, b); }
};

template <typename T>
using name_map = std::unordered_map<std::u16string, T, name_hash, name_equal>;

// The name of an entry without its extension, and the extension without its dot.
inline std::u16string_view name_part(std::u16string_view entry) { return entry.substr(0, entry.rfind(u'.')); }
inline std::u16string_view extension_of(std::u16string_view entry) {
    std::size_t dot = entry.rfind(u'.');
    return dot == entry.npos ? std::u16string_view() : entry.substr(dot + 1);
}

// The name behind the namespaces before it.
inline std::u16string_view without_namespace(std::u16string_view name) {
    return name.substr(name.rfind(u':') + 1);
}

}  // namespace objmgr
