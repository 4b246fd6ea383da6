// Documents as files and the clipboard hold them. What can't be read as its kind gives nothing. Reading takes
// time and memory that the size of the bytes explains, whatever they are.
#pragma once

#include <functional>
#include <optional>

#include "richtext/document/contents.h"
#include "shr/textfile.h"

namespace rich_text {

// A document is whole, and its last paragraph ends. A piece of one, as on the clipboard, may end within a
// paragraph; one that ends with it has an empty paragraph more.
enum class extent : std::uint8_t { document, piece };

struct reading {
    text_format usual;  // for text that brings none, such as that of RTF without a table of fonts
    page_setup page;    // for documents that tell nothing of their paper
    extent what = extent::document;
    // The bytes of a picture that stands beside a document, by its relative name; empty when there is none.
    // Without this function a document has only pictures of its own.
    std::function<std::string(std::u16string_view name)> file_beside;
};

std::optional<contents> read_rtf(std::string_view bytes, const reading& how = {});
std::string write_rtf(const contents& from, extent what = extent::document);

// In the encoding that plaintext.h finds.
std::optional<contents> read_text(std::string_view bytes, const reading& how = {});
// A line for each paragraph and line of one. Nothing when the encoding lacks one of the letters.
std::optional<std::string> write_text(const contents& from, shr::encoding as);

std::optional<contents> read_html(std::string_view bytes, const reading& how = {});
std::string write_html(const contents& from);

// The files of office programs from before they packed XML. None is written: they open RTF under the same
// name.
std::optional<contents> read_binary(std::string_view bytes, const reading& how = {});

// By what the bytes are, for files whose name only says that they are documents.
std::optional<contents> read_document(std::string_view bytes, const reading& how = {});

// For documents of this path: plain files in its folder and below, and nothing else.
std::function<std::string(std::u16string_view name)> files_beside(std::u16string_view path);

}  // namespace rich_text
