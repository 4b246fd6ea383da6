// A file is kept as its bytes. Each search walks its lines, and decodes them one after the other.
#include "shr/profile.h"

#include <sys/stat.h>

#include <algorithm>
#include <charconv>

#include "shr/plainread.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "win/file.h"
#include "win/path.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace shr {

namespace {

constexpr std::u16string_view blanks = u" \t";
constexpr std::size_t npos = std::string_view::npos;

// The size test keeps a lone quote from counting as both the opening and the closing one.
std::u16string_view unquoted(std::u16string_view value) {
    const bool is_quoted =
        value.size() >= 2 && value.front() == value.back() && (value[0] == u'"' || value[0] == u'\'');
    return is_quoted ? value.substr(1, value.size() - 2) : value;
}

bool same_setting(std::u16string_view left, std::u16string_view right) {
    return same_name(trimmed(left), trimmed(right));
}

// When several threads come here first, the static makes them wait for a single read. Later
// changes to the file are not seen by this process.
const settings& product_settings() {
    static const settings read(read_settings(win::user_file("ORVANT_SETTINGS", "settings.ini")));
    return read;
}

// The open file is the turn, so whoever holds the contents also keeps others waiting until this is
// destroyed or the file is closed.
struct file_in_turn {
    win::file file;
    settings contents;
};

// Compares device and inode, since a path may lead to a new file while the descriptor still has
// the old one.
bool leads_to(std::u16string_view path, const win::file& file) {
    struct stat named, opened;
    return stat(win::native_path(path).c_str(), &named) == 0 && fstat(file.descriptor(), &opened) == 0 &&
           named.st_dev == opened.st_dev && named.st_ino == opened.st_ino;
}

// Waits for a turn, which lasts while the file is open. The program before may have replaced the file.
std::optional<file_in_turn> read_in_turn(std::u16string_view path, bool changes) {
    constexpr int most_tries = 1000;  // some file systems give a file a new inode each time
    for (int tries = 0;; ++tries) {
        win::file file = CreateFileW(path, changes ? GENERIC_READ | GENERIC_WRITE : GENERIC_READ,
                                     win::share_all, OPEN_EXISTING);
        if (!file.is_plain()) return std::nullopt;
        // A file that another program has locked as a whole is read at once, since it may stay so for hours.
        if ((changes || !file.is_locked_whole()) && !file.wait_for_turn(changes) && changes)
            return std::nullopt;
        // The file was replaced during the wait, and a change based on the old one would be lost.
        // Going round closes it, which gives up the turn, and opens the path anew. After the last
        // try the file at hand is used.
        if (!leads_to(path, file) && tries < most_tries) continue;
        std::optional<std::string> bytes = file.read_rest();
        if (!bytes) return std::nullopt;
        return file_in_turn{std::move(file), settings(std::move(*bytes), encoding::ansi)};
    }
}

}  // namespace

// Where a setting stands, or where it would be added, as offsets in bytes.
struct settings::place {
    std::optional<std::u16string> value;
    // Valid only with a value. The range begins behind "=" and its blanks and ends with the line,
    // so it includes quotes: for `a = "b"` at the start of a UTF-8 file it is 4 to 7, while
    // `value` is b.
    std::size_t value_start = 0, value_end = 0;
    std::size_t section_end =
        npos;  // before the end of the section's last line that is neither empty nor a comment
    std::string_view line_end;  // the first line end of the file
};

settings::settings(std::string bytes, encoding unmarked)
    : bytes_(std::move(bytes)), encoding_(encoding_by_mark(bytes_, unmarked)) {}

