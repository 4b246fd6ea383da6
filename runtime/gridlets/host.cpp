#include "host.h"

#include "app/records/classtables.h"
#include "app/records/events.h"
#include "desktop/printers.h"
#include "engine/pendingexception.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "engine/waitingscript.h"
#include "objmgr/activities.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/computing.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/sessionwindows.h"
#include "objmgr/systemevents.h"
#include "sql/transactions.h"
#include "sysfunc/units.h"
#include "systemtypes/functions.h"
#include "systemtypes/gridlet.h"
#include "values/convert.h"
#include "values/numbers.h"

namespace gridlets {

namespace {

struct held_host {
    std::unique_ptr<session_host> host;
};

void release(COB_THIS* session, std::span<value_record> values) {
    for (value_record& each : values) ot_free_val_ptr(session, &each);
}

}  // namespace

std::uint16_t script_type(gridlet::type type) {
    using enum shr::db::type;
    switch (type) {
        case boolean: return type_boolean;
        case byte: return type_byte;
        case int16: return type_int;
        case uint16: return type_uint;
        case int32: return type_long;
        case uint32: return type_ulong;
        case int64: return type_longlong;
        case real: return type_real;
        case double_: return type_double;
        case decimal: return type_decimal;
        case blob: return type_blob;
        case date: return type_date;
        case time: return type_time;
        case datetime: return type_datetime;
        default: return type_string;
    }
}

std::uint32_t field_of_name(COB_THIS* session, OB_OBJECT* object) {
    const ob_class_id kind = object ? ob_get_obinst_system_class(session, object) : no_class;
    if (kind == system_type::gridlet::id) return system_type::gridlet::field::gridletname;
    return kind == system_type::datastore::id ? +system_type::datastore::field::gridletname : 0;
}

std::u16string definition_name(COB_THIS* session, OB_OBJECT* object) {
    const std::uint32_t field = field_of_name(session, object);
    const auto* name =
        field ? static_cast<const char16_t*>(ob_get_ptr_field(session, object, field)) : nullptr;
    return name ? name : u"";
}

session_host* host_of(COB_THIS* session) {
    if (!windows_of(session)) return nullptr;
    auto& held = windows_of(session)->attached.get<held_host>();
    if (!held.host) held.host = std::make_unique<session_host>(session);
    return held.host.get();
}

session_host* host_if_any(COB_THIS* session) {
    const held_host* held = windows_of(session) ? windows_of(session)->attached.find<held_host>() : nullptr;
    return held ? held->host.get() : nullptr;
}

session_host::~session_host() {
    if (gridlet::external_functions* engine = load_engine()) engine->session_ends(*this);
}

bool session_host::set_action_code(const OB_OBJECT* object, std::int32_t code) {
    for (running_event* each = running_; each; each = each->outer) {
        if (each->object != object) continue;
        each->code = code;
        return true;
    }
    return false;
}

OB_OBJECT* make_element(COB_THIS* session, std::u16string_view name) {
    OB_OBJECT* element = nullptr;
    if (!ob_instantiate_system_object(session, system_type::gridletobject::id, &element)) return nullptr;
    value_record text{0, value_word::heap, type_string};
    text.set_pointer(ob_dup_string(session, std::u16string(name).c_str()));
    ob_set_field(session, element, system_type::gridletobject::field::name, &text);
    return element;
}

// Converts an argument of an event. Elements of a Gridlet become objects that have their names.
bool session_host::make_argument(std::uint16_t type, const gridlet::value& given, value_record& made) {
    if (type == system_type::gridletobject::id) {
        OB_OBJECT* const element = make_element(session_, given.text);
        if (!element) return false;
        made = {reinterpret_cast<std::uint64_t>(element), value_word::heap, type};
        return true;
    }
    if (!is_class_type(type)) return sql::from_database(session_, given, type, made);
    made = {static_cast<std::uint16_t>(given.integer), value_word::inline16 | value_flag::enumerated, type};
    return true;
}

namespace {

// Converts places and sizes from pixels to the units of scripts.
std::vector<gridlet::value> in_units(gridlet::event happened, std::span<const gridlet::value> given) {
    using enum gridlet::event;
    constexpr gridlet::event with_place[] = {clicked,   doubleclicked, lbuttonup, rbuttondown,
                                             rbuttonup, rbuttondblclk, mousemove};
    std::vector<gridlet::value> values(given.begin(), given.end());
    const bool has_size = happened == resize;
    if (!has_size && !std::ranges::count(with_place, happened)) return values;
    for (const std::size_t each : {0, 1}) {
        std::int64_t& number = values[each + has_size].integer;
        number =
            FN_ConvertUnits(static_cast<std::int32_t>(number), each ? y_pixels_to_units : x_pixels_to_units);
    }
    return values;
}

}  // namespace

bool session_host::hears(gridlet::number gridlet, gridlet::event happened) const {
    const auto found = objects_.find(gridlet);
    return found != objects_.end() &&
           app::scripts_of(session_, found->second)->slot_of(static_cast<std::uint16_t>(happened)) !=
               no_event;
}

// Runs the script of an event. After an uncaught error this returns 1, which ends the engine's operation.
std::int32_t session_host::notify(gridlet::number gridlet, gridlet::event happened,
                                  std::span<const gridlet::value> given) {
    if (happened == gridlet::event::dberror) sql::give_up_common_transaction(session_);
    if (session_->pending_exception || session_->stop_requested) return 1;
    if (!hears(gridlet, happened)) return 0;
    const auto event = static_cast<std::uint16_t>(happened);
    OB_OBJECT* const object = objects_.find(gridlet)->second;
    const std::span<const event_argument> declared = arguments_of_event(event);
    std::vector<value_record> arguments(declared.size());
    const std::vector<gridlet::value> values = in_units(happened, given);
    for (std::size_t i = 0; i < declared.size(); ++i)
        if (!make_argument(declared[i].type, values[i], arguments[i])) {
            release(session_, arguments);
            return 1;
        }
    running_event running{object, {}, running_};
    running_ = &running;
    const event_result result = app::fire_with(session_, object, event, arguments);
    running_ = running.outer;
    if (session_->pending_exception || session_->stop_requested) return 1;
    return running.code.value_or(result.answer);
}

const gridlet::function* session_host::find_in(ob_group* group, ob_class_id class_id, const char16_t* name,
                                               std::span<const value_record> arguments, bool only_computing) {
    const ob_found_routine found =
        objmgr::find_routine_for(session_, group, class_id, name, false, arguments);
    if (!found.routine) return nullptr;
    const ob_prototype& prototype = *found.routine->prototype;
    const std::uint16_t result = prototype.return_type;
    const bool gives_value = result && result != type_any && result < simple_type_count &&
                             !(prototype.flags & ob_prototype::returns_array);
    if (!gives_value || (only_computing && !prototype.only_computes())) return nullptr;
    found_function& made = functions_.emplace_back();
    made.result = sql::database_type(result);
    made.its_class = class_handle(found.group->id, found.class_id);
    made.slot = found.slot;
    made.script_type = result;
    if (prototype.kind() == routine_system && prototype.only_computes()) {
        made.routine = found.routine;
        for (const auto& each : std::span(objmgr::arguments_of(found.group, prototype), arguments.size()))
            made.wanted.push_back(each.type);
    }
    return &made;
}

// Finds functions of the application first, as scripts do, unless `only_computing` is set. Then finds those
// of the system that only compute.
const gridlet::function* session_host::find_function(std::u16string_view name,
                                                     std::span<const gridlet::type> types,
                                                     bool only_computing) {
    std::vector<value_record> arguments;
    for (const gridlet::type each : types) {
        const std::uint16_t type = script_type(each);
        arguments.push_back({0, ot_flags_for_type(session_, std::uint32_t{type} << 16 | no_index), type});
    }
    const std::u16string word(name);
    if (!only_computing) {
        std::uint16_t group_id = no_index, class_id = no_class;
        if (ob_global_func_decl_search(session_, word.c_str(), &group_id, &class_id) != no_index)
            if (auto* found =
                    find_in(find_group(session_, group_id), class_id, word.c_str(), arguments, false))
                return found;
    }
    return find_in(session_->system_typedef_group, system_type::systemfunctions::id, word.c_str(), arguments,
                   true);
}

bool session_host::call(const gridlet::function& called, std::span<const gridlet::value> given,
                        gridlet::value& result) {
    if (session_->pending_exception || session_->stop_requested) return false;
    const auto& function = static_cast<const found_function&>(called);
    // A definition from outside could ask for texts that fill the memory.
    constexpr std::uint32_t longest_item = 1'000'000;
    const bool is_of_system = group_of(function.its_class) == session_->system_typedef_group_id;
    const std::uint32_t longest = std::exchange(session_->run->longest_text, is_of_system ? longest_item : 0);
    const bool is_given = compute(function, given, result) || run(function, given, result);
    session_->run->longest_text = longest;
    return is_given;
}

namespace {

// Makes an operand that points to the argument's data. False when the data would have to be copied.
bool lend(COB_THIS* session, const gridlet::value& given, std::uint16_t wanted, expr_stack_slot& operand) {
    using enum shr::db::type;
    const std::uint16_t type = script_type(given.type);
    const auto point_to = [&](const void* data) {
        operand.value = {reinterpret_cast<std::uint64_t>(data), value_word::heap, type};
        return true;
    };
    if (given.is_null || given.type == boolean)
        return sql::from_database(session, given, type, operand.value);
    if (given.type == text) {
        if (given.text.empty()) return point_to(u"");
        return !given.text.data()[given.text.size()] && point_to(given.text.data());
    }
    if (given.type >= date) return point_to(&given.moment);
    if (given.type == blob) return false;
    numbers::visit(type, [&](auto its_type) {
        using number = numbers::number<its_type>;
        if constexpr (std::is_same_v<number, shr_dec>)
            numbers::put<its_type>(operand, given.decimal);
        else if constexpr (std::is_floating_point_v<number>)
            numbers::put<its_type>(operand, static_cast<number>(given.number));
        else
            numbers::put<its_type>(operand, static_cast<number>(given.integer));
        return 0;
    });
    if (wanted != type && wanted != type_any)
        numbers::visit(wanted, [&](auto its_type) {
            numbers::put<its_type>(operand, numbers::read<numbers::number<its_type>>(session, operand.value));
            return 0;
        });
    return true;
}

}  // namespace

// Calls the native body of a function that only computes, which is quick. False when run() has to do it.
bool session_host::compute(const found_function& called, std::span<const gridlet::value> given,
                           gridlet::value& result) {
    constexpr std::size_t most_arguments = 8;
    if (!called.routine || given.empty() || given.size() > most_arguments || trace_active(session_) ||
        is_told(session_, activity::routine))
        return false;
    void* const body = std::atomic_ref(called.routine->entry_point).load(std::memory_order_relaxed);
    if (!body) return false;
    expr_stack_slot operands[most_arguments] = {}, returned = {};
    for (std::size_t i = 0; i < given.size(); ++i)
        if (!lend(session_, given[i], called.wanted[i], operands[i])) return false;
    const bool has_computed =
        objmgr::try_computing(session_, reinterpret_cast<objmgr::native_routine>(body), operands,
                              static_cast<std::uint32_t>(given.size()), returned);
    const bool is_given = has_computed && take_result(returned.value, result);
    if (returned.value.bits) objmgr::release_result(session_, returned);
    return is_given;
}

bool session_host::take_result(const value_record& returned, gridlet::value& result) {
    std::u16string room;
    const bool is_given = sql::to_database(session_, returned, result, room);
    if (!result.text.empty()) result.text = result_.assign(result.text);
    return is_given;
}

// Calls a function as a script does. After an error the item has no value. Painting has no script around it,
// so the call needs a nesting level of its own, or the error would end the program.
bool session_host::run(const found_function& function, std::span<const gridlet::value> given,
                       gridlet::value& result) {
    const objmgr::nesting_scope nesting(session_);
    std::vector<value_record> arguments(given.size());
    for (std::size_t i = 0; i < given.size(); ++i)
        if (!sql::from_database(session_, given[i], script_type(given[i].type), arguments[i])) {
            release(session_, arguments);
            return false;
        }
    const rt_call_target target{function.its_class, nullptr, target_class, 0};
    std::optional<engine::formula_call> running(session_);
    const std::uint32_t ran =
        rtRoutineExec(session_, &target, arguments.data(), static_cast<std::uint32_t>(arguments.size()),
                      function.slot, 0, 1);
    running.reset();
    const bool has_failed = session_->pending_exception;
    if (has_failed) engine::set_pending_exception(session_, nullptr);
    const expr_stack_slot* returned = ran == routine_ran && !has_failed ? rtReturnValGet(session_) : nullptr;
    const bool is_given =
        returned ? take_result(returned->value, result) : has_failed && !session_->stop_requested;
    rtReturnValFree(session_);
    return is_given;
}

// Reads the definition from the first library that has the entry.
bool session_host::read_definition(const std::u16string& entry, std::u16string& definition) {
    for (const std::u16string& each : objmgr::libraries_of(session_))
        if (auto text =
                libraries::find_text(libraries::open(each.c_str(), SHR_LIB_READ).get(), entry.c_str())) {
            definition = std::move(*text);
            return true;
        }
    return false;
}

bool session_host::choose_printer(gridlet::number gridlet, bool asks, gui::printer_choice& choice,
                                  std::u16string& title) {
    if (const auto found = objects_.find(gridlet); found != objects_.end())
        title = definition_name(session_, found->second);
    return desktop::choose_printer(session_, asks, choice);
}

}  // namespace gridlets
