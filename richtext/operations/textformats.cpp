// Reads and sets the format of the selection, or of the text typed next.
#include "../view/letterformat.h"
#include "control.h"

using namespace rich_text;

namespace {

// Returns whether `has` is true for all selected letters.
template <class Test>
std::int32_t all_have(HWND window, Test has) {
    return with(
        window,
        [&](rich_control& control) {
            bool result = true;
            // After the first letter that fails, `has` is not called again, although the walk goes
            // on to the end. If no format is visited, the result stays true.
            control.each_selected_format([&](const text_format& each) { result = result && has(each); });
            return result;
        },
        0);
}

template <class Change>
std::int32_t change_paragraphs(HWND window, Change change) {
    // The change is applied to the selection's paragraphs one at a time, so it must set values
    // that do not depend on which paragraph comes first.
    return with(window, [&](rich_control& control) { control.change_paragraphs(change); });
}

const paragraph_format& first_paragraph(rich_control& control) {
    // If several paragraphs are selected, the getters answer for the first alone. The reference
    // points into a paragraph of the story, so use it before anything changes the document.
    return control.edited_story()[control.selected().begin.paragraph]->format;
}

// Gives a pointer to the member, so that reading and setting share one table of numbers. Callers
// must check for null, which stands for an unknown number, before they apply it to a format.
std::int32_t paragraph_format::*indent_of(std::int32_t number) {
    switch (number) {
        case indent::first_line: return &paragraph_format::first_indent;
        case indent::left: return &paragraph_format::left_indent;
        case indent::right: return &paragraph_format::right_indent;
        default: return nullptr;
    }
}

// Read in both directions: RTC_GetAlignment looks up the number for an alignment, RTC_SetAlignment
// the alignment for a number. A new alignment needs just one more row here.
constexpr std::pair<std::int32_t, alignment> known_alignments[]{{alignments::left, alignment::left},
                                                                {alignments::right, alignment::right},
                                                                {alignments::center, alignment::centre},
                                                                {alignments::justify, alignment::justified}};

}  // namespace

std::int32_t RTC_GetAlignment(HWND window) {
    return with(window, [](rich_control& control) {
        for (const auto& [number, which] : known_alignments)
            if (first_paragraph(control).alignment == which) return number;
        return answer::failed;
    });
}

std::int32_t RTC_SetAlignment(HWND window, std::int32_t wanted) {
    const auto* const found =
        std::ranges::find(known_alignments, wanted, &std::pair<std::int32_t, alignment>::first);
    // An unknown number must return here, as the change below reads found->second.
    if (found == std::end(known_alignments)) return answer::failed;
    return change_paragraphs(window, [&](paragraph_format& format) { format.alignment = found->second; });
}

std::int32_t RTC_GetParagraphSetting(HWND window, std::int32_t indent) {
    return with(window, [&](rich_control& control) {
        const auto which = indent_of(indent);
        // Indents are stored in the document's own unit and converted to the one in the control's
        // settings, the reverse of what RTC_SetParagraphSetting does.
        return which ? to_unit(control.its_settings().unit, first_paragraph(control).*which) : answer::failed;
    });
}

std::int32_t RTC_SetParagraphSetting(HWND window, std::int32_t indent, std::int32_t width) {
    const auto which = indent_of(indent);
    if (!which) return answer::failed;
    return with(window, [&](rich_control& control) {
        // The conversion needs the control's settings, so it is done inside the call, but once for
        // all paragraphs.
        const std::int32_t wanted = from_unit(control.its_settings().unit, width);
        control.change_paragraphs([&](paragraph_format& format) { format.*which = wanted; });
    });
}

std::int32_t RTC_GetSpacing(HWND window) {
    return with(window, [](rich_control& control) {
        const line_spacing spacing = first_paragraph(control).spacing;
        // Only spacing in percent can be told as a step; other kinds are answered as 0, like
        // single spacing.
        if (spacing.is != line_spacing::kind::percent) return 0;
        // The limits lie halfway between the steps of 100, 150 and 200 percent, so values from
        // elsewhere are rounded: 120 gives 0, 130 gives 1 and 180 gives 2.
        return spacing.amount < 125 ? 0 : spacing.amount < 175 ? 1 : 2;
    });
}

std::int32_t RTC_SetSpacing(HWND window, std::int32_t spacing) {
    if (spacing < 0 || spacing > 2) return answer::failed;
    return change_paragraphs(window, [&](paragraph_format& format) {
        // Steps 0, 1 and 2 become 100, 150 and 200 percent, which RTC_GetSpacing reads back as the
        // same steps.
        format.spacing = {line_spacing::kind::percent, 100 + 50 * spacing};
    });
}

std::int32_t RTC_GetTextBold(HWND control) {
    // Like the getters below, this is true only if the whole selection has the style; one letter
    // without it makes the answer false.
    return all_have(control, [](auto& each) { return each.bold; });
}
std::int32_t RTC_GetTextItalic(HWND control) {
    return all_have(control, [](auto& each) { return each.italic; });
}
std::int32_t RTC_GetTextStrikeOut(HWND control) {
    return all_have(control, [](auto& each) { return each.struck; });
}
std::int32_t RTC_GetTextUnderline(HWND control) {
    return all_have(control, [](auto& each) { return each.underlined; });
}
std::int32_t RTC_GetTextSubscript(HWND control) {
    return all_have(control, [](auto& each) { return each.raised == raising::subscript; });
}
std::int32_t RTC_GetTextSuperscript(HWND control) {
    return all_have(control, [](auto& each) { return each.raised == raising::superscript; });
}

std::int32_t RTC_SetTextStyle(HWND window, std::int16_t bold, std::int16_t italic, std::int16_t subscript,
                              std::int16_t superscript, std::int16_t struck, std::int16_t underlined) {
    return with(window, [&](rich_control& control) {
        // All the styles are set at once. A 0 takes a style away rather than leaving it, so a
        // caller who wants to change one must pass the present values of the others. Face, size
        // and colour are not touched.
        control.change_letters([&](text_format& format) {
            format.bold = bold;
            format.italic = italic;
            format.struck = struck;
            format.underlined = underlined;
            // A letter can be raised in one way only, so superscript wins if both flags are set.
            format.raised = superscript ? raising::superscript
                            : subscript ? raising::subscript
                                        : raising::none;
        });
    });
}

std::int32_t RTC_GetTextColor(HWND window) {
    return with(window, [](rich_control& control) {
        // Comes from the format for the text typed next, so a selection in several colours is
        // answered with a single one.
        const draw::colour ink = control.format_for_next().colour;
        // A clear ink is replaced by the text colour of the window's look, so the caller gets the
        // colour that such letters are shown in.
        return static_cast<std::int32_t>((ink.clear() ? gui::look_of(control.window()).text : ink).number());
    });
}

std::int32_t RTC_SetTextColor(HWND window, std::int32_t colour) {
    // The cast keeps the bits of negative numbers, so colour_of_letters sees them unchanged.
    const draw::colour ink = colour_of_letters(static_cast<std::uint32_t>(colour));
    return with(window, [&](rich_control& control) {
        control.change_letters([&](text_format& format) { format.colour = ink; });
    });
}
