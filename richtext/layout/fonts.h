// The fonts of a document in its units of length, and the widths of words.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "../document/format.h"
#include "draw/font.h"

namespace rich_text {

class letter_font {
  public:
    explicit letter_font(const text_format& format);

    const draw::font& drawn() const { return *font_; }
    // The room that a line needs above and below the baseline.
    std::int32_t above() const { return above_; }
    std::int32_t below() const { return below_; }
    std::int32_t height() const { return above_ + below_; }
    std::int32_t rise() const { return rise_; }  // how far letters are raised above the baseline
    std::int32_t em() const { return em_; }

    std::int32_t width(std::u16string_view word) const;

  private:
    std::shared_ptr<const draw::font> font_;
    std::int32_t above_, below_, rise_, em_;
    // Widths of words whose letters depend on each other: measuring them takes a hundred times as long.
    mutable std::unordered_map<std::u16string, std::int32_t> shaped_;
};

class font_table {
  public:
    const letter_font& of(const text_format& format);  // valid as long as the table

  private:
    struct key {
        face_name face;
        std::int32_t size;
        bool bold, italic;
        raising raised;

        friend bool operator==(const key&, const key&) = default;
    };
    struct hash {
        std::size_t operator()(const key& of) const;
    };
    std::unordered_map<key, letter_font, hash> fonts_;
    const std::pair<const key, letter_font>* last_ = nullptr;
};

}  // namespace rich_text
