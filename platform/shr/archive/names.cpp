/*
 * Rebuilds an entry's name from its parts, and gives up at the first part that leads upward.
 */
#include "shr/archive/names.h"

#include <algorithm>

namespace shr {

std::optional<std::u16string> inner_path(std::u16string_view name) {
    constexpr std::u16string_view separators = u"/\\";
    if (!name.empty() && separators.find(name[0]) != separators.npos) return std::nullopt;
    std::u16string path;
    while (!name.empty()) {
        const std::u16string_view part = name.substr(0, name.find_first_of(separators));
        // The last part has no separator behind it: "a/b" loses two characters, then one.
        name.remove_prefix(std::min(part.size() + 1, name.size()));
        if (part == u"..") return std::nullopt;
        if (part.empty() || part == u".") continue;
        if (!path.empty()) path += u'/';
        path += part;
    }
    return path;
}

}  // namespace shr
