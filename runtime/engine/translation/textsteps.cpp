/*
 * Runs the steps that join, assign, measure, compare and cut texts, and those that write numbers
 * as texts. A step reads the texts named behind it, puts its result into a slot or record, frees
 * the operands that own their text, and goes on behind the last name. Most work is first tried on
 * a quick path that takes only texts needing no release; what it declines goes to a slower path,
 * and what that cannot do goes to `bail_out`. Operands must therefore stay whole until success is
 * certain, and units be used before `release` frees them. Blocks carry their length in a measure,
 * which has to agree with the closing zero.
 */
#include "textsteps.h"

#include "../operands.h"
#include "assign.h"
#include "convert.h"
#include "shr/number.h"
#include "shr/sametext.h"
#include "shr/text.h"
#include "steps.h"
#include "textcuts.h"

namespace engine {

namespace {

struct text {
    const char16_t* units;  // null for null, and without a text
    std::uint32_t length;
};

// The constant is tested first because its instruction names no slot to look into. Values that do
// not lie in a heap get their address from `ot_get_valptr`, which is why the session is needed.
inline const char16_t* units_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant) return static_cast<const char16_t*>(ip->data);
    const value_record& value = slot(at, ip->a).value;
    if (value.is_null()) return nullptr;
    if (value.kind() == storage_kind::heap) return value.pointer<char16_t>();
    return static_cast<const char16_t*>(ot_get_valptr(session, &value));
}
// Null for a text that takes a closer look, or that its operand owns.
inline const char16_t* lent_units(const rt_instruction* ip, frame* at) {
    // A constant is lasting, so it can be lent without any test.
    if (ip->b == text_constant) return static_cast<const char16_t*>(ip->data);
    const expr_stack_slot& from = slot(at, ip->a);
    constexpr std::uint16_t kind = value_flag::storage | value_flag::null;
    // One comparison tests two things: the storage must be the heap and the null flag must be
    // clear.
    if ((from.value.flags & kind) != (value_word::heap & kind)) return nullptr;
    // An owned text would have to be freed after use, and the quick paths that call this free
    // nothing.
    if (ip->b == text_operand && from.flags & expr_stack_slot::owns_value) return nullptr;
    return from.value.pointer<char16_t>();
}
inline bool is_owned(const rt_instruction* ip, frame* at) {
    return ip->b == text_operand && slot(at, ip->a).flags & expr_stack_slot::owns_value;
}
// Length of a text in a block of a heap.
inline std::uint32_t length_of(char16_t* cell) {
    // A block may have no measure, or one that says the length is unknown. Both cases count the
    // units, and the result is not written back.
    const std::uint32_t* length = shr_heap_measure(cell).number;
    return length && *length != values::unknown_length ? *length : shr_text_length(cell);
}
// Of one that lies elsewhere: mostly a single letter.
inline std::uint32_t length_to_end(const char16_t* units) {
    if (!units || !*units) return 0;
    // A look at the second unit spares the call for a single letter: "x" has its zero there and
    // gives 1.
    return units[1] ? shr_text_length(units) : 1;
}
// Whether its text is known to lie in a block, its own or one that it shares.
inline bool is_operand_in_block(const expr_stack_slot& operand) {
    return operand.flags & (expr_stack_slot::owns_value | expr_stack_slot::shares_value);
}
// A text that no operand owns, and whose length is soon known. Without units for all others.
inline text lent_text(const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant)
        return {static_cast<const char16_t*>(ip->data), static_cast<std::uint32_t>(ip->c)};
    const expr_stack_slot& from = slot(at, ip->a);
    // Callers take missing units as a sign to use the slower path, so null values, owned operands
    // and values outside the heap can share one answer.
    if (!values::owns_text(from.value) || is_null(from) || is_owned(ip, at)) return {};
    auto* units = from.value.pointer<char16_t>();
    return {units,
            ip->b == text_record || is_operand_in_block(from) ? length_of(units) : length_to_end(units)};
}
inline text text_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant)
        return {static_cast<const char16_t*>(ip->data), static_cast<std::uint32_t>(ip->c)};
    const expr_stack_slot& from = slot(at, ip->a);
    // Reading a measure is only valid for a pointer to the start of a block, so the kind of source
    // decides what proof is enough. All else is counted up to its zero.
    const bool is_in_block = ip->b == text_record
                                 ? values::owns_text(from.value) || borrows_block(from)
                                 : values::owns_text(from.value) && is_operand_in_block(from);
    if (is_in_block && !is_null(from))
        return {from.value.pointer<char16_t>(), length_of(from.value.pointer<char16_t>())};
    const char16_t* units = units_at(session, ip, at);
    return {units, length_to_end(units)};
}

