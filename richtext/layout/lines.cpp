#include "lines.h"

#include <algorithm>

#include "draw/text.h"
#include "tabs.h"
#include "wordends.h"

namespace rich_text {

line_room room_of(const inset& shown, const letter_font& font, const text_room& in) {
    if (shown.is != inset::kind::picture) return {font.width(u"00"), font.above(), font.below()};
    std::int64_t width = std::max(shown.width, 1), height = std::max(shown.height, 1);
    if (width > in.width) height = std::max<std::int64_t>(height * in.width / width, 1), width = in.width;
    if (in.height > 0 && height > in.height)
        width = std::max<std::int64_t>(width * in.height / height, 1), height = in.height;
    return {static_cast<std::int32_t>(width), static_cast<std::int32_t>(height), 0};
}

namespace {

class line_maker {
  public:
    line_maker(const paragraph& of, const text_room& in, font_table& fonts)
        : of_(of), in_(in), fonts_(fonts), edges_(of.format, in.width), ends_(of.text) {}

    std::vector<text_line> make() {
        const std::size_t size = of_.text.size();
        begin_line();
        while (at_ < size) {
            const std::size_t next = ends_.after(at_);
            const char16_t first = of_.text[at_];
            const line_room word = room_between(at_, next);
            if (first == u'\t') {
                section_ = after_tab(of_.format, edges_, section_.end());
            } else if (!add_word(word, next)) {
                continue;
            }
            take(word, next);
            if (first == line_end) finish();
        }
        if (at_ > line_begin_ || lines_.empty() || of_.text.back() == line_end) finish();
        return std::move(lines_);
    }

  private:
    // False when the line has ended before the word, or within it.
    bool add_word(const line_room& word, std::size_t next) {
        const std::size_t end = without_blanks(of_.text, at_, next);
        const line_room seen = end < next ? room_between(at_, end) : word;
        line_section with = section_;
        with.width += seen.width;
        if (with.stop.is == tab_stop::kind::decimal && with.before_point < 0) find_point(with, end);
        if (with.end() > edges_.end && seen.width > 0) {
            if (at_ == line_begin_) take_letters(end);
            finish();
            return false;
        }
        with.width += word.width - seen.width;
        section_ = with;
        return true;
    }

    void find_point(line_section& in, std::size_t end) {
        const std::size_t point = of_.text.find_first_of(u".,", at_);
        if (point < end) in.before_point = section_.width + room_between(at_, point).width;
    }

    // As many letters of a word as fit on a line, at least one.
    void take_letters(std::size_t end) {
        const std::int32_t room = edges_.end - section_.end();
        std::size_t fits = draw::next_letter(of_.text, at_);
        for (std::size_t next = fits; next < end; fits = next) {
            next = draw::next_letter(of_.text, next);
            if (room_between(at_, next).width > room) break;
        }
        take(room_between(at_, fits), fits);
    }

    void take(const line_room& room, std::size_t next) {
        above_ = std::max(above_, room.above);
        below_ = std::max(below_, room.below);
        at_ = next;
    }

    // Words are asked for from the front to the back, so the run is mostly the same or the next one.
    line_room room_between(std::size_t begin, std::size_t end) {
        while (run_ > 0 && of_.runs[run_ - 1].end > begin) --run_;
        while (of_.runs[run_].end <= begin && run_ + 1 < of_.runs.size()) ++run_;
        line_room sum;
        std::size_t run = run_;
        do {
            const std::size_t part = std::min(end, of_.runs[run].end);
            const line_room room = room_in_run(of_.runs[run].format, begin, part);
            sum.width += room.width;
            sum.above = std::max(sum.above, room.above);
            sum.below = std::max(sum.below, room.below);
            begin = part;
        } while (begin < end && ++run < of_.runs.size());
        return sum;
    }

    line_room room_in_run(const text_format& format, std::size_t begin, std::size_t end) {
        const letter_font& font = fonts_.of(format);
        if (format.inset && of_.text[begin] == inset_letter) return room_of(*format.inset, font, in_);
        const std::u16string_view text = std::u16string_view(of_.text).substr(begin, end - begin);
        return {font.width(text), font.above(), font.below()};
    }

    void begin_line() {
        line_begin_ = at_;
        section_ = section_from(lines_.empty() ? edges_.first : edges_.others);
        above_ = below_ = 0;
    }

    void finish() {
        if (above_ + below_ == 0) {
            const letter_font& font = fonts_.of(format_of(of_, at_));
            above_ = font.above(), below_ = font.below();
        }
        text_line made{static_cast<std::uint32_t>(line_begin_), static_cast<std::uint32_t>(at_),
                       lines_.empty() ? 0 : below(lines_.back().top, lines_.back().height), above_,
                       above_ + below_};
        apply(of_.format.spacing, made);
        lines_.push_back(made);
        begin_line();
    }

    static void apply(const line_spacing& spacing, text_line& to) {
        const std::int64_t natural = to.height;
        switch (spacing.is) {
            case line_spacing::kind::percent:
                to.height = static_cast<std::int32_t>(natural * std::clamp(spacing.amount, 10, 10'000) / 100);
                break;
            case line_spacing::kind::at_least: to.height = std::max(to.height, spacing.amount); break;
            case line_spacing::kind::exact:
                if (spacing.amount > 0) to.height = spacing.amount;
                break;
        }
        // What is missing or too much stands above the letters.
        to.above += to.height - static_cast<std::int32_t>(natural);
    }

    const paragraph& of_;
    const text_room in_;
    font_table& fonts_;
    const line_edges edges_;
    const word_ends ends_;
    std::size_t run_ = 0;

    std::vector<text_line> lines_;
    std::size_t at_ = 0, line_begin_ = 0;
    line_section section_;
    std::int32_t above_ = 0, below_ = 0;
};

}  // namespace

std::vector<text_line> break_lines(const paragraph& of, const text_room& in, font_table& fonts) {
    return line_maker(of, in, fonts).make();
}

}  // namespace rich_text
