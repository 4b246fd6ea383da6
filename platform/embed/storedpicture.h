// The pictures of documents, which lie beside them, so that a form shows them without any other program.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "draw/picture.h"
#include "shr/compound.h"

namespace embed {

struct stored_picture {
    std::shared_ptr<const draw::picture> shown;
    std::int32_t width, height;  // on a page, in hundredths of a millimetre
    bool is_icon;                // else the document's content
};

// The folder in a control's storage that has its class and its picture. Null when the storage has no control.
inline constexpr std::u16string_view control_folder_name = u"OVOCXSTORAGE";
std::shared_ptr<shr::compound_member> control_folder(const shr::compound_member& storage);

// Replaces the storage's picture. False for one that is empty or too large.
[[nodiscard]] bool put_picture(shr::compound_member& storage, const stored_picture& picture);
// Whether there is a picture, readable or not.
bool has_picture(const shr::compound_member& storage);
// Nothing when there is none that can be read.
std::optional<stored_picture> picture_in(const shr::compound_member& storage);

// Makes a bitmap of 24 bits a pixel, with its header, on white paper.
std::string bitmap_of(const draw::picture& from);

// Makes a file of this media type, `image/png` or `image/bmp`. Nothing for others.
std::optional<std::string> picture_file(const draw::picture& from, std::string_view media_type);

// A picture as it is stored, a metafile of 16 bits.
struct metafile {
    std::string bytes;
    std::int32_t width, height;
    bool is_icon;
};
// Takes some time for a whole page. Nothing for a picture that is empty or too large.
std::optional<metafile> metafile_of(const stored_picture& picture);
void put_metafile(shr::compound_member& storage, const metafile& picture);
std::optional<metafile> metafile_in(const shr::compound_member& storage);

}  // namespace embed
