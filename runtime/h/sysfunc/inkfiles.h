// Saves ink, or a picture of it, for scripts, from ink pictures and from Gridlets.
#pragma once

#include <optional>
#include <string>

#include "ink/files.h"
#include "sysfunc/arguments.h"
#include "win/replacement.h"

// The files that an ink picture was loaded from or saved to last.
struct ink_files {
    std::u16string ink, picture;
};

// Returns the choice that a script gives as a number, or `usual` when there is no such choice.
template <typename Choice>
Choice ink_choice(std::int32_t given, Choice last, Choice usual) {
    return given < 0 || given > static_cast<std::int32_t>(last) ? usual : static_cast<Choice>(given);
}

// Returns nothing when saving fails, and no bytes without ink.
inline std::optional<std::string> ink_bytes(std::span<const ink::stroke> strokes, std::int32_t format,
                                            std::int32_t compression) {
    std::string bytes = ink::save(strokes, ink_choice(format, ink::format::png_base64, ink::format::xml),
                                  ink_choice(compression, ink::compression::none, ink::compression::plain));
    if (bytes.empty() && !strokes.empty()) return {};
    return bytes;
}
inline std::optional<std::string> ink_picture_bytes(const ink::view& of, std::int32_t format) {
    std::string bytes =
        ink::save_picture(of, ink_choice(format, ink::picture_format::pdf, ink::picture_format::png));
    if (bytes.empty()) return {};
    return bytes;
}

inline bool save_into(std::u16string_view file, const std::optional<std::string>& bytes) {
    return bytes && win::save_file(file, *bytes);
}
// A failure leaves null in the variable.
inline bool save_into(const sysfunc::variable& target, const std::optional<std::string>& bytes) {
    if (target.type() != type_blob) return false;
    if (bytes)
        target.set_blob(std::as_bytes(std::span(*bytes)));
    else
        target.set_null();
    return bytes.has_value();
}
