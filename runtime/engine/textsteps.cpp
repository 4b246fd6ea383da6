/*
 * Appends, joins, assigns, measures and compares texts as steps of translated code. A step's
 * instruction is followed by one instruction for each text, whose b says where the text is found;
 * text_at and units_at read it from there. Operands are released once their data is no longer
 * needed, and a result slot is filled after that, because it may be the slot of an operand. When
 * appending, joining or assigning can't be done, the operands and the target keep their contents
 * and bail_out takes over from the step's first instruction.
 */
#include "textsteps.h"

#include "assign.h"
#include "convert.h"
#include "operands.h"
#include "shr/text.h"
#include "steps.h"

namespace engine {

namespace {

// Only borrows the units; they last as long as the constant, record or operand they come from. A
// value without data has no units and length 0, yet null is false unless the value is null.
struct text {
    const char16_t* units;
    std::uint32_t length;
    bool null;
};

// Null without a text.
const char16_t* units_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // A constant's text hangs on the instruction, so there is no slot to look at.
    if (ip->b == text_constant) return static_cast<const char16_t*>(ip->data);
    const value_record& value = slot(at, ip->a).value;
    if (value.is_null()) return nullptr;
    if (value.kind() == storage_kind::heap) return value.pointer<char16_t>();
    return static_cast<const char16_t*>(ot_get_valptr(session, &value));
}
// Takes the cases that text_at doesn't settle itself. It isn't inlined, which keeps the common
// path of text_at short.
[[gnu::noinline]] text text_elsewhere(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const char16_t* units = units_at(session, ip, at);
    const expr_stack_slot& from = slot(at, ip->a);
    if (!units) return {nullptr, 0, from.value.is_null()};
    return {
        units,
        ip->b == text_record ? values::text_length(session, from.value) : values::text_length(session, from),
        false};
}
inline text text_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant)
        return {static_cast<const char16_t*>(ip->data), static_cast<std::uint32_t>(ip->c), false};
    const value_record& value = slot(at, ip->a).value;
    if (ip->b != text_record || value.is_null() || !values::owns_text(value))
        return text_elsewhere(session, ip, at);
    // The block's stored length saves counting the units; they are counted only if the block has
    // no length or an unknown one.
    auto* cell = value.pointer<char16_t>();
    const std::uint32_t* length = shr_heap_measure(cell).number;
    bool is_known = length && *length != values::unknown_length;
    return {cell, is_known ? *length : shr_text_length(cell), false};
}

// Constants and records are left alone, since only operands are used up by the step.
inline void release(COB_THIS* session, const rt_instruction* texts, std::int32_t count, frame* at) {
    for (std::int32_t i = 0; i < count; ++i)
        if (texts[i].b == text_operand) objmgr::release_operand(session, slot(at, texts[i].a));
}

// Text that is written at the end of a measured block. Until finish() the record still has its old length.
class appending {
  public:
    // The record has a text of its own, in a measured block whose length is known.
    appending(COB_THIS* session, value_record& target) : session_(session), target_(target) { open(); }

    // Keeps one unit free for the terminator. With room for 8 and 5 written, 2 more fit and the
    // terminator goes to index 7; 3 more make 8, so the block has to grow. The sum has 64 bits and
    // can't wrap.
    bool add(const char16_t* units, std::uint32_t length) {
        if (std::uint64_t{end_} + length >= room_ && !grow(length)) return false;
        copy_units(cell_ + end_, units, length);
        end_ += length;
        return true;
    }
    void finish() {
        cell_[end_] = 0;
        *number_ = end_;
    }
    // Back to what was there.
    void give_up(std::uint32_t length) {
        // Cuts the text at the given length. A block that has grown keeps its new size.
        end_ = length;
        finish();
    }
    std::uint32_t end() const { return end_; }

  private:
    void open() {
        cell_ = target_.pointer<char16_t>();
        shr_block_measure measure = shr_heap_measure(cell_);
        number_ = measure.number;
        // The block's size is in bytes, the room in units: 16 bytes hold 8 units.
        room_ = measure.size / sizeof(char16_t);
        end_ = *number_;
    }
    bool grow(std::uint32_t length) {
        // The record must be a complete text with its true length before reserve_text works on it.
        // The block may move, so open() then fetches all pointers again.
        finish();
        if (!values::reserve_text(session_, &target_, length)) return false;
        open();
        return true;
    }
    static void copy_units(char16_t* to, const char16_t* from, std::uint32_t length) {
        constexpr std::uint32_t half = 4;
        if (length > 2 * half) {
            std::memcpy(to, from, length * sizeof(char16_t));
        } else if (length >= half) {
            // Copies 4 to 8 units as two blocks of 4 that may overlap. For 5 units these are units
            // 0 to 3 and 1 to 4.
            std::uint64_t first, last;
            std::memcpy(&first, from, sizeof first);
            std::memcpy(&last, from + length - half, sizeof last);
            std::memcpy(to, &first, sizeof first);
            std::memcpy(to + length - half, &last, sizeof last);
        } else {
            for (std::uint32_t i = 0; i < length; ++i) to[i] = from[i];
        }
    }

