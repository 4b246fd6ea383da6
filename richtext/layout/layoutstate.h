// The state of a layout, which several files implement.
//
// Each band is a flow of its own. `origin` moves positions in a flow to those on the sheet; for the body it
// is different on each page.
#pragma once

#include <array>

#include "layout.h"
#include "papers.h"
#include "pictures.h"
#include "pieces.h"

namespace rich_text {

constexpr bool is_header(band which) { return which == band::header || which == band::first_header; }

struct line_place {
    std::size_t paragraph = 0, line = 0;
};

struct layout::state {
    const contents& of;
    layout_options options;
    page_setup paper;          // the document's, with invalid lengths corrected
    mutable font_table fonts;  // mutable, since it loads fonts when they are first used
    std::array<flow, all_bands.size()> flows{flow(fonts), flow(fonts), flow(fonts), flow(fonts), flow(fonts)};
    papers pages;                         // the pages of the body
    std::array<stretch, 2> rows_of_body;  // the body's top and bottom, on the first page and on others
    picture_shelf pictures;

    explicit state(const contents& given) : of(given) {}

    bool has_papers() const { return options.width <= 0; }
    flow& flow_of(band which) { return flows[static_cast<std::size_t>(which)]; }
    const flow& flow_of(band which) const { return flows[static_cast<std::size_t>(which)]; }

    void lay_out();
    void find_rows();
    void lay_out_body();  // on pages

    bool shows(band which, std::size_t page) const;
    // The distance from the top of one page to that of the next.
    std::int32_t paper_distance() const { return std::max(paper.height + options.between, 1); }
    std::int32_t paper_top(std::size_t page) const;
    stretch columns() const;  // the left and right edge of the text
    const stretch& rows(std::size_t page) const { return rows_of_body[page > 0]; }
    draw::point origin(band which, std::size_t page) const;
    // Returns the page of a line; for headers and footers `wanted`.
    std::size_t page_of(band which, std::int32_t line_top, std::size_t wanted) const;

    // Returns the place in a line that is nearest to `x`.
    place place_in(band which, line_place line, std::int32_t x, std::size_t page,
                   draw::nearest wanted = draw::nearest::caret) const;

    // Paints a part of a band's flow.
    void paint(draw::painter& on, band which, const stretch& part, const page_numbers& on_page,
               const painted_look& look);
    void paint_paragraph(draw::painter& on, band which, std::size_t number, const stretch& part,
                         const page_numbers& on_page, const painted_look& look);
    // Paints a part of the sheet.
    void paint_page(draw::painter& on, std::size_t page, const draw::rectangle& part,
                    const painted_look& look);
    void paint_body(draw::painter& on, std::size_t page, const draw::rectangle& part,
                    const painted_look& look);

    page_numbers numbers(std::size_t page) const;
    letter_places letters(band in, std::size_t paragraph, const page_numbers& on) const {
        const paragraph_pointer& text = of.of(in)[paragraph];
        return {*text, {flow_of(in)[paragraph].width, flow_of(in).room().height}, fonts, on, facts_of(text)};
    }
    // Caches the facts of a long text, since each page that it covers needs them.
    std::shared_ptr<const text_facts> facts_of(const paragraph_pointer& text) const {
        constexpr std::size_t long_text = 10'000;
        if (text->text.size() < long_text) return std::make_shared<text_facts>(*text);
        if (known_text != text) known_facts = std::make_shared<text_facts>(*text), known_text = text;
        return known_facts;
    }
    mutable paragraph_pointer known_text;
    mutable std::shared_ptr<const text_facts> known_facts;
};

}  // namespace rich_text
