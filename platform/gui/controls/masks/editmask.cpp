/*
 * Sends what is typed, pasted, erased or stepped in a one-line edit through a text_mask, which
 * answers with the whole new text and the caret in it. Each window message goes to answer_text,
 * then to answer_input, and edit_control gets what both leave. Typed letters gather in in_a_row_
 * and are read anew together over the text from before the first of them; the row counts only
 * while text and caret still stand as it left them. Messages sent from here can run other code
 * that destroys the window, hence the many checks of gone(). The functions in edit_mask look the
 * control up by its window and fall back to an empty answer where there is none.
 */
#include "gui/controls/masks/editmask.h"

#include <algorithm>

#include "gui/controls/common.h"
#include "gui/controls/dates/calendar.h"
#include "gui/controls/dates/datefields.h"
#include "gui/controls/dropped.h"
#include "gui/controls/edit/editcontrol.h"
#include "gui/controls/fieldbuttons.h"
#include "gui/keys.h"
#include "gui/typing.h"
#include "gui/window/parts.h"
#include "shr/text.h"
#include "shr/textview.h"

namespace gui {

namespace {

using theme::state;

// Tells the timer of a held step button from others of the same window; answer_input leaves those
// to the edit.
constexpr std::uintptr_t repeat_timer = 0xBF16;

// The mask decides on text and caret, the base class keeps them along with selection and undo.
// own_text() is the whole text, while the mask's seen() may be shorter: WM_GETTEXT and the caret's
// limits go by the seen one.
class masked_edit final : public edit_control,
                          public typed_field,
                          public field_with_button,
                          public dropping_field {
  public:
    using edit_control::edit_control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;
    // Completes the text, such as 9 to 9:00. The typed letters are kept, so that the user can go on with
    // them.
    void take_typed() override;

    bool set_mask(mask_kind kind, std::u16string_view mask, const shr::country& by);
    mask_kind kind() const { return kind_; }
    draw::rectangle drop_button() const override { return button(); }
    HWND dropped() const override { return calendar_; }
    // The value that the text has once the user leaves it.
    std::u16string value() const { return mask_->value(mask_->finished(own_text(), this_year())); }
    std::u16string begun_value() const { return mask_->begun_value(own_text(), this_year()); }
    void set_steps(std::optional<double> increment) {
        increment_ = increment;
        buttons_changed();
    }
    void set_calendar(const std::optional<edit_mask::calendar_colours>& colours) {
        colours_ = colours;
        buttons_changed();
    }

  protected:
    void paint(draw::painter& on) override;
    void replace_selection(std::u16string_view text, by how, bool can_undo) override;
    // Steps and calendar share one strip of the same width, so having both takes no more room than
    // having one.
    int room_for_buttons() const override { return increment_ || colours_ ? button_width : 0; }
    // Relies on seen() being the start of the text: only its length is used. The view points into
    // `text`, which must outlive it.
    std::u16string_view written(const std::u16string& text) const override {
        return std::u16string_view(text).substr(0, mask_->seen(text).size());
    }

  private:
    // The strip is as high as the edit. In an area 100 wide with room for 20, it runs from 80 to
    // 100, or from 0 to 20 when the buttons are at the left.
    draw::rectangle button() const {
        const int room = room_for_buttons(), left = has_buttons_at_left() ? 0 : area().right - room;
        return {left, 0, left + room, area().bottom};
    }
    void buttons_changed() {
        changed();
        invalidate();
    }
    static std::size_t digits_before(std::u16string_view text, std::size_t caret) {
        return static_cast<std::size_t>(
            std::ranges::count_if(text.substr(0, caret), [](char16_t each) { return shr::is_digit(each); }));
    }
    std::size_t place_to_type() const;
    void erase_from_caret(std::size_t to, by how) override;
    span around(std::size_t position, text_unit unit) const override;
    // Undo and redo bring back text and caret only. When these match the row kept from before or
    // after the last erasure, the row is brought back too, so that Backspace and typing go on as
    // if nothing had been erased.
    bool change_back(bool forth) override {
        const bool has_changed = edit_control::change_back(forth);
        const typed_letters& row = forth ? erased_.after : erased_.before;
        if (!gone() && !erased_.before.letters.empty() && stands_as(row)) in_a_row_ = row;
        show_typed_day();
        return has_changed;
    }
    masked_text typed(std::u16string_view letters);
    std::optional<masked_text> put_back(std::u16string_view text) const;
    bool is_for_numbers() const { return kind_ == mask_kind::number || kind_ == mask_kind::number_too; }
    // Compares the caret as well as the text, so a row ends by itself when either has been changed
    // by other means, without each such place having to clear it.
    bool stands_as(const typed_letters& row) const {
        return begin() == end() && own_text() == row.made.text && begin() == row.made.caret;
    }
    bool is_in_a_row() const { return !in_a_row_.letters.empty() && stands_as(in_a_row_); }
    // The user has moved the caret, perhaps to the same place: what is typed next begins anew.
    void go_elsewhere() {
        in_a_row_ = {};
        erased_ = {};
    }
    void end_typed();
    void step(int by);
    bool press_key(std::uintptr_t key);
    bool press_button(draw::point place);
    void let_go();
    bool follow_pointer(draw::point place);
    void open();
    std::optional<shr_datetime> day() const;
    void show_typed_day();
    // Changes the text and lets an open calendar follow. step, take_typed and closed call change
    // directly, so the calendar isn't told of theirs.
    void write(const masked_text& made, text_step kind, bool can_undo = true) {
        change(made.text, made.caret, kind, can_undo);
        show_typed_day();
    }
    void closed(std::optional<shr_datetime> day);
    std::optional<std::intptr_t> answer_text(std::uint32_t number, std::uintptr_t first,
                                             std::intptr_t second);
    bool answer_input(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    void leave_empty_places();

    mask_kind kind_ = mask_kind::text;
    std::u16string its_mask_;
    // Not owned, and compared by address in set_mask: the country must live as long as the edit
    // uses it.
    const shr::country* by_ = &shr::plain_country;
    typed_letters in_a_row_;  // typed since the caret was last moved
    struct {
        typed_letters before, after;
    } erased_;  // `in_a_row_` before and after the last erasure, for undo
    struct marked_part {
        // The whole text before the erasure; `from` and `to` count in this one, not in `left`.
        std::u16string text;
        std::size_t from = 0, to = 0;
        masked_text left;  // the text without the part
    };
    marked_part cut_;  // the part that was erased last
    // Used everywhere without a check for null, so set_mask tests a new mask before it moves it in
    // here.
    std::unique_ptr<text_mask> mask_ = make_text_mask(mask_kind::text, {}, shr::plain_country);
    std::optional<double> increment_;
    std::optional<edit_mask::calendar_colours> colours_;  // none: no calendar
    // Set while the calendar is dropped down. closed() clears it, and so does handle() on
    // WM_DESTROY, before it destroys the calendar.
    HWND calendar_ = nullptr;
    int pressed_ = 0;  // 1 or -1: the button for up or down is held
    bool hot_ = false;
};

// Carries the value over from the old mask to the new one. All that needs the old mask is read
// before mask_ is replaced, and a mask that can't be made returns false before anything has
// changed.
bool masked_edit::set_mask(mask_kind kind, std::u16string_view mask, const shr::country& by) {
    if (kind == kind_ && mask == its_mask_ && by_ == &by) return true;
    std::unique_ptr<text_mask> made = make_text_mask(kind, mask, by);
    if (!made) return false;
    const std::u16string kept = mask_->value(own_text());
    // Letters that make no value yet are typed anew through the new mask, over the value from before them.
    const typed_letters row =
        kept.empty() && is_in_a_row() ? in_a_row_ : typed_letters{{}, own_text(), end(), end(), {}};
    // With letters to type anew, only the value from before them is set; with none, it is the
    // value of the whole text.
    const std::u16string under = row.letters.empty() ? kept : mask_->value(row.before);
    const std::size_t digits = digits_before(row.before, row.from);
    kind_ = kind;
    its_mask_ = mask;
    by_ = &by;
    mask_ = std::move(made);
    // Must be empty before WM_SETTEXT: answer_text leaves the text alone while a row stands and
    // the value is the same, and the old format would stay.
    in_a_row_ = {};
    SendMessageW(window(), WM_SETTEXT, 0, reinterpret_cast<LPARAM>(under.c_str()));
    // Without focus and without letters to type anew, it doesn't matter where the caret is.
    if (gone() || (!focused() && row.letters.empty())) return true;
    // Finds the caret's place by counting digits, as the new mask may put other signs between
    // them. Behind the 12 of 1250 there are 2 digits; in 1,250 the loop passes the comma and stops
    // at 3, behind the 2.
    std::size_t caret = 0;
    while (caret < own_text().size() && digits_before(own_text(), caret) < digits) ++caret;
    // When the row had replaced a selection, all from the caret on is selected, so that the
    // letters replace it again.
    SendMessageW(window(), EM_SETSEL, caret, row.to > row.from ? -1 : static_cast<LPARAM>(caret));
    if (!gone() && !row.letters.empty()) replace_selection(row.letters, by::typing, true);
    return true;
}

// Erases from the caret to `to`, which lies before the caret for Backspace and behind it for
// Delete. Within a row, Backspace asks the mask for the row without its last letter; else the mask
// erases from the text itself and the new row has no letters.
void masked_edit::erase_from_caret(std::size_t to, by how) {
    // Backspace takes back the last typed letter, unless the text was made whole since: then it erases what
    // people see.
    const auto are_seen = [this] {
        const typed_letters& row = in_a_row_;
        return mask_->typed(row.before, row.from, row.to, row.letters).text == own_text();
    };
    const bool is_back = how == by::typing && to <= begin() && is_in_a_row() && are_seen();
    typed_letters rest = is_back ? mask_->taken_back(in_a_row_)
                                 : typed_letters{.made = mask_->erased(own_text(), begin(), to)};
    masked_text& made = rest.made;
    // Erasing a word goes on beyond signs that the mask keeps, until something has changed.
    while (how != by::typing && made.text == own_text() && to && to < own_text().size())
        made = mask_->erased(own_text(), begin(), to < begin() ? --to : ++to);
    const bool is_step = is_back || made.text != own_text() || made.caret != begin();
    // Keeps the row from before the first of several erasures; the later ones don't overwrite it.
    // This has to come before in_a_row_ is replaced and the text written, since is_in_a_row()
    // looks at both.
    if (is_step && is_in_a_row() && erased_.before.letters.empty()) erased_.before = in_a_row_;
    in_a_row_ = erased_.after = rest;
    write(made, is_step ? step_of({}, how, false) : text_step::alone);
}

// A word of a date or a time is one field, whatever stands between the fields.
masked_edit::span masked_edit::around(std::size_t position, text_unit unit) const {
    // Position 6 in 2026-03-14 gives 5 to 7, the month. A position on a separator or at the end of
    // the text has no digit and keeps the usual word.
    span found = edit_control::around(position, unit);
    const std::u16string& text = own_text();
    const auto has_digit = [&](std::size_t place) {
        return place < text.size() && shr::is_digit(text[place]);
    };
    if (unit != text_unit::word || kind_ == mask_kind::text || is_for_numbers() || !has_digit(position))
        return found;
    found = {position, position};
    while (found.begin && has_digit(found.begin - 1)) --found.begin;
    while (has_digit(found.end)) ++found.end;
    return found;
}

// Returns where typed letters go. At the end of the text, where the End key leads, that is the first empty
// place.
std::size_t masked_edit::place_to_type() const {
    // In a text of 10 letters of which 3 are seen, a caret at 10 types at 3, but one at 5 stays at
    // 5.
    return begin() < own_text().size() ? begin() : std::min(begin(), mask_->seen(own_text()).size());
}

// Adds the letters to the row, or begins one at the caret or over the selection. After 1 and then
// 2, the mask reads 12 over the text from before the 1, not 2 over what the 1 became.
masked_text masked_edit::typed(std::u16string_view letters) {
    const std::u16string& text = own_text();
    const std::size_t from = place_to_type();
    erased_ = {};
    if (!is_in_a_row()) in_a_row_ = {{}, text, from, has_selection() ? end() : from, {}};
    in_a_row_.letters += letters;
    return in_a_row_.made = mask_->typed(in_a_row_.before, in_a_row_.from, in_a_row_.to, in_a_row_.letters);
}

// Returns the whole text as it was, when the pasted text is the selected part itself, or the part that was
// cut here: read alone, it might mean something else.
std::optional<masked_text> masked_edit::put_back(std::u16string_view text) const {
    const marked_part now{own_text(), begin(), end(), {}};
    // The cut part counts only while text and caret are still as the cut left them. Before any
    // cut, `from` equals `to`, and nothing is put back.
    const bool is_cut = !has_selection() && now.text == cut_.left.text && begin() == cut_.left.caret;
    const marked_part& part = is_cut ? cut_ : now;
    if (part.from == part.to || part.text.substr(part.from, part.to - part.from) != text) return std::nullopt;
    return masked_text{part.text, part.to};
}

// All insertions and deletions of a selection come through here: an empty text deletes, typed
// letters join the row, and others are pasted as a whole. Whatever isn't typing ends the row
// first.
void masked_edit::replace_selection(std::u16string_view given, by how, bool can_undo) {
    if (how != by::typing) go_elsewhere();
    if (const auto whole = how == by::typing ? std::nullopt : put_back(given))
        return write(*whole, step_of(given, how, has_selection()), can_undo);
    // Blanks around a pasted text are dropped: cells of spreadsheets end with a new line.
    const bool takes_blanks = how == by::typing || (kind_ == mask_kind::text && its_mask_.empty());
    const std::u16string_view its = takes_blanks ? given : shr::trimmed(given);
    const std::u16string text =
        kind_ == mask_kind::text ? std::u16string(its) : shr::with_usual_digits(its, *by_);
    // A text that can't stand here doesn't replace the selected one.
    const bool can_stand =
        given.empty() || std::ranges::any_of(text, [this](char16_t each) { return mask_->takes(each); });
    // With nothing selected, a typed letter goes on to the mask even if it isn't taken alone,
    // because it is read together with the row.
    if (!can_stand && (how != by::typing || has_selection())) return;
    const masked_text made = text.empty()        ? mask_->replaced(own_text(), begin(), end(), {})
                             : how == by::typing ? typed(text)
                                                 : mask_->pasted(own_text(), place_to_type(), end(), text);
    // Remembered before the text is written, while own_text() and the selection are still those
    // from before the cut.
    if (text.empty()) cut_ = {own_text(), begin(), end(), made};
    // A text already longer than the limit can still be changed, as long as it doesn't grow. A
    // refused letter leaves a row that no longer matches the text, so the next letter begins a new
    // one.
    if (made.text.size() > std::max(limit(), own_text().size())) {
        tell_parent(EN_MAXTEXT);
        return;
    }
    write(made, step_of(text, how, has_selection()), can_undo);
    if (!gone() && how == by::typing && can_stand && !text.empty() && mask_->is_full(own_text(), made.caret))
        tell_parent(EN_MASKFULL);
}

void masked_edit::take_typed() {
    const std::u16string made = mask_->finished(own_text(), this_year());
    if (made == own_text()) return;
    // Asked before the change, after which the row would no longer match the text.
    const bool goes_on = is_in_a_row();
    const std::size_t caret = goes_on ? made.size() : place_in_new_text(own_text(), made, begin());
    change(made, caret, text_step::follows);
    // The row keeps its letters but takes the completed text as its own. After 9 became 9:00, a
    // typed 3 is read as 93 over the text from before the 9.
    if (!gone() && goes_on) in_a_row_.made = {made, caret};
}

// What is typed next begins anew when the user has gone on to another control. This is posted, since a script
// that has moved the focus may bring it back.
void masked_edit::end_typed() {
    take_typed();
    if (gone()) return;
    post_call(window(), [this] {
        if (has_gone_on(window())) in_a_row_ = {};
    });
}

// Steps by the increment times `by`, at the field where the caret is. With an increment of 0.25,
// one step down takes 2.00 to 1.75 under the mask 0.00.
void masked_edit::step(int by) {
    if (is(ES_READONLY)) return;
    const masked_text made = mask_->stepped(own_text(), end(), by, increment_.value_or(1));
    change(made.text, made.caret);
}

// Opens the calendar at the day in the text, or at today if there is none. `prepare` reads
// colours_ unchecked, so callers must have made sure that it is set.
void masked_edit::open() {
    if (calendar_ || is(ES_READONLY)) return;
    shr_datetime shown{};
    if (const auto typed = day())
        shown = *typed, go_elsewhere();  // what is typed next is another day
    else
        shr_datetime_now(&shown);
    const auto prepare = [this](HWND made) {
        if (style_of(window()).extended_style & WS_EX_RTLREADING)
            set_style(made, {style_of(made).style, style_of(made).extended_style | WS_EX_LAYOUTRTL});
        // The index is the number that MCM_SETCOLOR takes; an empty entry sends nothing, which
        // leaves the calendar's usual colour.
        for (std::size_t which = 0; which < colours_->size(); ++which)
            if (const auto& colour = (*colours_)[which]) SendMessageW(made, MCM_SETCOLOR, which, *colour);
    };
    calendar_ = calendar::drop_down(window(), true, shown, prepare,
                                    [this, self = window()](std::optional<shr_datetime> picked) {
                                        // Only compares the address, without using the object, so
                                        // a calendar that closes after the edit has gone does
                                        // nothing here.
                                        if (control_of(self) == this)
                                            keep_control(self, [&] { closed(picked); });
                                    });
    if (!gone()) invalidate();
}

std::optional<shr_datetime> masked_edit::day() const {
    shr_datetime found{};
    // The parser returns 0 for success. It reads the begun value, so a date counts before the user
    // leaves the edit.
    const bool is_day = !shr_datetime_parse_ex(&found, begun_value().c_str(), shr_kind_date, 0);
    return is_day ? std::optional(found) : std::nullopt;
}

void masked_edit::show_typed_day() {
    if (gone() || !calendar_) return;
    const auto typed = day();
    // The year counts from 1900: 126 is 2026. Without a day, or with a year that isn't near, the
    // calendar is told that there is none.
    calendar::follow_typed(calendar_, typed && is_near_year(typed->year + 1900) ? typed : std::nullopt);
}

// Takes the day from the calendar. The time stays as it was, also where there was no date yet.
void masked_edit::closed(std::optional<shr_datetime> picked) {
    calendar_ = nullptr;
    invalidate();
    if (!picked) return;
    const auto text_of = [&picked](int kind) {
        std::array<char16_t, shr_datetime_text_size> usual;
        return std::u16string(usual.data(), shr_datetime_format(usual.data(), &*picked, kind));
    };
    std::u16string before = begun_value();
    // A time alone may have no value. The picked date is put before it, so that the mask can read
    // both and the time is found below.
    if (before.empty())
        before = mask_->begun_value(mask_->replaced(own_text(), 0, 0, text_of(shr_kind_date)).text);
    shr_datetime now{};
    // Picking 20 March over 2026-03-14 09:30 gives 2026-03-20 09:30. If this can't be read, the
    // time that came with the picked day stays.
    if (!shr_datetime_parse(&now, before.c_str(), shr_kind_datetime)) {
        picked->hour = now.hour;
        picked->minute = now.minute;
        picked->second = now.second;
    }
    const std::u16string made = mask_->shown(text_of(shr_kind_datetime));
    change(made, made.size());
}

bool masked_edit::press_key(std::uintptr_t key) {
    // VK_END to VK_DOWN are End, Home and the four arrows. They end the row even if the calendar
    // or the steps then use the key.
    if ((key >= VK_END && key <= VK_DOWN) || (key == 'A' && GetKeyState(VK_CONTROL) < 0)) go_elsewhere();
    // An open calendar gets the key first, so the arrows move in it rather than step the value.
    if (calendar_ && calendar::press_key(calendar_, key)) return true;
    if (increment_ && (key == VK_UP || key == VK_DOWN)) return step(key == VK_UP ? 1 : -1), true;
    if (colours_ && key == VK_F4) return open(), true;
    return false;
}

// Returns whether the press was on the buttons and so must not reach the edit, even when nothing
// is done with it.
bool masked_edit::press_button(draw::point place) {
    if (!button().contains(place)) return false;
    if (!take_press()) return true;
    if (!increment_) return open(), true;
    // The upper half steps up, the lower half down: at a height of 21, rows 0 to 9 are up and
    // those from 10 are down.
    pressed_ = place.y < area().bottom / 2 ? 1 : -1;
    SetCapture(window());
    if (gone()) return true;
    // The first wait differs from the later ones: WM_TIMER sets the same timer again with
    // `repeat`, which replaces this one.
    SetTimer(window(), repeat_timer, first_repeat, nullptr);
    invalidate();
    step(pressed_);
    return true;
}

void masked_edit::let_go() {
    // Cleared first, since ReleaseCapture sends WM_CAPTURECHANGED, which leads back here and then
    // finds nothing to do.
    if (!std::exchange(pressed_, 0)) return;
    KillTimer(window(), repeat_timer);
    // The capture may have passed to another window already, and that one must keep it.
    if (GetCapture() == window()) ReleaseCapture();
    if (!gone()) invalidate();
}

// Whether the pointer is over the buttons, where it has its usual look.
bool masked_edit::follow_pointer(draw::point place) {
    const bool over = button().contains(place);
    if (std::exchange(hot_, over) != over) {
        set_pointer(window(), over ? IDC_ARROW : IDC_IBEAM);
        invalidate(button());
    }
    // While a button is held, moves are kept from the edit even outside the button, so that
    // dragging doesn't select text.
    return over || pressed_;
}

// Answers the messages that read or set the text, and returns nothing for others. A null text is
// taken as an empty one.
std::optional<std::intptr_t> masked_edit::answer_text(std::uint32_t number, std::uintptr_t first,
                                                      std::intptr_t second) {
    if (number == WM_SETTEXT) {
        const auto* const given = reinterpret_cast<const char16_t*>(second);
        const std::u16string shown = mask_->shown(given ? given : u"");
        // A program that puts back what it has read doesn't disturb the user who is typing.
        const std::u16string begun = begun_value();
        // The program may have read either the begun value or the text as seen, so both are
        // compared, each in the form that the mask would show.
        const bool is_the_same = (!begun.empty() && shown == mask_->shown(begun)) ||
                                 shown == mask_->shown(mask_->seen(own_text()));
        if (is_in_a_row() && is_the_same) return 1;
        in_a_row_ = {};
        cut_ = {};
        const std::intptr_t result =
            edit_control::handle(number, first, reinterpret_cast<std::intptr_t>(shown.c_str()));
        // The caret goes to the start, since nothing could be typed at the end of a full text.
        if (!gone() && has_gone_on(window()) && mask_->is_full(own_text(), begin()))
            edit_control::handle(EM_SETSEL, 0, 0);
        return result;
    }
    if (number != WM_GETTEXT && number != WM_GETTEXTLENGTH) return std::nullopt;
    const std::u16string seen = mask_->seen(own_text());
    // Has to be the length of the same text that WM_GETTEXT gives, since callers size their
    // buffers by it.
    if (number == WM_GETTEXTLENGTH) return static_cast<std::intptr_t>(seen.size());
    return give_text(seen, first, second);
}

// True means that the message is used up: handle() then answers 0 and the edit never gets it.
bool masked_edit::answer_input(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: return press_button(place_in(second));
        case WM_LBUTTONUP:
        case WM_CAPTURECHANGED: {
            // Read before let_go() clears it. Without a held button, the edit gets the message for
            // its own selecting.
            const bool was_pressed = pressed_;
            let_go();
            return was_pressed;
        }
        case WM_MOUSEMOVE: return follow_pointer(place_in(second));
        case WM_MOUSELEAVE: return follow_pointer({-1, -1}), false;
        case WM_TIMER:
            if (first != repeat_timer) return false;
            SetTimer(window(), repeat_timer, repeat, nullptr);
            step(pressed_);
            return true;
        case WM_MOUSEWHEEL:
            if (!increment_ || !focused()) return false;
            // The high word is signed: 0xFF88 is -120, a turn towards the user, and steps down.
            step(static_cast<std::int16_t>(first >> 16) > 0 ? 1 : -1);
            return true;
        case WM_SYSKEYDOWN:
            if (!colours_ || (first != VK_DOWN && first != VK_UP)) return false;
            // Alt with an arrow comes as WM_SYSKEYDOWN, and closes the calendar if it is open.
            calendar_ ? calendar::close(calendar_) : open();
            return true;
        case WM_KEYDOWN: return press_key(first);
        case WM_CHAR:
            // The caret may be at the start: behind 2026-3 the day is typed next, which may stand first.
            if (first == u'\b' && !end() && is_in_a_row() && !is(ES_READONLY))
                return erase_from_caret(0, by::typing), true;
            if (is_for_numbers()) type(edit_mask::letter_of_number(static_cast<char16_t>(first), *by_));
            return is_for_numbers();
        case WM_KILLFOCUS:
            let_go();
            // Passes on the window rather than `this`, and looks the control up again, because it
            // may be gone by the time of the call.
            if (!gone())
                when_left(window(), [self = window()] {
                    if (auto* const own = control_of<masked_edit>(self))
                        keep_control(self, [own] { own->end_typed(); });
                });
            return false;
        default: return false;
    }
}

std::intptr_t masked_edit::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    // Comes before the check of gone(), so that the calendar is destroyed with the edit in any
    // case. calendar_ is cleared before that.
    if (number == WM_DESTROY)
        if (const HWND open = std::exchange(calendar_, nullptr)) DestroyWindow(open);
    if (gone()) return 0;
    if (const auto result = answer_text(number, first, second)) return *result;
    if (answer_input(number, first, second)) return 0;
    if (gone()) return 0;
    const std::intptr_t result = edit_control::handle(number, first, second);
    // The edit has to place the caret by the click first; only then can the row end and the caret
    // be moved back.
    if (number == WM_LBUTTONDOWN && !gone()) go_elsewhere(), leave_empty_places();
    return result;
}

// Moves the caret back to the first empty place, since nothing could be typed behind that.
void masked_edit::leave_empty_places() {
    const std::size_t first = mask_->seen(own_text()).size();
    // A selection that reaches into the empty places is left as it is.
    if (begin() == end() && begin() > first)
        SendMessageW(window(), EM_SETSEL, first, static_cast<LPARAM>(first));
}

void masked_edit::paint(draw::painter& on) {
    edit_control::paint(on);
    const state how = theme::when(!enabled(), state::disabled);
    // With both steps and a calendar set, the steps are drawn and pressed, while F4 and Alt with
    // an arrow still open the calendar.
    if (increment_) return paint_steps(on, button(), how, pressed_);
    if (colours_)
        theme::paint(on, theme::part::drop_button,
                     how | theme::when(hot_, state::hot) | theme::when(calendar_, state::pressed), button());
}

}  // namespace

