// Where everything in a Gridlet stands, and how it is painted, on screens and on paper.
//
// A Gridlet consists of bands: those of its definition, or those that are made for its style. Header and
// footer without a group stay above and below the rows. All other bands form one strip between them, which
// begins at 0: a band for each row, headers and footers of groups, and the summary. Bands are laid out only
// when they are asked for, so a strip may have millions of rows.
//
// Units are pixels, 96 to the inch, on paper too. Rows and columns count from 1. Painting a band may run
// functions of the application, for computed fields: the caller keeps the Gridlet in memory, and checks
// afterwards whether it has ended.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "arrangement.h"
#include "draw/painter.h"
#include "gui/theme/theme.h"

namespace gridlet {

class looks;

// What is painted in another way on a screen than on paper. The painter's origin is the corner of the band.
struct screen_look {
    // Paints the background of the band.
    virtual void paint_ground(draw::painter& on, const band_place& band, draw::size area) = 0;
    // Paints headings and buttons, and returns false for other elements. The text is what people see.
    virtual bool paint_part(draw::painter& on, const band_place& band, const element_place& element,
                            std::u16string_view text) = 0;
    // Paints the frame around a field, or around the current item.
    virtual void paint_frame(draw::painter& on, const band_place& band, const element_place& element) = 0;
    virtual gui::theme::state state_of(const band_place& band) = 0;

  protected:
    ~screen_look() = default;
};

class layout {
  public:
    explicit layout(looks& of);
    ~layout();

    // A number that changes whenever something may look different. Widens columns first if has_cut().
    std::uint64_t version();
    std::int32_t width();   // of the widest band
    std::int64_t height();  // of the strip
    // Makes columns wide enough for all their numbers, and may run functions of the application for that.
    void fit_numbers();
    // Whether a painted number did not fit its column, which the next call of version() widens.
    bool has_cut() const;
    // The height of the window. In a form each row is at least as high, so that one row shows at a time.
    void set_room(std::int32_t height);
    // How bands are placed: for languages that are read from the right, mirrored within `room` or the widest
    // band.
    struct reading {
        bool from_right = false;
        std::int32_t room = 0;
    };
    reading read_as(reading how);  // returns the former setting
    // Mirrors a place in a band when the Gridlet is read from the right. The same call converts it back.
    draw::rectangle turned(const draw::rectangle& place);
    std::int32_t turned(std::int32_t x) { return turned(draw::rectangle{x, 0, x, 0}).left; }
    // Gives rows their own height; 0 hides them.
    void set_height(std::int32_t first, std::int32_t last, std::int32_t height);

    // The header or footer that does not scroll. Its height is 0 when there is none.
    band_place fixed_band(band_kind kind);
    // The bands between two places of the strip, from top to bottom.
    std::vector<band_place> bands(std::int64_t top, std::int64_t bottom);
    // The band of a row. Its height is 0 when the row is not there, or hidden in a closed group.
    band_place band_of(std::int32_t row);
    // The headers of the groups that a row is in, the highest level first. They have no places.
    std::vector<band_place> headers_above(std::int32_t row);
    // The name of the band in definitions and scripts, such as "detail" or "header city".
    std::u16string name_of(const band_place& band);

    std::optional<draw::colour> ground_of(const band_place& band);
    // The elements of a band, in the order in which they are painted.
    std::vector<element_place> elements(const band_place& band);
    // The topmost element at a point of the band.
    std::optional<element_place> element_at(const band_place& band, draw::point at);

    // Paints a band at the painter's origin, with a background of this width. Without `look` as on paper.
    void paint(draw::painter& on, const band_place& band, std::int32_t width, screen_look* look = nullptr);

  private:
    struct state;

    std::unique_ptr<state> state_;
};

}  // namespace gridlet
