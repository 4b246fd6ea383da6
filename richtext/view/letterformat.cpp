/*
 * Translates between the document's text_format and two outer forms, the letter_format record of
 * messages and a window's font. For a selection, common_format::add takes one format after
 * another, and write then fills the record with what they share. In the other direction apply
 * changes the parts a record names, so a record from a mixed selection leaves the mixed parts
 * alone when it is applied again. A transparent colour stands for letters without one of their
 * own.
 */
#include "letterformat.h"

#include <algorithm>

#include "gui/programcolours.h"
#include "gui/theme/theme.h"

namespace rich_text {

namespace {

// Since raised holds one value, at most one of the subscript and superscript bits is set.
std::uint32_t styles_of(const text_format& format) {
    const std::pair<bool, letter_format::style> all[]{
        {format.bold, letter_format::bold},
        {format.italic, letter_format::italic},
        {format.struck, letter_format::struck},
        {format.underlined, letter_format::underlined},
        {format.raised == raising::subscript, letter_format::subscript},
        {format.raised == raising::superscript, letter_format::superscript}};
    std::uint32_t styles = 0;
    for (const auto& [has, style] : all)
        if (has) styles |= style;
    return styles;
}

// Documents have half points. The pixels were rounded from whole points: 15 from 11, 13 from 10.
std::int32_t half_points(std::int32_t pixels) {
    // 15 pixels give 22 half points, which is 11 points. 13 pixels give 19, and the odd rest lifts
    // them to 20, which is 10 points. Even pixels stay as they are: 14 give 21, or 10.5 points.
    const std::int32_t half = pixels * 3 / 2;
    return pixels % 2 ? half + half % 2 : half;
}

}  // namespace

draw::colour colour_of_letters(std::uint32_t number) {
    return number & window_text_colour ? draw::transparent : gui::theme::colour_of_program(number);
}

text_format with_font(text_format format, const draw::font& font) {
    const draw::font_request& given = font.request();
    // Without a requested pixel size, four fifths of the font's height serve as one: 20 gives 16
    // pixels, hence 12 points.
    const int em = given.pixels > 0 ? given.pixels : font.height() * 4 / 5;
    // The document needs a font name, as other programs read it, too.
    format.face = face_name(given.face.empty() ? u"Tahoma" : given.face);
    format.size = half_points(em) * units_per_point / 2;
    format.bold = given.weight >= 600;
    format.italic = given.italic;
    format.underlined = given.underlined;
    format.struck = given.struck;
    return format;
}

// Comparing with the first format is enough, because all are the same just when each equals the
// first. A part that differed once stays out.
void common_format::add(const text_format& each) {
    if (!first_) {
        first_ = each;
        return;
    }
    const auto keep = [&](letter_format::part part, bool is_same) {
        if (!is_same) same_ &= ~static_cast<std::uint32_t>(part);
    };
    keep(letter_format::of_style, styles_of(*first_) == styles_of(each));
    keep(letter_format::of_size, first_->size == each.size);
    keep(letter_format::of_colour, first_->colour == each.colour);
    keep(letter_format::of_face, first_->face == each.face);
}

// The caller's size survives the clearing. Without any format added, the record names no parts.
void common_format::write(letter_format& to) const {
    const std::uint32_t size = to.size;
    to = {};
    to.size = size;
    if (!first_) return;
    to.parts = same_;
    // Styles, height, colour and face come from the first format even if they differ elsewhere, so
    // a reader has to look at parts first.
    to.styles = styles_of(*first_);
    to.height = first_->size / units_per_twip;
    to.colour = (first_->colour.clear() ? own_ : first_->colour).number();
    // copy returns the number of characters copied, at most one less than the array holds, and the
    // closing zero goes right there.
    to.face[first_->face.text().copy(to.face, std::size(to.face) - 1)] = 0;
}

void apply(const letter_format& from, text_format& to) {
    using style = letter_format::style;
    if (from.parts & letter_format::of_style) {
        to.bold = from.styles & style::bold;
        to.italic = from.styles & style::italic;
        to.struck = from.styles & style::struck;
        to.underlined = from.styles & style::underlined;
        // Superscript wins if a record sets both bits.
        to.raised = from.styles & style::superscript ? raising::superscript
                    : from.styles & style::subscript ? raising::subscript
                                                     : raising::none;
    }
    // Heights are in twips, twentieths of a point, so this keeps sizes between 1 and 300 points.
    if (from.parts & letter_format::of_size) to.size = std::clamp(from.height, 20, 6000) * units_per_twip;
    if (from.parts & letter_format::of_colour) to.colour = colour_of_letters(from.colour);
    // The search is bounded by the array, so a name that fills it without a closing zero is taken
    // whole.
    if (from.parts & letter_format::of_face)
        to.face = face_name(
            std::u16string_view(from.face, std::find(std::begin(from.face), std::end(from.face), u'\0')));
}

}  // namespace rich_text
