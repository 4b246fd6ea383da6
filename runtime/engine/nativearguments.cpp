// By reference a function gets the address of the variable's own number, text or bytes. An ANSI function gets
// that of a copy of a text or char. Of a decimal or a date a function gets the address of a word that holds
// the address of its record. Arrays and structures are blocks either way.
#include "nativearguments.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/calls.h"
#include "objmgr/variables.h"
#include "shr/datetime.h"
#include "shr/text.h"
#include "values/convert.h"

namespace engine {

namespace {

bool is_block(const value_record& value) { return value.is_array() || is_structure(value); }
bool is_enumerated(const value_record& value) { return is_class_type(value.type) && !holds_object(value); }
bool is_record(std::uint16_t type) {
    return type == type_decimal || (type >= type_date && type <= type_datetime);
}

// Whether the argument is a long or longptr by value. These are the most common, and need no conversion.
bool is_word(const value_record& value, const ob_prototype_argument& parameter) {
    constexpr std::uint16_t special = value_flag::null | value_flag::array | value_flag::reference_mode;
    return (value.type == type_long || value.type == type_longptr) && value.type == parameter.type &&
           !(value.flags & special) && !parameter.is_array() && parameter.mode() == pass_value;
}

// Gives an argument data of its own, since the function may write there. A read-only one stays as it is.
void make_own(native_values& native, expr_stack_slot& operand, pass_mode mode) {
    value_record& value = operand.value;
    if (value.is_null() || operand.flags & expr_stack_slot::owns_value) return;
    const bool is_lent = objmgr::has_data(value) || value.kind() == storage_kind::constant;
    if (is_lent && mode == pass_readonly) return;
    if (is_lent)
        ot_duplicate_any(native.session(), &value);
    else if (!value.is_array())
        native.make_writable(value);
    operand.flags &= ~expr_stack_slot::shares_value;
    objmgr::own(operand);
}

}  // namespace

bool native_arguments::build(std::span<expr_stack_slot> operands, const ob_prototype_argument* parameters) {
    // SQLConfigDataSource takes a list of attributes here, each of which ends with a 0.
    constexpr std::size_t attributes = 3;
    for (std::size_t i = 0; i < operands.size(); ++i) {
        const value_record& value = operands[i].value;
        if (is_word(value, parameters[i])) [[likely]] {
            words_[i] = parameters[i].type == type_long ? std::uint64_t(value.as_long()) : value.bits;
            continue;
        }
        passed word;
        if ((parameters[i].mode() == pass_reference) != value.is_packet())
            word = refuse(error::wrong_reference);
        else if (parameters[i].mode() == pass_reference)
            word = by_reference(value);
        else if (i == attributes && value.type == type_string && !value.is_array() && !value.is_null() &&
                 shr_text_same_name(function_, u"sqlconfigdatasource"))
            word = as_list_of_texts(value);
        else
            word = by_value(operands[i], parameters[i]);
        if (!word) return false;
        words_[i] = *word;
    }
    return true;
}

native_arguments::passed native_arguments::refuse(std::uint32_t error) {
    if (!native_.session()->pending_exception) rt_formatted_error(native_.session(), error, function_);
    return std::nullopt;
}

native_arguments::passed native_arguments::by_value(expr_stack_slot& operand,
                                                    const ob_prototype_argument& parameter) {
    value_record& value = operand.value;
    if (value.is_array()) make_own(native_, operand, parameter.mode());
    if (is_block(value)) return as_block(value, nullptr);
    if (parameter.is_array()) return value.is_null() ? passed(0) : refuse(error::unsupported_type);
    if (is_class_type(parameter.type) && value.is_null() && !is_enumerated(value))
        return refuse(error::no_instance);
    if (!native_.size_of(parameter.type)) return refuse(error::unsupported_type);
    if (native_.has_data(parameter.type)) {
        if (value.type != parameter.type && !value.is_null()) return refuse(error::unsupported_type);
        make_own(native_, operand, parameter.mode());
    }
    return native_.word_of(value, parameter.type);
}

std::uint64_t native_arguments::as_list_of_texts(const value_record& text) {
    const auto* units = static_cast<const char16_t*>(ot_get_valptr(native_.session(), &text));
    std::u16string list = units ? units : u"";
    std::replace(list.begin(), list.end(), u';', u'\0');
    list += u'\0';
    if (!native_.is_unicode()) return word_at(native_.ansi_copy(list));
    const std::size_t size = (list.size() + 1) * sizeof(char16_t);
    return word_at(std::memcpy(native_.buffer(size), list.c_str(), size));
}

native_arguments::passed native_arguments::as_block(value_record& value, native_block* kept) {
    if (value.is_array() && value.is_null()) return 0;
    const std::optional<native_block> block = put_block(native_, value, is_packed_, kept);
    if (!block) return refuse(error::no_instance);
    if (kept) *kept = *block;
    return word_at(block->bytes.data());
}

native_arguments::passed native_arguments::by_reference(const value_record& operand) {
    reference& kept = references_.emplace_back(reference{operand.pointer<ot_refpak>()});
    value_record* variable = objmgr::packet_target(native_.session(), *kept.packet);
    if (!variable) return refuse(kept.packet->target ? error::wrong_reference : error::null_object);
    if (is_block(*variable)) return as_block(*variable, &kept.block);
    if (!native_.size_of(variable->type) && !is_enumerated(*variable)) return refuse(error::unsupported_type);
    return kept.address = place_of(*variable, kept);
}

std::uint64_t native_arguments::place_of(value_record& variable, reference& kept) {
    COB_THIS* session = native_.session();
    native_.make_writable(variable);
    // The function gets a null number as 0. The variable isn't null afterwards.
    if (!native_.has_data(variable.type) && variable.is_null()) native_.store_plain(variable, 0);
    if (variable.kind() == storage_kind::constant)
        ot_init_value_storage(session, session->current_group, &variable);
    if (is_record(variable.type) || (variable.type == type_char && !native_.is_unicode())) {
        kept.sent = variable.type == type_char ? native_.word_of(variable, type_char) & 0xFF
                    : variable.is_null()       ? 0
                                               : variable.bits;
        return word_at(std::memcpy(native_.buffer(sizeof kept.sent), &kept.sent, sizeof kept.sent));
    }
    if (variable.type == type_string && !variable.is_null())
        kept.sent = values::text_length(session, variable);
    if (native_.has_data(variable.type)) return native_.word_of(variable, variable.type);
    return values::is_number_in_cell(variable) ? variable.bits : word_at(&variable.bits);
}

void native_arguments::write_back_references() {
    COB_THIS* session = native_.session();
    // The function may have run scripts, so the variables are looked for anew.
    for (const reference& each : references_) {
        value_record* variable = each.packet->target ? objmgr::packet_target(session, *each.packet) : nullptr;
        if (variable && each.block.sent && is_block(*variable))
            get_block(native_, *variable, is_packed_, each.block);
        else if (variable && each.address && !is_block(*variable))
            take_back(*variable, each);
    }
    native_.finish();
    for (const reference& each : references_) {
        const ot_refpak& packet = *each.packet;
        if (packet.kind != refpak_variable && packet.update_callback && packet.target)
            packet.update_callback(session, static_cast<OB_OBJECT*>(packet.target), packet.field_index,
                                   packet.item_index);
    }
}

void native_arguments::take_back(value_record& variable, const reference& kept) {
    if (variable.type == type_string && !native_.is_unicode()) {
        native_.take_text(variable, kept.address);
    } else if (variable.type == type_string) {
        // The function may have filled all the room, and left no 0 at the end.
        if (variable.bits == kept.address) variable.pointer<char16_t>()[kept.sent] = 0;
    } else if (is_record(variable.type) || (variable.type == type_char && !native_.is_unicode())) {
        const std::uint64_t word = *reinterpret_cast<const std::uint64_t*>(kept.address);
        if (word == kept.sent) return;
        variable.type == type_char ? native_.store_plain(variable, word) : take_record(variable, word);
    } else if (kept.address == word_at(&variable.bits)) {
        // The function may have written more bits than the type has.
        native_.store_plain(variable, variable.bits);
    }
}

// Copies a decimal or date whose address the function has put in place of the variable's own.
void native_arguments::take_record(value_record& variable, std::uint64_t address) {
    COB_THIS* session = native_.session();
    shr_dec number;
    shr_datetime time;
    if (!address) {
        values::store_null(session, &variable);
    } else if (variable.type == type_decimal) {
        if (native_.read(&number, address, sizeof number))
            ot_assign_lvalue_dec(session, &variable, &number, 0);
    } else if (native_.read(&time, address, sizeof time)) {
        shr_datetime* cell = ob_dup_time(session, &time);
        values::store_cell(session, &variable, cell, !cell);
    }
}

}  // namespace engine
