// Handles the control's own messages, an older interface for the same operations.
#include "../document/texts.h"
#include "../formats/formats.h"
#include "letterformat.h"
#include "richcontrol.h"

namespace rich_text {

// The header of the first page gets the same number as the ordinary one, and footers likewise, so
// band_of can't give the first page's bands back.
std::int32_t number_of(band which) {
    switch (which) {
        case band::body: return bands::body;
        case band::header:
        case band::first_header: return bands::header;
        default: return bands::footer;
    }
}

// Numbers from outside may be anything; an unknown one gives no band rather than the body.
std::optional<band> band_of(std::int32_t number) {
    switch (number) {
        case bands::body: return band::body;
        case bands::header: return band::header;
        case bands::footer: return band::footer;
        default: return std::nullopt;
    }
}

std::int32_t rich_control::fill(const position_record& record) const {
    const auto [from, to] = counted_selection();
    const std::pair<std::int32_t*, std::int32_t> values[]{{record.from_line, from.line},
                                                          {record.from_character, from.character},
                                                          {record.to_line, to.line},
                                                          {record.to_character, to.character}};
    // The caller's count says how many of the four pointers the record has, in the order above.
    // With 2, just the beginning of the selection is written. Null pointers are skipped, and a
    // count of 0 or less writes nothing but is still answered as done.
    for (std::int32_t number = 0; number < std::min(record.count, 4); ++number)
        if (values[number].first) *values[number].first = values[number].second;
    return answer::done;
}

// An empty document gives an empty string instead of RTF without text, so its length is reported
// as 0.
std::string rich_control::document_as_rtf() const {
    return document_.all().is_empty() ? std::string() : write_rtf(document_.all());
}

std::string rich_control::selected_as_rtf() const {
    // Written as a piece, unlike the whole document above.
    return has_selection() ? write_rtf(copy_of_selected(), extent::piece) : std::string();
}

std::int32_t rich_control::give_letter_format(letter_format& to) const {
    // The caller must fill in the size first. It proves that the record has the layout expected
    // here, before anything is written to it.
    if (to.size != sizeof to) return answer::failed;
    // Letters without their own colour are reported with the window's text colour, since the
    // record has to hold a real one.
    common_format found(its_look().text);
    each_selected_format([&](const text_format& each) { found.add(each); });
    found.write(to);
    return answer::done;
}

std::int32_t rich_control::take_letter_format(const letter_format& from) {
    if (from.size != sizeof from) return answer::failed;
    // The record is applied to each selected format separately, so parts it doesn't name keep
    // their differences within the selection.
    change_letters([&](text_format& format) { apply(from, format); });
    return answer::done;
}

// Handles lines, places and selections. An empty result means that the message is not one of
// these, which differs from the answer failed.
std::optional<std::intptr_t> rich_control::answer_places(std::uint32_t number, std::uintptr_t first,
                                                         std::intptr_t second) {
    const auto said = [](bool done) { return done ? answer::done : answer::failed; };
    const auto as_number = [](auto value) { return static_cast<std::int32_t>(value); };
    switch (number) {
        case message::line_count: return line_count();
        case message::line_length: {
            const std::int32_t line = as_number(second);
            if (line < 1 || line > line_count()) return answer::failed;
            return as_number(text_of_line(static_cast<std::size_t>(line - 1)).size());
        }
        case message::line_text:
            // Takes the line with the caret; the two arguments describe where the text goes, not
            // which line is wanted.
            return gui::give_text(text_of_line(shown_.line_of(edited_band(), caret())), first, second);
        case message::position:
            return second ? fill(*reinterpret_cast<const position_record*>(second)) : answer::failed;
        // The arguments change places here: the second one of the message is passed first.
        case message::place_caret: return said(place_caret({as_number(second), as_number(first)}));
        case message::select_text: return said(select_further(as_number(first), as_number(second)));
        case message::selects_by_places: return 2;
        default: return std::nullopt;
    }
}

// Answers the messages for bands, formats, scrolling and the whole document, and passes the rest
// to answer_places. Messages that carry a record in the second argument fail if it is null.
std::optional<std::intptr_t> rich_control::answer_message(std::uint32_t number, std::uintptr_t first,
                                                          std::intptr_t second) {
    const auto edit_now = [&](band wanted) {
        edit(wanted);
        return answer::done;
    };
    const auto scroll_now = [&](draw::point to) {
        scroll_to(to);
        return answer::done;
    };
    switch (number) {
        case message::edit_header: return edit_now(band::header);
        case message::edit_footer: return edit_now(band::footer);
        case message::edit_body: return edit_now(band::body);
        case message::edited_band: return number_of(edited_band());
        case message::told_arguments: return reinterpret_cast<std::intptr_t>(told_arguments_);
        case message::set_letter_format:
            return second ? take_letter_format(*reinterpret_cast<const letter_format*>(second))
                          : answer::failed;
        case message::get_letter_format:
            return second ? give_letter_format(*reinterpret_cast<letter_format*>(second)) : answer::failed;
        case message::scrolled_to_across: return scrolled_.x;
        case message::scrolled_to_down: return scrolled_.y;
        // The other direction keeps its position. scroll_to limits the value, and the answer is
        // done even if nothing moved.
        case message::scroll_to_across: return scroll_now({static_cast<int>(first), scrolled_.y});
        case message::scroll_to_down: return scroll_now({scrolled_.x, static_cast<int>(first)});
        case message::lay_out: changed(); return answer::done;
        case message::rows_may_differ: letters_.show_row(); return answer::done;
        case message::print:
            return second ? letters_.print(*reinterpret_cast<const print_block*>(second)) : answer::failed;
        case message::document_length:
            // The rows are followed before measuring, just as before copying below. Both messages
            // then write the same document, and the length fits the text that a caller fetches
            // next.
            letters_.follow_rows();
            return static_cast<std::intptr_t>(document_as_rtf().size());
        case message::copy_document: {
            letters_.follow_rows();
            const std::string rtf = document_as_rtf();
            // Each byte of the RTF becomes one UTF-16 unit, so the number of characters equals the
            // length that document_length gives.
            return gui::give_text(std::u16string(rtf.begin(), rtf.end()), first, second);
        }
        default: return answer_places(number, first, second);
    }
}

}  // namespace rich_text
