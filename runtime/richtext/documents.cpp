// System functions for whole documents: as RTF, in files, and printed.
#include "answers.h"
#include "gui/window.h"
#include "shr/text.h"
#include "sysfunc/programfiles.h"
#include "systemtypes/enumerations.h"

namespace {

using namespace richtext;
using rich_text::file_format::ansi;
using system_type::encoding, system_type::filetype;
namespace message = rich_text::message;

constexpr answers status_or_zero{a_small_number(-1), 0};

// Only wParam can carry a value here and lParam is always 0, so messages that need a pointer are
// sent directly instead. The answer is cut to 32 bits.
std::int32_t ask_control(HWND control, std::uint32_t what, std::intptr_t first = 0) {
    return static_cast<std::int32_t>(SendMessageW(control, what, static_cast<WPARAM>(first), 0));
}

// Changes the edited band, and keeps the scroll position.
void edit_other_band(HWND control, std::int32_t band) {
    // Both positions are read before the band changes, because the change itself may scroll the
    // control. Reading them later would restore the wrong place.
    const std::int32_t across = ask_control(control, message::scrolled_to_across),
                       down = ask_control(control, message::scrolled_to_down);
    FN_RTCSelectBand(control, band);
    ask_control(control, message::scroll_to_across, across);
    ask_control(control, message::scroll_to_down, down);
}

// The length and the copy are asked with the same flag of 1, so that the buffer fits what is
// copied. Nothing to copy and a missing length entry both end as an empty text.
std::u16string copy_selection(HWND control) {
    const std::int32_t length = call<entry::RTC_CopyRTFLength>(control, 1).value_or(0);
    if (length <= 0) return {};
    return filled_text(length, [&](char16_t* rtf, std::int32_t size) {
        (void)call<entry::RTC_CopyRTF>(control, rtf, 1, size);  // empty on failure
    });
}

// Unlike copy_selection, this goes through messages to the control and not through entries of the
// library. The buffer's size travels in wParam and its address in lParam.
std::u16string copy_document(HWND control) {
    const std::int32_t length = ask_control(control, message::document_length);
    if (length <= 0) return {};
    return filled_text(length, [&](char16_t* rtf, std::int32_t size) {
        SendMessageW(control, message::copy_document, static_cast<WPARAM>(size),
                     reinterpret_cast<LPARAM>(rtf));
    });
}

// Picks the type from the extension, with rich text for anything unknown. PDF counts only for
// writing: "report.pdf" gives filetypepdf when saving, but filetyperichtext when inserting. The
// view's data is passed on without its length, so the text behind it must end in a null.
std::int16_t type_of_file(std::u16string_view file, bool writes) {
    // Starts out zeroed, so that a missing RTC_GetExtension leaves an empty extension, which
    // matches no known one and ends as rich text.
    char16_t extension[16]{};
    call<entry::RTC_GetExtension>(file.data(), extension, static_cast<std::int32_t>(std::size(extension)));
    constexpr struct {
        const char16_t* extension;
        std::int16_t type;
    } known[]{{u"txt", filetype::item::filetypetext}, {u"rtf", filetype::item::filetyperichtext},
              {u"htm", filetype::item::filetypehtml}, {u"html", filetype::item::filetypehtml},
              {u"doc", filetype::item::filetypedoc},  {u"pdf", filetype::item::filetypepdf}};
    for (const auto& each : known)
        if (shr_text_same_name(extension, each.extension) &&
            (writes || each.type != filetype::item::filetypepdf))
            return each.type;
    return filetype::item::filetyperichtext;
}

std::int32_t format_to_read(std::int16_t type) {
    switch (type) {
        case filetype::item::filetyperichtext: return rich_text::file_format::rtf;
        case filetype::item::filetypehtml: return rich_text::file_format::html;
        case filetype::item::filetypedoc: return rich_text::file_format::doc;
        // Text comes here, and so does any type without a case above, including a PDF type that a
        // script names itself. format_to_write differs: there an unknown type becomes RTF.
        default: return ansi;
    }
}

// The encoding matters for plain text alone, which is why that case breaks out to the second
// switch while the others return. Text with encodingutf8 gives utf8, but HTML with encodingutf8 is
// still html. An encoding without a case gives ansi.
std::int32_t format_to_write(std::int16_t type, std::int16_t in_encoding) {
    switch (type) {
        case filetype::item::filetypehtml: return rich_text::file_format::html;
        case filetype::item::filetypedoc: return rich_text::file_format::doc;
        case filetype::item::filetypepdf: return rich_text::file_format::pdf;
        case filetype::item::filetypetext: break;
        default: return rich_text::file_format::rtf;
    }
    switch (in_encoding) {
        case encoding::item::encodingutf16le: return rich_text::file_format::utf16le;
        case encoding::item::encodingutf8: return rich_text::file_format::utf8;
        case encoding::item::encodingutf16be: return rich_text::file_format::utf16be;
        default: return ansi;
    }
}

// Lets the control read the printer's settings, which may have changed.
void read_printer_settings(HWND control) {
    constexpr std::uint32_t settings_change = 0x001A;
    // There may be no current control yet when the print functions call this, hence the check.
    if (control) SendMessageW(control, settings_change, 0, reinterpret_cast<LPARAM>(u"windows"));
}

// The status is taken from the low 16 bits and keeps its sign, so 0xFFFF comes back as -1.
// SendMessageW returns only after the message is handled, so `how` may live on the caller's stack.
std::int32_t print(HWND control, const rich_text::print_block& how) {
    return static_cast<std::int16_t>(
        SendMessageW(control, message::print, 0, reinterpret_cast<LPARAM>(&how)));
}

}  // namespace