// Walks the lines once and stops at the first match. Without one, `section_end` tells whether the
// section exists: npos means that it doesn't.
settings::place settings::locate(std::u16string_view section, std::u16string_view key) const {
    const std::string_view all = bytes_, mark = byte_order_mark(encoding_);
    place found;
    std::u16string text;
    // Lines ahead of the first header belong to the section with the empty name.
    bool is_within = trimmed(section).empty();
    for (std::size_t start = all.starts_with(mark) ? mark.size() : 0, next; start < all.size();
         start = next) {
        const std::string_view bytes = all.substr(start, line_length(encoding_, all.substr(start)));
        const std::size_t end = start + bytes.size();
        next = end + line_end_size(encoding_, all.substr(end));
        if (found.line_end.empty()) found.line_end = all.substr(end, next - end);
        // Makes room for the most units that the bytes can give, then cuts to what was decoded.
        // The buffer is used again for each line.
        text.resize(most_units(encoding_, bytes.size()));
        text.resize(decode(encoding_, bytes, text.data()).length);

        const std::u16string_view line = trimmed(text);
        if (line.empty() || line[0] == u';') continue;
        // Each complete header switches this on or off, so a section that appears twice is
        // searched in both places. A header without "]" changes nothing.
        if (const std::size_t close = line[0] == u'[' ? line.find(u']') : npos; close != npos)
            is_within = same_setting(line.substr(1, close - 1), section);
        if (!is_within) continue;
        // The header itself counts too, so an empty section gets its first setting right below it.
        // A line with "#" doesn't move the end but can still be found as a setting.
        if (line[0] != u'#') found.section_end = end;
        const std::size_t equals = line[0] == u'[' ? npos : line.find(u'=');
        if (equals == npos || equals == 0 || !same_setting(line.substr(0, equals), key)) continue;

        found.value = unquoted(trimmed(line.substr(equals + 1)));
        // Searches `text` and not `line`, whose trimmed blanks would shift the offset. For an
        // empty value the result is the end of the line.
        const std::size_t before = std::min(text.find_first_not_of(blanks, text.find(u'=') + 1), text.size());
        // Units and bytes differ: in UTF-8, `ä=1` has two units before the value but three bytes.
        found.value_start = start + whole_characters(encoding_, bytes, {npos, before}).bytes;
        found.value_end = end;
        break;
    }
    return found;
}

std::optional<std::u16string> settings::find(std::u16string_view section, std::u16string_view key) const {
    return locate(section, key).value;
}

std::optional<std::int32_t> settings::number(std::u16string_view section, std::u16string_view key) const {
    const std::string digits = win::to_utf8(find(section, key).value_or(u""));
    // from_chars accepts a minus but no plus, so one plus is skipped.
    const char* start = digits.data() + digits.starts_with('+');
    const char* end = digits.data() + digits.size();
    std::int32_t value = 0;
    auto [stop, error] = std::from_chars(start, end, value);
    // "12px" stops early and a number beyond 32 bits sets the error; a missing or empty setting
    // fails as well.
    if (error != std::errc{} || stop != end) return std::nullopt;
    return value;
}

// Works on a copy in one of three ways: replaces the value, adds a line to the section, or appends
// a new section. The result is then searched again before it is returned.
std::optional<settings> settings::with(std::u16string_view section, std::u16string_view key,
                                       std::u16string_view value) const {
    for (std::u16string_view each : {section, key, value})
        if (each.find_first_of(u"\r\n") != npos) return std::nullopt;
    const place found = locate(section, key);
    const std::string_view end = found.line_end.empty() ? line_end(encoding_) : found.line_end;
    const std::u16string setting = std::u16string(trimmed(key)).append(u"=").append(value);
    settings changed = *this;
    std::string added;
    bool is_whole;
    if (found.value) {
        is_whole = encode(encoding_, value, added);
        // Old quotes and trailing blanks go with the value, blanks behind "=" stay: `a = "b"`
        // becomes `a = c`.
        changed.bytes_.replace(found.value_start, found.value_end - found.value_start, added);
    } else if (found.section_end != npos) {
        // The line end goes in front, because the insertion point lies before the one already
        // there. Adding b=2 to "[s]\na=1\n" inserts "\nb=2" at 7.
        is_whole = encode(encoding_, setting, added = end);
        changed.bytes_.insert(found.section_end, added);
    } else {
        // The last unit shows whether the final line is finished. If it isn't, the new header
        // needs a line end first, except in a file that is empty or has only its mark.
        const std::string_view last =
            std::string_view(bytes_).substr(bytes_.size() - std::min(bytes_.size(), unit_size(encoding_)));
        if (bytes_ != byte_order_mark(encoding_) && line_length(encoding_, last) != 0) added = end;
        is_whole = encode(encoding_, std::u16string(u"[").append(trimmed(section)).append(u"]"), added) &&
                   encode(encoding_, setting, added += end);
        changed.bytes_.append(added).append(end);
    }
    // A key "a=b" would be written as a=b=1 and read back as the key a, so this search finds
    // nothing.
    if (!is_whole || !changed.find(section, key)) return std::nullopt;
    return changed;
}

}  // namespace shr