    COB_THIS* session_;
    value_record& target_;
    char16_t* cell_;
    std::uint32_t* number_;
    std::size_t room_;
    std::uint32_t end_;
};

bool is_measured(const value_record& value) {
    if (!values::owns_text(value)) return false;
    const std::uint32_t* length = shr_heap_measure(value.pointer<char16_t>()).number;
    return length && *length != values::unknown_length;
}

// The value null means that one of the texts is null, which makes the whole result null; nothing
// means that the step can't be done here.
enum class appended { all, null, nothing };
// When a text is missing or there is no room, the target is as before.
appended append(COB_THIS* session, value_record& target, const rt_instruction* texts, std::int32_t count,
                frame* at) {
    // The class appending needs a measured block with a known length. Reserving one unit provides
    // it for a target that has none yet.
    if (!is_measured(target) && !values::reserve_text(session, &target, 1)) return appended::nothing;
    appending to(session, target);
    std::uint32_t before = to.end();
    for (std::int32_t i = 0; i < count; ++i) {
        text each = text_at(session, texts + i, at);
        // A text that is the target itself would lose its units if the block moved while growing,
        // so this case is left to the exact loop.
        bool repeats = each.units == target.pointer<char16_t>();
        if (!each.null && !repeats && to.add(each.units, each.length)) [[likely]]
            continue;
        to.give_up(before);
        return each.null ? appended::null : appended::nothing;
    }
    to.finish();
    return appended::all;
}

// False when nothing has happened: the exact loop does it then, or says why not.
bool append_to(COB_THIS* session, value_record& target, const rt_instruction* texts, std::int32_t count,
               frame* at) {
    appended done = target.is_null() ? appended::null : append(session, target, texts, count, at);
    // Returns before the operands are released, because the exact loop still needs them.
    if (done == appended::nothing) return false;
    if (done == appended::null) values::store_cell(session, &target, nullptr, true);
    release(session, texts, count, at);
    return true;
}

bool join(COB_THIS* session, expr_stack_slot& to, const rt_instruction* texts, std::int32_t count,
          frame* at) {
    value_record made{0, value_word::heap, type_string};
    expr_stack_slot& first = slot(at, texts->a);
    // If the first text is an operand that owns its value, the others are appended to its block
    // instead of copying it into a new one.
    bool grows =
        texts->b == text_operand && first.flags & expr_stack_slot::owns_value && !first.value.is_null();
    if (grows) made = first.value;
    // As a number, grows is 0 or 1: of three texts, only the last two are then appended.
    appended done = append(session, made, texts + grows, count - grows, at);
    // What was grown may have moved.
    if (grows) first.value = made;
    // A text begun here belongs to no slot yet, so it has to be given up here. A grown one still
    // belongs to the first operand.
    if (done != appended::all && !grows) values::store_cell(session, &made, nullptr, true);
    if (done == appended::nothing) return false;
    if (done == appended::null) {
        // If the first operand was grown, its slot still has the block, and release() takes care
        // of it.
        made = {0, value_word::heap | value_flag::null, type_string};
    } else if (grows) {
        // The block now belongs to the result; without this, release() would find it in the
        // operand too.
        first.value.bits = 0;
    }
    release(session, texts, count, at);
    to.value = made;
    to.group_id = no_index;
    to.flags = made.bits ? expr_stack_slot::owns_value : 0;
    return true;
}

// A text that is no longer than the old one takes its place, if not too much room stays unused.
bool copy_in_place(value_record& target, const text& from) {
    // In bytes. Larger blocks aren't used again, so that a short text doesn't keep a lot of
    // memory.
    constexpr std::size_t small = 1024;
    if (target.is_null() || !values::owns_text(target)) return false;
    auto* cell = target.pointer<char16_t>();
    shr_block_measure room = shr_heap_measure(cell);
    // The terminator counts as well: 5 units need 12 bytes, which fit a block of 16.
    if (!room.number || (from.length + 1) * sizeof(char16_t) > room.size || room.size > small) return false;
    // The source may be the target's own text, so the two ranges may overlap.
    std::memmove(cell, from.units, from.length * sizeof(char16_t));
    cell[from.length] = 0;
    *room.number = from.length;
    return true;
}

