// Writes texts as the strokes of a pen.
#pragma once

#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "ink/stroke.h"

namespace tests {

// Each line of the font's file is a letter: its number, the count of pairs, the pair of its left and right
// edge, and a pair for each point, all as offsets from 'R'. The pair " R" lifts the pen.
class stroke_font {
  public:
    stroke_font() {
        std::ifstream from("/usr/share/hershey-fonts/futural.jhf");
        for (std::string line; std::getline(from, line);)
            if (line.size() >= 10) letters_.push_back(line);
    }
    bool empty() const { return letters_.empty(); }

    void write(std::vector<ink::stroke>& to, const std::string& text, int x, int y, double slant = 0) const {
        constexpr int size = 30;  // a unit of the font in 0.01 mm: a capital is 21 units high, and so 6.3 mm
        const int begin = x;
        for (const char c : text) {
            const std::string& letter = letters_.at(static_cast<std::size_t>(c - ' '));
            const int left = letter[8] - 'R', right = letter[9] - 'R';
            std::vector<ink::point> points;
            const auto lift = [&] {
                if (!points.empty()) to.emplace_back(std::exchange(points, {}), ink::pen());
            };
            for (std::size_t i = 10; i + 1 < letter.size(); i += 2) {
                if (letter[i] == ' ') {
                    lift();
                    continue;
                }
                const int across = x + (letter[i] - 'R' - left) * size;
                points.push_back(
                    {across, y + (letter[i + 1] - 'R') * size + static_cast<int>((across - begin) * slant)});
            }
            lift();
            x += (right - left) * size;
        }
    }

  private:
    std::vector<std::string> letters_;
};

}  // namespace tests
