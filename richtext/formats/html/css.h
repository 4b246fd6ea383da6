// As much of CSS as documents need: rules for elements and classes, and for the page.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "richtext/document/format.h"

namespace rich_text::html {

// In small letters, but for names of fonts and what stands in quotes.
struct declaration {
    std::string property, value;
};
using declarations = std::vector<declaration>;

declarations read_declarations(std::string_view text);

class style_sheet {
  public:
    void read(std::string_view text);

    // Those for an element and its classes, the strongest last.
    declarations of(std::string_view element, std::string_view classes) const;
    const declarations& page() const { return page_; }

  private:
    std::unordered_map<std::string, declarations> rules_;  // by "p", ".note" and "p.note"
    declarations page_;
    std::size_t room_ = 100'000;  // for declarations: a rule of many may have many selectors
};

// `relative` is what 100 % and 1 em are, each in units; nothing for what is no length.
std::optional<std::int32_t> length_of(std::string_view value, std::int32_t relative, std::int32_t em);
std::optional<draw::colour> colour_of(std::string_view value);  // transparent for "transparent"

// The words of a value; what stands in brackets or quotes belongs to one.
std::vector<std::string> words_of(std::string_view value, char between = ' ');

}  // namespace rich_text::html
