/*
 * Makes a function that reads files by names relative to a document's folder, and gives an empty
 * string for names that lead elsewhere.
 */
#include <algorithm>

#include "formats.h"
#include "shr/fileaddress.h"
#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace rich_text {

namespace {

bool stays_below(std::u16string_view name) {
    // The length of 2 keeps the zero in the set of letters.
    if (name.empty() || name.find_first_of(std::u16string_view(u":\0", 2)) != name.npos) return false;
    while (true) {
        const std::size_t end = std::min(name.find_first_of(u"/\\"), name.size());
        const std::u16string_view part = name.substr(0, end);
        // Refuses "/a", "a//b", "a/" and "a/../b", but not "a/b.png".
        if (part.empty() || part == u"..") return false;
        if (end == name.size()) return true;
        name.remove_prefix(end + 1);
    }
}

}  // namespace

std::function<std::string(std::u16string_view)> files_beside(std::u16string_view path) {
    const std::u16string folder(path.substr(0, path.find_last_of(u"/\\") + 1));  // npos + 1 is 0
    return [folder](std::u16string_view given) {
        // Escapes are resolved before the check, so it sees the same name that is opened.
        const std::u16string name = win::from_utf8(shr::without_escapes(win::to_utf8(given)));
        return stays_below(name) ? win::read_plain_file(folder + name).value_or("") : std::string();
    };
}

}  // namespace rich_text