// Call this only after the last use of units taken from these texts. Constants, records and
// operands that merely share a text are passed over.
inline void release(COB_THIS* session, const rt_instruction* texts, std::int32_t count, frame* at) {
    for (std::int32_t i = 0; i < count; ++i) {
        if (!is_owned(texts + i, at)) continue;
        expr_stack_slot& operand = slot(at, texts[i].a);
        shr_heap_free(session->heap, operand.value.pointer<void>());
        // With bits and flags cleared the operand no longer counts as owner, so an operand named
        // twice in the list is freed once.
        operand.value.bits = 0;
        operand.flags = 0;
    }
}

// Source and target must be separate. Short lengths use two copies of fixed size: for 11 units,
// the first copies units 0 to 7 and the second 3 to 10, writing 3 to 7 twice with the same
// content.
inline void copy_units(char16_t* to, const char16_t* from, std::uint32_t length) {
    // The two halves may overlap.
    auto copy_ends = [&]<std::uint32_t half> {
        std::memcpy(to, from, half * sizeof(char16_t));
        std::memcpy(to + length - half, from + length - half, half * sizeof(char16_t));
    };
    if (length > 16)
        std::memcpy(to, from, length * sizeof(char16_t));
    else if (length >= 8)
        copy_ends.operator()<8>();
    else if (length >= 4)
        copy_ends.operator()<4>();
    else if (length >= 2)
        copy_ends.operator()<2>();
    else if (length)
        *to = *from;
}

// The texts behind an instruction, all read before anything is written.
class pieces {
  public:
    // `count` must not exceed `most_pieces`, as nothing here checks it. The entries point into the
    // texts of others, so they hold only until one of those blocks is freed or written at the
    // front.
    pieces(COB_THIS* session, const rt_instruction* texts, std::int32_t count, frame* at) : count_(count) {
        for (std::int32_t i = 0; i < count; ++i) {
            each_[i] = text_at(session, texts + i, at);
            length_ += each_[i].length;
            // Missing units alone do not make the result null: the slot is asked, and a text
            // without units that is not null counts as empty.
            if (!each_[i].units) [[unlikely]]
                is_null_ |= engine::is_null(slot(at, texts[i].a));
        }
    }
    std::uint64_t length() const { return length_; }
    bool is_null() const { return is_null_; }
    // Compares starting addresses only, to find out whether a block about to be overwritten is
    // also one of the sources.
    bool contain(const char16_t* cell) const {
        return std::any_of(each_, each_ + count_, [cell](const text& each) { return each.units == cell; });
    }
    // Behind the text of a measured block.
    void append_to(char16_t* cell, std::uint32_t& length) const {
        // The caller must have made sure of room for all pieces and the zero. With a length of 3
        // and pieces of 2 and 4 units, `end` moves from 3 to 5 to 9, where the zero goes.
        char16_t* end = cell + length;
        for (std::int32_t i = 0; i < count_; end += each_[i++].length)
            copy_units(end, each_[i].units, each_[i].length);
        *end = 0;
        // `length` usually refers to the measure inside the block, so this line is what makes the
        // appended units count.
        length = static_cast<std::uint32_t>(end - cell);
    }