// Returns the selection, or the whole document with all bands.
OV_EXPORT std::uint32_t rtcCopyRTF(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // Each read moves on to the next argument, so the selection choice has to be read before the
    // band. Without arguments the selection is copied from the band being edited.
    const bool is_selection = !given.has_more() || given.enumerated();
    const std::optional<std::int16_t> band =
        given.has_more() ? std::optional(given.enumerated()) : std::nullopt;
    if (given.has_null()) return sysfunc::give_text(session, {});
    return ask_text(session, false, [&](HWND control) {
        // A selection in the header or footer is copied with the scroll position kept; other cases
        // switch the band plainly. The chosen band stays the edited one after the copy.
        if (band && is_selection && *band >= rich_text::bands::header)
            edit_other_band(control, *band);
        else if (band)
            FN_RTCSelectBand(control, *band);
        return is_selection ? copy_selection(control) : copy_document(control);
    });
}

OV_EXPORT std::uint32_t rtcPasteRTF(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string_view rtf = given.text();
    const std::int32_t asked = given.has_more() ? given.enumerated() : -1;
    // Tells a band that was given from the -1 that stands for none. Without a band, the control is
    // asked which one it edits.
    const bool has_band = count > 1;
    return ask(session, given.has_null(), {a_number(-1), 0}, [&](HWND control) {
        const std::int32_t band = has_band ? asked : ask_control(control, message::edited_band);
        // A band outside the range pastes nothing and answers 0, the same as when RTC_PasteRTF is
        // missing.
        if (band < rich_text::bands::body || band > rich_text::bands::footer) return std::optional(0);
        return std::optional(call<entry::RTC_PasteRTF>(control, rtf.data(), band, 1).value_or(0));
    });
}

