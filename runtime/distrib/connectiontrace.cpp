/*
 * Turns a text of options into category flags and open log files, then writes trace lines and hex
 * dumps for the categories that are on. `message` fills in a numbered text and passes it to
 * `line`; `line` and `dump` both end in `write`. The flags are atomic and tested before any
 * formatting, while the files and the text of options are guarded by `lock_`. `write` does not
 * take that lock, so its callers must hold it.
 */
#include "connectiontrace.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "distrib/connectproperties.h"
#include "shr/format.h"
#include "win/module.h"
#include "win/utf8.h"

namespace distrib {

namespace {

constexpr std::size_t longest_line = 1024;
constexpr std::size_t row_size = 16;

struct keyword {
    std::u16string_view name;
    std::uint32_t flags;
};

constexpr keyword keywords[] = {
#define TRACE_KEYWORD(name, flags) {name, flags},
#include "tracekinds.def"
#undef TRACE_KEYWORD
};

std::uint32_t flags_of(const named_text& option) {
    const auto found =
        std::ranges::find_if(keywords, [&](const keyword& one) { return same_name(one.name, option.name); });
    // Only the low 16 bits count: 1 and -1 switch a category on, while 0, 65536 and a text without
    // digits do not. Unknown names are ignored.
    return found != std::end(keywords) && leading_number(option.value) & 0xFFFF ? found->flags : 0;
}

win::file open_log(std::u16string_view path) {
    return path.empty() ? win::file() : CreateFileW(path, GENERIC_WRITE, 0, CREATE_ALWAYS);
}

bool is_letter_or_digit(char byte) {
    return (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z');
}

std::u16string dump_row(std::string_view row) {
    std::u16string text;
    for (const char byte : row) text += is_letter_or_digit(byte) ? static_cast<char16_t>(byte) : u'.';
    // Pads a short last row so that its hex column lines up: `abc` is followed by 13 spaces and
    // then ` 61 62 63`.
    text.resize(row_size, u' ');
    // Without the cast to unsigned char, a byte such as 0xE9 would print as ffffffe9 where char is
    // signed.
    for (const char byte : row)
        text += shr::format(u" %02x", static_cast<std::uint32_t>(static_cast<unsigned char>(byte)));
    return text + u"\r\n";
}

}  // namespace

ob_minor_status connection_trace::set_options(std::u16string_view text) {
    std::vector<named_text> options;
    const ob_status result = read_options(text, options);
    std::uint32_t flags = 0;
    std::u16string log, activity_log;
    for (named_text& option : options) {
        if (same_name(option.name, u"Log"))
            log = std::move(option.value);
        else if (same_name(option.name, u"ActivityLog"))
            activity_log = std::move(option.value);
        else
            flags |= flags_of(option);
    }
    const std::scoped_lock guard(lock_);
    options_ = text;
    // The old files are closed first: the new ones may be the same.
    log_ = {};
    activity_log_ = {};
    log_ = open_log(log);
    activity_log_ = open_log(activity_log);
    flags_ = flags;
    return result;
}

std::u16string connection_trace::options() const {
    const std::scoped_lock guard(lock_);
    return options_;
}

void connection_trace::message(std::uint32_t categories, std::uint16_t number,
                               std::initializer_list<detail> details) {
    // One common bit is enough, so `trace_errors`, which has all bits, passes as soon as any flag
    // is set.
    if (!is_on(categories)) return;
    const std::u16string_view format = win::find_string(number);
    line(categories, fill(format, {details.begin(), details.size()}));
}

void connection_trace::line(std::uint32_t categories, std::u16string_view text) {
    if (!is_on(categories)) return;
    std::u16string line(text);
    while (line.ends_with(u'\n') || line.ends_with(u'\r')) line.pop_back();
    // The limit covers neither the indentation nor the line end.
    if (line.size() > longest_line) line.resize(longest_line);
    const std::scoped_lock guard(lock_);
    write(indentation() + line + u"\r\n");
}

void connection_trace::dump(std::uint32_t categories, std::string_view bytes) {
    if (!is_on(categories)) return;
    // Held for the whole dump, so that lines of other threads cannot get between its rows.
    const std::scoped_lock guard(lock_);
    write(shr::format(u"\r\nHexdump 0x%llx for %u bytes\r\n", reinterpret_cast<std::uintptr_t>(bytes.data()),
                      static_cast<std::uint32_t>(bytes.size())));
    const std::u16string start = indentation();
    for (; !bytes.empty(); bytes.remove_prefix(std::min(row_size, bytes.size())))
        write(start + dump_row(bytes.substr(0, row_size)));
}

std::u16string connection_trace::indentation() const {
    // The count can fall below 0 when a category is switched on between `indent` and its
    // `outdent`; unclamped, it would become a huge length.
    return std::u16string(2 * static_cast<std::size_t>(std::max(indent_.load(), 0)), u' ');
}

void connection_trace::write(std::u16string_view text) {
    // Standard error gets UTF-8 with bare line feeds, the log file the UTF-16 units as they are.
    if (is_on(trace_console)) {
        std::string bytes = win::to_utf8(text);
        std::erase(bytes, '\r');
        std::fwrite(bytes.data(), 1, bytes.size(), stderr);
    }
    // A failed write, as on a full disk, does not end the connection.
    if (log_) static_cast<void>(log_.write({reinterpret_cast<const char*>(text.data()), text.size() * 2}));
}

}  // namespace distrib
