// Reads and writes documents in files and on the clipboard. Bytes that are not of the format give nullopt.
// Damaged ones can't make reading take more time or memory than their size explains.
#pragma once

#include <functional>
#include <optional>

#include "richtext/document/contents.h"
#include "shr/textfile.h"

namespace rich_text {

// A document is whole, and its last paragraph ends. A piece, as on the clipboard, may end within a paragraph;
// if it ends with the paragraph, an empty one follows.
enum class extent : std::uint8_t { document, piece };

struct reading {
    text_format usual;  // for text without a format, such as RTF without a font table
    page_setup page;    // for documents without a page setup
    extent what = extent::document;
    // Returns the bytes of a picture file beside the document, by its relative name; empty when there is
    // none. Without this function only embedded pictures are read.
    std::function<std::string(std::u16string_view name)> file_beside;
};

std::optional<contents> read_rtf(std::string_view bytes, const reading& how = {});
std::string write_rtf(const contents& from, extent what = extent::document);

// Finds the encoding with plaintext.h.
std::optional<contents> read_text(std::string_view bytes, const reading& how = {});
// Writes a line for each line of a paragraph. Returns nullopt when the encoding lacks a letter.
std::optional<std::string> write_text(const contents& from, shr::encoding as);

std::optional<contents> read_html(std::string_view bytes, const reading& how = {});
std::string write_html(const contents& from);

// Reads .doc files. There is no function that writes them: office programs open RTF under that name.
std::optional<contents> read_binary(std::string_view bytes, const reading& how = {});

// Finds the format by the contents, for files whose name only says that they are documents.
std::optional<contents> read_document(std::string_view bytes, const reading& how = {});

// Returns a function that reads files only from the folder of this document and the folders in it.
std::function<std::string(std::u16string_view name)> files_beside(std::u16string_view path);

}  // namespace rich_text
