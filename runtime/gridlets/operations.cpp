// Functions that call one operation of the engine each. gridlet.def lists them with their parameters, and the
// table `rules` has what else differs between them.
#include <tuple>

#include "reading.h"
#include "systemtypes/enumerations.h"

namespace gridlets {

namespace {

// What a function returns without a definition, and whether a null argument makes its result null.
struct rule {
    std::string_view operation;
    std::int32_t without_definition = gridlet::answer::failed;
    std::size_t checked = SIZE_MAX;  // the number of arguments that must not be null
    std::uint32_t refused_by = 0;    // security settings of a session that refuse the function
};
constexpr rule rules[] = {
    {"accept_text", 1},
    {"column_count", 0},
    {"db_error_code", 0},
    {"deleted_count", 0},
    {"filter", 1},
    {"filtered_count", 0},
    {"find", -1, 3},
    {"get_column", 0},
    {"get_row", 0},
    {"get_row_from_id", 0, 0},
    {"get_row_id", 0, 0},
    {"modified_count", 0},
    {"print", -1, SIZE_MAX, 0x04},
    {"print_cancel", -1, SIZE_MAX, 0x40},
    {"reset", 1},
    {"reset_trans_object", -1, SIZE_MAX, 0x04},
    {"row_count", 0},
    {"save_as_ascii", -1, 0, ~0u},
    {"save_as_formatted_text", -1, 0, ~0u},
    {"select_row", 1},
    {"set_culture_format", 0},
    {"set_filter", -1, 0},
    {"set_sort", -1, 0},
    {"sort", 1},
    {"update", 1, SIZE_MAX, 0x04},
};

constexpr rule rule_of(std::string_view operation) {
    for (const rule& each : rules)
        if (each.operation == operation) return each;
    return {operation};
}

template <std::uint16_t type>
std::uint32_t give(COB_THIS* session, std::int32_t answer) {
    // Results of type int are -1 for every failure, those of type long tell failures apart.
    if constexpr (type == type_int)
        return sysfunc::give_int(session, static_cast<std::int16_t>(std::max(answer, -1)));
    if constexpr (type == type_long) return sysfunc::give_long(session, answer);
    // All other results here are items of enumerations.
    if (answer < 0) return sysfunc::give_null(session, type);
    return sysfunc::give(
        session, {static_cast<std::uint16_t>(answer), value_word::inline16 | value_flag::enumerated, type});
}
template <std::uint16_t type>
std::uint32_t give(COB_THIS* session, bool answer) {
    return sysfunc::give_boolean(session, answer);
}
template <std::uint16_t type>
std::uint32_t give(COB_THIS* session, const std::u16string& answer) {
    return sysfunc::give_text(session, answer);
}

template <std::uint16_t type, typename Result, typename... Parameters>
std::uint32_t call(COB_THIS* session, std::uint32_t count, const rule& rule, const char16_t* exported,
                   Result (gridlet::semantic_functions::*operation)(Parameters...)) {
    if (rule.refused_by && sysfunc::is_refused(session, plain_name(exported), rule.refused_by)) return 0;
    const auto gridlet = gridlets::find(session, session->current_object);
    argument_reader given(session, count, gridlet.get(), rule.checked);
    std::tuple<decltype(given.read<Parameters>())...> values{given.read<Parameters>()...};
    if (given.has_failed()) return 0;
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type);
    const auto fail = [&](std::int32_t answer) {
        if constexpr (std::is_same_v<Result, std::int32_t>)
            return give<type>(session, answer);
        else
            return give<type>(session, Result());
    };
    if (!gridlet || !gridlet->has_definition()) {
        constexpr bool names_column = (std::is_same_v<Parameters, gridlet::column_place> || ...);
        return names_column ? sysfunc::give_null(session, type) : fail(rule.without_definition);
    }
    if (!given.is_sound()) return fail(gridlet::answer::failed);
    const Result answer = std::apply(
        [&](auto&... each) { return ((*gridlet).*operation)(static_cast<Parameters>(each)...); }, values);
    std::apply([](auto&... each) { (write_back(each), ...); }, values);
    return give<type>(session, answer);
}

}  // namespace

}  // namespace gridlets

#define OPERATION(exported, name, script_type, type, parameters)                \
    OV_EXPORT std::uint32_t exported(COB_THIS* session, std::uint32_t count) {  \
        static constexpr gridlets::rule rule = gridlets::rule_of(#name);        \
        return gridlets::call<script_type>(session, count, rule, u"" #exported, \
                                           &gridlet::semantic_functions::name); \
    }
#include "gridlet.def"
