// Formatted texts in items, ready to be painted. Those that were shown lately are kept.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "draw/font.h"
#include "richtext.h"

namespace gridlet {

// Whether the text is RTF, and not plain.
inline bool is_formatted(std::u16string_view stored) { return stored.starts_with(u"{\\rtf"); }

class formatted_texts {
  public:
    // Returns null for a plain text, and without the library of rich texts.
    std::shared_ptr<const rich_text::shown_text> find(rich_text::engine* by, std::u16string_view stored,
                                                      const draw::font_request& font);

  private:
    struct kept_text {
        draw::font_request font;
        std::shared_ptr<const rich_text::shown_text> shown;
    };
    std::unordered_map<std::u16string, kept_text> kept_;
};

}  // namespace gridlet
