/*
 * Builds strokes from InkML in one pass over the XML. Settings gather in `now_` as elements begin;
 * when a named element ends, a copy goes to `known_`, where later references find it. Definitions,
 * contexts and groups put the outer settings on a stack. A trace works on its own copy, collects
 * its text, and becomes a stroke at its end. One damaged trace or a root other than `ink` makes
 * the whole result empty.
 */
#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>

#include "ink/inkml.h"
#include "ink/trace.h"
#include "shr/xmlreader.h"

namespace ink {

namespace {

using shr::xml::piece;

constexpr std::size_t most_channels = 32;

// Text after the number is ignored, so "5mm" gives 5. An empty text, a leading '+' or an infinite
// value gives `otherwise`.
double number_of(const std::string& text, double otherwise) {
    double number = 0;
    const auto end =
        std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
    return end.ec == std::errc() && std::isfinite(number) ? number : otherwise;
}

// Returns the length of a unit in 0.01 mm. Without a unit, values are in 0.01 mm.
double length_of_unit(std::string_view name) {
    // Inches are 2540, points and picas 1/72 and 1/6 of that. Unknown names count like a missing
    // unit.
    static const std::map<std::string_view, double> units{
        {"m", 100000},       {"cm", 1000},       {"mm", 100},      {"in", 2540},
        {"pt", 2540.0 / 72}, {"pc", 2540.0 / 6}, {"px", per_pixel}};
    const auto found = units.find(name);
    return found == units.end() ? 1 : found->second;
}

// Settings for the traces that follow, or that refer to them by name.
struct context {
    // Without a trace format, traces consist of X and Y in 0.01 mm.
    std::vector<channel> channels{{channel::x}, {channel::y}};
    pen with;
    double start = 0;
};

struct element {
    std::string name, id;
};

class document {
  public:
    explicit document(std::string_view bytes) : reader_(bytes) {}

    // Can be called once, as it moves the strokes out. `break` leaves the switch, and the loop
    // goes on.
    std::optional<std::vector<stroke>> read() {
        bool is_ink = false;
        for (;;) switch (reader_.next()) {
                case piece::mistake: return {};
                case piece::end: return is_ink ? std::optional(std::move(strokes_)) : std::nullopt;
                case piece::text:
                    // Added piece by piece, because the reader may deliver the text of a trace in
                    // several parts.
                    if (in_trace_) text_ += reader_.text();
                    break;
                case piece::element:
                    if (!is_ink && reader_.name() != "ink") return {};
                    is_ink = true;
                    begin(reader_.name());
                    break;
                case piece::element_end:
                    if (!end()) return {};
            }
    }

  private:
    std::string value(const char* name) const {
        const auto found = attributes_.find(name);
        return found == attributes_.end() ? std::string() : found->second;
    }
    const context* named(const char* attribute) const {
        const std::string name = value(attribute);
        // Turns "#pen" into "pen". Elements are known from their end on, so a reference to a later
        // one gives null and changes nothing.
        const auto found = name.empty() ? known_.end() : known_.find(name.substr(name[0] == '#'));
        return found == known_.end() ? nullptr : &found->second;
    }
    void apply_references(context& to) const {
        // The context comes first because it replaces everything; the more specific references
        // then override parts of it.
        if (const context* const all = named("contextRef")) to = *all;
        for (const char* const name : {"inkSourceRef", "traceFormatRef"})
            if (const context* const source = named(name)) to.channels = source->channels;
        if (const context* const brush = named("brushRef")) to.with = brush->with;
        if (const context* const time = named("timestampRef")) to.start = time->start;
    }
    bool opens_scope(const std::string& name) const {
        return name == "definitions" || name == "context" || name == "traceGroup";
    }

    // The order matters: the attributes are renewed before value() is used, and the outer settings
    // are saved before references change `now_`.
    void begin(const std::string& name) {
        attributes_.clear();
        for (auto& [attribute, text] : reader_.attributes()) attributes_[attribute] = std::move(text);
        if (opens_scope(name)) outer_.push_back(now_);
        if (opens_scope(name)) apply_references(now_);
        // The id is kept here because `attributes_` belongs to a later element by the time this
        // one ends.
        open_.push_back({name, value("id")});
        // The listed channels replace the default X and Y, and add_channel() appends them in the
        // order of the values in a trace.
        if (name == "traceFormat") now_.channels.clear();
        if (name == "brush") now_.with = {};
        if (name == "channel") add_channel();
        if (name == "channelProperty" && value("name") == "resolution") set_resolution();
        if (name == "brushProperty") set_pen(value("name"), value("value"));
        if (name == "timestamp") {
            // Stored at once, and not in end() like the other named settings.
            now_.start = number_of(value("time"), 0);
            known_[value("id")] = now_;
        }
        if (name == "trace") begin_trace();
    }