std::unique_ptr<control> make_edit_mask(HWND window) { return std::make_unique<masked_edit>(window); }

namespace edit_mask {

bool set_mask(HWND window, mask_kind kind, std::u16string_view mask, const shr::country& by) {
    auto* const own = control_of<masked_edit>(window);
    bool is_set = false;
    // Setting the mask sends messages to the window, so it runs under keep_control, as the calls
    // from the calendar and on lost focus do.
    if (own) keep_control(window, [&] { is_set = own->set_mask(kind, mask, by); });
    return is_set;
}
mask_kind kind_of(HWND window) {
    const auto* const own = control_of<masked_edit>(window);
    // The answer for a window without such a control is also that of an edit with a text mask, so
    // it can't tell the two apart.
    return own ? own->kind() : mask_kind::text;
}
std::u16string value(HWND window) {
    const auto* const own = control_of<masked_edit>(window);
    return own ? own->value() : std::u16string();
}
std::u16string begun_value(HWND window) {
    const auto* const own = control_of<masked_edit>(window);
    return own ? own->begun_value() : std::u16string();
}
void set_steps(HWND window, std::optional<double> increment) {
    if (auto* const own = control_of<masked_edit>(window)) own->set_steps(increment);
}
void set_calendar(HWND window, const std::optional<calendar_colours>& colours) {
    if (auto* const own = control_of<masked_edit>(window)) own->set_calendar(colours);
}

char16_t letter_of_number(char16_t typed, const shr::country& by) {
    // Where the country's point is a comma, the number pad's key gives a comma even if the layout
    // sends a full stop. The full stop of the main keys stays, as VK_DECIMAL isn't down then.
    return (typed == u'.' || typed == u',') && GetKeyState(VK_DECIMAL) < 0 ? by.point : typed;
}

}  // namespace edit_mask

}  // namespace gui
