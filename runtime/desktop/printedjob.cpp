/*
 * Turns calls for text, lines, shapes and pictures into drawing on the pages of a draw::print_job.
 * Output first passes draws(), which refuses a job that has sent raw bytes, turns a page that is
 * complete and marks the present one as touched. Places are then converted from display units to
 * page units and drawn through page(). For a page outside the chosen range that is a painter on a
 * picture of one pixel, so the cursor and the page number advance as if the page were printed.
 */
#include "printedjob.h"

#include <algorithm>
#include <cmath>

namespace desktop {

namespace {

// The units of a page are 1 / 3072 of an inch. A display unit is 7 of them across and 8 of them down.
constexpr int units = 3072, across = 7, down = 8, per_pixel = units / 96;

// Adding half a unit first rounds to the nearest one: across, 10 page units give 13 / 7 = 1 and 11
// give 14 / 7 = 2.
std::int32_t in_display_units(int value, int each) { return (value + each / 2) / each; }
float pen_width(std::int32_t thickness) { return static_cast<float>(std::max(1, thickness) * down); }

// A PDF file gets the margins that printers need, since it may be printed later.
draw::rectangle room_of(const draw::print_job& job, const gui::printer_choice& choice) {
    constexpr int usual_edge = units / 4;
    return choice.settings.file.empty() ? job.printable() : job.printable().shrunk(usual_edge);
}

}  // namespace

std::shared_ptr<const draw::font> printed_job::find_font(draw::font_request request, std::int32_t size) {
    // The product is formed in 64 bits and limited to ten inches either way, so that a large size
    // can't overflow. Size -10 becomes 10 * 3072 / 72 = 426 and size 32 becomes -256; the sign
    // keeps the two kinds of height apart.
    constexpr std::int64_t points = 72;
    // A size above 0 is the height of a line in display units, one below 0 is in points.
    request.pixels = static_cast<int>(
        std::clamp<std::int64_t>(size < 0 ? -std::int64_t{size} * units / points : -std::int64_t{size} * down,
                                 -units * 10, units * 10));
    return draw::find_font(request);
}

std::unique_ptr<printed_job> printed_job::open(std::u16string_view title, const gui::printer_choice& choice) {
    draw::print_settings settings = choice.settings;
    settings.units = units;
    auto job = draw::print_job::open(title, settings);
    if (!job) return nullptr;
    return std::unique_ptr<printed_job>(new printed_job(std::move(job), choice));
}

// room_ is computed from *job_, so job_ must stay declared before it. Font 0 is put in at once,
// because font() looks up font_, which begins at 0.
printed_job::printed_job(std::unique_ptr<draw::print_job> job, const gui::printer_choice& choice)
    : job_(std::move(job)),
      first_page_(choice.first_page),
      last_page_(choice.last_page),
      room_(room_of(*job_, choice)) {
    constexpr std::uint8_t fixed_modern = 0x31;  // a fixed pitch, as scripts align columns with blanks
    fonts_[0] = find_font({.face = u"Courier New", .pitch_and_family = fixed_modern}, -10);
}

bool printed_job::draws() {
    if (content_ == content::raw) return false;
    content_ = content::pages;
    // next_page() calls draws() again, which doesn't come back here because is_full_ is cleared
    // first. It also clears is_touched_, so the mark is set after it.
    if (is_full_) next_page();
    is_touched_ = true;
    return true;
}

draw::painter& printed_job::page() {
    if (is_wanted()) return job_->page();
    if (!nowhere_) {
        nothing_ = std::make_unique<draw::picture>(draw::size{1, 1});
        nowhere_ = std::make_unique<draw::painter>(*nothing_);
    }
    return *nowhere_;
}

draw::point printed_job::on_page(place where) const {
    return {room_.left + (where.x < 0 ? cursor_.x : where.x * across),
            room_.top + (where.y < 0 ? cursor_.y : where.y * down)};
}

draw::rectangle printed_job::on_page(const box& where) const {
    return draw::rectangle::at({room_.left + where.x * across, room_.top + where.y * down},
                               {where.width * across, where.height * down});
}

std::int32_t printed_job::x() const { return in_display_units(cursor_.x, across); }
std::int32_t printed_job::y() const { return in_display_units(cursor_.y, down); }
std::int32_t printed_job::width_of(std::u16string_view text) const {
    return in_display_units(draw::measure(font(), text).width, across);
}
std::int32_t printed_job::line_height() const { return in_display_units(font().height(), down); }

bool printed_job::use_font(std::int32_t number) {
    if (!fonts_.contains(number)) return false;
    font_ = number;
    return true;
}

bool printed_job::next_page() {
    is_full_ = false;
    if (!draws()) return false;
    is_touched_ = false;
    // The page being left counts here, so number_ is raised afterwards. With a range from 2,
    // leaving page 1 doesn't advance the job, and page 2 is drawn on its first sheet.
    if (is_wanted()) job_->next_page();
    ++number_;
    cursor_ = {};
    return true;
}

void printed_job::break_line() {
    // Within these limits a line moves the cursor by at least one unit, and a huge spacing still
    // gives a step that fits an int.
    const double step = std::clamp(font().height() * spacing_, 1.0, 1e6);
    cursor_ = {0, cursor_.y + static_cast<int>(std::lround(step))};
    if (cursor_.y + font().height() > room_.height()) next_page();
}

void printed_job::write_here(std::u16string_view text) {
    const draw::point from = room_.corner() + cursor_;
    page().write({from.x, from.y, room_.right, from.y + font().height()}, text, font(), draw::black);
    cursor_.x += draw::measure(font(), text).width;
}

bool printed_job::write_line(std::u16string_view text) {
    if (!draws()) return false;
    // If the text begins in the middle of a line, its rest is broken again for whole lines.
    for (bool again = true; again;) {
        again = false;
        const bool in_the_middle = cursor_.x > 0;
        const auto lines =
            draw::break_lines(font(), text, {.wrap = true}, std::max(1, room_.width() - cursor_.x));
        for (const draw::text_line& each : lines) {
            write_here(text.substr(each.begin, each.length));
            break_line();
            again = in_the_middle && lines.size() > 1;
            if (!again) continue;
            // The lines were broken for the narrow rest of the present line, so one piece is
            // printed and the remainder goes round again at full width. With 1000 units of room
            // and the cursor at 700, the first round breaks at 300 and the second at 1000.
            text.remove_prefix(lines[1].begin);
            break;
        }
    }
    return true;
}

bool printed_job::write(std::u16string_view text, place where) {
    if (!draws()) return false;
    cursor_ = on_page(where) - room_.corner();
    write_here(text);
    return true;
}

bool printed_job::move_to(std::int32_t x) {
    if (!draws()) return false;
    cursor_.x = x * across;
    return true;
}

bool printed_job::line(place from, place to, std::int32_t thickness) {
    if (!draws()) return false;
    page().line(on_page(from), on_page(to), {draw::black, pen_width(thickness)});
    return true;
}

bool printed_job::shape(draw::shape_kind kind, const box& where, place corner, std::int32_t thickness) {
    if (!draws()) return false;
    page().shape(kind, on_page(where), {draw::black, pen_width(thickness)}, {},
                 {std::max(0, corner.x) * across, std::max(0, corner.y) * down});
    return true;
}

bool printed_job::put(const draw::picture& picture, const box& where) {
    return put(picture.area(), where,
               [&](draw::painter& on) { on.put({}, picture, {.area = picture.area()}); });
}

bool printed_job::put(draw::size from, const box& where, const std::function<void(draw::painter&)>& paint) {
    if (!draws()) return false;
    if (from.empty()) return true;
    const draw::rectangle area = on_page(where);
    // 200 display units are 1400 page units, so a picture 100 pixels wide is scaled by 14. Without
    // a width the scale is 32, which makes 96 pixels an inch.
    const double wide = where.width > 0 ? 1.0 * area.width() / from.width : per_pixel,
                 high = where.height > 0 ? 1.0 * area.height() / from.height : per_pixel;
    draw::painter& on = page();
    const auto moved = on.move_origin(area.corner());
    const auto larger = on.scale(wide, high);
    const auto inside = on.clip(draw::rectangle{0, 0, from.width, from.height});
    paint(on);
    return true;
}

bool printed_job::put_page(const std::function<void(draw::painter&)>& paint) {
    if (is_touched_) next_page();
    if (!draws()) return false;
    // The next output turns the page, not this call, so a job that ends here gets no further page.
    // If that output is put_page() again, next_page() clears both flags and the page is turned
    // once.
    is_full_ = true;
    const auto moved = page().move_origin(room_.corner());
    const auto larger = page().scale(per_pixel, per_pixel);
    paint(page());
    return true;
}

draw::size printed_job::pixels_on_page() const {
    return {room_.width() / per_pixel, room_.height() / per_pixel};
}

bool printed_job::send(std::string_view bytes) {
    if (content_ == content::pages) return false;
    content_ = content::raw;
    return job_->send(std::as_bytes(std::span(bytes)));
}

}  // namespace desktop
