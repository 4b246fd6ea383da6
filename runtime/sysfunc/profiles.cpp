// Settings in initialisation files. A file is found along the search path, and never made.
#include "shr/profile.h"
#include "sysfunc/arguments.h"
#include "sysfunc/programfiles.h"

using namespace sysfunc;

namespace {

// Counted in UTF-16 units, so a character outside the basic plane takes two of them.
constexpr std::size_t longest_setting = 4095;

// Returns a view into `text`, which must outlive the result.
std::u16string_view cut(std::u16string_view text) {
    if (text.size() <= longest_setting) return text;
    // The index is valid because the text is longer than the limit. If the first unit to drop is a
    // low surrogate, its high half would stay behind alone, so one more unit goes: 5000 units with
    // 0xDE00 at index 4095 are cut to 4094.
    const bool parts_pair = (text[longest_setting] & 0xFC00) == 0xDC00;
    return text.substr(0, longest_setting - parts_pair);
}

}  // namespace

OV_EXPORT std::uint32_t fnProfileInt(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"ProfileInt")) return 0;
    arguments given(session, count);
    const std::u16string_view name = given.text(), section = given.text(), key = given.text();
    const std::int16_t fallback = given.int_number();
    // A null in any of the four arguments makes the result null, even the fallback when the
    // setting exists.
    if (given.has_null()) return give_null(session, type_int);
    const std::optional<std::u16string> path = find_file(session, name);
    if (!path) return give_int(session, fallback);
    // The fallback also serves when the file has no such number. The cast keeps the low 16 bits,
    // so 70000 becomes 4464.
    return give_int(session,
                    static_cast<std::int16_t>(GetPrivateProfileIntW(section, key, *path).value_or(fallback)));
}

OV_EXPORT std::uint32_t fnProfileString(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"ProfileString")) return 0;
    arguments given(session, count);
    const std::u16string_view name = given.text(), section = given.text(), key = given.text(),
                              fallback = given.text();
    if (given.has_null()) return give_null(session, type_string);
    const std::optional<std::u16string> path = find_file(session, name);
    if (!path) return give_text(session, fallback);
    const std::optional<std::u16string> value = GetPrivateProfileStringW(section, key, *path);
    // Both branches become a view without copying the text; `value` lives until the return, so the
    // view stays valid.
    return give_text(session, cut(value ? *value : fallback));
}

OV_EXPORT std::uint32_t fnSetProfileString(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"SetProfileString")) return 0;
    arguments given(session, count);
    const std::u16string_view name = given.text(), section = given.text(), key = given.text(),
                              value = given.text();
    if (given.has_null()) return give_null(session, type_int);
    const std::optional<std::u16string> path = find_file(session, name);
    // The path is used only if the file was found. A missing file and a failed write both answer
    // -1.
    return give_int(session, path && WritePrivateProfileStringW(section, key, value, *path) ? 1 : -1);
}
