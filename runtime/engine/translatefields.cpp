// Translating objects: their fields and the calls of their methods.
//
// Slots and field numbers stand as compiled unless programs are being developed; then all this is left to the
// handlers. A field that is assigned to needs no place of its own: its object stays where it is.
#include "callsteps.h"
#include "classes.h"
#include "fields.h"
#include "fieldsteps.h"
#include "transfersteps.h"
#include "translator.h"
#include "variables.h"

namespace engine {

namespace {

struct field_reference {
    std::uint32_t name;
    std::uint16_t index;
};
struct call_descriptor {
    std::uint16_t slot;
    std::uint16_t class_id;
};

template <typename T>
T item_of(const void* constant) {
    T item;
    std::memcpy(&item, constant, sizeof item);
    return item;
}

}  // namespace

// An object that lies where no handler has to take it from.
bool translator::is_object(const operand& object) const {
    return object.is == operand_note::self || object.is == operand_note::record;
}

bool translator::translate_object(const std::uint16_t* words) {
    if (session_->development_env) return false;
    switch (*words) {
        case op_push_this: {
            operand self;
            self.is = operand_note::self;
            self.place = own_object;
            push(self);
            out_.uses_self = true;
            return true;
        }
        case op_push_const_ref: return translate_field(words);
        case op_dotfunccall: return translate_method(words);
        case op_lvalue_expr:
            if (stack_.back().is != operand_note::whole) return false;
            emit(drop_operand, stack_.back().place);
            pop();
            return true;
        default: return false;
    }
}

// The field as the class of this routine declares it; null when it is another object's or wants to be told.
const value_record* translator::own_field(const operand& object, std::uint16_t index) const {
    if (object.is != operand_note::self) return nullptr;
    ob_group* group = out_.group;
    const ob_class_entry* record = ob_get_class_entry(session_, &group, out_.class_id);
    if (!record || !record->instance_image || index >= record->ext->image_length) return nullptr;
    if (ob_field_requires_update_notification(session_, out_.group, out_.class_id, index)) return nullptr;
    return record->instance_image + index;
}

bool translator::translate_field(const std::uint16_t* words) {
    bool reads = follows(op_dot), reads_double = follows(op_dot_double), writes = follows(op_dot_lv);
    if (!(reads || reads_double || writes) || by_handler_ == out_.code->code[next_]) return false;
    if (stack_.empty() || !is_object(stack_.back())) return false;
    std::uint16_t index = item_of<field_reference>(constant(words)).index;
    auto distance = static_cast<std::int32_t>(index * sizeof(value_record));
    const value_record* field = own_field(stack_.back(), index);
    if (writes) {
        constexpr std::uint16_t tells_window = 2;
        const std::uint16_t form = out_.code->code[next_ + 1];
        if (!form) return false;
        operand& object = stack_.back();
        if (object.is != operand_note::self) emit(need_object, object.place, distance);
        object.is = operand_note::field;
        object.bits = index;
        object.flags = form == tells_window;
        object.type = field && is_inline(*field) ? field->type : std::uint16_t{type_void};
        object.note = 0;
    } else {
        operand object = pop();
        std::int32_t to = own_place(stack_.size());
        bool is_own = field && object.is == operand_note::self;
        if (reads_double) {
            emit(is_own ? get_own_double_field : get_double_field, object.place, distance, to);
            push_number(type_double, true);
        } else {
            emit(is_own ? get_own_field : get_field, object.place, distance, to);
            push_record(field ? field->type : std::uint16_t{type_void});
        }
    }
    skip();
    return true;
}

bool translator::assign_field(const std::uint16_t* words) {
    const operand& field = stack_[stack_.size() - 2];
    if (field.is != operand_note::field || words[1] != 2 || !is_number_assignment(*words)) return false;
    operand value = pop(), target = pop();
    bool is_plain = !(value.flags & value_flag::null), is_known = target.type != type_void;
    if (!is_plain || !is_known) need_flags(value);
    read(value, stack_.size() + 1);
    bool is_cell = *words == op_assign_double || *words == op_assign_longlong;
    step* run = !is_known  ? (is_cell ? set_cell_of_any : set_field_of_any)
                : is_plain ? set_field_plain
                           : set_field;
    emit(run, target.place, static_cast<std::int32_t>(target.bits * sizeof(value_record)), value.place);
    return true;
}

// DOTFUNCCALL and POP_N_TIMES. The result comes to the place of the object.
bool translator::translate_method(const std::uint16_t* words) {
    std::uint32_t arguments = words[3];
    std::size_t index = stack_.size() - arguments - 1;
    bool pops = follows(op_pop_n_times) && by_handler_ != op_pop_n_times &&
                out_.code->code[next_ + 1] == arguments + 1;
    if (words[4] || !pops || !is_object(stack_[index])) return false;
    auto descriptor = item_of<call_descriptor>(constant(words));
    if (descriptor.class_id != no_class) return false;
    make_items();
    protect(arguments + 1);
    for (std::size_t i = index + 1; i < stack_.size(); ++i) place_argument(i);
    emit(call_method_first, stack_[index].place, 0, descriptor.slot);
    emit(nullptr, static_cast<std::int32_t>(arguments), 0, own_place(index));
    stack_.resize(index);
    skip();
    push_whole();
    return true;
}

}  // namespace engine
