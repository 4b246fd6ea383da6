// How a month looks: a title with its name, the names of the weekdays, six weeks. Days of the months around
// fill the first and the last month that show. Months stand side by side, in the middle of their window.
#include "draw/text.h"
#include "gui/accessible.h"
#include "gui/controls/dates/calendarcontrol.h"
#include "gui/window/parts.h"
#include "shr/country.h"
#include "shr/textview.h"

namespace gui {

namespace {

using theme::state;

constexpr int weeks = 6, cells = 7 * weeks, margin = 4;

constexpr draw::text_options centred{
    .across = draw::align::centre, .down = draw::level::middle, .single = true};

std::u16string date_text(day which) {
    char16_t text[shr_datetime_text_size];
    const shr_datetime record = record_of(which);
    return shr::date_as_shown({text, shr_datetime_format(text, &record, shr_kind_date)}, shr::user_country());
}

std::u16string month_text(day which) {
    const year_month_day date = fields_of(which);
    std::u16string text(shr::user_country().months_alone[static_cast<unsigned>(date.month()) - 1]);
    return text + u' ' + shr::digits(static_cast<int>(date.year()));
}

std::u16string day_number(day which) { return shr::digits(static_cast<unsigned>(fields_of(which).day())); }

// `shr::country` counts the days of the week from Sunday on.
std::size_t weekday_number(day which) { return static_cast<std::size_t>(weekday_of(which) + 1) % 7; }

std::u16string spoken(day which) {
    return std::u16string(shr::user_country().days[weekday_number(which)]) + u", " + day_number(which) +
           u' ' + month_text(which);
}

}  // namespace

int calendar_control::title_height() const { return font().height() + 10; }

draw::size calendar_control::cell() const {
    return {std::max(font().width(u"00") + 14, font().width(u"We") + 8), font().height() + 4};
}

draw::size calendar_control::month_size() const {
    const draw::size each = cell();
    return {(is(MCS_WEEKNUMBERS) ? 8 : 7) * each.width + 2 * margin,
            title_height() + (weeks + 1) * each.height + 3};
}

draw::size calendar_control::needed() const {
    const draw::size month = month_size();
    return {month.width, month.height + today_height()};
}

int calendar_control::shown() const {
    return std::min(12, across() * std::max(1, (area().height() - today_height()) / month_size().height));
}

draw::rectangle calendar_control::month_place(int number) const {
    const draw::size each = month_size();
    const int rows = (shown() + across() - 1) / across();
    const draw::point corner{std::max(0, (area().width() - across() * each.width) / 2),
                             std::max(0, (area().height() - today_height() - rows * each.height) / 2)};
    return draw::rectangle::at(
        corner + draw::point{number % across() * each.width, number / across() * each.height}, each);
}

draw::rectangle calendar_control::today_place() const {
    const int top = month_place(shown() - 1).bottom;
    return {month_place(0).left + margin, top, month_place(0).right - margin, top + today_height()};
}

day calendar_control::first_cell(day month) const {
    return month - days{(weekday_of(month) - first_weekday_ + 7) % 7};
}

draw::rectangle calendar_control::day_place(int number, int cell) const {
    const draw::size each = this->cell();
    const draw::rectangle month = month_place(number);
    const int left = month.left + margin + (is(MCS_WEEKNUMBERS) ? each.width : 0),
              top = month.top + title_height() + each.height + 2;
    return draw::rectangle::at({left + cell % 7 * each.width, top + cell / 7 * each.height}, each);
}

calendar_control::hit calendar_control::at(draw::point place) const {
    const int count = shown();
    if (!is(MCS_NOTODAY) && today_place().contains(place)) return {hit::today, today_};
    for (int number = 0; number < count; ++number) {
        const draw::rectangle month = month_place(number);
        if (!month.contains(place)) continue;
        const draw::size each = cell();
        if (place.y < month.top + title_height()) {
            if (number == 0 && place.x < month.left + title_height()) return {hit::back, {}};
            const bool last = number == std::min(across(), count) - 1;
            if (last && place.x >= month.right - title_height()) return {hit::forth, {}};
            return {};
        }
        const draw::point way = place - day_place(number, 0).corner();
        if (way.x < 0 || way.y < 0) return {};
        const int column = way.x / each.width, row = way.y / each.height;
        if (column > 6 || row >= weeks) return {};
        const day first = add_months(month_, number), found = first_cell(first) + days{7 * row + column};
        const int away = months_between(first, found);
        // Days of neighbouring months show only in the first and the last month.
        if ((away < 0 && number) || (away > 0 && number < count - 1)) return {};
        return {hit::date, found};
    }
    return {};
}

draw::colour calendar_control::colour_of(int which) const {
    if (const auto& own = colours_[static_cast<std::size_t>(which)]) return *own;
    switch (which) {
        case MCSC_TEXT: return its_look().text;
        case MCSC_TITLEBK: return theme::colours().window;
        case MCSC_TITLETEXT: return theme::colours().text;
        case MCSC_TRAILINGTEXT: return theme::colours().disabled_text;
        default: return its_look().background;
    }
}

// Fills the place if the program has set this colour. A disabled calendar looks like a disabled field.
void calendar_control::fill_own(draw::painter& on, int which, const draw::rectangle& place) const {
    const auto& own = colours_[static_cast<std::size_t>(which)];
    if (own) on.fill(place, enabled() ? *own : theme::ground_of_disabled_field(*own));
}

bool calendar_control::is_bold(day which) const {
    const int month = months_between(month_, which) + 1;
    return month >= 0 && month < static_cast<int>(bold_.size()) &&
           bold_[static_cast<std::size_t>(month)] >> (static_cast<unsigned>(fields_of(which).day()) - 1) & 1;
}

void calendar_control::paint_title(draw::painter& on, int number, const draw::rectangle& place) {
    const draw::rectangle title{place.left, place.top, place.right, place.top + title_height()};
    const reading seen = this->seen();
    fill_own(on, MCSC_TITLEBK, seen(title));
    draw::font_request bold = font().request();
    bold.weight = 700;
    on.write(seen(title), month_text(add_months(month_, number)), *draw::find_font(bold),
             enabled() ? colour_of(MCSC_TITLETEXT) : theme::colours().disabled_text, centred);
    const auto arrow = [&](bool forth, const draw::rectangle& where) {
        const state how = theme::when(hot_.what == (forth ? hit::forth : hit::back), state::hot) |
                          theme::when(!enabled(), state::disabled);
        // On a title with a colour of its own the arrow needs a ground.
        const bool is_coloured = colour_of(MCSC_TITLEBK) != theme::colours().window;
        theme::paint(on, is_coloured ? theme::part::button : theme::part::flat_button, how,
                     seen(where.shrunk(3)));
        theme::paint(on, forth != seen.from_right() ? theme::part::arrow_right : theme::part::arrow_left, how,
                     seen(where));
    };
    const int wide = title.height();
    if (number == 0) arrow(false, {title.left, title.top, title.left + wide, title.bottom});
    if (number == std::min(across(), shown()) - 1)
        arrow(true, {title.right - wide, title.top, title.right, title.bottom});
}

void calendar_control::paint_days(draw::painter& on, int number, const draw::rectangle& place) {
    const draw::size each = cell();
    const day month = add_months(month_, number), first = first_cell(month);
    const int left = day_place(number, 0).left, top = place.top + title_height();
    const reading seen = this->seen();
    const draw::colour quiet = enabled() ? theme::colours().quiet_text : theme::colours().disabled_text;
    for (int column = 0; column < 7; ++column) {
        on.write(seen(draw::rectangle::at({left + column * each.width, top}, each)),
                 shr::user_country().shortest_days[weekday_number(first + days{column})], font(), quiet,
                 centred);
    }
    theme::paint(on, theme::part::grid_line, state::normal,
                 seen({left, top + each.height, left + 7 * each.width, top + each.height + 1}));
    draw::font_request heavy = font().request();
    heavy.weight = 700;
    const auto bold = draw::find_font(heavy);
    for (int row = 0; row < weeks; ++row) {
        const int y = day_place(number, 7 * row).top;
        const day monday = first + days{7 * row};
        if (is(MCS_WEEKNUMBERS) && months_between(month, monday) <= 0)
            on.write(seen(draw::rectangle::at({place.left + margin, y}, each)), shr::digits(week_of(monday)),
                     font(), quiet, centred);
        for (int column = 0; column < 7; ++column) {
            const day which = monday + days{column};
            const int away = months_between(month, which);
            if ((away < 0 && number) || (away > 0 && number < shown() - 1) || which < first_day ||
                which > last_day)
                continue;
            const draw::rectangle where = seen(day_place(number, 7 * row + column));
            const bool chosen = which >= chosen_.start && which <= chosen_.end, allowed = may_choose(which);
            const state how =
                theme::when(chosen, state::chosen) | theme::when(!enabled(), state::inactive) |
                theme::when(which == today_ && !is(MCS_NOTODAYCIRCLE), state::standard) |
                theme::when(allowed && hot_.what == hit::date && hot_.which == which, state::hot);
            theme::paint(on, theme::part::day, how, where);
            const draw::colour ink = !enabled() || !allowed ? theme::colours().disabled_text
                                     : chosen               ? theme::text_colour(theme::part::day, how)
                                     : away                 ? colour_of(MCSC_TRAILINGTEXT)
                                                            : colour_of(MCSC_TEXT);
            on.write(where, day_number(which), is_bold(which) ? *bold : font(), ink, centred);
        }
    }
}

void calendar_control::paint_month(draw::painter& on, int number) {
    const draw::rectangle place = month_place(number);
    if ((seen()(place) & on.clipped()).empty()) return;
    fill_own(on, MCSC_MONTHBK, seen()(place));
    paint_title(on, number, place);
    paint_days(on, number, place);
}

void calendar_control::paint(draw::painter& on) {
    fill_own(on, MCSC_BACKGROUND, area());
    const int count = shown();
    for (int number = 0; number < count; ++number) paint_month(on, number);
    if (!is(MCS_NOTODAY)) {
        const state how = theme::when(hot_.what == hit::today, state::hot);
        theme::paint(on, theme::part::flat_button, how, seen()(today_place()));
        on.write(seen()(today_place()), shr::word_for_today() + u": " + date_text(today_), font(),
                 enabled() ? colour_of(MCSC_TEXT) : theme::colours().disabled_text, centred);
    }
    if (focused()) theme::paint(on, theme::part::focus, state::focused, area());
}

// Each day is a part, one of 42 for each month, so that screen readers hear which one the user comes to.
void calendar_control::describe(accessible& what, std::intptr_t part) {
    const day last = anchor_ == chosen_.start ? chosen_.end : chosen_.start;
    const int number = std::clamp(months_between(month_, last), 0, shown() - 1);
    const auto cell = (last - first_cell(add_months(month_, number))).count();
    const int current = cell >= 0 && cell < cells ? number * cells + static_cast<int>(cell) + 1 : 0;
    if (part == OBJID_CLIENT) {
        if (what.role == accessible_role::unknown) what.role = accessible_role::table;
        what.text = date_text(chosen_.start);
        if (chosen_.end != chosen_.start) *what.text += u" - " + date_text(chosen_.end);
        what.read_only = true;
        what.parts = shown() * cells;
        what.current = current;
    } else if (part > 0 && part <= shown() * cells) {
        const int month = static_cast<int>(part - 1) / cells, place = static_cast<int>(part - 1) % cells;
        const day which = first_cell(add_months(month_, month)) + days{place};
        what.name = spoken(which);
        what.role = accessible_role::list_item;
        what.place = seen()(day_place(month, place)).moved(inner_on_screen(window()).corner());
        what.enabled = enabled() && may_choose(which);
        what.selectable = true;
        what.selected = which >= chosen_.start && which <= chosen_.end;
        what.focused = (focused() || done_) && part == current;
    }
}

}  // namespace gui
