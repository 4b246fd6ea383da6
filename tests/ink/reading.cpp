#include "ink/reading.h"

#include <gtest/gtest.h>

#include <fstream>
#include <future>
#include <sstream>

namespace {

using namespace ink;

// Letters as strokes, one on each line of the file: number, count of points with the one that tells the
// sides, and two letters for each point, counted from R. " R" lifts the pen.
class stroke_font {
  public:
    explicit stroke_font(const std::string& file) {
        std::ifstream from(file);
        for (std::string line; std::getline(from, line);)
            if (line.size() >= 10) letters_.push_back(line);
    }
    bool empty() const { return letters_.empty(); }

    void write(std::vector<stroke>& to, const std::string& text, int x, int y, double slant = 0) const {
        constexpr int size = 30;  // a capital has 21 of them: 6.3 mm
        const int begin = x;
        for (const char c : text) {
            const std::string& letter = letters_.at(static_cast<std::size_t>(c - ' '));
            const int left = letter[8] - 'R', right = letter[9] - 'R';
            std::vector<point> points;
            const auto lift = [&] {
                if (!points.empty()) to.emplace_back(std::exchange(points, {}), pen());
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

TEST(InkReading, PrintedLettersBecomeText) {
    const stroke_font font("/usr/share/hershey-fonts/futural.jhf");
    ASSERT_FALSE(font.empty()) << "install hershey-fonts-data";
    ASSERT_TRUE(can_read()) << "install tesseract-ocr-eng";
    const std::vector<std::string> lines{"Please send the boxes", "to the north gate, not",
                                         "before Monday morning", "The driver has a key",
                                         "Thanks for your help",  "Delivered"};
    std::vector<stroke> page;
    std::string all;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        font.write(page, lines[i], 1000, 1000 + static_cast<int>(i) * 1300, 0.02);
        all += (i ? "\n" : "") + lines[i];
    }
    std::promise<std::u16string> promise;
    read_later(page, [&promise](std::u16string text) { promise.set_value(std::move(text)); });
    const std::u16string read = promise.get_future().get();
    const std::string text(read.begin(), read.end());
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 5);
    std::istringstream wanted(all), found(text);
    int words = 0, right = 0;
    for (std::string a, b; wanted >> a && found >> b; ++words) right += a == b;
    EXPECT_GE(right * 10, 22 * 9) << text;
    EXPECT_EQ(read_text({}), u"");
}

}  // namespace
