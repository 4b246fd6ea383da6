// Drawings are texts of parts with a `;` between them. A part begins with the colours of its line and of its
// area, then come shapes on a grid of 16 by 16 units. A line is one unit wide, so it is sharp between two
// halves:
//
//     "iw 3.5,1.5 12.5,1.5 12.5,14.5 3.5,14.5 z; a- 6,5.5 10,5.5"      a sheet with a line of text
//
//     X,Y ...                  a line through these places; `z` closes it, and `m` begins another one
//     o X,Y RADIUS             a circle
//     o X,Y RADIUS FROM TO     a part of one, in degrees clockwise from the right, as a piece of the line
//     r X,Y WIDTH,HEIGHT       a box with round corners
//     e X,Y RADIUS,RADIUS [FROM TO]   as `o`, with a radius across and one down
#include "gui/drawings.h"

#include <cctype>
#include <charconv>
#include <cmath>
#include <numbers>
#include <string>
#include <vector>

#include "draw/painter.h"
#include "gui/theme/theme.h"

namespace gui {

namespace {

constexpr int grid = 16;
constexpr float fine = 100;  // units of the painter for one of the grid, since it takes whole numbers

struct row {
    std::string_view words, drawing;
};
constexpr row rows[] = {
#define OV_DRAWING(words, drawing) {words, drawing},
#include "../../../resources/drawings.def"
#undef OV_DRAWING
};

draw::colour colour_of(char letter) {
    const theme::palette& colours = theme::colours();
    switch (letter) {
        case 'i': return colours.picture_line;
        case 'a': return colours.accent;
        case 'l': return draw::mix(colours.window, colours.accent, 25);
        case 'w': return colours.window;
        case 'g': return colours.shadow;
        case 'r': return colours.close;
        case 'y': return colours.warning;
        case 'd': return colours.done;
        default: return draw::transparent;
    }
}

// Reads the parts of a drawing one after the other, and paints each.
class drawing_painter {
  public:
    drawing_painter(draw::painter& on, std::string_view text) : on_(on), left_(text) {}

    void paint() {
        while (skip_blanks()) {
            line_ = draw::pen(colour_of(take()), fine, draw::line_style::solid, true);
            area_ = colour_of(take());
            while (skip_blanks() && left_.front() != ';') take_shape();
            finish(false);
            if (!left_.empty()) take();
        }
    }

  private:
    struct place {
        float x, y;
    };

    bool skip_blanks() {
        while (!left_.empty() && left_.front() == ' ') left_.remove_prefix(1);
        return !left_.empty();
    }
    char take() {
        const char letter = left_.front();
        left_.remove_prefix(1);
        return letter;
    }
    bool is_at_number() {
        return skip_blanks() && !std::isalpha(static_cast<unsigned char>(left_.front())) &&
               left_.front() != ';';
    }
    float number() {
        float value = 0;
        skip_blanks();
        const char* const end = std::from_chars(left_.data(), left_.data() + left_.size(), value).ptr;
        left_.remove_prefix(static_cast<std::size_t>(end - left_.data()));
        return value;
    }
    place pair() {
        const float x = number();
        if (!left_.empty() && left_.front() == ',') left_.remove_prefix(1);
        return {x, number()};
    }

    void take_shape() {
        if (is_at_number()) return add(pair());
        switch (take()) {
            case 'z': return finish(true);
            case 'm': return finish(false);
            case 'o': {
                const place middle = pair();
                const float radius = number();
                return arc(middle, {radius, radius});
            }
            case 'e': {
                const place middle = pair();
                return arc(middle, pair());
            }
            default: {
                const place corner = pair();
                return box(corner, pair());
            }
        }
    }

    void add(place at) {
        points_.push_back(
            {static_cast<int>(std::lround(at.x * fine)), static_cast<int>(std::lround(at.y * fine))});
    }

    void arc(place middle, place radius) {
        if (!is_at_number()) {
            turn(middle, radius, 0, 360);
            return finish(true);
        }
        const float from = number();
        turn(middle, radius, from, number());
    }
    void turn(place middle, place radius, float from, float to) {
        constexpr float step = 7.5;
        const int steps = std::max(1, static_cast<int>(std::abs(to - from) / step));
        for (int i = 0; i <= steps; ++i) {
            const float angle = (from + (to - from) * static_cast<float>(i) / static_cast<float>(steps)) *
                                std::numbers::pi_v<float> / 180;
            add({middle.x + radius.x * std::cos(angle), middle.y + radius.y * std::sin(angle)});
        }
    }
    void box(place corner, place area) {
        constexpr place round{1, 1};
        const float left = corner.x + 1, top = corner.y + 1, right = corner.x + area.x - 1,
                    bottom = corner.y + area.y - 1;
        turn({left, top}, round, 180, 270);
        turn({right, top}, round, 270, 360);
        turn({right, bottom}, round, 0, 90);
        turn({left, bottom}, round, 90, 180);
        finish(true);
    }

    void finish(bool closed) {
        if (closed) {
            on_.area(points_, line_, area_);
        } else {
            on_.area(points_, {}, area_);
            on_.lines(points_, line_);
        }
        points_.clear();
    }

    draw::painter& on_;
    std::string_view left_;
    draw::pen line_;
    draw::brush area_;
    std::vector<draw::point> points_;
};

std::shared_ptr<const draw::picture> make(std::function<void(draw::painter&)> paint) {
    return std::make_shared<draw::picture>(grid, [paint](draw::painter& on, int pixels) {
        const auto exact = on.turn(0);  // places are not put on whole pixels
        const auto whole = on.scale(pixels / (grid * fine), pixels / (grid * fine));
        paint(on);
    });
}

bool has_word(std::string_view words, std::string_view wanted) {
    while (!words.empty()) {
        const std::size_t end = std::min(words.find(' '), words.size());
        if (words.substr(0, end) == wanted) return true;
        words.remove_prefix(std::min(end + 1, words.size()));
    }
    return false;
}

}  // namespace

std::shared_ptr<const draw::picture> drawing_of(std::string_view word) {
    for (const row& each : rows)
        if (has_word(each.words, word))
            return make([&each](draw::painter& on) { drawing_painter(on, each.drawing).paint(); });
    return nullptr;
}

std::shared_ptr<const draw::picture> drawing_of(int number) {
    static constexpr std::string_view card = "il r .5,2.5 14,10",
                                      digits[] = {
                                          "i- 0,0 2,0 2,4 0,4 z",         "i- 0,0 1,0 1,4",
                                          "i- 0,0 2,0 2,2 0,2 0,4 2,4",   "i- 0,0 2,0 2,4 0,4 m 0,2 2,2",
                                          "i- 0,0 0,2 2,2 m 2,0 2,4",     "i- 2,0 0,0 0,2 2,2 2,4 0,4",
                                          "i- 2,0 0,0 0,4 2,4 2,2 0,2",   "i- 0,0 2,0 2,4",
                                          "i- 0,0 2,0 2,4 0,4 z 0,2 2,2", "i- 2,2 0,2 0,0 2,0 2,4 0,4"};
    return make([number](draw::painter& on) {
        constexpr int distance = 4;
        drawing_painter(on, card).paint();
        const std::string text = std::to_string(number);
        const float left = (grid - static_cast<float>(text.size()) * distance) / 2 + .5F;
        for (std::size_t i = 0; i < text.size(); ++i) {
            const auto corner =
                on.move_origin({static_cast<int>((left + static_cast<float>(i) * distance) * fine),
                                static_cast<int>(5.5F * fine)});
            drawing_painter(on, digits[text[i] - '0']).paint();
        }
    });
}

}  // namespace gui
