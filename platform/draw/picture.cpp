#include "draw/picture.h"

#include <atomic>
#include <cassert>
#include <cstring>
#include <map>
#include <mutex>
#include <tuple>
#include <utility>

#include "draw/painterstate.h"

namespace draw {

picture::picture(size area, colour ground) : area_{std::max(area.width, 0), std::max(area.height, 0)} {
    frames_.push_back(
        {std::vector<std::uint32_t>(static_cast<std::size_t>(area_.width) * area_.height, ground.pixel())});
}

namespace {

std::atomic<const void* (*)()> told_apart_by = nullptr;

}  // namespace

void tell_drawn_apart(const void* (*by)()) { told_apart_by = by; }

// Keeps all sizes that it has drawn, since other threads may be painting them.
struct picture::drawing {
    // larger sizes are scaled from this one, without a visible difference
    static constexpr int largest = 256;
    std::function<void(painter&, int)> draw;
    std::mutex lock;
    std::map<std::tuple<const void*, int, int>, picture> sizes;

    const picture& of(size wanted) {
        if (const int longer = std::max(wanted.width, wanted.height); longer > largest) {
            const double part = static_cast<double>(largest) / longer;
            wanted = {static_cast<int>(wanted.width * part), static_cast<int>(wanted.height * part)};
        }
        wanted = {std::max(wanted.width, 1), std::max(wanted.height, 1)};
        const auto ask = told_apart_by.load();
        const std::lock_guard guard(lock);
        const auto [found, is_new] =
            sizes.try_emplace({ask ? ask() : nullptr, wanted.width, wanted.height}, wanted);
        if (is_new) {
            painter on(found->second);
            const int side = std::min(wanted.width, wanted.height);
            const auto middle = on.move_origin({(wanted.width - side) / 2, (wanted.height - side) / 2});
            draw(on, side);
        }
        return found->second;
    }
};

picture::picture(int usual, std::function<void(painter&, int)> draw)
    : area_{usual, usual}, frames_(1), drawing_(std::make_shared<drawing>()) {
    assert(usual <= drawing::largest);
    drawing_->draw = std::move(draw);
}

const picture& picture::drawn(size wanted) const { return drawing_->of(wanted); }

picture& picture::own() {
    if (drawing_) {
        frames_ = drawn(area_).frames_;
        drawing_.reset();
    }
    return *this;
}

colour picture::at(point place, int frame) const {
    if (!rectangle::at({}, area_).contains(place)) return transparent;
    const std::uint32_t pixel = pixels(frame)[static_cast<std::size_t>(place.y) * area_.width + place.x];
    const std::uint32_t alpha = pixel >> 24;
    if (alpha == 0) return transparent;
    const auto part = [&](int shift) {
        return static_cast<std::uint8_t>(
            std::min<std::uint32_t>(255, ((pixel >> shift & 255) * 255 + alpha / 2) / alpha));
    };
    return {part(16), part(8), part(0), static_cast<std::uint8_t>(alpha)};
}

const picture& picture::for_size(size wanted) const {
    if (drawing_) return drawn(wanted);
    const auto fits = [&](const picture& one) {
        return one.area_.width >= wanted.width && one.area_.height >= wanted.height;
    };
    const picture* best = this;
    for (const std::shared_ptr<const picture>& other : sizes_) {
        const bool larger = other->area_.width > best->area_.width;
        // Chooses the smallest that is large enough, otherwise the largest.
        if (fits(*best) ? !larger && fits(*other) : larger) best = other.get();
    }
    return *best;
}

void picture::add_frame(std::vector<std::uint32_t> pixels, int delay) {
    pixels.resize(frames_.front().pixels.size());
    frames_.push_back({std::move(pixels), delay});
}

void picture::add_size(std::shared_ptr<const picture> other) { sizes_.push_back(std::move(other)); }

std::vector<std::byte> write_picture(const picture& from, int frame) {
    std::vector<std::byte> file;
    const auto append = [](void* to, const unsigned char* bytes, unsigned length) {
        auto& all = *static_cast<std::vector<std::byte>*>(to);
        const auto* const first = reinterpret_cast<const std::byte*>(bytes);
        all.insert(all.end(), first, first + length);
        return CAIRO_STATUS_SUCCESS;
    };
    if (from.area().empty()) return file;
    cairo_surface_t* const pixels = surface_of(from.pixels(frame), from.area());
    if (CAIRO(surface_write_to_png_stream)(pixels, append, &file) != CAIRO_STATUS_SUCCESS) file.clear();
    CAIRO(surface_destroy)(pixels);
    return file;
}

}  // namespace draw
