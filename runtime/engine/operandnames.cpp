// Names operands: reads the code up to the running instruction again, with names in place of values.
#include "operandnames.h"

#include "loop.h"
#include "objmgr/group.h"
#include "opcodes.h"
#include "operands.h"
#include "shr/textview.h"
#include "translation/translations.h"

namespace engine {

namespace {

// Stands for the running object and those around it, whose fields scripts call by their names alone.
constexpr char16_t own_object[] = u"this";

std::u16string member(const std::u16string& object, const std::u16string& name) {
    if (object.empty() || name.empty()) return {};
    return object == own_object ? name : object + u"." + name;
}

class code_reader {
  public:
    explicit code_reader(COB_THIS* session)
        : session_(session),
          routine_(session->current_routine_instance ? session->current_routine_instance->locals : nullptr),
          shape_(shape_of_running_code(session)) {}

    std::u16string name_of_operand(std::uint32_t from_top) {
        if (!shape_.is_sound) return {};
        const std::uint16_t* const code = session_->current_routine->code;
        for (std::uint32_t at = 0, next; code + at < session_->pcode_pc; at = next) {
            next = at + 1 + opcode_table[code[at]].words;
            if (shape_.depth[at] == code_shape::unreachable) continue;
            names_.resize(shape_.depth[at]);
            if (code + next < session_->pcode_pc)
                read(code + at);
            else if (from_top == assigned_object)
                from_top = assigned_place(code + at);
        }
        return from_top && from_top <= names_.size() ? top(from_top) : std::u16string();
    }

  private:
    std::u16string& top(std::uint32_t from_top = 1) { return names_[names_.size() - from_top]; }

    // Returns which operand is the place that the instruction assigns to; 0 if it doesn't assign.
    static std::uint32_t assigned_place(const std::uint16_t* ip) {
        switch (opcode_details[*ip].family) {
            case opcode_family::assignment:
            case opcode_family::compound:
            case opcode_family::step: return operands_taken(ip);
            default: return 0;
        }
    }

    void read(const std::uint16_t* ip) {
        const opcode_family family = opcode_details[*ip].family;
        if (family == opcode_family::conversion) return;
        if (family == opcode_family::call || *ip == op_cat_string || *ip == op_cat_binary)
            result_ = name_of_result(ip);
        const std::int32_t taken = static_cast<std::int32_t>(operands_taken(ip)), effect = real_effect(ip);
        std::u16string made = family == opcode_family::pop ? result_ : name_of_value(ip);
        names_.resize(names_.size() + effect);
        if (taken + effect > 0) top() = std::move(made);
    }

    std::u16string name_of_result(const std::uint16_t* ip) {
        if (*ip != op_dotfunccall && *ip != op_dotfunccall_any) return {};
        constexpr std::uint32_t name = 1;  // the constant's word behind slot and class
        return member(top(ip[3] + 1), constant_name(ip, name) + u"()");
    }

    // The name of what the instruction leaves on top of the stack.
    std::u16string name_of_value(const std::uint16_t* ip) {
        switch (opcode_details[*ip].operands[0]) {
            case 'v': return variable_name(routine_->locals, ip[1]);
            case 's':
                return variable_name(*session_->group_table[session_->current_group->id].shared_variables,
                                     ip[1]);
            case 'g': {
                const ob_group& group = *session_->current_group;
                return group.pool->text(group.symbols->entries[ip[1]].name_offset);
            }
            default: break;
        }
        switch (*ip) {
            case op_push_this:
            case op_push_parent:
            case op_push_nth_parent: return own_object;
            case op_push_result: return result_;
            case op_push_const_ref: return constant_name(ip, 0);
            case op_push_const_int: return shr::digits(static_cast<std::int16_t>(ip[1]));
            case op_push_const_long: return shr::digits(static_cast<std::int32_t>(wide(ip + 1)));
            case op_calc_unbounded_array_bound:
            case op_calc_simple_array_bound: return top();
            case op_dot:
            case op_dot_any: return member(top(2), top());
            // A place to assign to is named by its object.
            case op_dot_lv: return top(2);
            case op_dot_fld_update_index_rp: return top(3);
            case op_index:
            case op_index_err_chk:
            case op_index_err_chk_any:
                return top(2).empty() ? u"" : top(2) + u"[" + (top().empty() ? u"..." : top()) + u"]";
            default: return {};
        }
    }

    // Removes the grave accent of repeated names (namesakes.cpp). The compiler's own variables have no name.
    static std::u16string variable_name(const ob_looksym& table, std::uint16_t index) {
        const std::u16string_view name = table.name(*table.entry(index));
        return name.starts_with(u'\1') ? std::u16string() : std::u16string(name.substr(0, name.find(u'`')));
    }

    // Returns the name whose offset is in a word of the constant. The lowest bit is a mark (members.cpp).
    std::u16string constant_name(const std::uint16_t* ip, std::uint32_t word) const {
        const std::uint32_t name =
            static_cast<const std::uint32_t*>(constant(session_, wide(ip + 1)))[word] & ~1u;
        const ob_conpool* pool = name & group_pool_reference ? session_->current_group->pool
                                 : routine_                  ? routine_->pool
                                                             : nullptr;
        return pool && pool->holds_text(name) ? pool->text(name) : u"";
    }

    COB_THIS* session_;
    const ob_routine* routine_;
    code_shape shape_;
    std::vector<std::u16string> names_;
    std::u16string result_;
};

}  // namespace

std::u16string name_of_operand(COB_THIS* session, std::uint32_t from_top) {
    return session->current_routine && session->current_group ? code_reader(session).name_of_operand(from_top)
                                                              : std::u16string();
}

}  // namespace engine
