// Changes the text, and copies and pastes.
#include "../document/editing.h"

#include "../formats/storedtext.h"
#include "control.h"

using namespace rich_text;

namespace {

reading as_read_here(const rich_control& control, extent what) {
    return {control.edited().usual(), control.edited().paper(), what};
}

}  // namespace

std::int32_t RTC_Clear(HWND window, std::int16_t) { return RTC_ReplaceText(window, nullptr); }

std::int32_t RTC_ClearAll(HWND window) {
    return with(window, [](rich_control& control) {
        contents empty(control.edited().usual());
        empty.page = control.edited().paper();
        control.replace_all(std::move(empty));
    });
}

std::int32_t RTC_Copy(HWND window) {
    return with(window, [](rich_control& control) { return control.copy(); });
}

std::int32_t RTC_Cut(HWND window) {
    return with(window, [](rich_control& control) { return control.cut(); });
}

std::int32_t RTC_Paste(HWND window) {
    return with(window, [](rich_control& control) { return control.paste(); });
}

std::int32_t RTC_ReplaceText(HWND window, const char16_t* text) {
    return change_for_good(window, [&](rich_control& control) {
        control.put(std::u16string_view(text ? text : u""));
        return answer::done;
    });
}

std::int32_t RTC_UNDOCanUndo(HWND window) {
    return with(
        window, [](rich_control& control) { return control.can_undo(); }, 0);
}

std::int32_t RTC_UNDOUndo(HWND window, std::int32_t) {
    return with(window, [](rich_control& control) { return control.undo(); });
}

std::int32_t RTC_CopyRTFLength(HWND window, std::int32_t) {
    return with(window, [](rich_control& control) {
        return static_cast<std::int32_t>(control.selected_as_rtf().size());
    });
}

std::int32_t RTC_CopyRTF(HWND window, char16_t* rtf, std::int32_t, std::int32_t size) {
    return with(window, [&](rich_control& control) {
        const std::string selected = control.selected_as_rtf();
        return fill(rtf, size, std::u16string(selected.begin(), selected.end()));
    });
}

// Removes the empty paragraph at the end of a document, which would otherwise grow each time that it is
// stored. Returns whether there was one.
bool take_end(story& body) {
    const bool has_ended =
        body.size() > 1 && is_empty({body.back()}) && !body.back()->row && !body.end()[-2]->row;
    if (has_ended) body.pop_back();
    return has_ended;
}

// Only whole documents have a page setup.
bool is_document(std::u16string_view rtf) { return rtf.find(u"\\margl") != rtf.npos; }

// Replaces an empty document, with its paper, header and footer. The next text that a script inserts begins a
// new paragraph if the stored text has ended one.
void put_document(rich_control& control, const char16_t* rtf) {
    contents all = read_stored(rtf, as_read_here(control, extent::piece));
    bool has_ended = is_rtf(rtf) && take_end(all.of(band::body));
    // A whole document may have another empty paragraph at its end, which takes that text.
    if (has_ended && is_document(rtf)) has_ended = !is_empty({all.of(band::body).back()});
    control.replace_all(std::move(all));
    control.choose({control.end_of_text(), control.end_of_text()});
    if (has_ended) control.paragraph_has_ended();
}

void put_piece(rich_control& control, const char16_t* rtf) {
    story read = read_stored(rtf, as_read_here(control, extent::piece)).of(band::body);
    const bool is_at_end = control.selected() == range{control.end_of_text(), control.end_of_text()};
    if (is_at_end && read.size() == 1 && is_empty(read)) return;
    if (is_at_end && control.has_ended_paragraph()) control.put(u"\r\n");
    control.put(std::move(read));
    control.edited().forget_steps();
}

std::int32_t RTC_PasteRTF(HWND window, const char16_t* rtf, std::int32_t number, std::int32_t) {
    const auto in = band_of(number);
    if (!rtf || !in) return answer::failed;
    return with(window, [&](rich_control& control) {
        if (*in == band::body && control.edited().all().is_empty())
            put_document(control, rtf);
        else
            control.work_in(*in, [&] { put_piece(control, rtf); });
    });
}