    // Returns false when the ink is damaged.
    bool end() {
        const auto [name, id] = std::move(open_.back());
        open_.pop_back();
        // At its end an element's children have been applied, so this copy is complete. Later
        // changes to `now_` don't affect it.
        if (name == "context" || name == "inkSource" || name == "traceFormat" || name == "brush")
            known_[id] = now_;
        // The settings of a context go on to apply after its end.
        if (opens_scope(name)) {
            // After definitions or a group the outer settings return, so a brush defined there
            // affects later traces through a reference. A context just drops the saved ones.
            if (name != "context") now_ = std::move(outer_.back());
            outer_.pop_back();
        }
        return name != "trace" || end_trace();
    }

    static auto kind_of(const std::string& name) {
        return name == "X"   ? channel::x
               : name == "Y" ? channel::y
               : name == "F" ? channel::pressure
                             : channel::other;
    }
    void add_channel() {
        // Further channels are ignored, which bounds the work for each trace.
        if (now_.channels.size() == most_channels) return;
        channel next{kind_of(value("name")), 1};
        if (next.of == channel::pressure) {
            const double most = number_of(value("max"), most_pressure);
            // Scales pressure to `most_pressure`: with a maximum of 1023, the value 1023 becomes
            // `most_pressure`. A maximum of 0 or less leaves the values as they are.
            next.factor = most > 0 ? most_pressure / most : 1;
        } else {
            next.factor = length_of_unit(value("units"));
        }
        now_.channels.push_back(next);
    }
    void set_resolution() {
        const double resolution = number_of(value("value"), 0);
        // "1/cm" gives "cm". Without a slash, find() returns npos, and npos + 1 is 0, so the whole
        // text is the unit.
        const std::string units = value("units"), unit = units.substr(units.find('/') + 1);
        const auto of = kind_of(value("channel"));
        // A missing resolution counts as 0 and is left out here, before the division.
        if (resolution <= 0 || (of != channel::x && of != channel::y)) return;
        // 600 values to "1/in" give 2540 / 600, about 4.23 hundredths of a millimetre each. This
        // changes channels that are already listed, so the property has to follow the trace
        // format.
        for (channel& each : now_.channels)
            if (each.of == of) each.factor = length_of_unit(unit) / resolution;
    }

    void set_pen(const std::string& name, const std::string& text) {
        pen& with = now_.with;
        const auto length = [&] {
            constexpr double widest = 100000;  // 1 m
            // A width of 0.1 with "cm" gives 100. The limits keep negative and huge numbers out of
            // the conversion to int.
            return static_cast<int>(
                std::lround(std::clamp(number_of(text, 0) * length_of_unit(value("units")), 0.0, widest)));
        };
        const bool yes = text == "1" || text == "true";
        if (name == "width") with.width = length();
        if (name == "height") with.height = length();
        if (name == "transparency")
            with.transparency = static_cast<std::uint8_t>(std::clamp(number_of(text, 0), 0.0, 255.0));
        if (name == "tip") with.tip = text == "rectangle" ? pen_tip::rectangular : pen_tip::round;
        if (name == "antiAliased") with.smooth = yes;
        if (name == "ignorePressure") with.ignores_pressure = yes;
        // An unreadable colour leaves the present one.
        if (name == "color") with.colour = draw::read_colour(text).value_or(with.colour);
    }

    void begin_trace() {
        // References of a trace change this copy and not `now_`, so the next trace isn't affected.
        trace_ = now_;
        apply_references(trace_);
        in_trace_ = true;
        text_.clear();
        // The upper limit keeps llround() within its range.
        const auto whole = [](double number) { return std::llround(std::clamp(number, 0.0, 1e15)); };
        // A start of 1000 and an offset of 250 give 1250. Without an offset the time is 0, even if
        // a timestamp applies.
        time_ =
            attributes_.contains("timeOffset") ? whole(trace_.start + number_of(value("timeOffset"), 0)) : 0;
        duration_ = static_cast<int>(std::min<long long>(whole(number_of(value("duration"), 0)), INT32_MAX));
        above_ = value("type") == "penUp";
    }
    bool end_trace() {
        in_trace_ = false;
        auto points = read_trace(text_, trace_.channels);
        // Empty traces and those with the pen lifted give no stroke, but their text is still
        // parsed, so damage in them is noticed.
        if (points && !points->empty() && !above_)
            strokes_.emplace_back(std::move(*points), trace_.with, time_, duration_);
        return points.has_value();
    }

    shr::xml::reader reader_;
    std::map<std::string, std::string, std::less<>> attributes_;  // of the present element
    context now_, trace_;
    std::vector<context> outer_;
    std::map<std::string, context> known_;
    std::vector<element> open_;
    bool in_trace_ = false, above_ = false;
    std::string text_;
    std::int64_t time_ = 0;
    int duration_ = 0;
    std::vector<stroke> strokes_;
};

}  // namespace

std::optional<std::vector<stroke>> read_inkml(std::string_view bytes) { return document(bytes).read(); }

}  // namespace ink
