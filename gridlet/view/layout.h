// Where everything of a Gridlet stands, and how it is painted, on a screen as on paper.
//
// A Gridlet consists of bands: those of its definition, or those that are made for its style. Header and
// footer without a group stand above and below the rows and stay there. Between them all others form one
// strip, from 0 on: a band for each row, the headers and footers of groups, and the summary. Bands are laid
// out only when they are asked for, so a strip may have millions of rows.
//
// Units are pixels, 96 to the inch, on paper too. Rows and columns count from 1. Computed fields may call
// functions of the application, also while a band is painted: the caller holds the Gridlet, and asks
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

// What looks different on a screen than on paper. The painter's origin is the corner of the band.
struct screen_look {
    // Below all that stands in the band.
    virtual void paint_ground(draw::painter& on, const band_place& band, draw::size area) = 0;
    // Whether it has drawn the element itself, as it does with headings and buttons. The text is what people
    // see.
    virtual bool paint_part(draw::painter& on, const band_place& band, const element_place& element,
                            std::u16string_view text) = 0;
    // What surrounds an item: of a field, or of the current one.
    virtual void paint_frame(draw::painter& on, const band_place& band, const element_place& element) = 0;
    virtual gui::theme::state state_of(const band_place& band) = 0;

  protected:
    ~screen_look() = default;
};

class layout {
  public:
    explicit layout(looks& of);
    ~layout();

    // The number changes whenever something may look different.
    std::uint64_t version();
    std::int32_t width();   // of the widest band
    std::int64_t height();  // of the strip
    // Gives columns room for all of their numbers, also where functions of the application compute them.
    // Without that, what was cut on a screen gets its room when the version is asked for next.
    void fit_numbers();
    bool has_cut() const;
    // A form shows one row at a time: each is at least as high as the room that there is.
    void set_room(std::int32_t height);
    // What is read from the right is turned around in a room, or in the widest band where that is wider.
    struct reading {
        bool from_right = false;
        std::int32_t room = 0;
    };
    reading read_as(reading how);  // gives the former one
    // Turns a place of the band into the one where people see it, and back.
    draw::rectangle turned(const draw::rectangle& place);
    std::int32_t turned(std::int32_t x) { return turned(draw::rectangle{x, 0, x, 0}).left; }
    // The height of rows, in place of that of their band. 0 hides them.
    void set_height(std::int32_t first, std::int32_t last, std::int32_t height);

    // The header or footer that stays. Its height is 0 when there is none.
    band_place fixed_band(band_kind kind);
    // The bands between these two places of the strip, from above.
    std::vector<band_place> bands(std::int64_t top, std::int64_t bottom);
    // The band of a row. Its height is 0 when the row is not there, or hidden in a closed group.
    band_place band_of(std::int32_t row);
    // The headers of the groups that a row is in, the highest first; without their places.
    std::vector<band_place> headers_above(std::int32_t row);
    // "detail", "header city": as definitions and scripts name it.
    std::u16string name_of(const band_place& band);

    std::optional<draw::colour> ground_of(const band_place& band);
    // In the order in which they are painted.
    std::vector<element_place> elements(const band_place& band);
    // The uppermost at a point of the band.
    std::optional<element_place> element_at(const band_place& band, draw::point at);

    // The band's corner is the painter's origin, and its ground as wide as that. Without a look as on paper.
    void paint(draw::painter& on, const band_place& band, std::int32_t width, screen_look* look = nullptr);

  private:
    struct state;

    std::unique_ptr<state> state_;
};

}  // namespace gridlet
