// The dialog for a colour: usual ones, the user's own, and a field of all of them. Whatever is changed, the
// other parts follow.
#include <algorithm>

#include "draw/painter.h"
#include "gui/controls/button/button.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/ranges.h"
#include "gui/dialogs.h"
#include "gui/dialogs/colourparts.h"
#include "gui/dialogs/dialog.h"
#include "gui/theme/theme.h"
#include "gui/words.h"
#include "win/utf8.h"

namespace gui {

namespace {

constexpr int swatches_width = swatches::side * swatches::columns, usual_rows = 6, own_rows = 2;
constexpr int most_light = 100;

// A column for each hue, from light to dark, and a last row of greys.
std::array<draw::colour, swatches::columns * usual_rows> usual_colours() {
    // Degrees of the colour circle. There must be as many as `swatches::columns`, because the row
    // and column of a swatch are counted with this size.
    constexpr std::array hues{0, 28, 50, 120, 180, 215, 275, 320};
    constexpr std::array<std::pair<double, double>, usual_rows - 1> tones{
        {{0.2, 1}, {0.45, 0.97}, {0.75, 0.9}, {0.8, 0.65}, {0.8, 0.4}}};
    std::array<draw::colour, swatches::columns * usual_rows> all;
    for (std::size_t at = 0; at < all.size(); ++at) {
        const std::size_t row = at / hues.size(), column = at % hues.size();
        // For example, 9 is row 1, column 1: hue 28, strength 0.45, light 0.97. The last row runs
        // from white at 40 to black at 47 in steps of a seventh.
        all[at] = row < tones.size()
                      ? tone{static_cast<double>(hues[column]), tones[row].first, tones[row].second}.ink()
                      : tone{0, 0, 1 - static_cast<double>(column) / (hues.size() - 1)}.ink();
    }
    return all;
}

class colour_dialog final : public dialog {
  public:
    colour_dialog(HWND owner, draw::colour now, own_colours& own);

    // Follows each change at once, and can still be read when the window is gone.
    draw::colour chosen;

  protected:
    void arrange(draw::size room) override;
    void paint(draw::painter& on) override;
    void told(int id, int code) override;

  private:
    // These begin above the answers IDOK to IDNO, which arrive in `told` too; 0 is left for a
    // change that comes from the program.
    enum ids : int { usual_list = 100, own_list, field, light_bar, hex_field, keep };

    void choose(draw::colour ink, int from);
    void read_hex();
    draw::rectangle sample() const;

