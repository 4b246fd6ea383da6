// Pictures of pixels: PNG, JPEG, BMP, GIF, TIFF, icons and pointers. An animated one holds all its frames, an
// icon all its sizes, of which the fitting one is drawn. One that is made of lines is drawn anew in each
// size.
//
// Threads may share a picture as long as nobody writes to its pixels.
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
    // A square one, which `draw` paints anew for each size, when somebody first wants that. In a longer area
    // it stands in the middle. Threads call it one by one.
    picture(int usual, std::function<void(painter&, int pixels)> draw);

    size area() const { return area_; }
    bool is_drawn() const { return drawing_ != nullptr; }  // anew for each size
    int frames() const { return static_cast<int>(frames_.size()); }
    int delay(int frame) const { return frames_[frame].delay; }  // milliseconds; 0: stays
    std::optional<point> hot_spot() const { return hot_spot_; }  // of a pointer

    // Row by row from the top, premultiplied ARGB.
    std::span<std::uint32_t> pixels(int frame = 0) {
        photograph_.reset();
        return own().frames_[frame].pixels;
    }
    std::span<const std::uint32_t> pixels(int frame = 0) const {
        return (drawing_ ? drawn(area_) : *this).frames_[frame].pixels;
    }
    colour at(point, int frame = 0) const;

    // The same picture drawn for this size, or the next larger one that there is, else the largest.
    const picture& for_size(size) const;
    std::span<const std::shared_ptr<const picture>> other_sizes() const { return sizes_; }

    // The JPEG file that it was read from, until somebody asks for its pixels to change them: documents take
    // that as it is. Null for others.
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
    picture& own();  // has pixels that may be changed: a drawn one shares its own with copies

    size area_;
    std::vector<frame> frames_;
    std::optional<point> hot_spot_;
    file photograph_;
    std::vector<std::shared_ptr<const picture>> sizes_;
    struct drawing;
    std::shared_ptr<drawing> drawing_;
};

// Drawn pictures are painted anew where this answers something else, such as other colours. It may be called
// on any thread.
void tell_drawn_apart(const void* (*by)());

// Null for what no decoder knows, and for damaged ones. Of an icon or a pointer with several sizes, `wanted`
// chooses the one that gives the area; {} the usual one of 32.
std::shared_ptr<picture> read_picture(std::span<const std::byte>, size wanted = {});
// As a PNG file, for the clipboard and other programs.
std::vector<std::byte> write_picture(const picture&, int frame = 0);

}  // namespace draw
