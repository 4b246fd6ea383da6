/*
 * Takes options from the first three bytes and UTF-16 text from the rest, then breaks, measures,
 * draws and steps through that text with one font and picture shared by all runs.
 */
#include "../fonts.h"
#include "draw/painter.h"
#include "draw/text.h"

// Any text can be measured, broken into lines and drawn, and its lines hold all of it in order.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace draw;
    if (size < 4) return 0;
    static const auto font = find_font({.face = u"Tahoma", .pixels = 11});
    static picture sheet({100, 60});
    const auto bit = [&](int at) { return (data[0] >> at & 1) != 0; };
    // One byte holds four choices of three as digits in base 3: 50 in data[1] gives 2, 1, 2 and 1
    // for across, down, marks and too_long.
    const text_options options{.across = static_cast<align>(data[1] % 3),
                               .down = static_cast<level>(data[1] / 3 % 3),
                               .wrap = bit(0),
                               .single = bit(1),
                               .marks = static_cast<ampersands>(data[1] / 9 % 3),
                               .too_long = static_cast<shorten>(data[1] / 27 % 3),
                               .right_to_left = bit(2),
                               .tab = data[2]};
    // At most 200 units; an odd last byte is dropped.
    std::u16string text(std::min<std::size_t>(size - 3, 400) / 2, u' ');
    std::memcpy(text.data(), data + 3, text.size() * 2);

    std::size_t reached = 0;
    for (const text_line& line : break_lines(*font, text, options, data[0])) {
        // Lines may leave out up to two units between them, but never overlap.
        if (line.begin < reached || line.begin > reached + 2) std::abort();
        reached = line.begin + line.length;
    }
    if (reached != text.size()) std::abort();
    (void)measure(*font, text, options, data[0]);
    painter on(sheet);
    on.write({5, 5, 95, 55}, text, *font, black, options);
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t next = next_letter(text, at);
        // A step that stood still would loop for ever.
        if (next <= at || next > text.size()) std::abort();
        at = next;
    }
    (void)position_at(*font, text, data[2], options);
    (void)spans_of(*font, text, data[1], data[1] + data[2], options);
    return 0;
}
