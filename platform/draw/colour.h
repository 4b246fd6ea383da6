// Colours, and their two other forms: the numbers 0x00BBGGRR of scripts, and premultiplied ARGB pixels.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace draw {

struct colour {
    std::uint8_t red = 0, green = 0, blue = 0, alpha = 255;

    // Takes 0x00BBGGRR; the highest byte is ignored.
    static constexpr colour of_number(std::uint32_t number) {
        return {static_cast<std::uint8_t>(number), static_cast<std::uint8_t>(number >> 8),
                static_cast<std::uint8_t>(number >> 16)};
    }
    static constexpr colour of_rgb(std::uint32_t number) {  // 0xRRGGBB
        return {static_cast<std::uint8_t>(number >> 16), static_cast<std::uint8_t>(number >> 8),
                static_cast<std::uint8_t>(number)};
    }
    constexpr std::uint32_t number() const {
        return red | static_cast<std::uint32_t>(green) << 8 | static_cast<std::uint32_t>(blue) << 16;
    }

    constexpr std::uint32_t pixel() const {
        const auto part = [this](std::uint32_t value) { return (value * alpha + 127) / 255; };
        return static_cast<std::uint32_t>(alpha) << 24 | part(red) << 16 | part(green) << 8 | part(blue);
    }

    constexpr colour with_alpha(std::uint8_t value) const { return {red, green, blue, value}; }
    constexpr bool opaque() const { return alpha == 255; }
    constexpr bool clear() const { return alpha == 0; }
    // How light the colour looks, from 0 to 255.
    constexpr int brightness() const { return (red * 299 + green * 587 + blue * 114) / 1000; }

    friend constexpr bool operator==(const colour&, const colour&) = default;
};

inline constexpr colour black{0, 0, 0};
inline constexpr colour white{255, 255, 255};
inline constexpr colour transparent{0, 0, 0, 0};

// Mixes `share` percent of the second colour with the rest of the first.
constexpr colour mix(const colour& first, const colour& second, int share) {
    const auto part = [share](int a, int b) {
        return static_cast<std::uint8_t>((a * (100 - share) + b * share + 50) / 100);
    };
    return {part(first.red, second.red), part(first.green, second.green), part(first.blue, second.blue),
            part(first.alpha, second.alpha)};
}

// Colours as files and people write them: "#26272B".
std::optional<colour> read_colour(std::string_view text);
std::string write_colour(colour shown);

}  // namespace draw
