// Reads an XML document piece by piece, without making a tree. Entities and other files are never loaded: a
// document that declares a type of its own is refused, and by default also one that names a type. libxml2
// does the work, loaded at first use. Reading counts against the reader's allowance (win/allowance.h).
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "win/allowance.h"

namespace shr::xml {

enum class piece { mistake, end, element, element_end, text };

// What to do with a DOCTYPE line that names a document type. The type is never loaded.
enum class type_name { refused, passed_over };

// `utf8` is for texts that were converted to UTF-8, whatever encoding they declare.
enum class encoding { declared, utf8 };

class reader {
  public:
    // The bytes must outlive the reader.
    explicit reader(std::string_view bytes, type_name named = type_name::refused,
                    encoding of = encoding::declared);
    ~reader();
    reader(const reader&) = delete;
    reader& operator=(const reader&) = delete;

    // Returns the next piece. An empty element has an end, too.
    piece next();
    // An element's name without its prefix, or a text's characters.
    const std::string& name() const { return text_; }
    const std::string& text() const { return text_; }
    // Returns an attribute of the element that was read last; empty when it has none.
    std::string attribute(const char* name) const;
    // Returns all attributes, with their names without prefixes.
    std::vector<std::pair<std::string, std::string>> attributes() const;

  private:
    struct parser;
    bool passes_over_type() const;

    win::opened_allowance opened_;
    std::string plain_;  // a document in UTF-16, converted to UTF-8
    std::unique_ptr<parser> parser_;
    std::string text_;
    bool ends_next_ = false;
};

}  // namespace shr::xml
