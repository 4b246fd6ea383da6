// Texts that components hand to each other. A BSTR points to the first unit of a text, which may hold zeros.
// The four bytes before it have the number of bytes, and a 0 follows the text. Null means the empty text.
#pragma once

#include <cstdint>
#include <string_view>
#include <utility>

using BSTR = char16_t*;

// Returns null when there is no memory. For a null text it leaves `length` units for the caller to fill.
[[nodiscard]] BSTR SysAllocStringLen(const char16_t* text, std::uint32_t length);
void SysFreeString(BSTR text);
std::uint32_t SysStringLen(BSTR text);
std::uint32_t SysStringByteLen(BSTR text);

namespace com {

inline std::u16string_view view(BSTR text) { return {text ? text : u"", SysStringLen(text)}; }
// Copies a text. The caller frees the copy.
[[nodiscard]] BSTR new_bstr(std::u16string_view text);

// Owns a BSTR.
class bstr {
  public:
    bstr() = default;
    explicit bstr(std::u16string_view text) : text_(new_bstr(text)) {}
    bstr(bstr&& other) noexcept : text_(other.release()) {}
    bstr& operator=(bstr other) noexcept {
        std::swap(text_, other.text_);
        return *this;
    }
    ~bstr() { SysFreeString(text_); }

    std::u16string_view view() const { return com::view(text_); }
    BSTR get() const { return text_; }
    [[nodiscard]] BSTR release() { return std::exchange(text_, nullptr); }
    // The place for a text that a called function hands out. Frees the present text.
    BSTR* receive() {
        *this = bstr();
        return &text_;
    }

  private:
    BSTR text_ = nullptr;
};

}  // namespace com
