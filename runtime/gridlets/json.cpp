#include "gridlets/gridletjson.h"
#include "reading.h"

namespace answer = gridlet::answer;

namespace {

enum class wanted { rows, rows_by_key, one_row };

std::uint32_t import_json(COB_THIS* session, std::uint32_t count, wanted what) {
    sysfunc::arguments given(session, count);
    const std::u16string_view json = given.text();
    const std::int32_t row = what == wanted::one_row ? given.long_number() : 0;
    const bool has_null = given.has_null();
    const gridlets::json_import how(session, given);
    if (!session->current_object || has_null) return sysfunc::give_null(session, type_long);
    std::u16string mistake;
    const auto gridlet = gridlets::find_defined(session, session->current_object);
    std::int32_t done = answer::failed;
    if (gridlet && what == wanted::one_row)
        done = gridlet->import_json_row(json, row, how.range.to, mistake);
    else if (gridlet)
        done = gridlet->import_json(json, how.range, what == wanted::rows_by_key, mistake);
    return how.give(session, done, mistake);
}

}  // namespace

std::shared_ptr<gridlet::semantic_functions> gridlets::find_defined(COB_THIS* session, OB_OBJECT* object) {
    auto gridlet = gridlets::find(session, object);
    return gridlet && gridlet->has_definition() ? gridlet : nullptr;
}

// Scripts may pass flags, a buffer and numbers. Two flags are: only changed rows, and with states. Four or
// more are: main, filtered and deleted rows, those of children, and with states.
gridlet::json_choice gridlets::read_json_choice(COB_THIS* session, sysfunc::arguments& given,
                                                bool flag_for_states) {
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
            made.buffers.emplace();
            (*made.buffers)[static_cast<std::size_t>(std::clamp<std::int16_t>(each->as_int(), 0, 2))] = true;
        } else if (numbers < std::size(parts)) {
            *parts[numbers++] = ot_get_long_value(session, each);
        }
    }
    constexpr std::size_t buffers = 4;
    made.has_states = !flags.empty() && flags.size() != buffers && flags.back() == flag_for_states;
    made.only_changed = flags.size() == 2 && flags[0];
    if (flags.size() >= buffers) {
        made.buffers = {flags[0], flags[1], flags[2]};
        made.names_buffers = true;
    }
    return made;
}

gridlets::json_import::json_import(COB_THIS* session, sysfunc::arguments& given) {
    for (std::size_t place = 0; given.has_more();) {
        value_record* each = given.value();
        const bool is_variable = each && each->is_packet();
        if (is_variable)
            told.emplace(session, each);
        else if (!each || each->is_null())
            has_null = true;
        else if (each->type == type_boolean)
            flag = each->as_int() != 0;
        else if (is_item(*each))
            range.to = static_cast<gridlet::buffer>(std::clamp<std::int16_t>(each->as_int(), 0, 2));
        else
            take_number(range, place++, ot_get_long_value(session, each));
    }
}

OV_SYSTEM_FUNCTION(fnImportJson, import_json, wanted::rows)
OV_SYSTEM_FUNCTION(fnImportJsonByKey, import_json, wanted::rows_by_key)
OV_SYSTEM_FUNCTION(fnImportRowFromJson, import_json, wanted::one_row)

OV_EXPORT std::uint32_t fnExportJson(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const gridlet::json_choice choice = gridlets::read_json_choice(session, given);
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_string);
    const auto gridlet = gridlets::find_defined(session, session->current_object);
    return sysfunc::give_text(session, gridlet ? gridlet->export_json(choice) : u"");
}