// A null section thus means the lines ahead of the first header.
static std::u16string_view view(const char16_t* text) { return text ? text : u""; }

std::uint32_t shr_profile_get_string(const char16_t* section, const char16_t* key, const char16_t* fallback,
                                     char16_t* buffer, std::uint32_t size) {
    if (!buffer || size == 0) return 0;
    // `value` below may view this text, so it has to live until the copy is made.
    const std::optional<std::u16string> found = shr::product_settings().find(view(section), view(key));
    std::u16string_view value = found ? *found : view(fallback);
    std::size_t length = value.copy(buffer, size - 1);
    buffer[length] = 0;
    return static_cast<std::uint32_t>(length);
}

std::int32_t shr_profile_get_int(const char16_t* section, const char16_t* key, std::int32_t fallback) {
    return shr::product_settings().number(view(section), view(key)).value_or(fallback);
}

std::optional<std::u16string> GetPrivateProfileStringW(std::u16string_view section, std::u16string_view key,
                                                       std::u16string_view path) {
    const std::optional<shr::file_in_turn> read = shr::read_in_turn(path, false);
    return read ? read->contents.find(section, key) : std::nullopt;
}

std::optional<std::int32_t> GetPrivateProfileIntW(std::u16string_view section, std::u16string_view key,
                                                  std::u16string_view path) {
    const std::string text = win::to_utf8(GetPrivateProfileStringW(section, key, path).value_or(u""));
    if (text.empty()) return std::nullopt;
    std::string_view digits = text;
    if (digits[0] == '-' || digits[0] == '+') digits.remove_prefix(1);
    const std::uint32_t base = digits.starts_with("0x") || digits.starts_with("0X") ? 16 : 10;
    // Unsigned, so that overflow is defined: "4294967297" gives 1.
    std::uint32_t number = 0, digit = 0;
    // Stops at the first character that is no digit of the base: "12px" gives 12, "-0x10" gives
    // -16. The reference matters, since from_chars needs the address in the text.
    for (const char& each : digits.substr(base == 16 ? 2 : 0)) {
        if (std::from_chars(&each, &each + 1, digit, static_cast<int>(base)).ec != std::errc{}) break;
        number = number * base + digit;
    }
    return static_cast<std::int32_t>(text[0] == '-' ? 0 - number : number);
}

bool WritePrivateProfileStringW(std::u16string_view section, std::u16string_view key,
                                std::u16string_view value, std::u16string_view path) {
    // Held to the end of the function, so no other program that takes turns can write between the
    // reading and the replacing. A missing file is not created.
    std::optional<shr::file_in_turn> read = shr::read_in_turn(path, true);
    const std::optional<shr::settings> changed =
        read ? read->contents.with(section, key, value) : std::nullopt;
    // A setting that already has this value succeeds without any writing. Otherwise the closing
    // must succeed too.
    return changed && (changed->bytes() == read->contents.bytes() ||
                       (win::rewrite(path, read->file, changed->bytes()) && read->file.close()));
}
