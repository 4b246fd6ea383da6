#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <new>

#include "shr/http.h"
#include "shr/texts/converter.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace shr::http {

namespace {

constexpr std::size_t most_in_memory = 1 << 20;

// Large files belong in /var/tmp, since /tmp may lie in memory.
std::FILE* unnamed_file() {
    const int file = open("/var/tmp", O_TMPFILE | O_RDWR | O_CLOEXEC, S_IRUSR | S_IWUSR);
    return file < 0 ? std::tmpfile() : fdopen(file, "r+");
}

bool write_at(int file, std::string_view bytes, std::uint64_t place) {
    while (!bytes.empty()) {
        const ssize_t written = pwrite(file, bytes.data(), bytes.size(), static_cast<off_t>(place));
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        bytes.remove_prefix(static_cast<std::size_t>(written));
        place += static_cast<std::uint64_t>(written);
    }
    return true;
}

// Reads the bytes in the charset that the Content-Type header names.
std::optional<std::u16string> text_as_declared(std::string_view bytes, std::u16string_view headers) {
    constexpr std::u16string_view mark = u"charset=";
    const std::u16string type = folded(find_header(headers, u"Content-Type").value_or(u""));
    const std::size_t start = type.find(mark);
    if (start == type.npos || bytes.size() > INT32_MAX) return {};
    std::string name = win::to_utf8(type.substr(start + mark.size()));
    std::erase(name, '"');
    name.resize(std::min(name.find_first_of("; "), name.size()));
    UErrorCode status = U_ZERO_ERROR;
    const converter_owner converter(ICU(ucnv_open)(name.c_str(), &status));
    if (name.empty() || U_FAILURE(status)) return {};
    std::u16string text(bytes.size() + 1, u'\0');
    const std::int32_t length =
        ICU(ucnv_toUChars)(converter.get(), text.data(), static_cast<std::int32_t>(text.size()), bytes.data(),
                           static_cast<std::int32_t>(bytes.size()), &status);
    if (U_FAILURE(status)) return {};
    text.resize(static_cast<std::size_t>(length));
    return text;
}

}  // namespace

content& content::operator=(content&& other) noexcept {
    lent_ = std::exchange(other.lent_, {});
    memory_ = std::exchange(other.memory_, {});
    file_ = std::move(other.file_);
    size_ = std::exchange(other.size_, 0);
    return *this;
}

// A body lies in memory or, when it outgrows that, completely in the file.
bool content::append(std::string_view bytes) try {
    if (!file_ && size_ + bytes.size() > most_in_memory) {
        decltype(file_) file(unnamed_file(), std::fclose);
        if (!file || !write_at(fileno(file.get()), memory_, 0)) return false;
        file_ = std::move(file);
        memory_ = {};
    }
    if (!file_)
        memory_ += bytes;
    else if (!write_at(fileno(file_.get()), bytes, size_))
        return false;
    size_ += bytes.size();
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

std::size_t content::read(std::uint64_t from, std::span<char> bytes) const {
    if (from >= size_) return 0;
    bytes = bytes.first(std::min<std::uint64_t>(bytes.size(), size_ - from));
    if (!file_) {
        const std::string_view held = lent_.empty() ? memory_ : lent_;
        return held.copy(bytes.data(), bytes.size(), from);
    }
    std::size_t done = 0;
    while (done < bytes.size()) {
        const ssize_t count =
            pread(fileno(file_.get()), &bytes[done], bytes.size() - done, static_cast<off_t>(from + done));
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) break;
        done += static_cast<std::size_t>(count);
    }
    return done;
}

std::u16string body_text(std::string_view bytes, std::optional<encoding> which, std::u16string_view headers) {
    using namespace std::string_view_literals;
    const std::string_view whole = bytes;
    const bool is_told = which.has_value();
    if (!which) {
        which = encoding_by_mark(bytes, encoding::utf8);
        if (bytes.starts_with("<\0?\0"sv)) which = encoding::utf16le;
        if (bytes.starts_with("\0<\0?"sv)) which = encoding::utf16be;
    }
    if (const std::string_view mark = byte_order_mark(*which); bytes.starts_with(mark))
        bytes.remove_prefix(mark.size());
    std::u16string text = decode(*which, bytes);
    // UTF-16 that is read as UTF-8 has zeros between the letters.
    const bool is_other =
        *which == encoding::utf8 && !is_told && text.find_first_of(u"\uFFFD\0"sv) != text.npos;
    return is_other ? text_as_declared(whole, headers).value_or(std::move(text)) : text;
}

}  // namespace shr::http
