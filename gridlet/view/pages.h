// A Gridlet on paper: its strip broken into pages, each with header and footer. Headers of groups stay with
// their first row, and come again where a group goes on; footers and the summary stay with the last row. What
// is too wide is made smaller.
#pragma once

#include "draw/printjob.h"
#include "layout.h"

namespace gridlet {

struct printed_pages {
    virtual ~printed_pages() = default;
    virtual std::int32_t count() = 0;
    // From 1. The corner of the room is the painter's origin.
    virtual void paint(draw::painter& on, std::int32_t page) = 0;
};
// The pages of a Gridlet, by its style: letters have their own kind.
std::unique_ptr<printed_pages> pages_of(looks& of, draw::size room);

class pages final : public printed_pages {
  public:
    pages(looks& of, draw::size room);

    std::int32_t count() override { return static_cast<std::int32_t>(starts_.size()) - 1; }
    void paint(draw::painter& on, std::int32_t page) override;

  private:
    std::int64_t find_end(std::int64_t start) const;
    // Headers of groups that go on at this place.
    std::vector<band_place> repeated(std::int64_t start) const;

    looks& of_;
    double scale_;
    draw::size room_;  // before it is made smaller
    band_place header_, footer_;
    std::int64_t rows_room_;
    std::vector<std::int64_t> starts_;  // in the strip, and where it ends
};

// What the definition says of its paper, for a job that counts in pixels.
void choose_paper(const definition& given, draw::print_settings& settings);
// The room on a page, within its margins.
draw::rectangle room_of(const definition& given, const draw::print_job& job);

}  // namespace gridlet
