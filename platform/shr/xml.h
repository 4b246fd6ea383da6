// Whether a document is XML: well-formed and, on request, valid. The parser is libxml2, loaded at first use,
// with its usual limits on depth, length and what entities may grow to.
//
// Only validating reads other files: the document type, its entities and the schemas that the document names.
// They must be plain files of this machine; nothing comes from a network.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace shr::xml {

enum class validation : std::uint8_t {
    never,
    always,    // a document without a grammar is not valid
    automatic  // validates when the document names a grammar
};

struct options {
    validation scheme = validation::automatic;
    bool checks_namespaces = false;
    // A schema that the root element names is used as the grammar, in place of the document type.
    bool uses_schemas = false;
    bool may_read_files = true;
};

struct verdict {
    enum { good, bad, no_parser } kind = good;
    // The first mistake. The location is a file's path, empty for a text. Line and column count from 1; 0:
    // unknown.
    std::u16string message, location;
    std::int32_t line = 0, column = 0;
};

[[nodiscard]] verdict check_file(std::u16string_view path, const options& how);
// Ignores the encoding that the text declares. Files that it names are looked for from the current directory.
[[nodiscard]] verdict check_text(std::u16string_view text, const options& how);

}  // namespace shr::xml
