// The layout of a document: its lines and pages, and the position of each letter.
//
// All lengths are units of 7,200 to the inch, on every screen and on paper, so lines break alike everywhere.
// The caller scales the painter:
//
//     const auto units = painter.scale(96.0 / units_per_inch, 96.0 / units_per_inch);
//     layout.paint(painter, part, look);
//
// For a position outside of all lines, functions return the nearest place.
#pragma once

#include <memory>
#include <optional>

#include "../document/document.h"
#include "draw/contrast.h"
#include "draw/painter.h"

namespace rich_text {

struct layout_options {
    // The width of an endless sheet that shows one band. 0: pages with all bands, one below the other.
    std::int32_t width = 0;
    band shown = band::body;   // on the endless sheet
    std::int32_t between = 0;  // the gap between two pages

    friend bool operator==(const layout_options&, const layout_options&) = default;
};

struct painted_look {
    draw::colour text = draw::black;          // for letters without a colour
    draw::colour ground = draw::white;        // the background
    draw::colour fields = draw::transparent;  // the background of input fields
    const selection* selected = nullptr;
    draw::colour selected_text = draw::white, selected_ground{0, 120, 215};
    bool shows_blanks = false, shows_tabs = false, shows_ends = false;  // as visible signs
    bool frames_pictures = false;                                       // shows empty frames instead
    bool on_paper = false;  // keeps full resolution, and leaves out what only the screen shows

    // Adjusts a colour of the document so that it is readable on another background than white.
    draw::colour readable(draw::colour ink) const {
        return ground == draw::white ? ink : draw::readable_ink(ink, ground, text);
    }
};

class layout {
  public:
    // The layout refers to the contents. After each change of them, call the function for it below.
    explicit layout(const contents& of, const layout_options& options = {});
    ~layout();
    layout(const layout&) = delete;
    layout& operator=(const layout&) = delete;

    const layout_options& options() const;
    // Lays out everything anew. Call it when the options, the contents or the page setup were replaced.
    void lay_out(const layout_options& options);
    void lay_out() { lay_out(options()); }
    // Lays out a changed story. Returns the area to repaint.
    draw::rectangle lay_out_again(const change& after);

    // Lays out a header or footer whose text differs from page to page. The pages stay as they are.
    void lay_out_in_its_room(band which);

    draw::size area() const;  // of the sheet, or of all pages

    // An endless sheet counts as one page.
    std::size_t pages() const;
    draw::rectangle page(std::size_t number) const;  // the area of the paper
    std::size_t page_at(std::int32_t y) const;
    std::size_t page_of(place in_body) const;
    // Returns the area of a band on a page.
    draw::rectangle room_of(band which, std::size_t page) const;
    // Returns the band at a point, or the body.
    band band_at(draw::point at) const;

    // Lines are those shown, counted from 0 in their band. A paragraph's end belongs to its last line.
    std::size_t lines(band of) const;
    std::size_t line_of(band in, place where) const;
    // Returns the range from the line's first letter to the place that the key End leads to.
    range line(band in, std::size_t number) const;

    // `page` matters only for headers and footers, which are on each page.
    draw::rectangle caret(band in, place where, std::size_t page = 0) const;  // without width
    place place_at(band in, draw::point at, std::size_t page = 0,
                   draw::nearest wanted = draw::nearest::caret) const;
    // Returns the place nearest to `x` in the line above or below; nullopt when there is no such line.
    std::optional<place> place_beside_line(band in, place where, bool below, std::int32_t x) const;

    // Paints the text in this part, but not the paper.
    void paint(draw::painter& on, const draw::rectangle& part, const painted_look& look = {}) const;
    // Paints one page, with the paper's corner as origin.
    void paint_page(draw::painter& on, std::size_t page, const painted_look& look = {}) const;

  private:
    struct state;

    std::unique_ptr<state> state_;
};

}  // namespace rich_text