  private:
    text each_[most_pieces];
    std::int32_t count_;
    // Kept in 64 bits so that the sum of several 32-bit lengths cannot wrap round before it is
    // compared with a limit.
    std::uint64_t length_ = 0;
    bool is_null_ = false;
};

// The target takes over `cell`, which the caller must not free or use as its own afterwards. A
// null `cell` makes the target null.
inline void replace(COB_THIS* session, value_record& target, char16_t* cell) {
    if (!values::owns_text(target) || !cell) return values::store_cell(session, &target, cell, !cell);
    // The old block goes here, so whatever was to be copied from it must have been copied before.
    shr_heap_free(session->heap, target.pointer<void>());
    target.set_pointer(cell);
    // The record may have been marked null while its kind was already right; it has a text now, so
    // the mark must be adjusted.
    if (target.is_null()) take_null(target, 0);
}

// The target gets a new block, in which so much of its text stays in front. What grows will do so again.
[[gnu::noinline]] bool move_out(COB_THIS* session, value_record& target, std::uint32_t kept, bool grows,
                                const pieces& added) {
    std::uint64_t length = kept + added.length();
    // Tested before the allocation, so a result that is too long leaves the target as it was.
    if (length > values::longest_text) return false;
    // Growing texts get half as much again, up to the limit: 100 units get room for 150, so the
    // next appends need no new block.
    char16_t* cell = new_text(
        session, grows ? std::min<std::uint64_t>(length + length / 2, values::longest_text) : length);
    if (!cell) return false;
    // The old text and the pieces are copied before `replace` frees the old block, since a piece
    // may lie in that block.
    copy_units(cell, target.pointer<char16_t>(), kept);
    added.append_to(cell, *shr_heap_measure(cell).number = kept);
    replace(session, target, cell);
    return true;
}

// These three are false when there is no memory, and then nothing has happened. The target has a text of its
// own to be appended to.
inline bool append(COB_THIS* session, value_record& target, const rt_instruction* texts, std::int32_t count,
                   frame* at) {
    // A piece may be the target itself. That works in place because its length is read here, and
    // the units in front are not moved while others are written behind them.
    const pieces added(session, texts, count, at);
    auto* cell = target.pointer<char16_t>();
    shr_block_measure block = shr_heap_measure(cell);
    // An unknown length is past the end of every block.
    bool has_room = block.number && *block.number + added.length() < block.size / sizeof(char16_t);
    // A single null piece makes the whole result null, and the text collected so far is given up.
    if (added.is_null()) [[unlikely]]
        replace(session, target, nullptr);
    else if (has_room) [[likely]]
        added.append_to(cell, *block.number);
    else
        return move_out(session, target, length_of(cell), true, added);
    return true;
}

// In bytes, not units. A larger block is exchanged for a fitting one instead of being kept for a
// text that may be short.
constexpr std::size_t largest_to_keep = 2048;

// A text that is no longer than the old one takes its place, if not too much room stays unused.
bool overwrite(COB_THIS* session, value_record& target, const rt_instruction* texts, std::int32_t count,
               frame* at) {
    const pieces added(session, texts, count, at);
    if (added.is_null()) {
        replace(session, target, nullptr);
        return true;
    }
    auto* cell = target.pointer<char16_t>();
    // Stays empty for a target without a text of its own, and its null `number` then leads to a
    // new block.
    shr_block_measure block{};
    if (values::owns_text(target) && !target.is_null()) block = shr_heap_measure(cell);
    // Writing starts at the front of the block, so a piece that lies there would be destroyed
    // before it was read, as when a text is put in front of the old value. Such a target moves to
    // a new block.
    if (!block.number || block.size > largest_to_keep || added.length() >= block.size / sizeof(char16_t) ||
        added.contain(cell))
        return move_out(session, target, 0, false, added);
    added.append_to(cell, *block.number = 0);
    return true;
}

