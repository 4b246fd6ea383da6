// Reads a document piece by piece, without its tree. No entity and no other file plays a part: a document
// that declares a type of its own is refused, and mostly also one that names a type. libxml2 does the work,
// loaded at first use. All that is read while a reader exists draws on its allowance (win/allowance.h).
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "win/allowance.h"

namespace shr::xml {

enum class piece { mistake, end, element, element_end, text };

// A line that names a document's type, which is not loaded.
enum class type_name { refused, passed_over };

// Texts of programs come as UTF-8, whatever they declare.
enum class encoding { declared, utf8 };

class reader {
  public:
    // The bytes stay the caller's.
    explicit reader(std::string_view bytes, type_name named = type_name::refused,
                    encoding of = encoding::declared);
    ~reader();
    reader(const reader&) = delete;
    reader& operator=(const reader&) = delete;

    // An empty element has an end, too.
    piece next();
    // An element's name without its prefix, or a text's characters.
    const std::string& name() const { return text_; }
    const std::string& text() const { return text_; }
    // An attribute of the element that was read last; empty when it has none.
    std::string attribute(const char* name) const;
    // All of them, with their names without prefixes.
    std::vector<std::pair<std::string, std::string>> attributes() const;

  private:
    struct parser;
    bool passes_over_type() const;

    win::opened_allowance opened_;
    std::string plain_;  // of a document in UTF-16
    std::unique_ptr<parser> parser_;
    std::string text_;
    bool ends_next_ = false;
};

}  // namespace shr::xml
