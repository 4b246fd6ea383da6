// System functions for input fields, and for the rows that fill them.
#include "answers.h"
#include "gridlets/gridlets.h"

namespace {

using namespace richtext;

// Asks for the length first and then for the text. It has the shape ask_text expects, so it also
// serves directly as its callback.
std::u16string name_of_current(HWND control) {
    return text_of<entry::RTC_IFGetCurrentNameLength, entry::RTC_IFGetCurrentName>(control);
}

// The table's order has to follow the script's enumeration: 1 gives `last`, for example. A
// negative location turns into a huge unsigned number, so the one comparison rejects it too, and 0
// is returned.
std::int32_t code_of_location(std::int16_t location) {
    using namespace rich_text::locations;
    constexpr std::int32_t codes[]{first, last, next, previous};
    const auto place = static_cast<std::size_t>(location);
    return place < std::size(codes) ? codes[place] : 0;
}

}  // namespace

OV_EXPORT std::uint32_t rtcInputFieldChangeData(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // The name is read before the data, as the arguments come in that order.
    const std::u16string_view name = given.text(), data = given.text();
    return ask(session, given.has_null(), small_status, [&](HWND control) {
        return call<entry::RTC_IFChangeData>(control, name.data(), data.data());
    });
}

OV_EXPORT std::uint32_t rtcInputFieldGetData(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string_view name = given.text();
    return ask_text(session, given.has_null(), [&](HWND control) {
        return text_of<entry::RTC_IFGetDataLength, entry::RTC_IFGetData>(control, name.data());
    });
}

OV_EXPORT std::uint32_t rtcInputFieldDeleteCurrent(COB_THIS* session, std::uint32_t) {
    return ask(session, false, small_status,
               [](HWND control) { return call<entry::RTC_IFDeleteCurrent>(control); });
}

OV_EXPORT std::uint32_t rtcInputFieldCurrentName(COB_THIS* session, std::uint32_t) {
    return ask_text(session, false, name_of_current);
}

OV_EXPORT std::uint32_t rtcInputFieldInsert(COB_THIS* session, std::uint32_t count) {
    // All fields inserted here are of this one kind; a script chooses only the name.
    constexpr std::int32_t kind = 36;
    sysfunc::arguments given(session, count);
    const std::u16string_view name = given.text();
    return ask(session, given.has_null(), small_status,
               [&](HWND control) { return call<entry::RTC_IFInsert>(control, kind, name.data()); });
}

// Returns the name of the field that was found, or an empty text.
OV_EXPORT std::uint32_t rtcInputFieldLocate(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::int32_t location = code_of_location(given.enumerated());
    const bool has_name = given.has_more();
    const std::u16string_view name = has_name ? given.text() : std::u16string_view();
    return ask_text(session, given.has_null(), [&](HWND control) {
        // A missing name reaches the library as a null pointer. A missing entry counts as nothing
        // found, through the -1.
        const auto found =
            call<entry::RTC_IFLocate>(control, location, has_name ? name.data() : nullptr).value_or(-1);
        // This relies on RTC_IFLocate making the found field the current one, as the name is asked
        // from the control afterwards.
        return found == -1 ? std::u16string() : name_of_current(control);
    });
}

OV_EXPORT std::uint32_t rtcgtShareData(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const auto source = gridlets::find(session, given.object());
    // The shared pointer keeps the rows alive during the call, since the library receives only a
    // plain pointer. Without a source or rows the library isn't called.
    const std::shared_ptr<rich_text::rows> rows = source ? source->share_rows() : nullptr;
    return ask(session, false, small_status, [&](HWND control) {
        return rows ? call<entry::RTC_GTShareData>(control, rows.get()) : std::nullopt;
    });
}
