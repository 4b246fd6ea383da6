// Converts pictures between files and the forms in documents, where some lack the file header.
#pragma once

#include <memory>

#include "richtext/document/format.h"

namespace rich_text {

enum class picture_kind : std::uint8_t { png, jpeg, bitmap, enhanced_metafile, metafile, other };
picture_kind kind_of_picture(std::string_view file);
constexpr bool is_metafile(picture_kind kind) {
    return kind == picture_kind::metafile || kind == picture_kind::enhanced_metafile;
}

// These make a whole file of bytes that lack the file header.
std::string file_of_bitmap(std::string_view bytes);
std::string file_of_metafile(std::string_view bytes, std::int32_t width, std::int32_t height);
std::string_view metafile_without_header(std::string_view file);

std::string png_of_picture(std::string_view file);  // empty when the file is no picture

// Takes the size from the file if none is given. Returns null when the file is no picture.
std::shared_ptr<const inset> inset_of_picture(std::string file, std::int32_t width = 0,
                                              std::int32_t height = 0);

}  // namespace rich_text