OV_EXPORT std::uint32_t rtcInsertDocument(COB_THIS* session, std::uint32_t count) {
    // Asked before anything else, so a refused call reads no arguments and leaves the control
    // alone.
    if (sysfunc::is_refused(session, u"InsertDocument")) return 0;
    sysfunc::arguments given(session, count);
    const std::u16string_view name = given.text();
    // The order of these two matters: both read from the same list, and declarators are evaluated
    // from left to right. Only without a type argument does the extension decide.
    const std::int16_t replaces_all = given.enumerated(),
                       type = given.has_more() ? given.enumerated() : type_of_file(name, false);
    // When the search finds nothing, the name goes to the library as the script gave it. The copy
    // also provides the ending null that c_str() needs.
    const std::u16string file = sysfunc::find_file(session, name).value_or(std::u16string(name));
    return ask(session, given.has_null(), status_or_zero, [&](HWND control) {
        return call<entry::RTC_InsertDocument>(control, file.c_str(), replaces_all, format_to_read(type));
    });
}

OV_EXPORT std::uint32_t rtcSaveDocument(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"SaveDocument")) return 0;
    sysfunc::arguments given(session, count);
    const std::u16string_view file = given.text();
    // Here the extension is judged for writing, so ".pdf" is accepted. The encoding can only
    // follow a type, because it is read after it.
    const std::int16_t type = given.has_more() ? given.enumerated() : type_of_file(file, true),
                       in_encoding = given.has_more() ? given.enumerated() : std::int16_t{0};
    return ask(session, given.has_null(), small_status, [&](HWND control) {
        return call<entry::RTC_SaveDocument>(control, file.data(), format_to_write(type, in_encoding));
    });
}

OV_EXPORT std::uint32_t rtcInsertPicture(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"InsertPicture")) return 0;
    sysfunc::arguments given(session, count);
    const std::u16string_view name = given.text();
    const std::u16string file = sysfunc::find_file(session, name).value_or(std::u16string(name));
    // Asked before the optional percentage is read, so that the picture's name is what it judges.
    // Keep this order when adding arguments.
    const bool has_null = given.has_null();
    const std::int32_t percent = given.has_more() ? given.int_number() : 0;
    return ask(session, has_null, small_status,
               [&](HWND control) { return call<entry::RTC_InsertPicture>(control, file.c_str(), percent); });
}

OV_EXPORT std::uint32_t rtcPrint(COB_THIS* session, std::uint32_t count) {
    // The settings are refreshed before the print block is built and sent, so that the job uses
    // the current printer.
    read_printer_settings(current_control(session));
    sysfunc::arguments given(session, count);
    rich_text::print_block how{};
    how.copies = static_cast<std::uint16_t>(given.int_number());
    const bool has_null = given.has_null();
    const value_record* const pages = given.value();
    // A missing or null page range leaves the pointer null from the initialization above.
    // Otherwise it points into the argument's own value, which has to last until the message
    // returns.
    if (pages && !pages->is_null()) how.pages = static_cast<const char16_t*>(ot_get_valptr(session, pages));
    const value_record* const collates = given.value();
    // Collating is the default: a missing or null argument gives 1, and only a given value can
    // turn it off.
    how.is_collated = !collates || collates->is_null() ? 1 : collates->as_int();
    const value_record* const can_cancel = given.value();
    // The sense is reversed. A given false sets has_no_dialog to 1, while true, null or a missing
    // argument leaves it 0.
    how.has_no_dialog = can_cancel && !can_cancel->is_null() && !can_cancel->as_int();
    return ask(session, has_null, small_status,
               [&](HWND control) { return std::optional(print(control, how)); });
}

OV_EXPORT std::uint32_t rtcPrintEx(COB_THIS* session, std::uint32_t count) {
    read_printer_settings(current_control(session));
    sysfunc::arguments given(session, count);
    rich_text::print_block how{};
    how.copies = 1;
    how.is_collated = how.unused78 = 1;
    // Reversed as in rtcPrint: an argument of 0 means no dialog, and any other value allows it.
    // One collated copy is always asked for.
    how.has_no_dialog = !given.enumerated();
    return ask(session, given.has_null(), small_status,
               [&](HWND control) { return std::optional(print(control, how)); });
}
