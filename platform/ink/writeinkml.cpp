/*
 * Writes strokes as an InkML document in one pass. Each stroke looks up its pen among those met so
 * far; a new one adds a brush to `all`, where the definitions are still open, while the traces
 * collect in a string of their own that follows once these are closed. Points go out as plain
 * numbers or in a shorter form made of differences.
 */
#include <algorithm>
#include <array>
#include <cstdio>

#include "ink/inkml.h"

namespace ink {

namespace {

// A format for `print`, whose one value is the start time. The resolution of 1000 per cm makes a
// unit 0.01 mm, as in `point`, so positions are written unchanged. The order of the channels must
// match `values_of`.
constexpr const char* head =
    R"(<?xml version="1.0" encoding="UTF-8"?>
<ink xmlns="http://www.w3.org/2003/InkML">
<definitions>
<timestamp xml:id="start" time="%lld"/>
<context xml:id="sheet" timestampRef="#start">
<inkSource xml:id="pen">
<traceFormat>
<channel name="X" type="integer" units="cm"/>
<channel name="Y" type="integer" units="cm"/>
<channel name="F" type="integer" min="0" max="32767" units="dev"/>
</traceFormat>
<channelProperties>
<channelProperty channel="X" name="resolution" value="1000" units="1/cm"/>
<channelProperty channel="Y" name="resolution" value="1000" units="1/cm"/>
</channelProperties>
</inkSource>
</context>
)";

template <typename... Values>
void print(std::string& to, const char* form, Values... values) {
    // The text must be shorter than this, since snprintf returns the full length even when it cuts
    // the text off, and `append` goes by that length.
    std::array<char, 2048> line;
    const int length = std::snprintf(line.data(), line.size(), form, values...);
    to.append(line.data(), static_cast<std::size_t>(length));
}

void write_brush(std::string& to, const pen& with, std::size_t number) {
    const auto write = [&to](const char* name, const char* value) {
        print(to, "<brushProperty name=\"%s\" value=\"%s\"/>\n", name, value);
    };
    print(to, "<brush xml:id=\"pen%zu\">\n", number);
    // Lengths in 0.01 mm become cm without floating point: 53 gives 0.053.
    for (const auto& [name, side] : {std::pair("width", with.width), std::pair("height", with.height)})
        print(to, "<brushProperty name=\"%s\" value=\"%d.%03d\" units=\"cm\"/>\n", name, side / 1000,
              side % 1000);
    write("color", draw::write_colour(with.colour).c_str());
    write("transparency", std::to_string(with.transparency).c_str());
    write("tip", with.tip == pen_tip::round ? "ellipse" : "rectangle");
    if (!with.smooth) write("antiAliased", "0");
    if (with.ignores_pressure) write("ignorePressure", "1");
    to += "</brush>\n";
}

using values = std::array<int, 3>;
values values_of(point at) { return {at.x, at.y, at.pressure}; }

void write_plain(std::string& to, std::span<const point> points) {
    for (const point& at : points)
        print(to, &at == points.data() ? "%d %d %d" : ",%d %d %d", at.x, at.y, at.pressure);
}

// Writes the first point, the difference to the second one, then how this difference changes.
void write_small(std::string& to, std::span<const point> points) {
    constexpr std::array marks{"", "'", "\""};
    values last{}, way{};
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (i) to += ',';
        const values now = values_of(points[i]);
        for (std::size_t channel = 0; channel < now.size(); ++channel) {
            const int step = now[channel] - last[channel];
            const std::string value = std::to_string(i == 0   ? now[channel]
                                                     : i == 1 ? step
                                                              : step - way[channel]);
            // Marks and minus signs already separate numbers; just the others need a blank. From
            // the fourth point on, the mark of the third still holds: x = 100, 110, 125, 140
            // becomes 100, '10, "5 and 0.
            if (i == 1 || i == 2)
                to += marks[i];
            else if (channel && value[0] != '-')
                to += ' ';
            to += value;
            last[channel] = now[channel];
            way[channel] = i ? step : 0;
        }
    }
}

std::int64_t first_time(std::span<const stroke> strokes) {
    std::int64_t first = 0;
    // A time of 0 means unknown and must not win as the smallest; it is returned when no stroke
    // has a time.
    for (const stroke& each : strokes)
        if (each.time() && (!first || each.time() < first)) first = each.time();
    return first;
}

}  // namespace

std::string write_inkml(std::span<const stroke> strokes, bool small) {
    const std::int64_t start = first_time(strokes);
    std::vector<pen> pens;
    std::string all, traces;
    print(all, head, static_cast<long long>(start));
    for (const stroke& each : strokes) {
        // Searches from the end, since most strokes have the same pen as the one before.
        auto found = std::find(pens.rbegin(), pens.rend(), each.drawn_with());
        if (found == pens.rend()) {
            write_brush(all, each.drawn_with(), pens.size());
            pens.push_back(each.drawn_with());
            // The push_back may have moved the pens, so the old iterator is no longer valid.
            found = pens.rbegin();
        }
        // Turns the reverse position into the brush's number: with three pens and the last one
        // found, 3 - 1 = 2.
        print(traces, "<trace contextRef=\"#sheet\" brushRef=\"#pen%td\"", pens.rend() - found - 1);
        // The earliest stroke gets an offset of 0 and one of unknown time gets none, so the two
        // can be told apart.
        if (each.time()) print(traces, " timeOffset=\"%lld\"", static_cast<long long>(each.time() - start));
        if (each.duration()) print(traces, " duration=\"%d\"", each.duration());
        traces += '>';
        small ? write_small(traces, each.points()) : write_plain(traces, each.points());
        traces += "</trace>\n";
    }
    return all + "</definitions>\n" + traces + "</ink>\n";
}

}  // namespace ink
