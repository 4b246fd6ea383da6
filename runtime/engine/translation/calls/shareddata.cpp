// Finds data that routines with incomplete frames (frames.h) share with others. Nothing counts these uses.
#include "../patterns/lending.h"
#include "../steps/steps.h"
#include "engine/itemplaces.h"
#include "frames.h"
#include "objmgr/plainvalues.h"
#include "values/convert.h"
#include "values/lastingtexts.h"

namespace engine {

namespace {

bool has_objects(const ob_array& array) {
    return values::refers_to_object({0, array.item_flags, array.item_type});
}

// The frames of translated code, from the innermost one to the first that is complete. Of a deep recursion
// only the innermost are looked at, and the answer is that the others may share anything: the caller then
// completes them, and what they share is noted from then on (note_shared_operands in calls.h). So a store
// takes no longer the deeper it happens.
struct light_frames {
    const COB_THIS* session;
    const frame* innermost;
    static constexpr int most = 6;

    // Whether the argument's data is its own, and shared with nothing.
    static bool owns_data(const expr_stack_slot& argument) {
        return argument.flags & expr_stack_slot::variable ? !argument.value.reference_mode()
                                                          : argument.flags & expr_stack_slot::owns_value;
    }

    // Whether the test holds for anything that the frames may share: an argument, or an operand that waits
    // below the arguments of a call. Other variables share nothing.
    template <bool only_data, typename Test>
    bool any_of(Test&& test) const {
        const rt_translation* routine = translation_of(innermost);
        int looked_at = 0;
        for (const frame* each = innermost; each != session->call_stack_list; each = each->return_to) {
            if (++looked_at > most) return true;
            const auto* arguments = reinterpret_cast<const expr_stack_slot*>(each) - routine->variable_count;
            if ((!only_data || routine->takes_data) &&
                std::any_of(arguments, arguments + routine->parameters, [&](const expr_stack_slot& argument) {
                    return !(only_data && owns_data(argument)) && test(argument);
                }))
                return true;
            routine = translation_of(each->return_to);
            if (any_waiting<only_data>(each->return_to, *routine, each->call, test)) return true;
        }
        return false;
    }
    // Returns the outermost argument that was lent the data. Null when an operand may share it, too.
    expr_stack_slot* last_lent(std::uint64_t data) const {
        expr_stack_slot* found = nullptr;
        int looked_at = 0;
        for (frame* each = const_cast<frame*>(innermost); each != session->call_stack_list;
             each = each->return_to) {
            if (++looked_at > most) return nullptr;
            const rt_translation& routine = *translation_of(each);
            auto* arguments = reinterpret_cast<expr_stack_slot*>(each) - routine.variable_count;
            for (expr_stack_slot& argument : std::span(arguments, routine.parameters))
                if (argument.value.bits == data && argument.value.reference_mode() == value_flag::read_only)
                    found = &argument;
            if (any_waiting<true>(each->return_to, *translation_of(each->return_to), each->call,
                                  [=](const expr_stack_slot& other) { return other.value.bits == data; }))
                return nullptr;
        }
        return found;
    }
    // Tests the caller's operands below the arguments, if there are any but the object whose method is
    // called: that is no data.
    template <bool only_data, typename Test>
    static bool any_waiting(frame* caller, const rt_translation& code, const rt_instruction* call,
                            Test&& test) {
        const bool has_object = only_data && is_method_call(call);
        if (code.notes[call->note].count == call->a + has_object) return false;
        const operand_note* note = &code.notes[under_arguments(code, call)];
        for (; note->count; note = &code.notes[note->below]) {
            const bool is_whole = note->is == operand_note::whole;
            if (is_whole && test(caller->operands()[note->count - 1])) return true;
            if ((note->is == operand_note::record || note->is == operand_note::held) &&
                test(slot(caller, note->place)))
                return true;
        }
        return false;
    }
};

// The data that arguments and operands of routines with incomplete frames may share.
class shared_data {
  public:
    using contents = OB_RUNTIME_CLASS::contents;

    // `owner` is passed over: it may itself be one of the arguments.
    shared_data(const COB_THIS* session, const frame* at, const value_record* owner = nullptr)
        : frames_{session, at} {
        const bool are_too_many = frames_.any_of<true>([=, this](const expr_stack_slot& each) {
            if (!objmgr::has_data(each.value) || &each.value == owner) return false;
            if (count_ < most) data_[count_] = each.value.bits;
            return ++count_ > most;
        });
        if (are_too_many) count_ = most + 1;
    }

