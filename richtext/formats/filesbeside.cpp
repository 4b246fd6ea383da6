#include <algorithm>

#include "formats.h"
#include "rtf/scanner.h"
#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace rich_text {

namespace {

// Decodes %20 and the like in file names.
std::u16string decoded(std::u16string_view given) {
    const std::string name = win::to_utf8(given);
    std::string made;
    for (std::size_t place = 0; place < name.size(); ++place) {
        const bool is_coded = name[place] == '%' && place + 2 < name.size();
        const int high = is_coded ? rtf::digit_of(name[place + 1]) : -1,
                  low = is_coded ? rtf::digit_of(name[place + 2]) : -1;
        const bool is_byte = high >= 0 && low >= 0;
        made += is_byte ? static_cast<char>(high * 16 + low) : name[place];
        if (is_byte) place += 2;
    }
    return win::from_utf8(made);
}

bool stays_below(std::u16string_view name) {
    if (name.empty() || name.find_first_of(std::u16string_view(u":\0", 2)) != name.npos) return false;
    while (true) {
        const std::size_t end = std::min(name.find_first_of(u"/\\"), name.size());
        const std::u16string_view part = name.substr(0, end);
        if (part.empty() || part == u"..") return false;
        if (end == name.size()) return true;
        name.remove_prefix(end + 1);
    }
}

}  // namespace

std::function<std::string(std::u16string_view)> files_beside(std::u16string_view path) {
    const std::size_t end = path.find_last_of(u"/\\");
    return
        [folder = std::u16string(path.substr(0, end == path.npos ? 0 : end + 1))](std::u16string_view given) {
            const std::u16string name = decoded(given), file = folder + name;
            return stays_below(name) ? win::read_plain_file(file).value_or("") : std::string();
        };
}

}  // namespace rich_text
