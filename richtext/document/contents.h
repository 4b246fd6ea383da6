// The contents of a document, as formats read and write them, and as printing keeps them. Copying is cheap.
#pragma once

#include <array>
#include <compare>

#include "paragraph.h"

namespace rich_text {

// The first page has its own header and footer if page_setup::first_differs.
enum class band : std::uint8_t { body, header, footer, first_header, first_footer };
inline constexpr std::array all_bands{band::body, band::header, band::footer, band::first_header,
                                      band::first_footer};

struct page_setup {
    static constexpr std::int32_t largest = 100 * units_per_inch;  // limit for paper and margins

    std::int32_t width = 59528, height = 84189;                         // A4
    std::int32_t left = 5669, right = 5669, top = 5669, bottom = 5669;  // margins: 20 mm
    std::int32_t header = 3543, footer = 3543;  // from the edges of the paper to the bands: 12.5 mm
    bool first_differs = false;
    // Whether a script or the user has chosen the size. Otherwise the usual printer's size is used, as soon
    // as pages are shown, counted or printed.
    bool has_size = false;

    friend bool operator==(const page_setup&, const page_setup&) = default;
};

struct contents {
    std::array<story, all_bands.size()> stories;  // none ends with a table
    page_setup page;

    // Each band gets one empty paragraph.
    explicit contents(const text_format& format = {});

    const story& of(band which) const { return stories[static_cast<std::size_t>(which)]; }
    story& of(band which) { return stories[static_cast<std::size_t>(which)]; }
    bool is_empty() const;  // true when all bands are empty
};

// A position between two units of a paragraph, or at its ends.
struct place {
    std::size_t paragraph = 0, unit = 0;

    friend auto operator<=>(const place&, const place&) = default;
};

struct range {
    place begin, end;

    bool is_empty() const { return begin == end; }
    friend bool operator==(const range&, const range&) = default;
};

// The selection in one band. `caret` is the end that moves; without text between the ends it is a caret.
struct selection {
    band in = band::body;
    place anchor, caret;

    bool is_caret() const { return anchor == caret; }
    rich_text::range range() const {
        return anchor < caret ? rich_text::range{anchor, caret} : rich_text::range{caret, anchor};
    }
    friend bool operator==(const selection&, const selection&) = default;
};

bool is_empty(const story& which);  // no text, fields or tables
place end_of(const story& which);
range all_of(const story& which);
place nearest(const story& in, place wanted);

}  // namespace rich_text
