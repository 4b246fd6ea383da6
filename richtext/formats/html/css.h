// The part of CSS that documents need: rules for elements and classes, and for the page.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "richtext/document/format.h"

namespace rich_text::html {

// In small letters, except font names and texts in quotes.
struct declaration {
    std::string property, value;
};
using declarations = std::vector<declaration>;

declarations read_declarations(std::string_view text);

class style_sheet {
  public:
    void read(std::string_view text);

    // Returns the declarations for an element with these classes; later ones take precedence.
    declarations of(std::string_view element, std::string_view classes) const;
    const declarations& page() const { return page_; }

  private:
    // By selector: "p", ".note" or "p.note". A hash table could be slowed by chosen names.
    std::map<std::string, declarations> rules_;
    declarations page_;
    std::size_t room_ = 100'000;  // remaining declarations: a long rule may have many selectors
};

// `relative` is the length of 100 %, `em` that of 1 em. Returns nullopt when the value is no length.
std::optional<std::int32_t> length_of(std::string_view value, std::int32_t relative, std::int32_t em);
std::optional<draw::colour> colour_of(std::string_view value);  // "transparent" is a colour, too

// Splits a value into words. Brackets and quotes keep theirs together.
std::vector<std::string> words_of(std::string_view value, char between = ' ');

}  // namespace rich_text::html
