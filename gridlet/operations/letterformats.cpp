// Formats at the caret of a formatted text that is being edited. They count for what is selected, or for what
// is put in next.
#include "gridlet/view/viewcontrol.h"
#include "object.h"
#include "richtext.h"

namespace gridlet {

namespace {

using rich_text::letter_format;

constexpr std::int32_t twips_of_point = 20;

// As scripts and the library count alignments: each way.
std::int32_t other_alignment(std::int32_t given) {
    using namespace rich_text::alignments;
    return given == right ? center : given == center ? right : given;
}

letter_format format_in(HWND editor) {
    letter_format format{};
    format.size = sizeof format;
    SendMessageW(editor, rich_text::message::get_letter_format, 0, reinterpret_cast<LPARAM>(&format));
    return format;
}

std::int32_t put_format(HWND editor, letter_format format) {
    format.size = sizeof format;
    return static_cast<std::int32_t>(
        SendMessageW(editor, rich_text::message::set_letter_format, 0, reinterpret_cast<LPARAM>(&format)));
}

}  // namespace

// Answers `failed` while no formatted text is edited.
template <typename Work>
std::int32_t object::with_formatted_text(const Work& work) {
    rich_text::engine* const engine = host().rich_text();
    HWND editor = nullptr;
    with_view([&](view_control& view) { editor = view.editor(); });
    if (!engine || !editor || !engine->entries().RTC_UtilGetProp(editor)) return answer::failed;
    return work(engine->entries(), editor);
}

std::int32_t object::get_rich_text_style(std::int32_t style, bool& value) {
    constexpr std::int32_t styles = 6;  // in the order of letter_format::style
    if (style < 0 || style >= styles) return answer::failed;
    return with_formatted_text([&](const rich_text::calls&, HWND editor) {
        value = format_in(editor).styles >> style & 1;
        return answer::done;
    });
}

std::int32_t object::set_rich_text_style(bool bold, bool italic, bool struck, bool underlined) {
    return with_formatted_text([&](const rich_text::calls& calls, HWND editor) {
        return calls.RTC_SetTextStyle(editor, bold, italic, false, false, struck, underlined);
    });
}

std::int32_t object::get_rich_text_color(std::int32_t& colour) {
    return with_formatted_text([&](const rich_text::calls& calls, HWND editor) {
        colour = calls.RTC_GetTextColor(editor);
        return answer::done;
    });
}

std::int32_t object::set_rich_text_color(std::int32_t colour) {
    return with_formatted_text(
        [&](const rich_text::calls& calls, HWND editor) { return calls.RTC_SetTextColor(editor, colour); });
}

std::int32_t object::get_rich_text_size(std::int32_t& points) {
    return with_formatted_text([&](const rich_text::calls&, HWND editor) {
        points = format_in(editor).height / twips_of_point;
        return answer::done;
    });
}

std::int32_t object::set_rich_text_size(std::int32_t points) {
    return with_formatted_text([&](const rich_text::calls&, HWND editor) {
        letter_format wanted{};
        wanted.parts = letter_format::of_size;
        wanted.height = std::clamp(points, 1, INT16_MAX) * twips_of_point;
        return put_format(editor, wanted);
    });
}

std::int32_t object::get_rich_text_align(std::int32_t& alignment) {
    return with_formatted_text([&](const rich_text::calls& calls, HWND editor) {
        alignment = other_alignment(calls.RTC_GetAlignment(editor));
        return answer::done;
    });
}

std::int32_t object::set_rich_text_align(std::int32_t alignment) {
    return with_formatted_text([&](const rich_text::calls& calls, HWND editor) {
        return calls.RTC_SetAlignment(editor, other_alignment(alignment));
    });
}

std::int32_t object::get_rich_text_face_name(std::u16string& face) {
    return with_formatted_text([&](const rich_text::calls&, HWND editor) {
        const letter_format format = format_in(editor);
        const std::u16string_view whole(format.face, std::size(format.face));
        face = whole.substr(0, whole.find(u'\0'));
        return answer::done;
    });
}

std::int32_t object::set_rich_text_face_name(std::u16string_view face) {
    return with_formatted_text([&](const rich_text::calls&, HWND editor) {
        letter_format wanted{};
        wanted.parts = letter_format::of_face;
        face.copy(wanted.face, std::size(wanted.face) - 1);
        return put_format(editor, wanted);
    });
}

}  // namespace gridlet
