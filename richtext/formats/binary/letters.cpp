// Reads the letters of .doc files: their formats, and special ones that stand for something else.
#include <utility>

#include "../fieldcodes.h"
#include "reader.h"

namespace rich_text::binary {

namespace {

// The first four have this meaning only where the format marks them as special.
enum special : char16_t {
    picture = 1,
    note = 2,
    drawing = 8,
    symbol = u'(',
    field_begin = 0x13,
    field_result = 0x14,
    field_end = 0x15,
};

// Relies on the three codes being contiguous. These letters count even where the format does not
// mark them as special.
bool is_of_field(char16_t letter) { return letter >= field_begin && letter <= field_end; }

std::u16string plain(std::u16string_view letters) {
    constexpr char16_t line_break = 11, fixed_hyphen = 0x1E, soft_hyphen = 0x1F;
    std::u16string made(letters);
    for (char16_t& each : made) {
        if (each == line_break) each = line_end;
        if (each == fixed_hyphen) each = u'\x2011';
        if (each == soft_hyphen) each = u'\xAD';
    }
    return made;
}

}  // namespace

// Keeps the last result, as neighbouring letters often share run and style. The reference is to
// last_look_, which the next call may overwrite.
const letter_look& reader::look_of_letter(std::size_t letter, std::uint32_t style) {
    const format_run* run = file_.letter_format_at(file_.byte_of(letter));
    if (run == last_run_ && style == last_style_ && run) return last_look_;
    last_run_ = run;
    last_style_ = style;
    const letter_look base = styles_[style].letters;
    last_look_ = base;
    if (!run) return last_look_;
    apply(last_look_, run->changes, base, styles_.faces());
    // The first pass serves to find out whether the changes name a character style. If so, the
    // look is built again from the paragraph style, so that the letters' own changes win over the
    // character style.
    if (const std::uint32_t own = last_look_.style) {
        // The character style is applied before the letters' own changes.
        letter_look styled = base;
        styles_.apply_letters(styled, own, base);
        last_look_ = styled;
        apply(last_look_, run->changes, styled, styles_.faces());
    }
    return last_look_;
}

void reader::put_letters(std::size_t begin, std::size_t end, std::uint32_t style) {
    const std::u16string_view all = file_.text();
    while (begin < end) {
        // A copy, since put_special() can read a note or a box before this look is used again.
        const letter_look look = look_of_letter(begin, style);
        const std::size_t run_end = std::min(file_.end_of_run(begin), end);
        while (begin < run_end) {
            // A special look sends letters one by one to put_special(); otherwise text is put in
            // stretches between field letters.
            if (look.is_special || is_of_field(all[begin])) {
                put_special(begin++, look);
                continue;
            }
            std::size_t next = begin;
            while (next < run_end && !is_of_field(all[next])) ++next;
            put(plain(all.substr(begin, next - begin)), look);
            begin = next;
        }
    }
}

void reader::put_special(std::size_t letter, const letter_look& look) {
    switch (file_.text()[letter]) {
        // Field letters are handled even when hidden, so that begins and ends stay paired. fields_
        // is a stack with the innermost field at its back, and open_codes_ counts those whose
        // result has not begun.
        case field_begin:
            fields_.emplace_back();
            ++open_codes_;
            return;
        case field_result: return begin_result(look);
        case field_end: return end_field(look);
        case picture: return put_picture(look);
        case note: return put_note(letter);
        case drawing: return put_shape(letter, look);
        case symbol:
            // The letter comes from the format, not from the text. It is put as it is when
            // without_symbols() has no replacement.
            if (look.symbol) {
                const std::u16string_view given(&look.symbol, 1);
                put(without_symbols(given, look.symbol_face.text()).value_or(std::u16string(given)), look);
            }
            return;
        default: return;
    }
}

void reader::put(std::u16string_view letters, const letter_look& look) {
    if (look.is_hidden) return;
    if (open_codes_) {
        // While an outer field is still in its code, the result of a field nested in that code is
        // dropped.
        if (!fields_.back().has_result) fields_.back().code += letters;
        return;
    }
    if (!fields_.empty() && fields_.back().counts) {
        // The number replaces the stored result: the first visible letters put it in, and
        // exchange() clears it so that later ones add nothing.
        if (fields_.back().number) text().add(std::exchange(fields_.back().number, nullptr), look.format);
        return;
    }
    if (in_note_ && !note_began_) {
        // The bracket waits for the first letter that is not blank, so an empty note leaves no
        // trace.
        letters.remove_prefix(std::min(letters.find_first_not_of(u" \t"), letters.size()));
        if (letters.empty()) return;
        text().add(u" (", look.format);
        note_began_ = true;
    }
    add_letters(text(), letters, look.format, look.complex, look.asian, how_.usual.face);
}

void reader::begin_result(const letter_look& look) {
    if (fields_.empty() || std::exchange(fields_.back().has_result, true)) return;
    field& ended = fields_.back();
    // Only a field outside all other codes is evaluated. With two open, the inner one lowers the
    // count to 1 and gets an empty code; the outer one lowers it to 0 and is read.
    const field_code code = --open_codes_ ? field_code{} : read_field_code(ended.code, ended.form_name);
    ended.is_open = !code.name.empty();
    if (ended.is_open) text().begin_field(code.name);
    ended.number = code.number;
    ended.counts = ended.number != nullptr;
    if (!code.text.empty()) put(code.text, look);
}

void reader::end_field(const letter_look& look) {
    if (fields_.empty()) return;
    // Covers fields that end without a result letter, and keeps open_codes_ right; otherwise it
    // does nothing.
    begin_result(look);
    const field ended = std::move(fields_.back());
    fields_.pop_back();
    // The number is still here when the result had no visible letters.
    if (ended.number) text().add(ended.number, look.format);
    if (ended.is_open) text().end_field(look.format);
}

void reader::put_picture(const letter_look& look) {
    if (look.is_hidden) return;
    const bool in_code = !fields_.empty() && !fields_.back().has_result;
    if (in_code) {
        // In the data of a form field, the name follows a header.
        constexpr std::size_t name = 0x44 + 10;
        // The longest name ends at 78 + 2 + 255 * 2 = 590 bytes, well within this part.
        const std::string_view data = part_of(file_.data(), look.picture, 1000);
        const std::size_t size = std::min<std::size_t>(number_at(data, name, 2), 255);
        for (std::size_t unit = 0; look.is_form && unit < size; ++unit)
            fields_.back().form_name += static_cast<char16_t>(number_at(data, name + 2 + unit * 2, 2));
        return;
    }
    // Pictures are kept by their offset, including null for those that could not be read, so none
    // is decoded twice.
    const auto [found, is_new] = pictures_.try_emplace(look.picture);
    if (is_new && !look.is_form && picture_bytes_left_ > 0)
        found->second = counted(picture_in_data(file_.data(), look.picture));
    if (found->second) text().add(found->second, look.format);
}

// Limits the size of all pictures: damaged files may use the same bytes for many.
std::shared_ptr<const inset> reader::counted(std::shared_ptr<const inset> made) {
    const std::size_t size = made ? made->bytes.size() : 0;
    // The extra 1 makes empty and failed pictures use up the limit too, and min() stops it at 0.
    // The picture that exhausts it is still shown.
    picture_bytes_left_ -= std::min(picture_bytes_left_, size + 1);
    return made;
}

void reader::put_note(std::size_t letter) {
    const auto found = notes_.find(letter);
    // A note within a note is ignored, which also keeps read() from recursing without end.
    if (in_note_ || found == notes_.end()) return;
    in_note_ = true;
    note_began_ = false;
    read({found->second.begin, found->second.end - 1});  // without the paragraph mark at its end
    in_note_ = false;
    if (note_began_) text().add(u")", last_look_.format);
}

// Puts a shape into the text. The text of a box becomes paragraphs before the current one.
void reader::put_shape(std::size_t letter, const letter_look& look) {
    const auto found = shapes_.find(letter);
    if (found == shapes_.end() || in_ != band::body || in_note_ || in_box_) return;
    const shape& its = found->second;
    if (const auto box = boxes_.find(its.id); box != boxes_.end()) {
        // Text already put before the shape is closed as a paragraph of its own, so that it
        // doesn't run into the text of the box.
        if (text().has_text()) text().end_paragraph(paragraph_.format, look.format, paragraph_.in_table);
        in_box_ = true;
        box_in_cell_ = paragraph_.in_table;
        read({box->second.begin, box->second.end - 1});  // without the extra mark at its end
        in_box_ = box_in_cell_ = false;
    } else if (picture_bytes_left_ > 0) {
        if (const auto shown = counted(shape_pictures_.find(its.id, its.width, its.height)))
            text().add(shown, look.format);
    }
}

}  // namespace rich_text::binary
