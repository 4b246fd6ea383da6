// Routines of a transaction object that stand for stored procedures.
//
// The results of the procedure are copied before any script runs, since an event, or the assignment to a
// field, may disconnect. After a failure of the database, which is no runtime error, the result is null.
#include <deque>

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/calls.h"
#include "objmgr/prototypes.h"
#include "rows.h"
#include "values/arguments.h"
#include "values/arrays.h"
#include "values/assign.h"
#include "values/convert.h"

namespace {

using sql::packet_of;

// Only string and char may travel as text. Another type that database_type maps to text is
// refused, and so is longptr whatever it maps to.
bool is_supported(std::uint16_t type) {
    return type == type_string || type == type_char ||
           (type != type_longptr && sql::database_type(type) != shr::db::type::text);
}

// Returns the variable behind a packet; null when its object has gone.
value_record* target_of(COB_THIS* session, const ot_refpak& packet) {
    // The target of a variable's packet is the value itself, while for fields it is the object,
    // and the value has to be looked up by index.
    if (packet.kind == refpak_variable || !packet.target) return static_cast<value_record*>(packet.target);
    auto* object = static_cast<OB_OBJECT*>(packet.target);
    return packet.kind == refpak_field
               ? ot_get_field_lv(session, object, packet.field_index)
               : ot_get_field_item_lv(session, object, packet.field_index, packet.item_index);
}

// One call, used in a fixed order: bind, run, write back. The vectors run parallel to the given
// slots, so index i means the same argument in all of them. The slots are only viewed, so they
// must stay on the expression stack as long as this object lives.
class remote_call {
  public:
    remote_call(COB_THIS* session, std::span<const expr_stack_slot> given,
                const ob_prototype_argument* declared)
        : session_(session),
          given_(given),
          declared_(declared),
          arguments_(given.size()),
          outputs_(given.size()) {}
    // Covers the calls that never reach the write-back, for instance when an output could not be
    // converted or the database's error was reported.
    ~remote_call() {
        for (std::vector<value_record>& values : outputs_)
            for (value_record& left : values) ot_free_out_node(session_, &left);
    }
    // A copy would release the same output values a second time.
    remote_call(const remote_call&) = delete;
    remote_call& operator=(const remote_call&) = delete;

    // Returns the number of the runtime error, or 0.
    std::uint32_t ot_rpc_bind_args(const shr::db::capabilities& can) {
        for (std::size_t i = 0; i < given_.size(); ++i) {
            const ot_refpak* packet = packet_of(given_[i].value);
            // An argument without a packet, such as the result of an expression, is sent straight
            // from its stack slot.
            const value_record* value = packet ? target_of(session_, *packet) : &given_[i].value;
            shr::db::argument& argument = arguments_[i];
            // A reference parameter that was given a plain value has nowhere to write to, so it is
            // sent as input only.
            argument.is_output = packet && declared_[i].mode() == pass_reference;
            argument.is_array = declared_[i].is_array();
            // Tested before the type, so that a database without array arguments gives no_arrays
            // even when the item type is unsupported as well.
            if (argument.is_array && !can.array_arguments) return error::no_arrays;
            if (!value || !is_supported(declared_[i].type)) return error::unsupported_type;
            if (!(argument.is_array ? ot_rpc_bind_array(*value, declared_[i], argument)
                                    : bind_value(*value, declared_[i], argument.value)))
                return error::unsupported_type;
        }
        return 0;
    }

    // Calls the procedure. The result is null unless that succeeds.
    shr::db::outcome run(shr::db::connection& over, std::u16string_view name, std::uint16_t result_type,
                         value_record& result) {
        // Local to this method, so the statement is gone before the caller reports or writes back,
        // either of which may disconnect.
        shr::db::statement statement(over);
        shr::db::value fetched{sql::database_type(result_type)};
        shr::db::outcome ran =
            statement.call(name, arguments_, result_type == type_void ? nullptr : &fetched);
        if (!ran) return ran;
        has_memory_ = result_type == type_void || sql::from_database(session_, fetched, result_type, result);
        // A single value is viewed as a span of one, so both kinds share the loop. The &= doesn't
        // short-circuit: after a failed conversion the others still run, and outputs_ keeps one
        // entry for each value.
        for (std::size_t i = 0; i < arguments_.size(); ++i) {
            if (!arguments_[i].is_output) continue;
            for (const shr::db::value& each :
                 arguments_[i].is_array ? std::span(arguments_[i].items) : std::span(&arguments_[i].value, 1))
                has_memory_ &=
                    sql::from_database(session_, each, declared_[i].type, outputs_[i].emplace_back());
        }
        return ran;
    }
    bool has_memory() const { return has_memory_; }

    void ot_rpc_write_back() {
        for (std::size_t i = 0; i < arguments_.size(); ++i) {
            const ot_refpak* packet = packet_of(given_[i].value);
            // Looked up again instead of kept from binding, since an earlier assignment or
            // callback in this loop may have destroyed the object; its argument is then skipped.
            // The packet can't be null here, as is_output is set only where there is one.
            value_record* target = arguments_[i].is_output ? target_of(session_, *packet) : nullptr;
            if (!target) continue;
            if (arguments_[i].is_array)
                write_items(*target, outputs_[i]);
            else
                ot_set_lvalue(session_, no_index, target, &outputs_[i][0], 0);
            // Fields and their items have an owner to notify, and it hears of the change only
            // after the value is stored.
            if (packet->kind != refpak_variable && packet->update_callback)
                packet->update_callback(session_, static_cast<OB_OBJECT*>(packet->target),
                                        packet->field_index, packet->item_index);
        }
    }

