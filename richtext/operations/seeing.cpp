// Operations for the preview, scrolling, headers and footers, and for the runtime itself.
#include "control.h"

using namespace rich_text;

properties* RTC_UtilGetProp(HWND window) {
    // Callers get null for a window without a control. Otherwise the pointer leads to what the
    // control itself uses, not to a copy, so it must not be kept longer than the control.
    rich_control* const found = control_of(window);
    return found ? &found->own_properties() : nullptr;
}

std::uint32_t RTC_InitParam(creation_block* usual) {
    // Here 0 means failure and 1 success, not the values of answer. No window is involved, as the
    // block is not for a single control.
    if (!usual) return 0;
    set_usual(*usual);
    return 1;
}

void RTC_GetExtension(const char16_t* file, char16_t* extension, std::int32_t size) {
    std::u16string_view name(file ? file : u"");
    name.remove_prefix(name.find_last_of(u"/\\") + 1);  // npos + 1 is 0
    // The folders are already gone, so a dot in them does not count: "a.b/readme" has no
    // extension. The last dot decides: "x.tar.gz" gives "gz", and "x." gives an empty text.
    const std::size_t dot = name.rfind(u'.');
    fill(extension, size, dot == name.npos ? u"" : name.substr(dot + 1));
}

std::int32_t RTC_IsPreview(HWND window) {
    return with(
        window, [](rich_control& control) { return control.is_preview(); }, 0);
}

std::int32_t RTC_Preview(HWND window, std::int16_t flag) {
    return with(window, [&](rich_control& control) { control.preview(flag != 0); });
}

std::int32_t RTC_ShowHeadFoot(HWND window, std::int16_t on, std::int16_t number) {
    // With on at 0, the number is ignored and editing goes back to the body. A number that band_of
    // does not know fails before the control is touched.
    const auto wanted = on ? band_of(number) : band::body;
    if (!wanted) return answer::failed;
    return with(window, [&](rich_control& control) { control.edit(*wanted); });
}

std::int32_t RTC_Scroll(HWND window, std::int32_t lines) {
    return with(window, [&](rich_control& control) { return control.scroll_lines(lines); });
}

std::int32_t RTC_ScrollNextPage(HWND window) {
    return with(window, [](rich_control& control) { return control.scroll_pages(1); });
}

std::int32_t RTC_ScrollPriorPage(HWND window) {
    return with(window, [](rich_control& control) { return control.scroll_pages(-1); });
}
