/*
 * Reads and writes numbers and texts in byte strings. Each read goes through `take`, which moves
 * the start of the rest forward and remembers a failure, so a caller can read a whole record and
 * ask `failed` once. The put functions append the forms that the reader takes apart.
 */
#include "embed/records.h"

#include <cstring>

namespace embed {

std::string_view record_reader::take(std::size_t length) {
    if (length > rest_.size()) {
        failed_ = true;
        rest_ = {};
        return {};
    }
    const std::string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return taken;
}

std::uint32_t record_reader::number(int length) {
    std::uint32_t value = 0;
    int shift = 0;
    for (const char byte : take(static_cast<std::size_t>(length))) {
        value |= std::uint32_t{static_cast<std::uint8_t>(byte)} << shift;
        shift += 8;
    }
    return value;
}

std::string_view record_reader::text_to_zero() {
    const std::size_t length = rest_.find('\0');
    // Without a zero, npos bytes are asked for and the take fails. With one, the zero is taken too
    // and cut off below.
    const std::string_view text = take(length == rest_.npos ? length : length + 1);
    return text.substr(0, text.empty() ? 0 : length);
}

std::string_view record_reader::counted_text() {
    const std::string_view text = take(number());
    return text.substr(0, text.find('\0'));
}

std::u16string record_reader::wide_text() {
    // Widened before doubling, so that a count of 0x80000000 doesn't wrap to 0.
    const std::string_view bytes = take(std::size_t{number()} * 2);
    std::u16string text(bytes.size() / 2, u'\0');
    if (!bytes.empty()) std::memcpy(text.data(), bytes.data(), bytes.size());
    return text.substr(0, text.find(u'\0'));
}

void put_number(std::string& to, std::uint64_t value, int length) {
    for (int i = 0; i < length; ++i) to += static_cast<char>(value >> i * 8);
}

void put_text_to_zero(std::string& to, std::string_view text) { to.append(text) += '\0'; }

void put_counted_text(std::string& to, std::string_view text) {
    // An empty text is a bare 0, while `ab` is 3 and then three bytes.
    put_number(to, text.empty() ? 0 : text.size() + 1);
    if (!text.empty()) put_text_to_zero(to, text);
}

void put_wide_text(std::string& to, std::u16string_view text) {
    put_number(to, text.size());
    to.append(reinterpret_cast<const char*>(text.data()), text.size() * 2);
}

}  // namespace embed
