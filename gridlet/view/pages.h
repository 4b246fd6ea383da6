// The pages of a printed Gridlet, each with header and footer. Headers of groups stay with their first row,
// and are repeated where a group goes on. Footers and summary stay with the last row. Wide pages are scaled
// down.
#pragma once

#include "draw/printjob.h"
#include "layout.h"
#include "richtext.h"

namespace gridlet {

struct printed_pages {
    virtual ~printed_pages() = default;
    virtual std::int32_t count() = 0;
    // Pages count from 1. The painter's origin is the corner of the printed area.
    virtual void paint(draw::painter& on, std::int32_t page) = 0;
};
// Returns one letter for each row of a Gridlet that is a letter. Null for other Gridlets, and without the
// library of rich texts.
std::unique_ptr<rich_text::row_letters> letters_of(looks& of);
// Returns the pages of a Gridlet for a printed area of this size.
std::unique_ptr<printed_pages> pages_of(looks& of, draw::size room);

class pages final : public printed_pages {
  public:
    pages(looks& of, draw::size room);

    std::int32_t count() override { return static_cast<std::int32_t>(starts_.size()) - 1; }
    void paint(draw::painter& on, std::int32_t page) override;

  private:
    std::int64_t find_end(std::int64_t start) const;
    // The headers that are repeated on a page that begins here.
    std::vector<band_place> repeated(std::int64_t start) const;

    looks& of_;
    double scale_;
    draw::size room_;  // the page in pixels of the Gridlet, before it is scaled
    band_place header_, footer_;
    std::int64_t rows_room_;
    std::vector<std::int64_t> starts_;  // of pages in the strip, and the strip's end
};

// Sets paper and orientation as the definition says. The job counts in pixels.
void choose_paper(const definition& given, draw::print_settings& settings);
// The area of a page within the margins.
draw::rectangle room_of(const definition& given, const draw::print_job& job);

}  // namespace gridlet
