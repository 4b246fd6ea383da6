// Methods of ink pictures, and those that only ink edits have; the others are in edits.cpp.
#include "controls/controls.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/ink/inkedit.h"
#include "gui/controls/ink/inkpicture.h"
#include "gui/theme/theme.h"
#include "method.h"
#include "sysfunc/inkfiles.h"
#include "systemtypes/enumerations.h"
#include "win/file.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

using namespace ctlmethods;

namespace {

namespace picture = gui::ink_picture;

std::string_view as_text(blob bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

// An item of an enumeration for file formats: see inkfiles.h.
enum class item : std::int16_t {};
std::int32_t number_of(std::optional<item> chosen) {
    return static_cast<std::int32_t>(chosen.value_or(item()));
}

// Ink of ink pictures.

bool show_ink(FN_CTLDATA& control, std::string_view bytes, std::u16string_view file) {
    auto strokes = ink::load(bytes);
    if (!strokes) return false;
    control.attached.get<ink_files>().ink = file;
    picture::show(control.window, std::move(*strokes));
    return true;
}

bool load_ink(FN_CTLDATA& control, std::u16string_view file) {
    const std::optional<std::string> bytes = win::read_file(file);
    return bytes && show_ink(control, *bytes, file);
}

bool load_ink_of_blob(FN_CTLDATA& control, blob bytes) { return show_ink(control, as_text(bytes), {}); }

bool save_ink(FN_CTLDATA& control, std::u16string_view file, std::optional<item> format,
              std::optional<item> compression) {
    if (!save_into(file,
                   ink_bytes(picture::strokes(control.window), number_of(format), number_of(compression))))
        return false;
    control.attached.get<ink_files>().ink = file;
    return true;
}

bool save_ink_to_blob(FN_CTLDATA& control, sysfunc::variable target, std::optional<item> format,
                      std::optional<item> compression) {
    return save_into(target,
                     ink_bytes(picture::strokes(control.window), number_of(format), number_of(compression)));
}

bool reset_ink(FN_CTLDATA& control) { return show_ink(control, {}, {}); }

std::u16string ink_file(FN_CTLDATA& control) { return control.attached.get<ink_files>().ink; }

// Pictures behind the ink.

bool show_picture(FN_CTLDATA& control, std::shared_ptr<const draw::picture> shown, std::u16string_view file) {
    if (!shown) return false;
    control.attached.get<ink_files>().picture = file;
    picture::show_picture(control.window, std::move(shown));
    return true;
}

bool load_picture(FN_CTLDATA& control, std::u16string_view file) {
    return show_picture(control, windows::find_picture(control.session, file), file);
}

bool load_picture_of_blob(FN_CTLDATA& control, blob bytes) {
    return show_picture(control, draw::read_picture(bytes), {});
}

bool reset_picture(FN_CTLDATA& control) {
    control.attached.get<ink_files>().picture.clear();
    picture::show_picture(control.window, nullptr);
    return true;
}

// A saved picture has the built-in colours, not those of the program's theme.
std::optional<std::string> picture_bytes(FN_CTLDATA& control, item format,
                                         std::optional<std::int32_t> with_ink) {
    const gui::theme::with_colours of_paper(&gui::theme::built_in_colours());
    ink::view seen = picture::view(control.window);
    if (!seen.ground.clear())
        seen.ground = colour_of_script(visible_fields(control).number(attribute::backcolor));
    if (with_ink == 0) seen.strokes = {};
    return ink_picture_bytes(seen, number_of(format));
}

bool save_picture(FN_CTLDATA& control, std::u16string_view file, item format,
                  std::optional<std::int32_t> with_ink) {
    if (!save_into(file, picture_bytes(control, format, with_ink))) return false;
    control.attached.get<ink_files>().picture = file;
    return true;
}

bool save_picture_to_blob(FN_CTLDATA& control, sysfunc::variable target, item format,
                          std::optional<std::int32_t> with_ink) {
    return save_into(target, picture_bytes(control, format, with_ink));
}

std::u16string picture_file(FN_CTLDATA& control) { return control.attached.get<ink_files>().picture; }

// Calls a method that saves into a variable. If that is null, nothing is saved.
template <typename... Parameters>
std::uint32_t call_unless_null(COB_THIS* session, std::uint32_t count,
                               bool (*body)(FN_CTLDATA&, Parameters...)) {
    const auto first = session->arg_next;
    const value_record target = sysfunc::arguments(session, count).reference().look();
    session->arg_next = first;
    if (target.is_null()) return sysfunc::give_null(session, type_int);
    return call(session, count, answer::success, body);
}

// Ink edits.

bool clear(HWND edit) {
    gui::ink_edit::drop_ink(edit);
    send(edit, WM_CLEAR);
    return true;
}

bool is_modified(HWND edit) { return send(edit, EM_GETMODIFY); }

template <typename Ask>
std::uint32_t give_status(COB_THIS* session, std::uint16_t type, Ask ask) {
    const FN_CTLDATA* const record = app::record_of(session, session->current_object);
    const auto now = record && record->window ? static_cast<std::uint64_t>(ask(record->window)) : 0;
    return sysfunc::give(session, {now, value_word::inline16 | value_flag::enumerated, type});
}

}  // namespace

OV_METHOD(fnInkPictureLoadInk, success, load_ink)
OV_METHOD(fnInkPictureLoadInkBlob, success, load_ink_of_blob)
OV_METHOD(fnInkPictureSaveInk, success, save_ink)
OV_METHOD(fnInkPictureResetInk, success, reset_ink)
OV_METHOD(fnInkPictureGetInkFilename, text, ink_file)
OV_METHOD(fnInkPictureLoadPicture, success, load_picture)
OV_METHOD(fnInkPictureLoadPictureBlob, success, load_picture_of_blob)
OV_METHOD(fnInkPictureSave, success, save_picture)
OV_METHOD(fnInkPictureResetPicture, success, reset_picture)
OV_METHOD(fnInkPictureGetPictureFilename, text, picture_file)

OV_SYSTEM_FUNCTION(fnInkPictureSaveInkBlob, call_unless_null, save_ink_to_blob)
OV_SYSTEM_FUNCTION(fnInkPictureSaveBlob, call_unless_null, save_picture_to_blob)
OV_EXPORT std::uint32_t fnInkPictureGetStatus(COB_THIS* session, std::uint32_t) {
    return give_status(session, system_type::inkpicturestatus::id, picture::is_drawing);
}

OV_METHOD(fnInkEditClear, success, clear)
OV_METHOD(fnInkEditRecognizeText, success, gui::ink_edit::read_now)
OV_METHOD(fnInkEditGetModified, truth, is_modified)
OV_EXPORT std::uint32_t fnInkEditSetModified(COB_THIS* session, std::uint32_t count) {
    const FN_CTLDATA* const record = app::record_of(session, session->current_object);
    sysfunc::arguments given(session, count);
    const bool to = given.enumerated() != 0;
    if (record && record->window && !given.has_null()) send(record->window, EM_SETMODIFY, to);
    ot_no_return_val(session);
    return 1;
}
OV_EXPORT std::uint32_t fnInkEditGetStatus(COB_THIS* session, std::uint32_t) {
    return give_status(session, system_type::inkeditstatus::id, gui::ink_edit::state);
}
