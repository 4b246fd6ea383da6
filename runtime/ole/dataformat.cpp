#include "ole/dataformat.h"

#include <span>

#include "draw/metafile.h"
#include "shr/ansi.h"
#include "shr/textfile.h"
#include "win/utf8.h"

namespace ole {

template <class Text>
static Text to_zero(Text text) {
    return text.substr(0, text.find(typename Text::value_type()));
}

data_format::data_format(std::int16_t number)
    : type(number == text || number == ansi_text       ? "text/plain"
           : number == bitmap || number == bare_bitmap ? "image/bmp"
                                                       : ""),
      number_(number) {}

// Decodes a text by its byte order mark, without one as UTF-8.
static std::u16string decoded(std::string_view bytes) {
    const shr::encoding which = shr::encoding_by_mark(bytes, shr::encoding::utf8);
    const std::string_view mark = shr::byte_order_mark(which);
    return shr::decode(which, bytes.substr(bytes.starts_with(mark) ? mark.size() : 0));
}

std::string data_format::from_object(std::string bytes) const {
    constexpr std::size_t file_header = 14;  // the bytes before a bitmap in a file
    if (number_ == ansi_text) return shr::to_ansi_replacing(decoded(bytes));
    if (number_ == bare_bitmap) return bytes.substr(std::min(bytes.size(), file_header));
    if (number_ != text) return bytes;
    const std::u16string wide = decoded(bytes);
    return {reinterpret_cast<const char*>(wide.data()), wide.size() * sizeof(char16_t)};
}

std::string data_format::to_object(std::string_view bytes) const {
    if (number_ == ansi_text) return win::to_utf8(shr::from_ansi_replacing(to_zero(bytes)));
    if (number_ == text) return win::to_utf8(to_zero(shr::decode(shr::encoding::utf16le, bytes)));
    if (type != "image/bmp" || bytes.starts_with("BM")) return std::string(bytes);
    const auto file = draw::bitmap_file(std::as_bytes(std::span(bytes)));
    return {reinterpret_cast<const char*>(file.data()), file.size()};
}

std::u16string data_format::text_in(std::string_view bytes) { return to_zero(decoded(bytes)); }

}  // namespace ole