// A first text that its operand owns is handed on, with the others behind it.
[[gnu::noinline]] bool assign(COB_THIS* session, value_record& target, const rt_instruction* texts,
                              std::int32_t count, frame* at) {
    value_record& first = slot(at, texts->a).value;
    // The slot is looked at only when the first text is no constant; before that `first` may refer
    // to a slot that means nothing here.
    bool can_grow = texts->b != text_constant && values::owns_text(first) && !first.is_null();
    // Equal bits mean that both records name the same block, so the text in front is already in
    // place and only the others need copying.
    if (can_grow && first.bits == target.bits && values::owns_text(target)) {
        if (!append(session, target, texts + 1, count - 1, at)) return false;
    } else if (can_grow && is_owned(texts, at)) {
        // The others are appended to the operand's block, which then becomes the target's. If
        // memory runs out, the operand still has its text as before.
        if (count > 1 && !append(session, first, texts + 1, count - 1, at)) return false;
        // The exchange takes the address out of the operand, so the `release` below cannot free
        // the block that the target has now.
        replace(session, target, reinterpret_cast<char16_t*>(std::exchange(first.bits, 0)));
    } else if (!overwrite(session, target, texts, count, at)) {
        return false;
    }
    // Reached only on success. After a failure the operands keep their texts, so that the
    // instruction can still be carried out elsewhere.
    release(session, texts, count, at);
    return true;
}

// The most frequent case: constants, variables and items are appended to a text that has room for them.
inline bool appends_at_once(value_record& target, const rt_instruction* texts, std::int32_t count,
                            frame* at) {
    // The first text must be the very block of the target; then nothing needs to be moved and
    // appending is enough.
    if (texts->b != text_record || slot(at, texts->a).value.bits != target.bits ||
        !values::owns_text(target) || target.is_null())
        return false;
    auto* cell = target.pointer<char16_t>();
    shr_block_measure block = shr_heap_measure(cell);
    if (!block.number || *block.number == values::unknown_length) return false;
    // The new end is kept apart from the measure until all pieces are in. A piece that is the
    // target itself thus still gets its old length.
    std::size_t end = *block.number;
    const rt_instruction *each = texts + 1, *last = texts + count;
    for (; each != last; ++each) {
        const text added = lent_text(each, at);
        // Leaves the loop for a null, an owned operand, a text that takes a closer look, or one
        // for which there is no room.
        if (!added.units || end + added.length >= block.size / sizeof(char16_t)) break;
        copy_units(cell + end, added.units, added.length);
        end += added.length;
    }
    // After an early end the measure keeps the old length, and the next line puts the zero back
    // there. With 5 units and a break after 3 more, units 5 to 7 were written, but the text ends
    // at 5 again and `assign` can start over.
    if (each == last) *block.number = static_cast<std::uint32_t>(end);
    cell[*block.number] = 0;
    return each == last;
}

// A single text takes the place of another one that had room for it.
inline bool copies_at_once(value_record& target, const rt_instruction* source, frame* at) {
    // All tests come before the first write, so false means an untouched target. A text assigned
    // to itself is also refused here.
    if (!values::owns_text(target) || target.is_null()) return false;
    const text copied = lent_text(source, at);
    auto* cell = target.pointer<char16_t>();
    shr_block_measure block = shr_heap_measure(cell);
    if (!copied.units || !block.number || block.size > largest_to_keep ||
        copied.length >= block.size / sizeof(char16_t) || copied.units == cell)
        return false;
    copy_units(cell, copied.units, copied.length);
    cell[copied.length] = 0;
    *block.number = copied.length;
    return true;
}

// The operand owns it. Null for null.
inline void put_text(expr_stack_slot& to, char16_t* cell) {
    // An empty slot of flags goes with a null `cell`, as there is then nothing for the operand to
    // free.
    to.value.set_pointer(cell);
    put_type(to, type_string, value_word::heap | (cell ? 0 : value_flag::null));
    to.group_id = no_index;
    to.flags = cell ? expr_stack_slot::owns_value : 0;
}