    bool may_have(std::uint64_t bits) const {
        return count_ > most || std::find(data_, data_ + count_, bits) != data_ + count_;
    }
    bool may_have_array(const value_record& array) const {
        return may_have_any({&array, 1}) || frames_.any_of<false>([&](const expr_stack_slot& each) {
            const void* item = objmgr::item_of(each);
            return item ? objmgr::has_item(*array.pointer<ob_array>(), item)
                        : objmgr::array_of_field(each) == array.pointer<ob_array>();
        });
    }
    static bool has_data(const OB_OBJECT* object) {
        return object->fields &&
               (!object->runtime_class || object->runtime_class->holds != contents::numbers);
    }
    // Whether routines with incomplete frames may share what a field of the object holds.
    bool may_have_part_of(const OB_OBJECT* object) const {
        if (!has_data(object)) return false;
        const std::uint32_t count = static_cast<const OB_OBJECT_WITH_FIELDS*>(object)->field_count;
        return may_have_any({object->fields, count});
    }

  private:
    // Lasting texts are never freed, so nobody needs to know who shares them. Strings in fields and items
    // always lie in blocks of a heap, as is_lasting() requires.
    static bool is_lasting(const value_record& value) {
        return value.type == type_string && values::owns_text(value) &&
               values::is_lasting(value.pointer<char16_t>());
    }

    bool may_have_any(std::span<const value_record> values) const {
        return count_ && std::any_of(values.begin(), values.end(), [this](const value_record& each) {
                   if (is_lasting(each)) return false;
                   if (objmgr::has_data(each))
                       return may_have(each.bits) ||
                              (each.is_array() && may_have_item(*each.pointer<ob_array>()));
                   return each.bits && holds_structure(each) && may_have_part_of(each.pointer<OB_OBJECT>());
               });
    }

    bool may_have_item(const ob_array& array) const {
        if ((array.plain_items && array.item_type != type_any) || has_objects(array) ||
            (array.structure && array.structure->holds == contents::numbers))
            return false;
        for (std::uint32_t i = 0; i < array.size();) {
            const std::span<const value_record> run = array.run(i);
            if (may_have_any(run)) return true;
            i += static_cast<std::uint32_t>(run.size());
        }
        return false;
    }

    light_frames frames_;
    static constexpr std::uint32_t most = 16;
    std::uint32_t count_ = 0;
    std::uint64_t data_[most];
};

}  // namespace

bool may_be_shared(const COB_THIS* session, const frame* at, const value_record& value) {
    return light_frames{session, at}.any_of<true>([&](const expr_stack_slot& each) {
        return each.value.bits == value.bits && &each.value != &value && objmgr::has_data(each.value);
    });
}

bool leave_text_to_argument(COB_THIS* session, const frame* at, value_record& record) {
    expr_stack_slot* argument = light_frames{session, at}.last_lent(record.bits);
    if (!argument || !values::owns_text(record) ||
        (session->shared_operands && objmgr::is_shared_by_operand(session, record.pointer<void>())))
        return false;
    put_type(*argument, argument->value.type, argument->value.flags & ~value_flag::reference_mode);
    argument->flags &= ~expr_stack_slot::shares_value;
    record.set_pointer(values::empty_text(session));
    return true;
}

bool is_array_in_use(const COB_THIS* session, const frame* at, const value_record& place) {
    return place.bits && at != session->call_stack_list &&
           shared_data(session, at, &place).may_have_array(place);
}

bool is_in_use(COB_THIS* session, const frame* at, const OB_OBJECT* object) {
    if (at == session->call_stack_list) return false;
    constexpr int most = 16;
    int looked_at = 0;
    for (const frame* each = at; each != session->call_stack_list; each = each->return_to)
        if (each->object == object || ++looked_at > most) return true;
    return shared_data::has_data(object) && shared_data(session, at).may_have_part_of(object);
}

bool end_quietly(COB_THIS* session, const frame* at, OB_OBJECT* object) {
    return !is_in_use(session, at, object) && OB_OBJECT_LOCAL::end_quietly(session, object);
}

bool free_quietly(COB_THIS* session, const frame* at, ob_array* array) {
    if (!has_objects(*array) || !array->owns_items || array->is_lending())
        return values::free_plain_array(session, array);
    for (std::uint32_t i = 0; i < array->size();) {
        const std::span<value_record> run = array->run(i);
        for (value_record& item : run) {
            if (values::refer_to_none(item)) continue;  // the object has other holders
            auto* object = item.pointer<OB_OBJECT>();
            object->holders.remove(&item);
            if (!end_quietly(session, at, object)) {
                (void)object->holders.add(&item, false);  // the item holds the object as before
                return false;
            }
            item.bits = 0;
        }
        i += static_cast<std::uint32_t>(run.size());
    }
    ob_narray_free(session, array);
    return true;
}

}  // namespace engine
