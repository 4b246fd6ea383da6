// Formats in the formatted text that is being edited: of the selection, or of what is typed next.
#include "gridlet/view/viewcontrol.h"
#include "object.h"
#include "richtext.h"

namespace gridlet {

namespace {

using rich_text::letter_format;

constexpr std::int32_t twips_of_point = 20;

// Converts between the alignments of scripts and those of the library, in both directions.
std::int32_t other_alignment(std::int32_t given) {
    using namespace rich_text::alignments;
    return given == right ? center : given == center ? right : given;
}

std::int32_t exchange_format(HWND editor, std::uint32_t message, letter_format& format) {
    format.size = sizeof format;
    const LRESULT answer = SendMessageW(editor, message, 0, reinterpret_cast<LPARAM>(&format));
    return answer == rich_text::answer::done ? answer::done : answer::failed;
}

}  // namespace

// Both functions fail when no formatted text is edited, since other editors do not know the messages.
std::int32_t object::read_letters(rich_text::letter_format& format) const {
    return exchange_format(editor(), rich_text::message::get_letter_format, format);
}
std::int32_t object::change_letters(rich_text::letter_format format) {
    return exchange_format(editor(), rich_text::message::set_letter_format, format);
}

HWND object::editor() const {
    HWND found = nullptr;
    with_view([&](view_control& view) { found = view.editor(); });
    return found;
}

std::int32_t object::get_rich_text_style(std::int32_t style, bool& value) {
    constexpr std::int32_t styles = 6;  // bits in the order of letter_format::style
    letter_format format{};
    if (style < 0 || style >= styles || read_letters(format) < 0) return answer::failed;
    value = format.styles >> style & 1;
    return answer::done;
}

std::int32_t object::set_rich_text_style(std::int32_t bold, std::int32_t italic, std::int32_t struck,
                                         std::int32_t underlined) {
    letter_format wanted{.parts = letter_format::of_style};
    if (bold) wanted.styles |= letter_format::bold;
    if (italic) wanted.styles |= letter_format::italic;
    if (struck) wanted.styles |= letter_format::struck;
    if (underlined) wanted.styles |= letter_format::underlined;
    return change_letters(wanted);
}

std::int32_t object::get_rich_text_color(std::int32_t& colour) {
    letter_format format{};
    if (read_letters(format) < 0) return answer::failed;
    colour = static_cast<std::int32_t>(format.colour);
    return answer::done;
}

std::int32_t object::set_rich_text_color(std::int32_t colour) {
    return change_letters({.parts = letter_format::of_colour, .colour = static_cast<std::uint32_t>(colour)});
}

std::int32_t object::get_rich_text_size(std::int32_t& points) {
    letter_format format{};
    if (read_letters(format) < 0) return answer::failed;
    points = format.height / twips_of_point;
    return answer::done;
}

std::int32_t object::set_rich_text_size(std::int32_t points) {
    return change_letters({.parts = letter_format::of_size,
                           .height = std::clamp<std::int32_t>(points, 1, INT16_MAX) * twips_of_point});
}

std::int32_t object::get_rich_text_align(std::int32_t& alignment) {
    letter_format format{};
    rich_text::engine* const engine = host().rich_text();
    if (!engine || read_letters(format) < 0) return answer::failed;
    alignment = other_alignment(engine->alignment(editor()));
    return answer::done;
}

std::int32_t object::set_rich_text_align(std::int32_t alignment) {
    letter_format format{};
    rich_text::engine* const engine = host().rich_text();
    if (!engine || read_letters(format) < 0) return answer::failed;
    return engine->set_alignment(editor(), other_alignment(alignment));
}

std::int32_t object::get_rich_text_face_name(std::u16string& face) {
    letter_format format{};
    if (read_letters(format) < 0) return answer::failed;
    const std::u16string_view whole(format.face, std::size(format.face));
    face = whole.substr(0, whole.find(u'\0'));
    return answer::done;
}

std::int32_t object::set_rich_text_face_name(std::u16string_view face) {
    letter_format wanted{.parts = letter_format::of_face};
    face.copy(wanted.face, std::size(wanted.face) - 1);
    return change_letters(wanted);
}

}  // namespace gridlet
