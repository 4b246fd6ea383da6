// Short films without sound, such as programs show while they work: AVI files with uncompressed pictures, or
// with run-length encoded ones of 8 bits.
//
// Pictures are decoded when they are shown, so a long clip takes no more memory than its file.
#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "draw/picture.h"

namespace draw {

class clip {
  public:
    // Returns null when the file is no such clip.
    static std::shared_ptr<clip> read(std::string file);

    size area() const { return shown_.area(); }
    int frames() const { return static_cast<int>(frames_.size()); }
    int delay() const { return delay_; }  // milliseconds
    // Returns the picture that is visible at this frame, counted from 0. It is valid until the next call.
    const picture& frame(int number);

  private:
    struct chunk {
        std::size_t begin = 0, length = 0;
    };
    struct format {
        int bits = 0;
        bool packed = false, from_top = false;
        std::vector<std::uint32_t> colours;
    };
    friend class clip_reader;

    explicit clip(size area) : shown_(area, {}) {}
    void show(std::span<const std::byte> data);
    void unpack(std::span<const std::byte> data);
    std::uint32_t pixel(std::span<const std::byte> row, int place) const;
    std::uint32_t* row_from_below(int row);

    std::string file_;
    std::vector<chunk> frames_;
    format format_;
    int delay_ = 0, at_ = -1;
    picture shown_;
};

}  // namespace draw
