// What frames that are not complete share with the rest, without being counted.
#include "convert.h"
#include "frames.h"
#include "lastingtexts.h"

namespace engine {

namespace {

// What arguments and operands of routines that are not complete may have, too. They lie between the last
// complete frame and the innermost one.
class shared_data {
  public:
    // The owner itself may be one of their variables.
    shared_data(const COB_THIS* session, const frame* at, const value_record* owner = nullptr)
        : first_(session->call_stack_list->operands()),
          end_(reinterpret_cast<const expr_stack_slot*>(at)),
          owner_(owner) {}

    bool may_have(std::uint64_t bits) const {
        constexpr std::ptrdiff_t most = 64;  // are looked at
        return end_ - first_ > most || std::any_of(first_, end_, [=, this](const expr_stack_slot& each) {
                   return each.value.bits == bits && &each.value != owner_;
               });
    }
    bool may_have_array(const value_record& array) {
        return may_have_any({&array, 1}) || has_address_in(*array.pointer<ob_array>());
    }
    // Whether one of them may have what a field holds.
    bool may_have_part_of(const OB_OBJECT* object) {
        using contents = OB_RUNTIME_CLASS::contents;
        if (!object->fields || (object->runtime_class && object->runtime_class->holds > contents::data))
            return false;
        const std::uint32_t count = static_cast<const OB_OBJECT_WITH_FIELDS*>(object)->field_count;
        return may_have_any({object->fields, count});
    }

  private:
    static std::uint64_t mark_of(std::uint64_t bits) { return std::uint64_t{1} << (bits / 16 % 64); }

    bool may_have_any(std::span<const value_record> values) {
        return std::any_of(values.begin(), values.end(), [this](const value_record& each) {
            // A lasting text stays, whoever has it.
            if (each.type == type_string && values::owns_text(each) &&
                values::is_lasting(each.pointer<char16_t>()))
                return false;
            if (objmgr::has_data(each))
                return may_have(each.bits) || (each.is_array() && may_have_item(*each.pointer<ob_array>()));
            return each.bits && holds_structure(each) && may_have_part_of(each.pointer<OB_OBJECT>());
        });
    }

    // Of an item that will be assigned to.
    bool has_address_in(const ob_array& array) const {
        return std::any_of(first_, end_, [&](const expr_stack_slot& each) {
            if (!(each.flags & expr_stack_slot::item)) return false;
            for (std::uint32_t i = 0; i < array.size();) {
                const std::span<const value_record> run = array.run(i);
                const auto* item = each.value.pointer<value_record>();
                if (item >= run.data() && item < run.data() + run.size()) return true;
                i += static_cast<std::uint32_t>(run.size());
            }
            return false;
        });
    }

    // There may be many items: a bit tells most of them apart.
    bool may_have_item(const ob_array& array) {
        if (array.plain_items && array.item_type != type_any) return false;
        for (const expr_stack_slot* each = first_; !is_marked_ && each < end_; ++each)
            marks_ |= mark_of(each->value.bits);
        is_marked_ = true;
        for (std::uint32_t i = 0; i < array.size();) {
            const std::span<const value_record> run = array.run(i);
            const bool has_one = std::any_of(run.begin(), run.end(), [this](const value_record& each) {
                return (is_class_type(each.type) || marks_ & mark_of(each.bits)) && may_have_any({&each, 1});
            });
            if (has_one) return true;
            i += static_cast<std::uint32_t>(run.size());
        }
        return false;
    }

    const expr_stack_slot *first_, *end_;
    const value_record* owner_;
    std::uint64_t marks_ = 0;
    bool is_marked_ = false;
};

}  // namespace

bool may_be_shared(const COB_THIS* session, const frame* at, const value_record& value) {
    return shared_data(session, at).may_have(value.bits);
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
    return shared_data(session, at).may_have_part_of(object);
}

bool end_quietly(COB_THIS* session, const frame* at, OB_OBJECT* object) {
    return !is_in_use(session, at, object) && OB_OBJECT_LOCAL::end_quietly(session, object);
}

}  // namespace engine
