// Pictures of pixels: PNG, JPEG, BMP, GIF, TIFF, icons and mouse pointers. An animated one holds all its
// frames, an icon all its sizes, of which the fitting one is drawn. A picture may also be a function that
// draws it for each size.
//
// Threads may share a picture as long as none writes to its pixels.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "draw/colour.h"
#include "draw/geometry.h"

namespace draw {

class painter;

class picture {
  public:
    explicit picture(size area, colour ground = transparent);
    // Makes a square picture, which `draw` paints anew for each size when that is first needed. In a longer
    // area it stands in the middle. Only one thread at a time calls `draw`.
    picture(int usual, std::function<void(painter&, int pixels)> draw);

    size area() const { return area_; }
    bool is_drawn() const { return drawing_ != nullptr; }  // by a function, anew for each size
    int frames() const { return static_cast<int>(frames_.size()); }
    int delay(int frame) const { return frames_[frame].delay; }  // milliseconds; 0: this frame stays
    std::optional<point> hot_spot() const { return hot_spot_; }  // of a mouse pointer

    // The pixels row by row from the top, premultiplied ARGB.
    std::span<std::uint32_t> pixels(int frame = 0) {
        photograph_.reset();
        return own().frames_[frame].pixels;
    }
    std::span<const std::uint32_t> pixels(int frame = 0) const {
        return (drawing_ ? drawn(area_) : *this).frames_[frame].pixels;
    }
    colour at(point, int frame = 0) const;

    // Returns the picture drawn for this size; or the next larger one of an icon, or its largest.
    const picture& for_size(size) const;
    std::span<const std::shared_ptr<const picture>> other_sizes() const { return sizes_; }

    // The JPEG file that the picture was read from, which documents store unchanged; null for others, and
    // after the pixels could be changed.
    using file = std::shared_ptr<const std::vector<std::byte>>;
    const file& photograph() const { return photograph_; }
    void set_photograph(file read_from) { photograph_ = std::move(read_from); }

    void set_hot_spot(point place) { hot_spot_ = place; }
    void add_frame(std::vector<std::uint32_t> pixels, int delay);
    void set_delay(int frame, int delay) { frames_[frame].delay = delay; }
    void add_size(std::shared_ptr<const picture>);

  private:
    struct frame {
        std::vector<std::uint32_t> pixels;
        int delay = 0;
    };

    const picture& drawn(size) const;
    // Returns this with pixels that may be changed: copies of a picture with a function share their pixels.
    picture& own();

    size area_;
    std::vector<frame> frames_;
    std::optional<point> hot_spot_;
    file photograph_;
    std::vector<std::shared_ptr<const picture>> sizes_;
    struct drawing;
    std::shared_ptr<drawing> drawing_;
};

// Pictures with a function are painted anew when `by` returns something else than before, such as other
// colours. It may be called on any thread.
void tell_drawn_apart(const void* (*by)());

// Returns null for an unknown format or a damaged file. Of an icon or pointer with several sizes, the result
// is the smallest that is as wide as `wanted`, or as 32 pixels for {}, else the largest. It holds the others.
std::shared_ptr<picture> read_picture(std::span<const std::byte>, size wanted = {});
// Returns a PNG file, for the clipboard and other programs.
std::vector<std::byte> write_picture(const picture&, int frame = 0);

}  // namespace draw