[[gnu::noinline]] bool join(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The result is built in a record of its own. The operand at a is written only when all texts
    // have been read and released, so it may be one of them.
    value_record made{0, value_word::heap, type_string};
    if (!assign(session, made, ip + 1, ip->c, at)) return false;
    put_text(slot(at, ip->a), made.pointer<char16_t>());
    return true;
}

// Such a comparison has a null answer, so this value is tested before any relation is applied to
// the order.
constexpr int no_order = INT_MIN;  // beside a null text

// For = and <> it is enough to know whether the texts differ, so the cheaper question can be asked
// instead of which comes first.
template <typename Relation>
constexpr bool is_by_equality = std::is_same_v<Relation, equal> || std::is_same_v<Relation, unequal>;

// Most texts lie in a block or are constant, and need no closer look; it is `undecided` about all others.
template <typename Relation>
[[gnu::always_inline]] inline int quick_order(const rt_instruction* texts, frame* at) {
    const char16_t *a = lent_units(texts, at), *b = lent_units(texts + 1, at);
    if (!a || !b) [[unlikely]]
        return shr::undecided;
    if constexpr (!is_by_equality<Relation>) return shr::tell_order(a, b);
    const int is_equal = shr::tell_equality(a, b);
    // Turns the answer into an order: equal texts give 0 and different ones 1, which
    // `Relation::of(order, 0)` reads correctly for both relations. `undecided` must pass
    // unchanged.
    return is_equal == shr::undecided ? is_equal : !is_equal;
}

[[gnu::noinline]] int exact_order(COB_THIS* session, const rt_instruction* texts, frame* at) {
    const char16_t *a = units_at(session, texts, at), *b = units_at(session, texts + 1, at);
    // Compares before the release, because the units may lie in blocks that it frees.
    int order = a && b ? shr_text_compare(a, b) : no_order;
    release(session, texts, 2, at);
    return order;
}

template <typename Relation>
inline position put_answer(COB_THIS* session, const rt_instruction* ip, frame* at, int order) {
    expr_stack_slot& to = slot(at, ip->c);
    // A null answer has zero bits beside its null flag.
    to.value.bits = order != no_order && Relation::of(order, 0);
    put_type(to, type_boolean, value_word::inline16 | (order == no_order ? value_flag::null : 0));
    to.flags = 0;
    // Three instructions on: this one and the two that name the texts.
    NEXT(ip + 3, at);
}
template <typename Relation, bool when>
inline position jump_by(COB_THIS* session, const rt_instruction* ip, frame* at, int order) {
    // A null answer counts as not true, so the form for false jumps on it and the form for true
    // goes on.
    if ((order != no_order && Relation::of(order, 0)) != when) NEXT(ip + 3, at);
    NEXT(jump_target(ip), at);
}

// The exact forms stand apart, so that the others save no registers.
template <typename Relation>
[[gnu::noinline]] position compare_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return put_answer<Relation>(session, ip, at, exact_order(session, ip + 1, at));
}
template <typename Relation>
position compare(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // When this decides, no operand owns either text, so the quick form needs no `release`.
    int order = quick_order<Relation>(ip + 1, at);
    if (order == shr::undecided) return compare_exactly<Relation>(session, ip, at);
    return put_answer<Relation>(session, ip, at, order);
}
template <typename Relation, bool when>
[[gnu::noinline]] position compare_exactly_and_jump(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return jump_by<Relation, when>(session, ip, at, exact_order(session, ip + 1, at));
}
template <typename Relation, bool when>
position compare_and_jump(COB_THIS* session, const rt_instruction* ip, frame* at) {
    int order = quick_order<Relation>(ip + 1, at);
    if (order == shr::undecided) return compare_exactly_and_jump<Relation, when>(session, ip, at);
    return jump_by<Relation, when>(session, ip, at, order);
}

