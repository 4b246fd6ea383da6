// Reads and writes documents and pictures in files.
#include "../formats/storedtext.h"
#include "control.h"
#include "shr/textfile.h"
#include "win/file.h"
#include "win/path.h"
#include "win/replacement.h"

using namespace rich_text;

namespace {

std::optional<std::string> read_file(const char16_t* path) {
    constexpr std::int64_t longest = INT32_MAX;
    if (!path || !*path) return std::nullopt;
    win::file file = CreateFileW(path, GENERIC_READ, win::share_all, OPEN_EXISTING);
    return file && file.size() <= longest ? file.read_rest() : std::nullopt;
}

std::optional<contents> read_as(std::string_view bytes, std::int32_t format, const reading& how) {
    if (bytes.starts_with("%PDF-")) return std::nullopt;  // a PDF would be read as plain text
    switch (format) {
        case file_format::ansi:
        case file_format::utf8:
        case file_format::utf16le:
        case file_format::utf16be: return read_text(bytes, how);
        case file_format::rtf: return read_rtf(bytes, how);
        case file_format::html: return read_html(bytes, how);
        case file_format::doc: return read_document(bytes, how);
        default: return std::nullopt;
    }
}

// Returns nullopt when the format can't hold the document, or can't be written.
std::optional<std::string> written_as(const contents& from, std::int32_t format) {
    switch (format) {
        case file_format::ansi: return write_text(from, shr::encoding::ansi);
        case file_format::utf8: return write_text(from, shr::encoding::utf8);
        case file_format::utf16le: return write_text(from, shr::encoding::utf16le);
        case file_format::utf16be: return write_text(from, shr::encoding::utf16be);
        case file_format::rtf:
        case file_format::doc: return write_rtf(from);  // office programs open RTF under that name
        case file_format::html: return write_html(from);
        default: return std::nullopt;
    }
}

// Asks the parent window before a file is replaced.
bool may_write(rich_control& control, const char16_t* path) {
    if (!win::is_plain_file(path)) return true;
    const told_name file{path};
    return control.tell(told::file_exists, &file) != 1;
}

}  // namespace

std::int32_t RTC_InsertDocument(HWND window, const char16_t* file, std::int16_t replaces_all,
                                std::int32_t format) {
    return with(window, [&](rich_control& control) {
        const auto bytes = read_file(file);
        if (!bytes) return answer::failed;
        const reading how{control.edited().usual(), control.edited().paper(),
                          replaces_all ? extent::document : extent::piece, files_beside(file)};
        auto found = read_as(*bytes, format, how);
        if (!found) return answer::failed;
        const auto is_at_end = [&] {
            return control.selected() == range{control.end_of_text(), control.end_of_text()};
        };
        // What a script puts behind the document begins a new paragraph, or uses the empty one at its end.
        const bool needs_end = !is_empty({found->of(band::body).back()});
        if (replaces_all) {
            control.replace_all(std::move(*found));
        } else {
            if (control.has_ended_paragraph() && is_at_end()) control.put(u"\r\n");
            control.put(std::move(found->of(band::body)));
            control.edited().forget_steps();
        }
        if (needs_end && (replaces_all || is_at_end())) control.paragraph_has_ended();
        return answer::done;
    });
}

std::int32_t RTC_SaveDocument(HWND window, const char16_t* file, std::int32_t format) {
    if (!file || !*file) return answer::failed;
    return with(window, [&](rich_control& control) {
        if (format == file_format::pdf)
            return may_write(control, file) ? control.letters().save_pdf(file) : answer::nothing;
        if (format == file_format::rtf || format == file_format::doc || format == file_format::html)
            control.choose_size();
        const auto bytes = written_as(control.edited().all(), format);
        if (!bytes) return answer::failed;
        if (!may_write(control, file)) return answer::nothing;
        if (!win::save_file(file, *bytes)) return answer::failed;
        if (!control.gone()) control.set_modified(false);
        return answer::done;
    });
}

std::int32_t RTC_InsertPicture(HWND window, const char16_t* file, std::int32_t percent) {
    return change_for_good(window, [&](rich_control& control) {
        auto bytes = read_file(file);
        return bytes && control.put_picture(std::move(*bytes), percent) ? answer::done : answer::failed;
    });
}