    // The caller's array, which `keep` changes in place; it must outlive the dialog.
    own_colours& own_;
    // The order here is the order in which the controls are created, hence that of the Tab key.
    // Each label stands before the control that its letter leads to.
    HWND usual_label_, usual_, own_label_, own_rows_, field_, light_label_, light_, hex_label_, hex_, keep_,
        accept_, cancel_;
    // Set while `choose` fills the controls, so that `told` ignores what they report then.
    bool filling_ = false;
};

colour_dialog::colour_dialog(HWND owner, draw::colour now, own_colours& own)
    : dialog(owner, word(u"Pick a Color"), {2 * margin + swatches_width + 20 + 250, 300}),
      chosen(now),
      own_(own),
      usual_label_(add_label(u"&Usual colors")),
      usual_(add(u"swatches", WS_TABSTOP, u"", usual_list)),
      own_label_(add_label(u"&Custom")),
      own_rows_(add(u"swatches", WS_TABSTOP, u"", own_list)),
      field_(add(u"spectrum", WS_TABSTOP, u"", field)),
      light_label_(add_label(u"&Light:")),
      light_(add(u"trackbar", TBS_NOTICKS | WS_TABSTOP, u"", light_bar)),
      hex_label_(add_label(u"&Number:")),
      hex_(add_edit(hex_field)),
      keep_(add_button(u"&Keep as own", keep)),
      accept_(add_button(u"OK", IDOK, true)),
      cancel_(add_button(u"Cancel", IDCANCEL)) {
    // These would otherwise keep the window colour that `make_control` gives to controls that are
    // no buttons.
    for (const HWND each : {usual_, own_rows_, light_}) {
        look its_look = look_of(each);
        its_look.background = theme::colours().face;
        set_look(each, its_look);
    }
    const auto usual = usual_colours();
    swatches::show(usual_, usual);
    swatches::show(own_rows_, own_);
    track_bar::set_range(light_, 0, most_light);
    const auto found = std::ranges::find(usual, now);
    if (found != usual.end()) swatches::choose(usual_, static_cast<int>(found - usual.begin()));
    // With 0 the mark that was just set stays in the usual colours.
    choose(now, 0);
    SetFocus(usual_);
}

void colour_dialog::arrange(draw::size room) {
    constexpr int label = 18;
    int top = margin;
    const int left = margin + swatches_width + 20, right = room.width - margin;
    const auto stand = [&](HWND control, int height) {
        place(control, {margin, top, margin + swatches_width, top + height});
        top += height;
    };
    stand(usual_label_, label);
    stand(usual_, usual_rows * swatches::side);
    top += gap;
    stand(own_label_, label);
    stand(own_rows_, own_rows * swatches::side);
    place(field_, {left, margin, right, margin + 130});
    top = margin + 130 + gap;
    place(light_label_, {left, top + 5, left + 54, top + row_height});
    place(light_, {left + 54, top, right, top + row_height});
    top += row_height + gap;
    place(hex_label_, {left, top + 5, left + 54, top + row_height});
    place(hex_, {left + 54, top, left + 130, top + row_height});
    place(keep_, {left + 138, top - 2, right, top + row_height + 2});
    place_buttons({cancel_, accept_});
}

// Repeats the sums of `arrange`: the field, then the rows for light and number, with a gap before
// each and one after. A change of heights there must be made here too.
draw::rectangle colour_dialog::sample() const {
    const int left = margin + swatches_width + 20, top = margin + 130 + 2 * (gap + row_height) + gap;
    return {left, top, area().right - margin, top + 30};
}

void colour_dialog::paint(draw::painter& on) {
    on.shape(draw::shape_kind::rounded, sample(), draw::pen(theme::colours().line), chosen, {5, 5});
}

// All changes of the colour meet here. `from` is the control that the user changed; a number isn't
// written back, so that it keeps the form in which it is typed.
void colour_dialog::choose(draw::colour ink, int from) {
    chosen = ink;
    filling_ = true;
    const tone its_tone = tone::of(ink);
    // A colour can't hold the whole tone: black would come back with hue 0 and strength 0. So the
    // field keeps its own tone while the user moves in it or on the light bar.
    if (from != field && from != light_bar) {
        spectrum::choose(field_, its_tone);
        SendMessageW(light_, TBM_SETPOS, 1, static_cast<LPARAM>(its_tone.light * most_light + 0.5));
    }
    if (from != usual_list) swatches::choose(usual_, from ? -1 : swatches::chosen(usual_));
    // A mark among the own colours stays while the colour is altered elsewhere, and `keep` then
    // replaces that one.
    if (from == usual_list) swatches::choose(own_rows_, -1);
    if (from != hex_field) SetWindowTextW(hex_, win::from_utf8(draw::write_colour(ink)).c_str());
    filling_ = false;
    const draw::rectangle place = sample();
    const RECT changed{place.left, place.top, place.right, place.bottom};
    InvalidateRect(window(), &changed, true);
}

void colour_dialog::read_hex() {
    std::string text = win::to_utf8(win::text_of(hex_));
    if (!text.starts_with('#')) text.insert(0, 1, '#');
    // Input that can't be read, such as an unfinished number, leaves the last colour in force.
    if (const auto read = draw::read_colour(text)) choose(*read, hex_field);
}

void colour_dialog::told(int id, int code) {
    if (filling_) return;
    const auto take = [&](HWND from, std::span<const draw::colour> colours) {
        // None chosen, -1, becomes a huge number here and fails the next test.
        const auto which = static_cast<std::size_t>(swatches::chosen(from));
        if (which < colours.size()) choose(colours[which], id);
        if (code == BN_DBLCLK) end(IDOK);
    };
    switch (id) {
        case usual_list: return take(usual_, usual_colours());
        case own_list: return take(own_rows_, own_);
        case field: return choose(spectrum::chosen(field_).ink(), id);
        case light_bar: {
            // Hue and strength come from the field, because `chosen` loses them in black. `choose`
            // leaves the field alone for this control, so it is set here.
            tone now = spectrum::chosen(field_);
            now.light = 1.0 * track_bar::position(light_) / most_light;
            spectrum::choose(field_, now);
            return choose(now.ink(), id);
        }
        case hex_field: return code == EN_CHANGE ? read_hex() : void();
        case keep: {
            // Replaces the marked colour, else the first white one, else the last.
            const int marked = swatches::chosen(own_rows_);
            const auto free = std::ranges::find(own_, draw::white);
            // With no white left the search ends at 16, which becomes 15.
            const auto which = marked >= 0 ? static_cast<std::size_t>(marked)
                                           : std::min<std::size_t>(free - own_.begin(), own_.size() - 1);
            own_[which] = chosen;
            return swatches::show(own_rows_, own_);
        }
        default: return dialog::told(id, code);
    }
}

}  // namespace

std::optional<draw::colour> choose_colour(HWND owner, draw::colour now, own_colours& own) {
    // The dialog works on a copy, so declining also drops the colours that were kept meanwhile.
    own_colours kept = own;
    colour_dialog it(owner, now, kept);
    if (it.run() != IDOK) return std::nullopt;
    own = kept;
    return it.chosen;
}

}  // namespace gui
