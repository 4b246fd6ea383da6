/*
 * Reads handwriting line by line with Tesseract, which is loaded when it is first needed. Strokes
 * are parted into lines, each line is redrawn like print and passed to the library, and lines
 * without a result are tried as plain bars and rings. A single Tesseract object serves the whole
 * program, so it must be used under the lock of one_reader(). What can't be read goes back to the
 * caller as strokes.
 */
#include "ink/reading.h"

#include <tesseract/capi.h>
#include <unicode/uloc.h>

#include <algorithm>
#include <cmath>
#include <mutex>
#include <thread>

#include "draw/painter.h"
#include "ink/lines.h"
#include "shr/icu.h"
#include "win/latelibrary.h"
#include "win/utf8.h"

namespace ink {

namespace {

const win::late_library& tesseract_library() {
    static const win::late_library library("libtesseract.so.5");
    return library;
}
#define TESSERACT(name) LATE_FUNCTION(tesseract_library(), TessBaseAPI##name)

std::mutex& one_reader() {
    // Made with `new` and not deleted, because detached threads may still wait for it while the
    // program ends.
    static std::mutex& lock = *new std::mutex;
    return lock;
}

// Tries the user's language, then English. With "deu" not installed, "eng" is next; if "eng" was
// the user's language and failed, it isn't tried twice; without a known language, English comes
// first.
TessBaseAPI* open_reader() {
    static const auto make = TESSERACT(Create);
    static const auto start = TESSERACT(Init3);
    static const auto drop = TESSERACT(Delete);
    static const auto set = TESSERACT(SetVariable);
    static const auto language = ICU_FUNCTION(uloc_getISO3Language);
    if (!make || !start || !drop || !set) return nullptr;
    TessBaseAPI* const reader = make();
    const std::string users = language ? language(nullptr) : "";
    if ((users.empty() || start(reader, nullptr, users.c_str()) != 0) &&
        (users == "eng" || start(reader, nullptr, "eng") != 0)) {
        drop(reader);
        return nullptr;
    }
    set(reader, "debug_file", "/dev/null");  // Tesseract reports small problems there
    return reader;
}

// Returns null without the library or its data. The caller holds the lock.
TessBaseAPI* reader() {
    // Opened once, and a failure is kept, too: a language installed later is found after a
    // restart.
    static TessBaseAPI* const opened = open_reader();
    // Keeps the lock from the end of main() on, when the library's own objects are destroyed.
    static const struct end_of_program {
        // Waits for a reading in progress, and doesn't unlock, so no thread can enter the library
        // afterwards. As `end` is made after `opened`, it is destroyed before anything that
        // loading the library has set up.
        ~end_of_program() { one_reader().lock(); }
    } end;
    return opened;
}

struct grey_picture {
    int width = 0, height = 0;
    std::vector<unsigned char> pixels;
};

// Draws the line as letters are printed: capitals of 50 pixels, strokes 4 pixels wide.
grey_picture picture_of(const written_line& line) {
    constexpr int capital = 50, pen_width = 4, margin = 20, smallest = 100;  // the last one is 1 mm
    constexpr double widest = 8000, highest = 400;
    // A single word is measured by its whole area, since its few strokes tell little about
    // capitals. The lower limit keeps a dot from being blown up to the size of a letter.
    const int height = std::max(line.one_word ? line.area.height() : line.height, smallest);
    const double scale =
        std::min({double(capital) / height, widest / line.area.width(), highest / line.area.height()});
    const auto side = [scale](int length) { return static_cast<int>(length * scale) + 2 * margin; };
    draw::picture sheet({side(line.area.width()), side(line.area.height())}, draw::white);
    {
        draw::painter on(sheet);
        std::vector<draw::fine_point> path;
        for (const stroke* const each : line.strokes) {
            path.clear();
            for (const point at : each->points())
                path.push_back(
                    {(at.x - line.area.left) * scale + margin, (at.y - line.area.top) * scale + margin});
            // A path needs two points, so a dot is drawn from its point to itself.
            if (path.size() == 1) path.push_back(path.front());
            on.path(path, {draw::black, pen_width, draw::line_style::solid, true});
        }
    }
    grey_picture grey{sheet.area().width, sheet.area().height, {}};
    // Black on white has equal colour parts, so the lowest byte of a pixel is its grey.
    for (const std::uint32_t pixel : sheet.pixels()) grey.pixels.push_back(static_cast<unsigned char>(pixel));
    return grey;
}

// Turns off the library's own threads: they wait for each other by spinning, for seconds on a busy machine.
void stay_on_this_thread() {
    // This function belongs to OpenMP and is missing when the library was built without it. With 0
    // active levels, a parallel region runs on the thread that meets it.
    static const auto limit =
        reinterpret_cast<void (*)(int)>(tesseract_library().find("omp_set_max_active_levels"));
    if (limit) limit(0);
}

std::u16string read_line(TessBaseAPI* with, const written_line& line) {
    static const auto set_mode = TESSERACT(SetPageSegMode);
    static const auto set_picture = TESSERACT(SetImage);
    static const auto set_resolution = TESSERACT(SetSourceResolution);
    static const auto read = TESSERACT(GetUTF8Text);
    static const auto drop = LATE_FUNCTION(tesseract_library(), TessDeleteText);
    const grey_picture picture = picture_of(line);
    set_mode(with, line.one_word ? tesseract::PSM_SINGLE_WORD : tesseract::PSM_SINGLE_LINE);
    // One byte for each pixel, and `width` bytes for each row.
    set_picture(with, picture.pixels.data(), picture.width, picture.height, 1, picture.width);
    // Tesseract expects the resolution after the picture it belongs to.
    set_resolution(with, 300);
    char* const bytes = read(with);
    if (!bytes) return {};
    // Converted before the library's buffer is released. The text ends with line breaks, which the
    // next loop takes off.
    std::u16string text = win::from_utf8(bytes);
    drop(bytes);
    while (!text.empty() && text.back() <= u' ') text.pop_back();
    return text;
}

// Returns how far a point is from the centre: 1 on the ellipse that fits the area.
double distance(const draw::rectangle& area, point at) {
    // The centre gives 0 and the middle of an edge 1. A corner gives about 1.41.
    return std::hypot((2.0 * at.x - area.left - area.right) / std::max(area.width(), 1),
                      (2.0 * at.y - area.top - area.bottom) / std::max(area.height(), 1));
}

enum class shape : std::uint8_t { other, bar, ring };
shape shape_of(const stroke& which) {
    const std::span<const point> all = which.points();
    draw::rectangle area;
    double length = 0;
    for (std::size_t i = 0; i < all.size(); ++i) {
        area = area | draw::rectangle{all[i].x, all[i].y, all[i].x + 1, all[i].y + 1};
        if (i) length += std::hypot(all[i].x - all[i - 1].x, all[i].y - all[i - 1].y);
    }
    const int height = area.height();
    // A bar is more than three times as high as wide, and drawn without detours: at a height of
    // 300 it is less than 100 wide and its path shorter than 360. A narrow zigzag is longer and
    // fails.
    if (area.width() * 3 < height) return length < height * 1.2 ? shape::bar : shape::other;
    const double gap = std::hypot(all.front().x - all.back().x, all.front().y - all.back().y);
    // All points must lie near the ellipse. The corners of a rectangle, at about 1.41, are just
    // too far out.
    const bool is_round = std::ranges::all_of(all, [&](point at) {
        return std::abs(distance(area, at) - 1) < 0.4;  // a slightly angular ring counts, too
    });
    // A circle's path is about 3.14 times its height, so 2 leaves room for flat or open ones. The
    // ends must be closer than a third of the height, which rules out arcs.
    return is_round && length > height * 2 && gap * 3 < height ? shape::ring : shape::other;
}

// Reads lines that consist of bars and rings, which Tesseract doesn't take for letters. Returns nothing
// unless `letters` has a fitting letter for each.
std::u16string read_shapes(const written_line& line, const std::string& letters) {
    std::u16string text;
    for (const stroke* const each : line.strokes) {
        const shape its = shape_of(*each);
        // Picks the letter that comes first in `letters`: for digits, a bar is '1' and a ring '0'.
        // An empty set finds nothing, so a single other stroke, or no `letters`, gives up the
        // whole line.
        const std::size_t found = letters.find_first_of(its == shape::bar    ? "1Il"
                                                        : its == shape::ring ? "0Oo"
                                                                             : "");
        if (found == letters.npos) return {};
        text += static_cast<char16_t>(letters[found]);
    }
    return text;
}

}  // namespace

bool can_read() {
    // The first call loads the library and its data, so it can take a while.
    const std::lock_guard alone(one_reader());
    return reader() != nullptr;
}

// The reader keeps its settings between calls, so the permitted letters are set each time; an
// empty text lifts the limit of an earlier call.
reading read_text(std::span<const stroke> strokes, const std::string& letters) {
    static const auto set = TESSERACT(SetVariable);
    const std::lock_guard alone(one_reader());
    TessBaseAPI* const with = reader();
    // Without Tesseract all strokes come back as unread.
    if (!with) return {{}, {strokes.begin(), strokes.end()}};
    reading all;
    stay_on_this_thread();
    set(with, "tessedit_char_whitelist", letters.c_str());
    for (const written_line& line : part_into_lines(strokes)) {
        std::u16string text = read_line(with, line);
        if (text.empty()) text = read_shapes(line, letters);
        if (text.empty())
            for (const stroke* const each : line.strokes) all.unread.push_back(*each);
        else
            all.text.append(all.text.empty() ? u"" : u"\n") += text;
    }
    return all;
}

// The strokes and letters are moved into the thread, so the caller needn't keep them. `take` runs
// after the lock is released and may read again, but whatever it refers to must live until then,
// since nobody waits for the detached thread.
void read_later(std::vector<stroke> strokes, std::string letters, std::function<void(reading)> take) {
    std::thread([strokes = std::move(strokes), letters = std::move(letters), take = std::move(take)] {
        take(read_text(strokes, letters));
    }).detach();
}

}  // namespace ink
