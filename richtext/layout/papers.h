// Divides the body into pages. Each shows a part of it, and perhaps the repeated heading of a table. Where a
// page ends depends only on where it begins, so after a change pages are computed only until one begins where
// an old one did.
#pragma once

#include <span>

#include "flow.h"

namespace rich_text {

struct body_page {
    stretch shown;
    stretch heading;  // of a table that began on an earlier page

    std::int32_t heading_height() const { return height_of(heading); }
    friend bool operator==(const body_page&, const body_page&) = default;
};

class papers {
  public:
    // The heights are those of the body; the first page's may differ.
    void part(const story& of, const flow& body, std::int32_t first_height, std::int32_t height);
    // Returns whether all pages begin and end as before.
    bool part_again(const story& of, const flow& body, const moved_text& after);

    std::size_t count() const { return pages_.size(); }
    const body_page& operator[](std::size_t page) const { return pages_[page]; }
    std::size_t page_at(std::int32_t y) const;  // `y` is a position in the body's flow

  private:
    stretch heading_at(const story& of, const flow& body, std::int32_t top) const;
    void add_page(const story& of, const flow& body, std::int32_t top);
    void move_here(std::span<const body_page> as_before, const moved_text& after);

    std::int32_t first_height_ = 0, height_ = 0;
    std::vector<body_page> pages_;
};

}  // namespace rich_text
