/*
 * Allocates and frees BSTRs as single blocks: room in front whose last four bytes hold the byte
 * count, then the text, then a 0. The pointer handed out is to the text, so the other functions
 * step back from it to reach the count or the block.
 */
#include "com/text.h"

#include <cstdlib>
#include <cstring>
#include <string_view>

namespace {

// The byte count stands in front of the text, with so much room that the text is aligned as any block is.
constexpr std::size_t before_text = 16;

std::uint32_t& byte_count(BSTR text) { return reinterpret_cast<std::uint32_t*>(text)[-1]; }

}  // namespace

BSTR SysAllocStringLen(const char16_t* text, std::uint32_t length) {
    // Keeps the byte count below 2^31, so it fits its four bytes.
    if (length > INT32_MAX / sizeof(char16_t)) return nullptr;
    const std::size_t size = length * sizeof(char16_t);
    // Three units take 16 + 6 + 2 = 24 bytes, with the count 6 at offset 12.
    void* const block = std::malloc(before_text + size + sizeof(char16_t));
    if (!block) return nullptr;
    const auto result = reinterpret_cast<BSTR>(static_cast<std::byte*>(block) + before_text);
    byte_count(result) = static_cast<std::uint32_t>(size);
    if (text) std::memcpy(result, text, size);
    result[length] = 0;
    return result;
}

void SysFreeString(BSTR text) {
    if (text) std::free(reinterpret_cast<std::byte*>(text) - before_text);
}

std::uint32_t SysStringByteLen(BSTR text) { return text ? byte_count(text) : 0; }
std::uint32_t SysStringLen(BSTR text) { return SysStringByteLen(text) / sizeof(char16_t); }

BSTR com::new_bstr(std::u16string_view text) {
    // Tested before the cast, which would cut a length of 2^32 + 1 down to 1.
    return text.size() > UINT32_MAX ? nullptr
                                    : SysAllocStringLen(text.data(), static_cast<std::uint32_t>(text.size()));
}
