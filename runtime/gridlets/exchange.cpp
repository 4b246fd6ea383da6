// Rows of Gridlets in files, texts, JSON and states.
#include "gridlets.h"
#include "gui/clipboard.h"
#include "gui/dialogs.h"
#include "reading.h"
#include "rtdata.h"
#include "shr/crypt.h"
#include "systemtypes.h"
#include "win/utf8.h"

namespace answer = gridlet::answer;

namespace {

constexpr std::u16string_view state_mark = u"OVBLOB";

bool is_item(const value_record& value) {
    return value.flags & value_flag::enumerated || is_class_type(value.type);
}
bool is_reference(const value_record& value) {
    return value.reference_mode() == value_flag::reference_packet;
}

// What the current object's engine has, with a definition; null otherwise.
std::shared_ptr<gridlet::semantic_functions> find_defined(COB_THIS* session) {
    auto gridlet = FN_GTFind(session, session->current_object);
    return gridlet && gridlet->has_definition() ? gridlet : nullptr;
}

std::u16string state_text(std::span<const std::byte> state) {
    return std::u16string(state_mark) + win::from_utf8(shr::crypt::encode(shr::crypt::coding::hex, state));
}

// False for another text.
bool read_state_text(std::u16string_view text, std::vector<std::byte>& state) {
    if (!text.starts_with(state_mark)) return false;
    const std::string digits = win::to_utf8(text.substr(state_mark.size()));
    const shr::crypt::result read = shr::crypt::decode(shr::crypt::coding::hex, digits);
    state.assign(read.data.begin(), read.data.end());
    return read.failed == shr::crypt::failure::none && !state.empty();
}

// Gives the length of the state.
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
    const auto gridlet = FN_GTFind(session, session->current_object);
    const bool can_take = gridlet && (whole || gridlet->has_definition());
    const std::int32_t done = can_take ? gridlet->set_state(whole, state) : answer::failed;
    return sysfunc::give_int(session, static_cast<std::int16_t>(done));
}

// Up to five numbers, in the order of the range; null ones keep what counts without them.
void take_number(gridlet::import_range& range, std::size_t place, std::int32_t number) {
    std::int32_t* const parts[] = {&range.first_row, &range.last_row, &range.first_column, &range.last_column,
                                   &range.gridlet_column};
    if (place < std::size(parts)) *parts[place] = number;
}

// Empty when the user declines, and where there is nobody to ask.
std::u16string ask_for_file(COB_THIS* session, gui::file_question::kind what) {
    gui::file_question question{what};
    question.filters = {{u"Text", {u"*.txt"}},
                        {u"Text with commas", {u"*.csv"}},
                        {u"Workbook", {u"*.xlsx"}},
                        {u"XML", {u"*.xml"}},
                        {u"Report", {u"*.hvr"}}};
    if (what == gui::file_question::kind::save) question.filters.push_back({u"PDF", {u"*.pdf"}});
    question.extension = u"txt";
    const auto chosen = gui::choose_files(FN_RtActiveWnd(session), question);
    return chosen && !chosen->empty() ? chosen->front() : u"";
}

enum class source { file, text, clipboard };

// [TYPE,] [FILE or TEXT,] then the range.
std::uint32_t import_rows(COB_THIS* session, std::uint32_t count, source from) {
    sysfunc::arguments given(session, count);
    std::int32_t type = from == source::file ? 0 : system_type::savetype::item::savetext;
    const value_record* next = given.has_more() ? given.value() : nullptr;
    if (next && is_item(*next)) {
        type = next->as_int();
        next = given.has_more() ? given.value() : nullptr;
    }
    std::u16string text;
    if (from == source::clipboard) {
        text = gui::text_on_clipboard();
    } else if (next) {
        const auto* data =
            static_cast<const char16_t*>(next->is_null() ? nullptr : ot_get_valptr(session, next));
        text = data ? data : u"";
        next = given.has_more() ? given.value() : nullptr;
    }
    gridlet::import_range range;
    for (std::size_t place = 0; next; ++place) {
        take_number(range, place, ot_get_long_value(session, next));
        next = given.has_more() ? given.value() : nullptr;
    }
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_long);
    const auto gridlet = find_defined(session);
    if (!gridlet) return sysfunc::give_long(session, answer::failed);
    if (from == source::file && text.empty()) text = ask_for_file(session, gui::file_question::kind::open);
    return sysfunc::give_long(session, from == source::file ? gridlet->import_file(text, type, range)
                                                            : gridlet->import_text(text, type, range));
}