  private:
    bool bind_value(const value_record& given, const ob_prototype_argument& declared, shr::db::value& bound) {
        if (!sql::to_database(session_, given, bound, rooms_.emplace_back())) return false;
        // A null takes the declared type, or it would fail the comparison at the end.
        if (bound.is_null) bound.type = sql::database_type(declared.type);
        // The declared decimal places start at bit 3 of the flags, and no_places serves both as
        // mask and as the value for none. With 2 places, 3.14159 is sent as 3.14.
        const unsigned places = declared.flags >> 3 & no_places;
        if (bound.type == shr::db::type::decimal && !bound.is_null && places != no_places &&
            !(bound.decimal.flags & 0xFF))
            shr_dec_round(&bound.decimal, &bound.decimal, static_cast<int>(places));
        // Nothing is converted to the declared type here: a value that arrives as another database
        // type makes the call fail with unsupported_type.
        return bound.type == sql::database_type(declared.type);
    }

    bool ot_rpc_bind_array(const value_record& given, const ob_prototype_argument& declared,
                           shr::db::argument& bound) {
        // A value without an array is no error: it passes the checks below and is bound with no
        // items.
        const ob_array* array = given.is_array() ? given.pointer<ob_array>() : nullptr;
        if (declared.type == type_blob || declared.type == type_char || (array && array->dimensions > 1))
            return false;
        // Set on the argument itself, so that the item type is known even when there are no items.
        bound.value.type = sql::database_type(declared.type);
        for (std::uint32_t i = 0; array && i < array->size(); ++i)
            if (!bind_value(array->run(i)[0], declared, bound.items.emplace_back())) return false;
        return true;
    }

    // An array without bounds gets as many items as the procedure gave.
    void write_items(value_record& target, std::span<value_record> items) {
        ob_array* array = target.is_array() ? target.pointer<ob_array>() : nullptr;
        if (array && array->is_unbounded()) {
            // The null flag is dropped because the new array is about to hold the results. If it
            // can't be created, the target keeps its old array.
            array = ot_array_create_unbounded(session_, ot_array_class_hndl(session_, array),
                                              array->item_flags & ~value_flag::null);
            if (array) ot_assign_lvalue_array(session_, &target, array, 0);
        }
        for (std::uint32_t i = 0; array && i < items.size(); ++i) {
            // Reached through the target on each round, so the item belongs to the array the
            // target holds now. Where there is no such item, the rest is dropped; if 3 values come
            // for a fixed array of 5, the last two items stay as they were.
            value_record* item = array_item(target.pointer<ob_array>(), i);
            if (!item) return;
            ot_set_lvalue(session_, no_index, item, &items[i], 0);
        }
    }

    COB_THIS* session_;
    std::span<const expr_stack_slot> given_;
    const ob_prototype_argument* declared_;
    std::vector<shr::db::argument> arguments_;
    // A deque, because adding a string must not move the earlier ones, which bound arguments may
    // still refer to.
    std::deque<std::u16string> rooms_;
    std::vector<std::vector<value_record>> outputs_;  // for each argument
    // Starts true, so a call that the database refused, and that converted nothing, isn't mistaken
    // for a lack of memory.
    bool has_memory_ = true;
};

// The 0 lets callers leave with the error in one statement.
std::uint32_t raise(COB_THIS* session, std::uint32_t error, const char16_t* routine) {
    rt_formatted_error(session, error, routine);
    return 0;
}

}  // namespace

// Returns 0 after a runtime error, else 1, even if the database reported a failure or the preview
// stopped the call.
std::uint32_t ot_run_rpcfunccall(COB_THIS* session, OB_OBJECT* transaction, const ob_called_routine& routine,
                                 std::uint32_t count) {
    const ob_prototype& prototype = routine.prototype();
    const char16_t* name = objmgr::plain_name(routine.group, prototype);
    const std::uint16_t type = prototype.return_type;
    const sql::transaction record = sql::resolve(session, transaction);
    if (!record) return raise(session, error::not_connected, name);
    if (!record->connection->can().procedures) return raise(session, error::no_procedures, name);
    // Fewer arguments than declared are accepted, but more would make the binding read past the
    // declared ones.
    if ((type != type_void && !is_supported(type)) || prototype.flags & ob_prototype::returns_array ||
        count > prototype.argument_count())
        return raise(session, error::unsupported_type, name);

    const std::u16string procedure = prototype.alias == no_offset
                                         ? name
                                         : routine.group->types->name_pool->text(prototype.alias),
                         shown = u"RPCEXECUTE " + procedure;
    // Set before anything can end the call early, so the script finds a null result when the
    // preview says no.
    type == type_void ? ot_no_return_val(session) : ot_set_null_return_val(session, type);
    if (!sql::preview(*record, sql::statement_kind::remote_call, shown)) return 1;
    // The arguments are the top slots of the expression stack: with a count of 2, those at top - 2
    // and top - 1.
    remote_call call(session, {session->expr_stack_top - count, count},
                     objmgr::arguments_of(routine.group, prototype));
    if (std::uint32_t error = call.ot_rpc_bind_args(record->connection->can()))
        return raise(session, error, name);
    value_record result{};
    const shr::db::outcome ran = call.run(*record->connection, procedure, type, result);
    if (result.type != type_void) ot_set_return_val(session, &result);
    // Comes before the report, so incomplete outputs never reach the caller's variables.
    if (!call.has_memory()) return raise(session, error::out_of_memory, name);
    if (sql::report(*record, ran, shown)) call.ot_rpc_write_back();
    return 1;
}