bool assign(COB_THIS* session, value_record& target, const rt_instruction* source, frame* at) {
    text from = text_at(session, source, at);
    expr_stack_slot& operand = slot(at, source->a);
    if (from.null) {
        values::store_cell(session, &target, nullptr, true);
    } else if (source->b == text_operand && operand.flags & expr_stack_slot::owns_value) {
        // The operand's block is handed over without copying. Its bits are then cleared, so that
        // the release below doesn't touch what the target now owns.
        values::store_cell(session, &target, operand.value.pointer<void>(), false);
        operand.value.bits = 0;
    } else if (!copy_in_place(target, from)) {
        std::size_t size = (from.length + std::size_t{1}) * sizeof(char16_t);
        auto* cell =
            static_cast<char16_t*>(shr_heap_alloc_measured(session->heap, size, session->value_subpool));
        // Nothing has been changed so far, so the step can still be left to the exact loop.
        if (!cell) return false;
        if (from.length) std::memcpy(cell, from.units, from.length * sizeof(char16_t));
        cell[from.length] = 0;
        *shr_heap_measure(cell).number = from.length;
        // Stored only after copying, since the source may lie in the text that the target gives up
        // here.
        values::store_cell(session, &target, cell, false);
    }
    if (source->b == text_operand) objmgr::release_operand(session, operand);
    return true;
}

template <typename Relation>
void compare(COB_THIS* session, const rt_instruction* texts, frame* at, expr_stack_slot& to) {
    // Only the units are fetched, as the comparison goes without lengths. A missing text counts as
    // null, and the result is then false and marked null.
    const char16_t *a = units_at(session, texts, at), *b = units_at(session, texts + 1, at);
    bool null = !a || !b;
    bool holds = !null && Relation::of(shr_text_compare(a, b), 0);
    // The texts are no longer needed after the comparison. The result is written later because its
    // slot may be that of an operand.
    release(session, texts, 2, at);
    to.value = {holds, static_cast<std::uint16_t>(value_word::inline16 | (null ? value_flag::null : 0)),
                type_boolean};
    to.flags = 0;
}

}  // namespace

position append_texts(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!append_to(session, slot(at, ip->c).value, ip + 1, ip->a, at)) [[unlikely]]
        return bail_out(session, ip, at);
    // Skips the step and its texts: with 3 texts, the next step is at ip + 4.
    ip += 1 + ip->a;
    NEXT(ip, at);
}
position join_texts(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!join(session, slot(at, ip->c), ip + 1, ip->a, at)) [[unlikely]]
        return bail_out(session, ip, at);
    ip += 1 + ip->a;
    NEXT(ip, at);
}
position assign_text(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!assign(session, slot(at, ip->c).value, ip + 1, at)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 2, at);
}

namespace {

void put_length(COB_THIS* session, const rt_instruction* source, frame* at, expr_stack_slot& to) {
    // Measured before the release; afterwards the units are only compared with null, not read. A
    // text without units has the length -1, but the result is null only if the value was.
    text from = text_at(session, source, at);
    release(session, source, 1, at);
    std::int32_t length = from.units ? static_cast<std::int32_t>(from.length) : -1;
    put_complete<type_long>(to, length, from.null ? value_flag::null : 0);
    to.flags = 0;
}

}  // namespace

position take_text_length(COB_THIS* session, const rt_instruction* ip, frame* at) {
    put_length(session, ip + 1, at, slot(at, ip->c));
    NEXT(ip + 2, at);
}

// Two texts follow the instruction, so the next step is at ip + 3. There is no bail_out, since a
// comparison can't fail.
#define COMPARE_TEXTS(name, relation)                                               \
    position name##_texts(COB_THIS* session, const rt_instruction* ip, frame* at) { \
        compare<relation>(session, ip + 1, at, slot(at, ip->c));                    \
        NEXT(ip + 3, at);                                                           \
    }
COMPARE_TEXTS(equal, equal)
COMPARE_TEXTS(unequal, unequal)
COMPARE_TEXTS(greater, greater)
COMPARE_TEXTS(less, less)
COMPARE_TEXTS(greater_or_equal, greater_or_equal)
COMPARE_TEXTS(less_or_equal, less_or_equal)
#undef COMPARE_TEXTS

}  // namespace engine
