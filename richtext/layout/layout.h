// A document as people see it: its lines, its papers, and where each letter stands.
//
// All lengths are units of 7,200 to the inch, on every screen and on paper, so lines break alike everywhere.
// The caller scales the painter:
//
//     const auto units = painter.scale(96.0 / units_per_inch, 96.0 / units_per_inch);
//     layout.paint(painter, part, look);
//
// Places that lie in no line give those that are nearest.
#pragma once

#include <memory>
#include <optional>

#include "../document/document.h"
#include "draw/contrast.h"
#include "draw/painter.h"

namespace rich_text {

struct layout_options {
    // Of an endless sheet with one band; 0 for papers with all of them, one below the other.
    std::int32_t width = 0;
    band shown = band::body;   // on the endless sheet
    std::int32_t between = 0;  // two papers

    friend bool operator==(const layout_options&, const layout_options&) = default;
};

struct painted_look {
    draw::colour text = draw::black;          // of letters without a colour of their own
    draw::colour ground = draw::white;        // as on paper
    draw::colour fields = draw::transparent;  // the ground of input fields
    const selection* selected = nullptr;
    draw::colour selected_text = draw::white, selected_ground{0, 120, 215};
    bool shows_blanks = false, shows_tabs = false, shows_ends = false;  // as signs
    bool frames_pictures = false;                                       // empty frames in their place
    bool on_paper = false;  // pictures keep all their pixels, and nothing is there for the screen alone

    // Colours of the document change on another ground until they can be read.
    draw::colour readable(draw::colour ink) const {
        return ground == draw::white ? ink : draw::readable_ink(ink, ground, text);
    }
};

class layout {
  public:
    // The contents may change as long as the layout is told; they must live as long.
    explicit layout(const contents& of, const layout_options& options = {});
    ~layout();
    layout(const layout&) = delete;
    layout& operator=(const layout&) = delete;

    const layout_options& options() const;
    // Everything anew: after other options, other contents or another page setup.
    void lay_out(const layout_options& options);
    void lay_out() { lay_out(options()); }
    // After the change of a story. Answers what looks other than before.
    draw::rectangle lay_out_again(const change& after);

    // Only the text of a header or footer. Its room stays as it is, so no page changes.
    void lay_out_in_its_room(band which);

    draw::size area() const;  // of the sheet, or of all papers

    // A sheet is one page.
    std::size_t pages() const;
    draw::rectangle page(std::size_t number) const;  // the whole paper
    std::size_t page_at(std::int32_t y) const;
    std::size_t page_of(place in_body) const;
    // Where a band stands on a page.
    draw::rectangle room_of(band which, std::size_t page) const;
    // The one at a point; the body where there is none.
    band band_at(draw::point at) const;

    // Lines as shown, counted from 0 through the band. A paragraph's end belongs to its last line.
    std::size_t lines(band of) const;
    std::size_t line_of(band in, place where) const;
    // From its first letter to where the key End goes.
    range line(band in, std::size_t number) const;

    // Headers and footers stand on each page, the body's letters on one alone: there `page` doesn't matter.
    draw::rectangle caret(band in, place where, std::size_t page = 0) const;  // without width
    place place_at(band in, draw::point at, std::size_t page = 0,
                   draw::nearest wanted = draw::nearest::caret) const;
    // In the line above or below, as near to `x` as possible; nothing when there is none.
    std::optional<place> place_above(band in, place where, std::int32_t x) const;
    std::optional<place> place_below(band in, place where, std::int32_t x) const;

    // What lies in the part. Papers themselves are not painted.
    void paint(draw::painter& on, const draw::rectangle& part, const painted_look& look = {}) const;
    // The same for one paper, with its corner as origin.
    void paint_page(draw::painter& on, std::size_t page, const painted_look& look = {}) const;

  private:
    struct state;

    std::unique_ptr<state> state_;
};

}  // namespace rich_text
