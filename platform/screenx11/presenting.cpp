// Sends pixels to the display, the next ones when it has taken the last, so that a slow display is never
// behind by more than one picture.
#include <fcntl.h>
#include <xcb/shm.h>

#include <algorithm>
#include <bit>

#include "screenx11/display.h"
#include "screenx11/toplevel.h"

namespace x11 {

namespace {

constexpr int piece = 256 * 1024;  // bytes in one request, at the most

// Converts pixels for a display with another arrangement of colours, with rows padded to 32 bits.
std::vector<std::uint8_t> arranged(const std::vector<std::uint32_t>& pixels, int width, int bits,
                                   const xcb_visualtype_t& visual) {
    const int bytes = bits / 8, stride = (width * bytes + 3) & ~3;
    std::vector<std::uint8_t> result(pixels.size() / static_cast<std::size_t>(width) * stride);
    const auto part = [](std::uint32_t value, std::uint32_t mask) {
        const int size = std::popcount(mask);
        const std::uint32_t scaled = size >= 8 ? value << (size - 8) : value >> (8 - size);
        return scaled << std::countr_zero(mask);
    };
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        const std::uint32_t one = pixels[i];
        const std::uint32_t value = part(one >> 16 & 0xFF, visual.red_mask) |
                                    part(one >> 8 & 0xFF, visual.green_mask) |
                                    part(one & 0xFF, visual.blue_mask);
        const std::size_t at = i / width * stride + i % width * bytes;
        for (int b = 0; b < bytes; ++b) result[at + b] = static_cast<std::uint8_t>(value >> 8 * b);
    }
    return result;
}

}  // namespace

void toplevel::present() {
    if (!shown_ || presenting_) return;
    const canvas::changes changes = canvas_->take_changes();
    if (changes.region.empty()) return;
    presenting_ = true;
    ground(changes.ground);
    if (changes.memory) return show_part(changes);
    for (const draw::rectangle& part : changes.region.parts()) send_part(part);
    // The display tells of this change when it has done all requests before it.
    connection_.set(number_, connection_.atoms().presented, XCB_ATOM_INTEGER, std::span<std::uint32_t>());
}

void toplevel::ground(std::uint32_t colour) {
    if (!connection_.plain_pixels() || std::exchange(ground_, colour) == colour) return;
    xcb_change_window_attributes(connection_, number_, XCB_CW_BACK_PIXEL, &colour);
}

void toplevel::presented() {
    presenting_ = false;
    in_use_.reset();
    present();
}

void toplevel::show_part(const canvas::changes& changes) {
    in_use_ = changes.memory;
    if (!in_use_->segment) {
        in_use_->segment = xcb_generate_id(connection_);
        // xcb closes the descriptor that it sends, so it gets a copy.
        xcb_shm_attach_fd(connection_, in_use_->segment, fcntl(in_use_->file, F_DUPFD_CLOEXEC, 0), 1);
    }
    const auto parts = changes.region.parts();
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const draw::rectangle& part = parts[i];
        const auto left = static_cast<std::int16_t>(part.left), top = static_cast<std::int16_t>(part.top);
        xcb_shm_put_image(connection_, number_, context_, static_cast<std::uint16_t>(changes.area.width),
                          static_cast<std::uint16_t>(changes.area.height), left, top,
                          static_cast<std::uint16_t>(part.width()), static_cast<std::uint16_t>(part.height()),
                          left, top, connection_.screen().root_depth, XCB_IMAGE_FORMAT_Z_PIXMAP,
                          i + 1 == parts.size(), in_use_->segment, 0);
    }
}

void toplevel::send_part(const draw::rectangle& part) {
    const int most =
        std::min<std::int64_t>(piece, xcb_get_maximum_request_length(connection_) * std::int64_t{4} - 64);
    const int rows = std::max(1, most / (part.width() * 4));
    for (int top = part.top; top < part.bottom; top += rows) {
        const draw::rectangle strip{part.left, top, part.right, std::min(top + rows, part.bottom)};
        const std::vector<std::uint32_t> pixels = canvas_->copy_of(strip);
        if (pixels.empty()) return;
        const auto put = [&](std::size_t size, const void* data) {
            xcb_put_image(connection_, XCB_IMAGE_FORMAT_Z_PIXMAP, number_, context_,
                          static_cast<std::uint16_t>(strip.width()),
                          static_cast<std::uint16_t>(strip.height()), static_cast<std::int16_t>(strip.left),
                          static_cast<std::int16_t>(strip.top), 0, connection_.screen().root_depth,
                          static_cast<std::uint32_t>(size), static_cast<const std::uint8_t*>(data));
        };
        if (connection_.plain_pixels()) {
            put(pixels.size() * 4, pixels.data());
        } else {
            const auto others =
                arranged(pixels, strip.width(), connection_.bits_per_pixel(), connection_.visual());
            put(others.size(), others.data());
        }
    }
}

}  // namespace x11
