// The encodings of texts in blobs.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace sysfunc {

enum encoding : std::uint32_t {
    encoding_ansi = 0,
    encoding_utf16le = 1,
    encoding_utf8 = 2,
    encoding_utf16be = 3
};

// Returns an empty text for an unknown encoding.
std::u16string read_text(std::span<const std::byte> bytes, std::uint32_t encoding);

}  // namespace sysfunc
