#include <algorithm>

#include "gui/accessible.h"
#include "gui/control.h"
#include "gui/controls/ranges.h"
#include "gui/theme/theme.h"

namespace gui {

namespace {

class progress_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

  protected:
    void paint(draw::painter& on) override;
    void describe(accessible& what, std::intptr_t part) override {
        if (part != OBJID_CLIENT) return;
        if (what.role == accessible_role::unknown) what.role = accessible_role::progress_bar;
        what.value = {double(least_), double(most_), double(position_)};
    }

  private:
    // Answers the previous position.
    std::intptr_t move_to(std::int64_t position) {
        const int before = position_;
        position_ = static_cast<int>(std::clamp<std::int64_t>(position, least_, most_));
        if (position_ != before) invalidate();
        return before;
    }
    void set_range(int least, int most) {
        least_ = std::min(least, most);
        most_ = std::max(least, most);
        move_to(position_);
        invalidate();
    }
    // A step beyond one end of the range goes on from the other end.
    std::intptr_t step() {
        const std::int64_t length = std::int64_t{most_} - least_;
        std::int64_t position = std::int64_t{position_} + step_;
        if (length && position > most_) position = least_ + (position - most_) % length;
        if (length && position < least_) position = most_ - (least_ - position) % length;
        return move_to(position);
    }

    // Returns the part of the bar that is painted: all of it, or whole blocks.
    draw::region shown(const draw::rectangle& done) const;

    int least_ = 0, most_ = 100, position_ = 0, step_ = 10;
};

draw::region progress_control::shown(const draw::rectangle& done) const {
    constexpr int gap = 2, shortest = 6;
    draw::region all(done);
    if (style() & PBS_SMOOTH) return all;
    const bool upright = style() & PBS_VERTICAL;
    const draw::rectangle whole = area();
    const int block = std::max(shortest, (upright ? whole.width() : whole.height()) * 2 / 3) + gap,
              length = upright ? done.height() : done.width();
    const auto hide = [&](int from, int to) {
        all.subtract(upright
                         ? draw::rectangle{whole.left, whole.bottom - to, whole.right, whole.bottom - from}
                         : draw::rectangle{whole.left + from, whole.top, whole.left + to, whole.bottom});
    };
    for (int end = block; end - gap < length; end += block) hide(end - gap, end);
    // The last block is cut only at the end of the range.
    if (position_ < most_ && length % block < block - gap) hide(length - length % block, length);
    return all;
}

void progress_control::paint(draw::painter& on) {
    const draw::rectangle whole = area();
    const theme::state how = theme::when(!enabled(), theme::state::disabled);
    theme::paint(on, theme::part::progress_track, how, whole);
    if (position_ <= least_) return;
    const double share = (double(position_) - least_) / (double(most_) - least_);
    draw::rectangle done = whole;
    if (style() & PBS_VERTICAL)
        done.top = whole.bottom - static_cast<int>(whole.height() * share);
    else
        done.right = static_cast<int>(whole.width() * share);
    const auto inside = on.clip(shown(done));  // so that a short one keeps the round corners of the track
    theme::paint(on, theme::part::progress_bar, how, position_ == most_ ? whole : done);
}

std::intptr_t progress_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const auto value = static_cast<std::int32_t>(first);
    switch (number) {
        case PBM_SETRANGE:
            set_range(static_cast<std::uint16_t>(second), static_cast<std::uint16_t>(second >> 16));
            return 0;
        case PBM_SETRANGE32: set_range(value, static_cast<std::int32_t>(second)); return 0;
        case PBM_SETPOS: return move_to(value);
        case PBM_DELTAPOS: return move_to(std::int64_t{position_} + value);
        case PBM_SETSTEP: return std::exchange(step_, value);
        case PBM_STEPIT: return step();
        case PBM_GETPOS: return position_;
        case WM_ERASEBKGND: return 1;  // what lies behind the bar shows at its round corners
        default: break;
    }
    return control::handle(number, first, second);
}

}  // namespace

std::unique_ptr<control> make_progress(HWND window) { return std::make_unique<progress_control>(window); }

void progress::set_range(HWND window, int least, int most) {
    SendMessageW(window, PBM_SETRANGE32, static_cast<std::uint32_t>(least), most);
}

int progress::position(HWND window) { return static_cast<int>(SendMessageW(window, PBM_GETPOS, 0, 0)); }

}  // namespace gui
