// Functions that import and export rows of Gridlets, as files, texts and states.
#include "gridlets/gridletjson.h"
#include "gui/dialogs.h"
#include "objmgr/rtdata.h"
#include "reading.h"
#include "shr/crypt.h"
#include "systemtypes/enumerations.h"
#include "win/utf8.h"

namespace answer = gridlet::answer;

namespace {

constexpr std::u16string_view state_mark = u"OVBLOB";

std::shared_ptr<gridlet::semantic_functions> find_defined(COB_THIS* session) {
    return gridlets::find_defined(session, session->current_object);
}

std::u16string state_text(std::span<const std::byte> state) {
    return std::u16string(state_mark) + win::from_utf8(shr::crypt::encode(shr::crypt::coding::hex, state));
}

// Reads a state from a text. False when the text is no state.
bool read_state_text(std::u16string_view text, std::vector<std::byte>& state) {
    if (!text.starts_with(state_mark)) return false;
    const std::string digits = win::to_utf8(text.substr(state_mark.size()));
    const shr::crypt::result read = shr::crypt::decode(shr::crypt::coding::hex, digits);
    state.assign(read.data.begin(), read.data.end());
    return read.failed == shr::crypt::failure::none && !state.empty();
}

// Stores the state in a variable of the script, and returns its length.
std::uint32_t get_state(COB_THIS* session, std::uint32_t count, bool whole) {
    sysfunc::arguments given(session, count);
    const sysfunc::variable told = given.reference();
    if (given.has_more()) (void)given.value();
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_long);
    const auto gridlet = find_defined(session);
    if (!gridlet) return sysfunc::give_long(session, answer::failed);
    const std::vector<std::byte> state = gridlet->get_state(whole);
    if (told.type() == type_string)
        told.set_text(state_text(state));
    else
        told.set_blob(state);
    return sysfunc::give_long(session, static_cast<std::int32_t>(state.size()));
}

std::uint32_t set_state(COB_THIS* session, std::uint32_t count, bool whole) {
    sysfunc::arguments given(session, count);
    const value_record* value = given.value();
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_int);
    std::vector<std::byte> state;
    if (value->type == type_string) {
        const auto* text = static_cast<const char16_t*>(ot_get_valptr(session, value));
        if (!text || !read_state_text(text, state)) return sysfunc::give_int(session, answer::damaged);
    } else if (const auto* blob = static_cast<const ob_blob*>(ot_get_valptr(session, value))) {
        state.assign(blob->data, blob->data + blob->length);
    }
    const auto gridlet = gridlets::find(session, session->current_object);
    const bool can_take = gridlet && (whole || gridlet->has_definition());
    std::int32_t done = can_take ? gridlet->set_state(whole, state) : answer::failed;
    if (!whole && done == answer::damaged) done = answer::failed;
    return sysfunc::give_int(session, static_cast<std::int16_t>(done));
}

// Asks the user for a file. Returns an empty text when none was chosen.
std::u16string ask_for_file(COB_THIS* session, gui::file_question::kind what) {
    gui::file_question question{what};
    question.filters = {{u"Text", {u"*.txt"}},
                        {u"Text with commas", {u"*.csv"}},
                        {u"Workbook", {u"*.xlsx"}},
                        {u"XML", {u"*.xml"}},
                        {u"Report", {u"*.hvr"}}};
    if (what == gui::file_question::kind::save)
        question.filters.push_back({u"PDF", {u"*.pdf"}});
    else
        question.filters.insert(question.filters.begin(),
                                {u"All types", {u"*.txt", u"*.csv", u"*.xlsx", u"*.xml", u"*.hvr"}});
    question.extension = u"txt";
    const auto chosen = gui::choose_files(FN_RtActiveWnd(session), question);
    return chosen && !chosen->empty() ? chosen->front() : u"";
}

enum class source { file, text, clipboard };
constexpr std::int32_t no_type = -3;  // what import functions return for a null type

// The arguments are [TYPE,] [FILE or TEXT,] and the range.
std::uint32_t import_rows(COB_THIS* session, std::uint32_t count, source from) {
    if (from == source::file && sysfunc::is_refused(session, u"ImportFile")) return 0;
    sysfunc::arguments given(session, count);
    const auto next = [&] { return given.has_more() ? given.value() : nullptr; };
    std::int32_t type = from == source::file ? 0 : system_type::savetype::item::savetext;
    const value_record* each = next();
    if (each && gridlets::is_item(*each)) {
        if (each->is_null()) return sysfunc::give_long(session, no_type);
        type = each->as_int();
        each = next();
    }
    bool has_null = !session->current_object;
    std::u16string text;
    if (from != source::clipboard && each) {
        const void* const data = each->is_null() ? nullptr : ot_get_valptr(session, each);
        if (data) text = static_cast<const char16_t*>(data);
        has_null |= each->is_null() && from == source::text;
        each = next();
    }
    gridlet::import_range range;
    for (std::size_t place = 0; each; each = next()) {
        has_null |= each->is_null();
        if (!has_null) gridlets::take_number(range, place++, ot_get_long_value(session, each));
    }
    const auto gridlet = has_null ? nullptr : find_defined(session);
    if (!gridlet) return sysfunc::give_null(session, type_long);
    if (from == source::file && text.empty()) text = ask_for_file(session, gui::file_question::kind::open);
    return sysfunc::give_long(session, from == source::file        ? gridlet->import_file(text, type, range)
                                       : from == source::clipboard ? gridlet->import_clipboard(type, range)
                                                                   : gridlet->import_text(text, type, range));
}

}  // namespace

OV_SYSTEM_FUNCTION(fngtGetChanges, get_state, false)
OV_SYSTEM_FUNCTION(fngtGetFullState, get_state, true)
OV_SYSTEM_FUNCTION(fnSetChanges, set_state, false)
OV_SYSTEM_FUNCTION(fnSetFullState, set_state, true)

OV_SYSTEM_FUNCTION(fnImportFile, import_rows, source::file)
OV_SYSTEM_FUNCTION(fnImportString, import_rows, source::text)
OV_SYSTEM_FUNCTION(fnImportClipboard, import_rows, source::clipboard)

OV_EXPORT std::uint32_t fnSaveAs(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"SaveAs")) return 0;
    sysfunc::arguments given(session, count);
    std::u16string file(count ? given.text() : u"");
    const std::int16_t type = count ? given.enumerated() : std::int16_t{0};
    const bool has_headings = !count || given.enumerated();
    const std::int16_t encoding =
        given.has_more() ? given.enumerated() : std::int16_t{system_type::encoding::item::encodingutf8};
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_int);
    const auto gridlet = find_defined(session);
    if (gridlet && !count) file = ask_for_file(session, gui::file_question::kind::save);
    return sysfunc::give_success(session,
                                 gridlet && gridlet->save_as(file, type, has_headings, encoding) > 0);
}

OV_EXPORT std::uint32_t fnSaveNativePDFToBlob(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const sysfunc::variable told = given.reference();
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_long);
    const auto gridlet = find_defined(session);
    std::string pdf;
    const std::int32_t done = gridlet ? gridlet->get_pdf(pdf) : answer::failed;
    if (done == answer::done) told.set_blob(std::as_bytes(std::span(pdf)));
    return sysfunc::give_long(session, done);
}