// The index into `jump` is the truth value on which the step jumps: 0 for false, 1 for true.
template <typename Relation>
constexpr text_comparison comparison{compare<Relation>,
                                     {compare_and_jump<Relation, false>, compare_and_jump<Relation, true>}};

}  // namespace

char16_t* new_text(COB_THIS* session, std::uint64_t room) {
    // One unit is added for the zero, so `room` counts letters only. The caller writes the length
    // into the measure once the text is there.
    auto* cell = static_cast<char16_t*>(
        shr_heap_alloc_measured(session->heap, (room + 1) * sizeof(char16_t), session->value_subpool));
    if (cell) *cell = 0;
    return cell;
}

position join_texts(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!join(session, ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    ip += 1 + ip->c;
    NEXT(ip, at);
}

position put_texts(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    // A single text replaces the old one, while several can be quick only if they extend it. Both
    // attempts leave the text as it was when they fail, so `assign` may begin afresh.
    bool is_done =
        ip->c == 1 ? copies_at_once(record, ip + 1, at) : appends_at_once(record, ip + 1, ip->c, at);
    if (!is_done && !assign(session, record, ip + 1, ip->c, at)) [[unlikely]]
        return bail_out(session, ip, at);
    // The count in c is also the number of instructions to skip.
    ip += 1 + ip->c;
    NEXT(ip, at);
}

namespace {

// Whether an argument or an operand of the routines that are not complete may have the text, too.
bool may_be_shared(const COB_THIS* session, frame* at, const value_record& text) {
    constexpr std::ptrdiff_t most = 64;
    const expr_stack_slot *first = session->call_stack_list->operands(),
                          *end = reinterpret_cast<const expr_stack_slot*>(at);
    // With more than 64 operands it says yes without looking. A wrong yes only leads to a fuller
    // check, whereas a wrong no could let a shared text be overwritten.
    return end - first > most ||
           std::any_of(first, end, [&](const expr_stack_slot& each) { return each.value.bits == text.bits; });
}

}  // namespace

// What the operands of a routine share is known once the routine that it calls is complete.
position put_public_texts(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    // Skipped for a record without bits and for the routine at the head of the call stack list.
    // The test by bits is cheap and spares completing the frames when no operand can have the
    // text.
    if (at != session->call_stack_list && record.bits && may_be_shared(session, at, record))
        complete_frames(session, at);
    // Writing would alter or free the block in place, and the operand sharing it would see that.
    if (session->shared_operands && objmgr::is_shared_by_operand(session, record.pointer<void>()))
        return bail_out(session, ip, at);
    return put_texts(session, ip, at, record);
}

namespace {

inline std::uint16_t null_of(const rt_instruction* source, frame* at) {
    // Gives the flag itself instead of a truth value, so that it can be put straight into the
    // flags of a result.
    return source->b == text_constant ? 0 : slot(at, source->a).value.flags & value_flag::null;
}

void put_length(COB_THIS* session, const rt_instruction* source, frame* at, expr_stack_slot& to) {
    // Length and null flag are taken before the operand is released and `to` is written, as `to`
    // may be the same slot.
    text from = text_at(session, source, at);
    std::uint16_t null = null_of(source, at);
    release(session, source, 1, at);
    std::int32_t length = from.units ? static_cast<std::int32_t>(from.length) : -1;
    put_complete<type_long>(to, length, null);
    to.flags = 0;
}

void put_code(COB_THIS* session, const rt_instruction* source, frame* at, expr_stack_slot& to) {
    const char16_t* units = units_at(session, source, at);
    std::uint16_t null = null_of(source, at);
    // An empty text gives 0, the value of its closing zero; null gives -1 beside the null flag.
    int code = null ? -1 : units ? *units : 0;
    release(session, source, 1, at);
    // The code is narrowed to 16 bits with a sign, so a unit of 40000 comes out as -25536.
    put_complete<type_int>(to, static_cast<std::int16_t>(code), null);
    to.flags = 0;
}

}  // namespace

position take_text_length(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Tested before anything is released or written, so `bail_out` finds the instruction not yet
    // begun.
    if (ip->a && null_of(ip + 1, at)) [[unlikely]]
        return bail_out(session, ip, at);
    put_length(session, ip + 1, at, slot(at, ip->c));
    NEXT(ip + 2, at);
}
position take_code(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (ip->a && null_of(ip + 1, at)) [[unlikely]]
        return bail_out(session, ip, at);
    put_code(session, ip + 1, at, slot(at, ip->c));
    NEXT(ip + 2, at);
}

namespace {

// Null arguments are left to the function itself.
template <std::size_t count>
inline bool has_numbers(const rt_instruction* ip, frame* at) {
    // Slots beyond `count` are not tested, since a or b may have no meaning for the function.
    return (count < 1 || !is_null(slot(at, ip->a))) && (count < 2 || !is_null(slot(at, ip->b)));
}

template <bool has_start>
[[gnu::noinline]] bool finds(COB_THIS* session, const rt_instruction* ip, frame* at) {
    text whole = text_at(session, ip + 1, at), sought = text_at(session, ip + 2, at);
    if (!whole.units || !sought.units || !has_numbers<has_start>(ip, at)) return false;
    // Without a start the search begins at position 1. The result is a plain number, so both texts
    // can be released right after it.
    std::int32_t found = text_cuts::position_in({whole.units, whole.length}, {sought.units, sought.length},
                                                has_start ? slot(at, ip->a).value.as_long() : 1);
    release(session, ip + 1, 2, at);
    put_complete<type_long>(slot(at, ip->c), found, 0);
    return true;
}

// Texts of one letter, and the empty one.
constexpr unsigned letter_count = 128;
struct letter {
    char16_t unit, end;
};
// The unit is its own index, and `end` stays zero, so each entry is a complete text with its zero.
// Entry 0 is the empty text.
alignas(letter_count * sizeof(letter)) constexpr auto letters = [] {
    std::array<letter, letter_count> all{};
    for (char16_t unit = 0; unit < letter_count; ++unit) all[unit].unit = unit;
    return all;
}();

inline void lend_letter(expr_stack_slot& to, char16_t unit) {
    // The table lasts as long as the program, so the operand gets no owner flag and will not try
    // to free the entry.
    to.value.set_pointer(&letters[unit]);
    put_type(to, type_string, value_word::heap);
    to.group_id = no_index;
    to.flags = 0;
}

// `cut` gives a part of the text, of which `change` may change the copy.
template <std::size_t numbers, typename Cut>
[[gnu::noinline]] bool takes_part(COB_THIS* session, const rt_instruction* ip, frame* at, Cut cut,
                                  void (*change)(std::span<char16_t>) = nullptr) {
    text whole = text_at(session, ip + 1, at);
    if (!whole.units || !has_numbers<numbers>(ip, at)) return false;
    // `part` points into the whole text, so it must be copied before that is released. Both slots
    // are read in any case; a cut that takes fewer numbers ignores the rest.
    std::u16string_view part =
        cut({whole.units, whole.length}, slot(at, ip->a).value.as_long(), slot(at, ip->b).value.as_long());
    // An empty part becomes unit 0 and so finds the empty entry. The left 1 of "Rest" is lent as
    // "R" without a new block, while a single unit of 228 is outside the table and gets one.
    if (char16_t unit = part.empty() ? u'\0' : part.front(); part.size() <= 1 && unit < letter_count) {
        // Works on the local copy, as the table is constant and the source may belong to a
        // variable.
        if (change) change({&unit, 1});
        release(session, ip + 1, 1, at);
        lend_letter(slot(at, ip->c), unit);
        return true;
    }
    char16_t* cell = new_text(session, part.size());
    // Nothing has been released yet, so the operand still has its text when the step fails.
    if (!cell) return false;
    copy_units(cell, part.data(), *shr_heap_measure(cell).number = static_cast<std::uint32_t>(part.size()));
    cell[part.size()] = 0;
    // `change` gets a span of fixed size: it can alter units but not the length already noted in
    // the measure.
    if (change) change({cell, part.size()});
    release(session, ip + 1, 1, at);
    put_text(slot(at, ip->c), cell);
    return true;
}

// The usual form of a number.
template <std::uint16_t type>
[[gnu::noinline]] bool writes_number(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    if (is_null(from)) return false;
    // Room for the longer of the two forms and the zero, so one buffer serves all types. The
    // number is written here first because its length decides the size of the block.
    char16_t digits[std::max(shr_number_text_size, shr_dec_text_size) + 1];
    std::uint32_t length;
    if constexpr (type == type_decimal)
        length =
            shr_format_decimal(digits, std::size(digits), nullptr, &number_at<type>(from), shr_format_value);
    else if constexpr (type == type_double)
        length =
            shr_format_double(digits, std::size(digits), nullptr, number_at<type>(from), shr_format_value);
    else
        length =
            shr_format_longlong(digits, std::size(digits), nullptr, number_at<type>(from), shr_format_value);
    char16_t* cell = new_text(session, length);
    if (!cell) return false;
    // The extra unit is the zero behind the digits.
    copy_units(cell, digits, length + 1);
    *shr_heap_measure(cell).number = length;
    put_text(slot(at, ip->c), cell);
    return true;
}
template <std::uint16_t type>
position write_number(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!writes_number<type>(session, ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

}  // namespace

step* find_number_writer(std::uint16_t type) {
    switch (type) {
        case type_int: return write_number<type_int>;
        case type_uint: return write_number<type_uint>;
        case type_long: return write_number<type_long>;
        case type_ulong: return write_number<type_ulong>;
        case type_longlong: return write_number<type_longlong>;
        case type_double: return write_number<type_double>;
        case type_decimal: return write_number<type_decimal>;
        default: return nullptr;
    }
}

position find_text(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!finds<false>(session, ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 3, at);
}
position find_text_from(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!finds<true>(session, ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 3, at);
}

// `numbers` says how many of a and b must not be null. The optional last argument changes the
// copied part, and the step goes on behind the one text it reads.
#define TAKE_PART(name, numbers, part, ...)                                                     \
    position take_##name(COB_THIS* session, const rt_instruction* ip, frame* at) {              \
        auto cut = [](std::u16string_view text, [[maybe_unused]] std::int32_t a,                \
                      [[maybe_unused]] std::int32_t b) { return part; };                        \
        if (!takes_part<numbers>(session, ip, at, cut __VA_OPT__(, ) __VA_ARGS__)) [[unlikely]] \
            return bail_out(session, ip, at);                                                   \
        NEXT(ip + 2, at);                                                                       \
    }
// The rest is a middle part with the largest possible length, so it is the cut that ends it at the
// end of the text. Upper and lower case take the whole text as their part.
TAKE_PART(left, 1, text_cuts::left_part(text, a))
TAKE_PART(right, 1, text_cuts::right_part(text, a))
TAKE_PART(rest, 1, text_cuts::middle_part(text, a, INT32_MAX))
TAKE_PART(middle, 2, text_cuts::middle_part(text, a, b))
TAKE_PART(trimmed, 0, shr::trim_right(shr::trim_left(text)))
TAKE_PART(upper, 0, text, shr::make_upper)
TAKE_PART(lower, 0, text, shr::make_lower)
#undef TAKE_PART

const text_comparison* find_text_comparison(std::uint16_t opcode) {
    // The addresses belong to constants with static lifetime, so the caller may keep them.
    switch (opcode) {
        case op_eq_string: return &comparison<equal>;
        case op_ne_string: return &comparison<unequal>;
        case op_gt_string: return &comparison<greater>;
        case op_lt_string: return &comparison<less>;
        case op_ge_string: return &comparison<greater_or_equal>;
        case op_le_string: return &comparison<less_or_equal>;
        default: return nullptr;
    }
}

}  // namespace engine
