// Colours and sizes of the parts.
#include <algorithm>
#include <atomic>
#include <forward_list>
#include <mutex>

#include "draw/picture.h"
#include "gui/numbers.h"
#include "gui/programcolours.h"
#include "gui/theme/theme.h"

namespace gui::theme {

namespace {

constexpr palette light{
#define OV_COLOUR(name, rgb) .name = draw::colour::of_rgb(rgb),
#include "gui/theme/colours.def"
#undef OV_COLOUR
};

std::atomic<const palette*> of_program = &light;
thread_local const palette* chosen = nullptr;

// Painted pictures are kept for each palette, since they use its colours.
const void* colours_in_force() { return &colours(); }
[[maybe_unused]] const bool pictures_know = (draw::tell_drawn_apart(colours_in_force), true);

// The index is a COLOR_ number. Programs may ask for all of them, also for those without a name here.
constexpr draw::colour palette::*system_colours[]{
    &palette::track,          // scroll bar
    &palette::workspace,      // desktop
    &palette::face,           // active caption
    &palette::face,           // COLOR_INACTIVECAPTION
    &palette::window,         // menu
    &palette::window,         // COLOR_WINDOW
    &palette::dark_shadow,    // COLOR_WINDOWFRAME
    &palette::text,           // menu text
    &palette::text,           // COLOR_WINDOWTEXT
    &palette::text,           // caption text
    &palette::line,           // active border
    &palette::line,           // COLOR_INACTIVEBORDER
    &palette::workspace,      // COLOR_APPWORKSPACE
    &palette::accent,         // COLOR_HIGHLIGHT
    &palette::on_accent,      // COLOR_HIGHLIGHTTEXT
    &palette::face,           // COLOR_BTNFACE
    &palette::shadow,         // COLOR_BTNSHADOW
    &palette::disabled_text,  // COLOR_GRAYTEXT
    &palette::text,           // COLOR_BTNTEXT
    &palette::quiet_text,     // COLOR_INACTIVECAPTIONTEXT
    &palette::window,         // COLOR_BTNHIGHLIGHT
    &palette::dark_shadow,    // dark shadow
    &palette::light_line,     // light edge
    &palette::on_tip,         // text of tips
    &palette::tip,            // tips
    &palette::face,           // unused number
    &palette::accent,         // links
    &palette::face,           // second colour of the active caption
    &palette::face,           // second colour of inactive captions
    &palette::hot,            // menu item under the pointer
    &palette::face,           // menu bar
};
static_assert(system_colours[COLOR_BTNHIGHLIGHT] == &palette::window);

std::shared_ptr<const draw::font> font_of_weight(int weight) {
    return draw::find_font({.face = {}, .pixels = 12, .weight = weight});
}

}  // namespace

const palette& colours() { return chosen ? *chosen : program_colours(); }
const palette& built_in_colours() { return light; }
const palette& program_colours() { return *of_program.load(std::memory_order_relaxed); }
void set_program_colours(const palette& kept) { of_program = &kept; }

const palette& keep(const palette& given) {
    static std::mutex lock;
    static std::forward_list<palette> all{light};
    if (given == light) return light;
    const std::scoped_lock guard(lock);
    const auto found = std::ranges::find(all, given);
    return found == all.end() ? all.emplace_front(given) : *found;
}

with_colours::with_colours(const palette* wanted) : before_(chosen) {
    if (wanted) chosen = wanted;
}
with_colours::~with_colours() { chosen = before_; }

draw::colour system_colour(int number) {
    return number >= 0 && number < static_cast<int>(std::size(system_colours))
               ? colours().*system_colours[number]
               : draw::black;
}

draw::colour colour_of_program(std::uint32_t number) {
    constexpr struct {
        std::uint32_t flag;
        int system_colour;
    } flags[] = {{window_colour, COLOR_WINDOW},
                 {window_text_colour, COLOR_WINDOWTEXT},
                 {workspace_colour, COLOR_APPWORKSPACE},
                 {button_face_colour, COLOR_BTNFACE}};
    for (const auto& each : flags)
        if (number & each.flag) return system_colour(each.system_colour);
    if (!(number & numbered_colour)) return draw::colour::of_number(number);
    // Colours by convention, such as those of visited and other links.
    constexpr std::uint32_t first_other = 128, others[] = {0xFF0000, 0x0000FF, 0x800080, 0x800080};
    const std::uint32_t index = number & colour_below_flags;
    if (index < first_other) return system_colour(static_cast<int>(index));
    return index - first_other < std::size(others) ? draw::colour::of_number(others[index - first_other])
                                                   : draw::white;
}

const std::shared_ptr<const draw::font>& usual_font() {
    static const auto font = font_of_weight(400);
    return font;
}

const std::shared_ptr<const draw::font>& caption_font() {
    static const auto font = font_of_weight(600);
    return font;
}

draw::colour ground_of_disabled_field(draw::colour usual) {
    return usual == colours().window ? colours().button_disabled : usual;
}

bool has_accent(part what, state how) {
    if (how & state::disabled) return false;
    switch (what) {
        case part::menu_bar_item: return how & state::pressed;
        case part::menu_item:
        case part::menu_check:
        case part::menu_arrow: return how & (state::hot | state::chosen | state::pressed);
        default: return false;
    }
}

draw::colour text_colour(part what, state how) {
    const palette& c = colours();
    if (how & state::disabled) return c.disabled_text;
    if (has_accent(what, how)) return c.on_accent;
    switch (what) {
        case part::row:
        case part::day: return how & state::chosen && !(how & state::inactive) ? c.on_accent : c.text;
        case part::selected_text: return how & state::inactive ? c.text : c.on_accent;
        case part::tip: return c.on_tip;
        case part::caption: return how & state::inactive ? c.quiet_text : c.text;
        case part::header: return c.quiet_text;
        case part::tab_top:
        case part::tab_bottom:
        case part::tab_left:
        case part::tab_right: return how & state::chosen ? c.text : c.quiet_text;
        default: return c.text;
    }
}

draw::size size_of(part what) {
    switch (what) {
        case part::check_mark:
        case part::radio_mark: return {14, 14};
        case part::field_frame: return {2, 2};
        case part::slider_groove: return {4, 4};
        default: return {16, 16};
    }
}

}  // namespace gui::theme
