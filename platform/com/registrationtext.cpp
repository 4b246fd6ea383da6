/*
 * Turns the bytes of a registration text into a list of values, and writes that list to the
 * registry or takes it out again. `read` goes through the bytes line by line and carries the
 * latest key along for the values below it. A single line that can't be read makes it drop the
 * whole list and return just that line's number. `add` and `remove` work from the list alone,
 * where a key line without values leaves no trace.
 */
#include "com/registrationtext.h"

#include <optional>

#include "shr/textfile.h"
#include "shr/textview.h"
#include "win/registry.h"

namespace com {

namespace {

constexpr std::u16string_view headers[] = {u"REGEDIT4", u"Windows Registry Editor Version 5.00"};
constexpr std::u16string_view root = u"HKEY_CLASSES_ROOT\\";

// Takes a text in quotes off the front of `rest`.
std::optional<std::u16string> take_quoted(std::u16string_view& rest) {
    if (!rest.starts_with(u'"')) return std::nullopt;
    std::u16string text;
    for (std::size_t i = 1; i < rest.size(); ++i) {
        if (rest[i] == u'"') {
            // `rest` moves on only once the closing quote is found; after a failure it is as it
            // was.
            rest.remove_prefix(i + 1);
            return text;
        }
        // A backslash stands for the unit after it, whatever that is, so `a\"b` is read as `a"b`.
        // At the very end it has nothing to stand for, and the text is refused.
        if (rest[i] == u'\\' && ++i == rest.size()) return std::nullopt;
        text += rest[i];
    }
    return std::nullopt;
}

std::optional<std::u16string> key_in(std::u16string_view line) {
    if (!line.starts_with(u'[') || !line.ends_with(u']')) return std::nullopt;
    // One unit can't be both brackets, so the line has at least two here and the length can't wrap
    // below 0.
    line = line.substr(1, line.size() - 2);
    // The root with nothing after it is refused too, as an empty key would look like the state
    // before the first key line.
    if (!shr::same_name(line.substr(0, root.size()), root) || line.size() == root.size()) return std::nullopt;
    return std::u16string(line.substr(root.size()));
}

std::optional<registered_line> value_in(std::u16string_view line, const std::u16string& key) {
    registered_line read{key, {}, {}};
    if (line.starts_with(u'@')) {
        line.remove_prefix(1);
    } else {
        const auto name = take_quoted(line);
        if (!name || name->empty()) return std::nullopt;
        read.name = *name;
    }
    // A value above the first key line belongs nowhere.
    if (key.empty() || !line.starts_with(u'=')) return std::nullopt;
    line.remove_prefix(1);
    const auto text = take_quoted(line);
    // Nothing may follow the closing quote, and other kinds of data, such as `"a"=dword:1`, fail
    // for want of a quote.
    if (!text || !line.empty()) return std::nullopt;
    read.text = *text;
    return read;
}

// A key that can't be listed counts as not empty, so `remove` keeps it.
bool is_empty(HKEY key) {
    const auto keys = RegEnumKeyExW(key), values = RegEnumValueW(key);
    return keys && keys->empty() && values && values->empty();
}

}  // namespace

registration_text registration_text::read(std::string_view bytes) {
    const shr::encoding which = shr::encoding_by_mark(bytes, shr::encoding::utf8);
    const std::string_view mark = shr::byte_order_mark(which);
    if (bytes.starts_with(mark)) bytes.remove_prefix(mark.size());
    registration_text result;
    std::u16string key;
    bool has_header = false;
    for (int number = 1; !bytes.empty(); ++number) {
        const std::size_t length = shr::line_length(which, bytes);
        const std::u16string text = shr::decode(which, bytes.substr(0, length));
        bytes.remove_prefix(length);
        bytes.remove_prefix(shr::line_end_size(which, bytes));
        std::u16string_view line = text;
        while (!line.empty() && shr::is_blank(line.back())) line.remove_suffix(1);
        // The first line must be a header: any other, even a blank one, falls through to the
        // return below with number 1.
        if (!has_header) {
            has_header = line == headers[0] || line == headers[1];
            if (has_header) continue;
        } else if (line.empty() || line.starts_with(u';')) {
            continue;
        } else if (auto next = key_in(line)) {
            key = std::move(*next);
            continue;
        } else if (auto value = value_in(line, key)) {
            result.lines.push_back(std::move(*value));
            continue;
        }
        return {{}, number};
    }
    return result;
}

// Stops at the first failure; the values written before it stay.
bool registration_text::add() const {
    for (const registered_line& each : lines) {
        const auto key = RegCreateKeyExW(HKEY_CLASSES_ROOT, each.key);
        if (!key || !RegSetValueExW(*key, each.name, win::registry_value::of_text(each.text))) return false;
    }
    return true;
}

bool registration_text::remove() const {
    bool is_done = true;
    for (const registered_line& each : lines) {
        const auto key = RegOpenKeyExW(HKEY_CLASSES_ROOT, each.key);
        // A key or value that is already gone is no failure. After a real one the loop still tries
        // the remaining values.
        if (key && RegQueryValueExW(*key, each.name)) is_done &= RegDeleteValueW(*key, each.name);
    }
    // Deletes each key that is empty now, and then those above it that have become empty, even if the text
    // does not name them.
    for (auto each = lines.rbegin(); each != lines.rend(); ++each) {
        std::u16string path = each->key;
        for (auto key = RegOpenKeyExW(HKEY_CLASSES_ROOT, path); key && is_empty(*key);
             key = RegOpenKeyExW(HKEY_CLASSES_ROOT, path)) {
            is_done &= RegDeleteKeyW(HKEY_CLASSES_ROOT, path);
            const std::size_t above = path.rfind(u'\\');
            // A path without a backslash is directly below HKEY_CLASSES_ROOT, where the climb
            // ends.
            if (above == path.npos || !is_done) break;
            path.resize(above);
        }
    }
    return is_done;
}

// `take_quoted` undoes this: `C:\x` becomes `"C:\\x"` and is read back as `C:\x`.
std::u16string quoted(std::u16string_view text) {
    std::u16string result = u"\"";
    for (const char16_t unit : text) {
        if (unit == u'"' || unit == u'\\') result += u'\\';
        result += unit;
    }
    return result + u'"';
}

}  // namespace com
