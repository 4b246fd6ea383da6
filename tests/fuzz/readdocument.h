// Checks that a document that was read is consistent, and is written so that it is read as the same again.
#pragma once

#include <cstdlib>

#include "../richtext/stories.h"
#include "richtext/formats/formats.h"

inline void require(bool condition) {
    if (!condition) std::abort();
}

inline void check_document(const std::optional<rich_text::contents>& read) {
    if (!read) return;
    for (const rich_text::band each : rich_text::all_bands) require(tests::fault_of(read->of(each)).empty());
    const std::string written = rich_text::write_rtf(*read);
    const auto again = rich_text::read_rtf(written);
    require(again && rich_text::write_rtf(*again) == written);
    require(rich_text::read_html(rich_text::write_html(*read)).has_value());
}
