// Pictures as files, and as documents hold them: some without the beginning that tells a program what they
// are.
#pragma once

#include <memory>

#include "richtext/document/format.h"

namespace rich_text {

enum class picture_kind : std::uint8_t { png, jpeg, bitmap, enhanced_metafile, metafile, other };
picture_kind kind_of_picture(std::string_view file);
constexpr bool is_metafile(picture_kind kind) {
    return kind == picture_kind::metafile || kind == picture_kind::enhanced_metafile;
}

std::string file_of_bitmap(std::string_view bytes);  // which begin with its measures
std::string file_of_metafile(std::string_view bytes, std::int32_t width, std::int32_t height);
std::string_view metafile_without_header(std::string_view file);

std::string png_of_picture(std::string_view file);  // empty for what is none

// With the size that the file tells, if there is no other; null for what is no picture.
std::shared_ptr<const inset> inset_of_picture(std::string file, std::int32_t width = 0,
                                              std::int32_t height = 0);

}  // namespace rich_text
