// The object behind a month calendar. Messages, keys and the pointer stand in calendar.cpp, places and look
// in calendarview.cpp.
#pragma once

#include <array>
#include <vector>

#include "gui/control.h"
#include "gui/controls/dates/calendar.h"
#include "gui/controls/dates/days.h"
#include "gui/controls/dropped.h"
#include "gui/controls/reading.h"
#include "gui/theme/theme.h"

namespace gui {

class calendar_control final : public control, public dropped_window {
  public:
    explicit calendar_control(HWND window);

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    // Shows a calendar that a field drops down.
    void drop(HWND opener, bool at_right, std::function<void(std::optional<shr_datetime>)> done);
    HWND opener() const override { return opener_; }
    void show_there() override;
    void leave() override { finish(done_last_ == marked); }
    void finish(bool take);
    bool press_key(std::uintptr_t key);
    void follow_typed(const std::optional<shr_datetime>& day);

  protected:
    void paint(draw::painter&) override;
    void changed() override;

  private:
    struct span {
        day start, end;
        friend bool operator==(const span&, const span&) = default;
    };

    // calendar.cpp
    std::optional<std::intptr_t> answer_dates(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);
    std::optional<std::intptr_t> answer_settings(std::uint32_t number, std::uintptr_t first,
                                                 std::intptr_t second);
    std::optional<std::intptr_t> answer_input(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);
    int most_days() const { return is(MCS_MULTISELECT) ? most_days_ : 1; }
    bool may_choose(day which) const { return which >= least_ && which <= most_; }
    bool choose(span what);  // without telling the parent
    bool set_range(std::uint32_t which, const shr_datetime* limits);
    std::intptr_t get_months(std::uint32_t kind, shr_datetime* ends) const;
    bool set_bold(std::intptr_t count, const std::uint32_t* months);
    void show_month(day which);  // asks the parent for the bold days
    void ask_for_bold();
    void turn_pages(int count);
    void pick(day to, bool extend);  // for the user: tells the parent
    void tell(std::int32_t code);
    void press(draw::point place);
    void move_pointer(draw::point place);
    void release(draw::point place);

    // calendarview.cpp. Places are computed as in a window that isn't mirrored.
    reading seen() const { return reading(window()); }
    int title_height() const;
    draw::size cell() const;
    draw::size month_size() const;
    draw::size needed() const;  // the size for one month
    int today_height() const { return is(MCS_NOTODAY) ? 0 : cell().height + 2; }
    int across() const { return std::max(1, area().width() / month_size().width); }
    int shown() const;
    draw::rectangle month_place(int number) const;
    draw::rectangle today_place() const;
    day first_cell(day month) const;
    draw::rectangle day_place(int number, int cell) const;
    struct hit {
        enum : unsigned char { nothing, back, forth, date, today } what = nothing;
        day which{};
        friend bool operator==(const hit&, const hit&) = default;
    };
    hit at(draw::point place) const;
    draw::colour colour_of(int which) const;
    void fill_own(draw::painter& on, int which, const draw::rectangle& place) const;
    void paint_month(draw::painter& on, int number);
    void paint_title(draw::painter& on, int number, const draw::rectangle& place);
    void paint_days(draw::painter& on, int number, const draw::rectangle& place);
    bool is_bold(day which) const;
    void describe(accessible& what, std::intptr_t part) override;

    day month_, today_, least_ = first_day, most_ = last_day;
    span chosen_;
    day anchor_;  // the end of the selection that stays when the Shift key extends it
    int most_days_ = 7, step_ = 0, first_weekday_ = 0;
    std::vector<std::uint32_t> bold_;  // bits for each month, from the one before the first shown on
    std::array<std::optional<draw::colour>, 6> colours_;
    hit hot_;
    bool drags_ = false, asks_ = false;
    enum : unsigned char { opened, marked, typed } done_last_ = opened;  // in a dropped calendar
    HWND opener_ = nullptr;
    bool at_right_ = false;  // below the right end of `opener_`
    pointer_hold hold_;
    std::function<void(std::optional<shr_datetime>)> done_;
};

}  // namespace gui
