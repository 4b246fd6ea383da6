/*
 * Fills lines greedily: it measures word after word, adds each to the current section, which
 * begins at the line's edge or after a tab, and ends the line when a word does not fit. Letters
 * that are taken raise the line's height, and finish() turns the collected range and heights into
 * a text_line, applies the line spacing and begins the next line. Insets are measured in the same
 * way as words, with pictures shrunk to the room.
 */
#include "lines.h"

#include <algorithm>

#include "draw/text.h"
#include "tabs.h"
#include "wordends.h"

namespace rich_text {

line_room room_of(const inset& shown, const letter_font& font, const text_room& in) {
    if (shown.is != inset::kind::picture)
        return {font.width(u"00"), font.above(), font.below(), font.height()};
    // 64 bits hold the products below, which can reach 720,000 * 720,000. Lengths of 0 or less
    // become 1, so no division is by zero.
    std::int64_t width = std::max(sound_length(shown.width), 1),
                 height = std::max(sound_length(shown.height), 1);
    // The height is computed first, as it needs the old width. A picture of 14,400 by 7,200 in a
    // width of 10,800 becomes 10,800 by 5,400; with a height limit of 2,700, it then becomes 5,400
    // by 2,700.
    if (width > in.width) height = std::max<std::int64_t>(height * in.width / width, 1), width = in.width;
    if (in.height > 0 && height > in.height)
        width = std::max<std::int64_t>(width * in.height / height, 1), height = in.height;
    return {static_cast<std::int32_t>(width), static_cast<std::int32_t>(height), 0, font.height()};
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
            if (of_.text[at_] == u'\t') {
                // The tab's own width is not added, since the new section already begins behind
                // it. take() uses only its heights.
                section_ = after_tab(of_.format, edges_, section_.end());
                take(room_between(at_, next), next);
            } else if (add_word(next) && of_.text[at_ - 1] == line_end) {
                finish();
            }
        }
        // An empty text still gets one line, and a line end as the last letter is followed by an
        // empty line. `lines_.empty()` comes before back(), which needs a letter.
        if (at_ > line_begin_ || lines_.empty() || of_.text.back() == line_end) finish();
        return std::move(lines_);
    }

  private:
    // Returns false when the line has ended before or within the word.
    bool add_word(std::size_t next) {
        const std::size_t end = without_blanks(of_.text, at_, next);
        const line_room seen = room_between(at_, end);
        // Works on a copy, so that `section_` is unchanged when the word does not fit;
        // take_letters() relies on that.
        line_section with = section_;
        with.width += seen.width;
        if (with.stop.is == tab_stop::kind::decimal && with.before_point < 0) find_point(with, end);
        // Only the word without its blanks must fit. With an edge at 1,000 and a section that ends
        // at 800, a word of 200 stays and its blank goes beyond the edge; a word of 250 begins the
        // next line. It is split only if it is the first in its line. Either way the finished line
        // has letters, so make() comes to an end.
        if (with.end() + hyphen_behind(end) > edges_.end && seen.width > 0) {
            if (at_ == line_begin_) take_letters(end);
            finish();
            return false;
        }
        take(seen, end);
        if (end < next) {
            const line_room blanks = room_between(end, next);
            // Blanks do not end a line, so their widths could add up without limit; below() caps
            // the sum.
            with.width = below(with.width, blanks.width);
            take(blanks, next);
        }
        section_ = with;
        return true;
    }

    // Returns the width of a soft hyphen at the end of the word, which is shown only if the line ends there.
    std::int32_t hyphen_behind(std::size_t end) {
        // The first test also protects the index `end - 1` when there is no letter before the
        // blanks.
        if (end == at_ || of_.text[end - 1] != soft_hyphen || end == of_.text.size()) return 0;
        return fonts_.of(format_of(of_, end - 1)).width(u"-");
    }

    void find_point(line_section& in, std::size_t end) {
        // Adds to the width of `section_`, not of `in`, which includes this word already. With 300
        // before "12.50" and 200 for "12", the point is at 500. Without a point, the value stays
        // negative and the next word is searched.
        const std::size_t point = decimal_point(std::u16string_view(of_.text).substr(at_, end - at_));
        if (point != std::u16string_view::npos)
            in.before_point = section_.width + room_between(at_, at_ + point).width;
    }

    // Takes as many letters of a word as fit into the line, but at least one.
    void take_letters(std::size_t end) {
        const std::int32_t room = edges_.end - section_.end();
        std::size_t fits = draw::next_letter(of_.text, at_);
        // Measures from the start of the word each time, since the width of a text need not be the
        // sum of its letters' widths. In a room of 1,000, letters of 300 fit 3 times.
        for (std::size_t next = fits; next < end; fits = next) {
            next = draw::next_letter(of_.text, next);
            if (room_between(at_, next).width > room) break;
        }
        take(room_between(at_, fits), fits);
    }

    void take(const line_room& room, std::size_t next) {
        above_ = std::max(above_, room.above);
        below_ = std::max(below_, room.below);
        letters_ = std::max(letters_, room.letters);
        at_ = next;
    }

    // Looks for the run of `begin` from the one found last, since words are measured in their order.
    line_room room_between(std::size_t begin, std::size_t end) {
        while (run_ > 0 && of_.runs[run_ - 1].end > begin) --run_;
        while (of_.runs[run_].end <= begin && run_ + 1 < of_.runs.size()) ++run_;
        // Widths of runs add up, but heights above and below the baseline are maximised
        // separately: runs of 900 + 200 and 700 + 400 need 1,300. An empty range still gets the
        // heights of its run's font.
        line_room sum;
        std::size_t run = run_;
        do {
            const std::size_t part = std::min(end, of_.runs[run].end);
            const line_room room = room_in_run(of_.runs[run].format, begin, part);
            sum.width += room.width;
            sum.above = std::max(sum.above, room.above);
            sum.below = std::max(sum.below, room.below);
            sum.letters = std::max(sum.letters, room.letters);
            begin = part;
        } while (begin < end && ++run < of_.runs.size());
        return sum;
    }

    line_room room_in_run(const text_format& format, std::size_t begin, std::size_t end) {
        const letter_font& font = fonts_.of(format);
        if (format.inset && of_.text[begin] == inset_letter) return room_of(*format.inset, font, in_);
        std::u16string_view text = std::u16string_view(of_.text).substr(begin, end - begin);
        // A soft hyphen at the end has no width here; hyphen_behind() reserves room for the
        // visible one.
        if (text.ends_with(soft_hyphen)) text.remove_suffix(1);
        return {font.width(text), font.above(), font.below(), font.height()};
    }

    void begin_line() {
        line_begin_ = at_;
        section_ = section_from(lines_.empty() ? edges_.first : edges_.others);
        above_ = below_ = letters_ = 0;
    }

    void finish() {
        // Nothing was taken, as in an empty paragraph, so the font at this place gives the height.
        if (above_ + below_ == 0) {
            const letter_font& font = fonts_.of(format_of(of_, at_));
            above_ = font.above(), below_ = font.below(), letters_ = font.height();
        }
        text_line made{static_cast<std::uint32_t>(line_begin_), static_cast<std::uint32_t>(at_),
                       lines_.empty() ? 0 : below(lines_.back().top, lines_.back().height), above_,
                       above_ + below_};
        apply(of_.format.spacing, letters_, made);
        lines_.push_back(made);
        begin_line();
    }

    // With a multiple of the letters' height, the additional space is below them; otherwise above.
    static void apply(const line_spacing& spacing, std::int32_t letters, text_line& to) {
        const std::int32_t natural = to.height;
        switch (spacing.is) {
            case line_spacing::kind::percent:
                // The percentage applies to the letters only, so a picture does not enlarge the
                // space. With letters of 1,000, 150 percent adds 500 below; 80 percent takes 200
                // from above the baseline.
                to.height += static_cast<std::int32_t>(std::int64_t{letters} *
                                                       (std::clamp(spacing.amount, 10, 10'000) - 100) / 100);
                to.above += std::min(to.height - natural, 0);
                break;
            case line_spacing::kind::at_least:
                to.height = std::max(natural, sound_length(spacing.amount));
                to.above += to.height - natural;
                break;
            case line_spacing::kind::exact:
                // Ignores what the line contains, so high letters may reach beyond it. A height of
                // 1,500 puts the baseline at 1,200.
                to.height = std::max(sound_length(spacing.amount), units_per_point);
                to.above = to.height * 4 / 5;
                break;
        }
    }

    const paragraph& of_;
    const text_room in_;
    font_table& fonts_;
    const line_edges edges_;
    const word_ends ends_;
    std::size_t run_ = 0;

    std::vector<text_line> lines_;
    // The current line has the letters from `line_begin_` up to `at_`, which is the first one not
    // yet taken.
    std::size_t at_ = 0, line_begin_ = 0;
    line_section section_;
    std::int32_t above_ = 0, below_ = 0, letters_ = 0;
};

}  // namespace

std::vector<text_line> break_lines(const paragraph& of, const text_room& in, font_table& fonts) {
    return line_maker(of, in, fonts).make();
}

}  // namespace rich_text