// What may stand behind a JSON text: a variable for the mistake, a buffer, and numbers.
struct json_arguments {
    json_arguments(COB_THIS* session, sysfunc::arguments& given) {
        for (std::size_t place = 0; given.has_more();) {
            value_record* each = given.value();
            if (!each || each->is_null()) continue;
            if (is_reference(*each))
                told.emplace(session, each);
            else if (is_item(*each))
                range.to = static_cast<gridlet::buffer>(std::clamp<std::int16_t>(each->as_int(), 0, 2));
            else
                take_number(range, place++, ot_get_long_value(session, each));
        }
    }
    std::uint32_t give(COB_THIS* session, std::int32_t answer, const std::u16string& mistake) const {
        if (told) told->set_text(mistake);
        return sysfunc::give_long(session, answer);
    }

    std::optional<sysfunc::variable> told;
    gridlet::import_range range;
};

std::uint32_t import_json(COB_THIS* session, std::uint32_t count, bool by_key) {
    sysfunc::arguments given(session, count);
    const std::u16string_view json = given.text();
    const bool has_null = given.has_null();
    const json_arguments how(session, given);
    if (!session->current_object || has_null) return sysfunc::give_null(session, type_long);
    std::u16string mistake;
    const auto gridlet = find_defined(session);
    const std::int32_t rows =
        gridlet ? gridlet->import_json(json, how.range, by_key, mistake) : answer::failed;
    return how.give(session, rows, mistake);
}

// The flags are, in this order: changed rows alone, states; or main, filtered and deleted rows, rows of
// children, states; or behind a buffer and numbers, states.
gridlet::json_choice json_choice(COB_THIS* session, sysfunc::arguments& given) {
    gridlet::json_choice made;
    std::vector<bool> flags;
    std::size_t numbers = 0;
    std::int32_t* const parts[] = {&made.first_row, &made.last_row, &made.first_column, &made.last_column};
    while (given.has_more()) {
        const value_record* each = given.value();
        if (!each || each->is_null()) continue;
        if (each->type == type_boolean) {
            flags.push_back(each->as_int());
        } else if (is_item(*each)) {
            made.buffers = {};
            made.buffers[static_cast<std::size_t>(std::clamp<std::int16_t>(each->as_int(), 0, 2))] = true;
        } else if (numbers < std::size(parts)) {
            *parts[numbers++] = ot_get_long_value(session, each);
        }
    }
    if (flags.size() >= 4) {
        made.buffers = {flags[0], flags[1], flags[2]};
        made.names_buffers = true;
        made.has_states = flags.size() > 4 && flags[4];
    } else if (numbers) {
        made.has_states = !flags.empty() && flags[0];
    } else {
        made.only_changed = !flags.empty() && flags[0];
        made.has_states = flags.size() > 1 && flags[1];
    }
    return made;
}

}  // namespace

OV_EXPORT std::uint32_t fngtGetChanges(COB_THIS* session, std::uint32_t count) {
    return get_state(session, count, false);
}
OV_EXPORT std::uint32_t fngtGetFullState(COB_THIS* session, std::uint32_t count) {
    return get_state(session, count, true);
}
OV_EXPORT std::uint32_t fnSetChanges(COB_THIS* session, std::uint32_t count) {
    return set_state(session, count, false);
}
OV_EXPORT std::uint32_t fnSetFullState(COB_THIS* session, std::uint32_t count) {
    return set_state(session, count, true);
}

OV_EXPORT std::uint32_t fnImportFile(COB_THIS* session, std::uint32_t count) {
    return import_rows(session, count, source::file);
}
OV_EXPORT std::uint32_t fnImportString(COB_THIS* session, std::uint32_t count) {
    return import_rows(session, count, source::text);
}
OV_EXPORT std::uint32_t fnImportClipboard(COB_THIS* session, std::uint32_t count) {
    return import_rows(session, count, source::clipboard);
}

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

OV_EXPORT std::uint32_t fnImportJson(COB_THIS* session, std::uint32_t count) {
    return import_json(session, count, false);
}
OV_EXPORT std::uint32_t fnImportJsonByKey(COB_THIS* session, std::uint32_t count) {
    return import_json(session, count, true);
}
OV_EXPORT std::uint32_t fnImportRowFromJson(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string_view json = given.text();
    const std::int32_t row = given.long_number();
    const bool has_null = given.has_null();
    const json_arguments how(session, given);
    if (!session->current_object || has_null) return sysfunc::give_null(session, type_long);
    std::u16string mistake;
    const auto gridlet = find_defined(session);
    const std::int32_t done =
        gridlet ? gridlet->import_json_row(json, row, how.range.to, mistake) : answer::failed;
    return how.give(session, done, mistake);
}

OV_EXPORT std::uint32_t fnExportJson(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const gridlet::json_choice choice = json_choice(session, given);
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_string);
    const auto gridlet = find_defined(session);
    return sysfunc::give_text(session, gridlet ? gridlet->export_json(choice) : u"");
}
