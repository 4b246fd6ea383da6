// What a layout consists of, and how its papers lie, for the files that its functions stand in.
//
// Each band is a flow of its own. Its places are those of the sheet moved by `origin`, which for the body is
// another one on each page.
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
    page_setup paper;          // that of the document, in sound lengths
    mutable font_table fonts;  // finds them when they are first used
    std::array<flow, all_bands.size()> flows{flow(fonts), flow(fonts), flow(fonts), flow(fonts), flow(fonts)};
    papers pages;                         // of the body
    std::array<stretch, 2> rows_of_body;  // on the first paper and all others
    picture_shelf pictures;

    explicit state(const contents& given) : of(given) {}

    bool has_papers() const { return options.width <= 0; }
    flow& flow_of(band which) { return flows[static_cast<std::size_t>(which)]; }
    const flow& flow_of(band which) const { return flows[static_cast<std::size_t>(which)]; }

    void lay_out();
    void find_rows();
    void lay_out_body();  // on papers

    bool shows(band which, std::size_t page) const;
    // From the top of one paper to that of the next.
    std::int32_t paper_distance() const { return std::max(paper.height + options.between, 1); }
    std::int32_t paper_top(std::size_t page) const;
    stretch columns() const;  // between the margins, from left to right
    const stretch& rows(std::size_t page) const { return rows_of_body[page > 0]; }  // of the body on a paper
    draw::point origin(band which, std::size_t page) const;
    // The page that a line stands on; headers and footers stand on the wanted one.
    std::size_t page_of(band which, std::int32_t line_top, std::size_t wanted) const;

    // In a line, near to `x`.
    place place_in(band which, line_place line, std::int32_t x, std::size_t page,
                   draw::nearest wanted = draw::nearest::caret) const;

    // A part of a band's own flow.
    void paint(draw::painter& on, band which, const stretch& part, const page_numbers& on_page,
               const painted_look& look);
    void paint_paragraph(draw::painter& on, band which, std::size_t number, const stretch& part,
                         const page_numbers& on_page, const painted_look& look);
    // A part of the sheet.
    void paint_page(draw::painter& on, std::size_t page, const draw::rectangle& part,
                    const painted_look& look);
    void paint_body(draw::painter& on, std::size_t page, const draw::rectangle& part,
                    const painted_look& look);

    page_numbers numbers(std::size_t page) const;
    letter_places letters(band in, std::size_t paragraph, const page_numbers& on) const {
        const paragraph_pointer& text = of.of(in)[paragraph];
        return {*text, {flow_of(in)[paragraph].width, flow_of(in).room().height}, fonts, on, facts_of(text)};
    }
    // Each page asks for those of a text that goes over many.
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
