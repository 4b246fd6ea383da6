#include "webrequest.h"

#include <algorithm>
#include <cmath>

#include "engine/errornumbers.h"
#include "engine/routineexec.h"
#include "objectsinmessages.h"
#include "objmgr/crossing.h"
#include "objmgr/prototypes.h"
#include "objmgr/waitingwork.h"
#include "shr/number.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "sql/transactions.h"
#include "valueforms.h"
#include "values/numbers.h"

namespace distrib {

namespace {

enum class web_reply : std::uint8_t { text = 0xF0, blob = 0xF1, error = 0xF2 };

message begin_reply(web_reply kind, std::uint32_t sequence, bool more = false) {
    message made = message::reply(session_service_number, sequence, kind != web_reply::error, more);
    made.write_byte(static_cast<std::uint8_t>(kind));
    return made;
}

constexpr std::u16string_view failed_call = u"Runtime error calling method '%1' in object '%2'";

// Most numbers are passed as decimals, and characters as strings: the call converts them.
std::uint16_t type_on_the_way(std::uint16_t type) {
    if (type == type_any || type == type_char) return type_string;
    if (type == type_real) return type_double;
    return ot_type_attr(type) == 1 && type != type_double ? std::uint16_t{type_decimal} : type;
}

// Whether the type can hold the number. The call would cut off one that is too large.
bool has_room(std::uint16_t type, const shr_dec& number) {
    return numbers::visit(type, [&](auto known) {
        const shr_dec kept = numbers::convert<shr_dec>(numbers::convert<numbers::number<known>>(number));
        return shr_dec_compare(&kept, &number) == 0;
    });
}

bool parse(COB_THIS* session, std::uint16_t declared, const std::u16string& text, value_record& value) {
    switch (value.type) {
        case type_string:
            value.set_pointer(ob_dup_string(session, text.c_str()));
            return declared != type_char || text.size() == 1;
        case type_boolean: {
            shr_dec number;
            if (!shr_dec_from_string(&number, text.c_str()) || !has_room(type_longlong, number)) return false;
            value.bits = shr_dec_to_longlong(&number) != 0;
            return true;
        }
        case type_double: {
            const double number = shr_text_to_double(text.c_str());
            if (!shr_is_number(text.c_str()) || !std::isfinite(number)) return false;
            if (declared == type_real && !std::isfinite(static_cast<float>(number))) return false;
            value.set_pointer(ob_dup_double(session, &number));
            return true;
        }
        case type_decimal: {
            shr_dec number;
            if (!shr_dec_from_string(&number, text.c_str()) || !has_room(declared, number)) return false;
            value.set_pointer(ob_dup_dec(session, &number));
            return true;
        }
        case type_blob: {
            const std::size_t size = text.size() * sizeof(char16_t);
            ob_blob* const blob = ob_alloc_blob(session, static_cast<std::uint32_t>(size));
            if (blob) std::memcpy(blob->data, text.data(), size);
            value.set_pointer(blob);
            return blob;
        }
        case type_date:
        case type_time:
        case type_datetime: {
            shr_datetime moment;
            if (shr_datetime_parse(&moment, text.c_str(), datetime_kind(value.type))) return false;
            value.set_pointer(ob_dup_time(session, &moment));
            return true;
        }
        default: return false;
    }
}

// Returns a null value when the text is empty, or no value of the type.
value_record value_of(COB_THIS* session, std::uint16_t declared, const std::u16string& text) {
    const std::uint16_t type = type_on_the_way(declared);
    value_record value{0, objmgr::flags_of_received(session, class_handle(no_index, type)), type};
    if (text.empty() || !parse(session, declared, text, value)) {
        value.bits = 0;
        value.flags |= value_flag::null;
    }
    return value;
}

}  // namespace

// ---- reading

void web_arguments::read(message_reader& body, connection_trace& trace, std::uint16_t message) {
    std::uint32_t count = body.read_uint32();
    trace.message(trace_web, message, {count});
    for (; count && !body.failed(); --count) {
        const std::u16string name = body.read_text().value_or(u"");
        has_unnamed_ |= name.empty();
        const std::size_t place =
            name.empty() ? all_.size() : places_.try_emplace(shr::folded(name), all_.size()).first->second;
        if (place == all_.size()) all_.emplace_back();
        const std::u16string& value = all_[place].emplace_back(body.read_text().value_or(u""));
        trace.message(trace_web, error::web_argument, {name.empty() ? u"<noName>" : name, value});
    }
}

const std::vector<std::u16string>* web_arguments::by_name(std::u16string_view name) const {
    const auto found = places_.find(shr::folded(name));
    return found == places_.end() ? nullptr : &all_[found->second];
}

const std::vector<std::u16string>* web_arguments::next_or_by_name(std::u16string_view name) {
    if (!has_unnamed_) return by_name(name);
    return next_ < all_.size() ? &all_[next_++] : nullptr;
}

failure web_request::read(message_reader& body) {
    class_name_ = body.read_text().value_or(u"");
    method_name_ = body.read_text().value_or(u"");
    connection_trace& trace = from_.link().trace();
    trace.message(trace_web, error::web_request, {class_name_, method_name_});
    user_.read(body, trace, error::web_user_arguments);
    gateway_.read(body, trace, error::web_gateway_arguments);
    return body.failed() ? fail(failures::message_cut) : failure();
}

void web_request::refuse(std::u16string_view why, std::u16string_view reason) {
    std::u16string text;
    for (std::size_t i = 0; i < why.size(); ++i) {
        if (why[i] == u'%' && i + 1 < why.size())
            text += why[++i] == u'1' ? method_name_ : class_name_;
        else
            text += why[i];
    }
    if (!reason.empty()) text.append(u": ").append(reason);
    from_.link().trace().message(trace_web, error::web_error_sent, {text});
    message reply = begin_reply(web_reply::error, sequence_);
    reply.write_text(text);
    from_.answer(std::move(reply));
}

// ---- running

value_record web_request::argument(COB_THIS* session, const ob_group* group,
                                   const ob_prototype_argument& parameter) {
    const char16_t* const name = group->types->name_pool->text(parameter.name);
    const std::vector<std::u16string>* values = gateway_.by_name(name);
    if (!values) values = user_.next_or_by_name(name);
    static const std::vector<std::u16string> none;
    if (!values) values = &none;
    const std::uint16_t type = type_on_the_way(parameter.type);
    if (!parameter.is_array())
        return value_of(session, parameter.type, values->empty() ? u"" : values->front());

    // A text can't become a structure or an object.
    const std::size_t count = is_class_type(type) ? 0 : values->size();
    value_record list{0, value_word::array, type};
    const ob_class_hndl items = objmgr::declared_class(session, group->id, type);
    ob_array* const array =
        objmgr::make_received_array(session, &list, items, objmgr::flags_of_received(session, items), {},
                                    static_cast<std::uint32_t>(count));
    for (std::uint32_t i = 0; array && i < count; ++i)
        *array_item(array, i) = value_of(session, parameter.type, (*values)[i]);
    return list;
}

bool web_request::run_once(COB_THIS* session, const value_record& holder, const method& called) {
    const ob_prototype& prototype = *called.found->prototype;
    const ob_prototype_argument* const parameters = objmgr::arguments_of(called.group, prototype);
    std::vector<value_record> arguments(prototype.argument_count());
    user_.start_again();
    {
        const objmgr::no_collection pause(session);
        for (std::size_t i = 0; i < arguments.size(); ++i)
            arguments[i] = argument(session, called.group, parameters[i]);
    }
    const rt_call_target target{0, holder.pointer<OB_OBJECT>(), target_object, 1};
    sql::served_call call(session);
    const std::uint32_t ran =
        rtRoutineExec(session, &target, arguments.data(), static_cast<std::uint32_t>(arguments.size()),
                      prototype.slot, prototype.is_event(), 1);
    for (value_record& each : arguments) ot_free_out_node(session, &each);
    call.end(ran != routine_ran);
    const failure error = take_script_error(session);
    if (!error && ran == routine_ran) return true;
    sql::end_all(session, sql::ending::rollback);  // also undoes the work behind earlier parts
    refuse(failed_call, error.text);
    return false;
}

bool web_request::call(COB_THIS* session, const value_record& holder, const method& called) {
    const bool gives_text = called.found->prototype->return_type == type_string;
    for (bool more = true; more;) {
        if (!run_once(session, holder, called)) return false;
        const expr_stack_slot* const result = rtReturnValGet(session);
        const void* const data =
            result && !result->value.is_null() ? ot_get_valptr(session, &result->value) : nullptr;
        const auto* const blob = gives_text ? nullptr : static_cast<const ob_blob*>(data);
        more = blob && blob->length;
        const std::size_t length = blob ? blob->length : 0;
        message reply = begin_reply(gives_text ? web_reply::text : web_reply::blob, sequence_, more);
        if (gives_text)
            reply.write_text(data ? std::optional(std::u16string_view(static_cast<const char16_t*>(data)))
                                  : std::nullopt);
        else
            reply.write_blob(more ? std::string_view(reinterpret_cast<const char*>(blob->data), blob->length)
                                  : std::string_view());
        rtReturnValFree(session);
        if (!more) {
            last_reply_ = std::make_shared<const message>(std::move(reply));
            last_trace_ = gives_text ? error::web_text_sent : error::web_blob_sent;
            return true;
        }
        // Waits for a slow gateway, so that memory does not fill with parts. Stops when the gateway has gone.
        if (!send(std::make_shared<const message>(std::move(reply)), error::web_blob_sent, u"TRUE") ||
            !from_.link().wait_until_taken(length / 4)) {
            sql::end_all(session, sql::ending::rollback);
            return true;
        }
    }
    return true;
}

// Runs the calls that the request has posted, and ends its object, before it is answered. Calls that these
// post run after the answer, since a call that always posts another would delay it for ever.
bool web_request::end(COB_THIS* session, value_record& holder) {
    objmgr::run_waiting_requests(session, objmgr::whose_requests::own);
    if (!objmgr::is_interrupted(session)) ot_free_out_node(session, &holder);
    if (!objmgr::is_interrupted(session)) return true;
    const failure error = take_script_error(session);
    sql::end_all(session, sql::ending::rollback);
    refuse(failed_call, error.text);
    return false;
}

bool web_request::send(message_pointer reply, std::uint16_t traced, std::u16string_view more) {
    if (from_.send(std::move(reply))) return false;
    from_.link().trace().message(trace_web, traced, {more});
    return true;
}

void web_request::finish(const shr::db::outcome& kept) {
    if (!kept)
        refuse(failed_call, kept.message);
    else if (last_reply_ && send(std::exchange(last_reply_, nullptr), last_trace_, u"FALSE"))
        static_cast<void>(from_.link().wait_until_taken(0));  // the connection is closed next
}

bool web_request::run(COB_THIS* session) {
    const objmgr::nesting_scope nesting(session);
    value_record holder;
    OB_OBJECT* const object = make_for_others(session, class_name_, holder);
    if (!object) {
        refuse(u"Could not create remote Orvant object '%2'", take_script_error(session).text);
        return false;
    }
    method called{};
    ob_prototype_slot* found = nullptr;
    constexpr std::uint32_t public_ones = 1;
    const ob_status result = ob_find_object_routine_by_name(
        ob_get_local_session(session), object, method_name_.c_str(), &called.group, &found, public_ones);
    called.found = found;
    bool is_done = false;
    if (result < 0)
        refuse(result == status::routine_not_found
                   ? u"Remote Orvant method '%1' not found in object '%2'"
                   : u"Multiple versions of remote method '%1' in object '%2'");
    else if (const std::uint16_t type = found->prototype->return_type;
             type != type_string && type != type_blob)
        refuse(u"Orvant method needs to return a string or blob, method '%1' in object '%2'");
    else
        is_done = call(session, holder, called) && (!last_reply_ || end(session, holder));
    if (holder.bits) object->end_unheld(0);
    return is_done;
}

}  // namespace distrib
