#include "textsteps.h"

#include "../patterns/lending.h"
#include "../steps/digits.h"
#include "texts.h"
#include "values/assign.h"

namespace engine {

using namespace texts;

namespace {

// The texts behind an instruction, all read before anything is written.
class pieces {
  public:
    pieces(COB_THIS* session, const rt_instruction* texts, std::int32_t count, frame* at) : count_(count) {
        for (std::int32_t i = 0; i < count; ++i) {
            each_[i] = texts[i].b == text_number ? written(texts[i], at, numbers_[i])
                                                 : text_at(session, texts + i, at);
            length_ += each_[i].length;
            if (!each_[i].units) [[unlikely]]
                is_null_ |= engine::is_null(slot(at, texts[i].a));
        }
    }
    std::uint64_t length() const { return length_; }
    bool is_null() const { return is_null_; }
    bool contain(const char16_t* cell) const {
        return std::any_of(each_, each_ + count_, [cell](const text& each) { return each.units == cell; });
    }
    // Appends the texts to that in a measured block, which may be the first of them.
    void append_to(char16_t* cell, std::uint32_t& length, std::int32_t first = 0) const {
        char16_t* end = cell + length;
        for (std::int32_t i = first; i < count_; end += each_[i++].length)
            copy_units(end, each_[i].units, each_[i].length);
        *end = 0;
        length = static_cast<std::uint32_t>(end - cell);
    }

  private:
    static text written(const rt_instruction& number, frame* at, written_number& to) {
        const expr_stack_slot& from = slot(at, number.a);
        if (engine::is_null(from)) return {};
        const std::u16string_view units =
            to.write(number.c == type_int ? from.value.as_int() : from.value.as_long());
        return {units.data(), static_cast<std::uint32_t>(units.size())};
    }

    text each_[most_pieces];
    written_number numbers_[most_pieces];
    std::int32_t count_;
    std::uint64_t length_ = 0;
    bool is_null_ = false;
};

inline void replace(COB_THIS* session, value_record& target, char16_t* cell) {
    if (!values::owns_text(target) || !cell) return values::store_cell(session, &target, cell, !cell);
    if (!values::is_lasting(target.pointer<char16_t>())) shr_heap_free(session->heap, target.pointer<void>());
    target.set_pointer(cell);
    if (target.is_null()) take_null(target, 0);
}

// Moves the target to a new block, with `kept` units of its text and those added. `grows`: with spare room.
[[gnu::noinline]] bool move_out(COB_THIS* session, value_record& target, std::uint32_t kept, bool grows,
                                const pieces& added) {
    std::uint64_t length = kept + added.length();
    if (length > values::longest_text) return false;
    char16_t* cell = new_text(session, grows ? room_to_grow(length) : length);
    if (!cell) return false;
    copy_units(cell, target.pointer<char16_t>(), kept);
    added.append_to(cell, *shr_heap_measure(cell).number = kept);
    replace(session, target, cell);
    return true;
}

// This function, overwrite() and assign() return false when there is no memory or the text would be too long.
// Nothing has happened then. The target must own its text to be appended to.
inline bool append(COB_THIS* session, value_record& target, const rt_instruction* texts, std::int32_t count,
                   frame* at) {
    const pieces added(session, texts, count, at);
    auto* cell = target.pointer<char16_t>();
    shr_block_measure block = shr_heap_measure(cell);
    // An unknown length is past the end of every block.
    bool has_room = block.number && *block.number + added.length() < block.size / sizeof(char16_t);
    if (added.is_null()) [[unlikely]]
        replace(session, target, nullptr);
    else if (has_room) [[likely]]
        added.append_to(cell, *block.number);
    else
        return move_out(session, target, length_of(cell), true, added);
    return true;
}

// Appends the others to a first text that its operand owns, and takes that. Null when it has no room.
inline char16_t* extend_first(const pieces& all, const rt_instruction* texts, std::int32_t count, frame* at) {
    if (!is_owned(texts, at)) return nullptr;
    value_record& first = slot(at, texts->a).value;
    auto* cell = first.pointer<char16_t>();
    const shr_block_measure block = shr_heap_measure(cell);
    // An unknown length is past the end of every block.
    const bool has_room =
        block.number && std::max<std::uint64_t>(*block.number, all.length()) < block.size / sizeof(char16_t);
    if (count > 1 && !has_room) return nullptr;
    if (count > 1) all.append_to(cell, *block.number, 1);
    first.bits = 0;
    return cell;
}

constexpr std::size_t largest_to_keep = 2048;

// A text that is no longer than the old one takes its place, if not too much room stays unused.
bool overwrite(COB_THIS* session, value_record& target, const rt_instruction* texts, std::int32_t count,
               frame* at) {
    const pieces added(session, texts, count, at);
    if (added.is_null()) {
        replace(session, target, nullptr);
        return true;
    }
    if (char16_t* const extended = extend_first(added, texts, count, at)) {
        replace(session, target, extended);
        return true;
    }
    auto* cell = target.pointer<char16_t>();
    shr_block_measure block{};
    if (values::owns_text(target) && !target.is_null()) block = shr_heap_measure(cell);
    if (!block.number || block.size > largest_to_keep || added.length() >= block.size / sizeof(char16_t) ||
        added.contain(cell))
        return move_out(session, target, 0, false, added);
    added.append_to(cell, *block.number = 0);
    return true;
}

[[gnu::noinline]] bool assign(COB_THIS* session, value_record& target, const rt_instruction* texts,
                              std::int32_t count, frame* at) {
    const value_record& first = slot(at, texts->a).value;
    const bool grows = texts->b != text_constant && values::owns_text(first) && !first.is_null() &&
                       first.bits == target.bits && values::owns_text(target);
    if (!(grows ? append(session, target, texts + 1, count - 1, at)
                : overwrite(session, target, texts, count, at)))
        return false;
    release(session, texts, count, at);
    return true;
}

// Returns null when the text is no lasting one, or that isn't known at once.
inline char16_t* lasting_text_at(const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant) return static_cast<char16_t*>(ip->data);
    const expr_stack_slot& from = slot(at, ip->a);
    auto* units = from.value.pointer<char16_t>();
    return is_in_block(ip, from) && values::is_lasting(units) ? units : nullptr;
}

// Handles the most frequent case without calls: short texts are appended to one that has room for them, or a
// single lasting text to the empty one.
inline bool appends_at_once(value_record& target, const rt_instruction* texts, std::int32_t count,
                            frame* at) {
    if (texts->b != text_record || slot(at, texts->a).value.bits != target.bits ||
        !values::owns_text(target) || target.is_null())
        return false;
    auto* cell = target.pointer<char16_t>();
    shr_block_measure block = shr_heap_measure(cell);
    if (!block.number || *block.number == values::unknown_length) return false;
    std::size_t end = *block.number;
    if (!end && !block.size && count == 2)
        if (char16_t* const lasting = lasting_text_at(texts + 1, at))
            return target.set_pointer(lasting), true;
    const rt_instruction *each = texts + 1, *last = texts + count;
    for (; each != last; ++each) {
        const text added = known_text(each, at);
        if (!added.units || added.length > short_length || is_owned(each, at) ||
            end + added.length >= block.size / sizeof(char16_t))
            break;
        copy_short(cell + end, added.units, added.length);
        end += added.length;
    }
    if (each == last) *block.number = static_cast<std::uint32_t>(end);
    cell[*block.number] = 0;
    return each == last;
}

// Replaces a lasting text by a copy of the source.
[[gnu::noinline]] bool copies_to_new_block(COB_THIS* session, value_record& target,
                                           const rt_instruction* source, frame* at) {
    const text copied = known_text(source, at);
    char16_t* const cell = copied.units && !is_owned(source, at) ? new_text(session, copied.length) : nullptr;
    if (!cell) return false;
    copy_units(cell, copied.units, copied.length);
    cell[copied.length] = 0;
    *shr_heap_measure(cell).number = copied.length;
    target.set_pointer(cell);
    return true;
}

// Copies a short text over one that has room for it. A lasting text is replaced.
inline bool copies_at_once(COB_THIS* session, value_record& target, const rt_instruction* source, frame* at) {
    if (!values::owns_text(target) || target.is_null()) return false;
    auto* cell = target.pointer<char16_t>();
    if (values::is_lasting(cell)) {
        char16_t* const lasting = lasting_text_at(source, at);
        if (lasting) target.set_pointer(lasting);
        return lasting || copies_to_new_block(session, target, source, at);
    }
    const text copied = known_text(source, at);
    shr_block_measure block = shr_heap_measure(cell);
    if (!copied.units || copied.length > short_length || is_owned(source, at) || !block.number ||
        block.size > largest_to_keep || copied.length >= block.size / sizeof(char16_t) ||
        copied.units == cell)
        return false;
    copy_short(cell, copied.units, copied.length);
    cell[copied.length] = 0;
    *block.number = copied.length;
    return true;
}

[[gnu::noinline]] position put_other_texts(COB_THIS* session, const rt_instruction* ip, frame* at,
                                           value_record& record) {
    if (!assign(session, record, ip + 1, ip->c, at)) [[unlikely]]
        return bail_out(session, ip, at);
    ip += 1 + ip->c;
    NEXT(ip, at);
}

// Moves the text that the operand owns, mostly a result, to the record.
[[gnu::noinline]] position move_text(COB_THIS* session, const rt_instruction* ip, frame* at,
                                     value_record& record) {
    expr_stack_slot& moved = slot(at, ip[1].a);
    if (!values::owns_text(moved.value) || is_null(moved)) return put_other_texts(session, ip, at, record);
    replace(session, record, moved.value.pointer<char16_t>());
    moved.value.bits = 0;
    moved.flags = 0;
    NEXT(ip + 2, at);
}

}  // namespace

bool join(COB_THIS* session, const rt_instruction* texts, std::int32_t count, frame* at, expr_stack_slot& to,
          bool grows) {
    if (char16_t* const lasting = count == 1 ? lasting_text_at(texts, at) : nullptr)
        return put_text(to, lasting), true;
    const pieces joined(session, texts, count, at);
    char16_t* cell = joined.is_null() ? nullptr : extend_first(joined, texts, count, at);
    if (!cell && !joined.is_null()) {
        const std::uint64_t length = joined.length();
        if (length <= values::longest_text) cell = new_text(session, grows ? room_to_grow(length) : length);
        if (!cell) return false;
        joined.append_to(cell, *shr_heap_measure(cell).number = 0);
    }
    release(session, texts, count, at);
    put_text(to, cell);
    return true;
}

char16_t* new_text(COB_THIS* session, std::uint64_t room) {
    auto* cell = static_cast<char16_t*>(
        shr_heap_alloc_measured(session->heap, (room + 1) * sizeof(char16_t), session->value_subpool));
    if (cell) *cell = 0;
    return cell;
}

position join_texts(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!join(session, ip + 1, ip->c, at, slot(at, ip->a), ip->c > 1 && ip->b)) [[unlikely]]
        return bail_out(session, ip, at);
    ip += 1 + ip->c;
    NEXT(ip, at);
}

position hand_out_text(COB_THIS* session, const rt_instruction* ip, frame* at) {
    put_text(slot(at, ip->a), static_cast<char16_t*>(ip->data));
    NEXT(ip + 1, at);
}

position put_texts(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    if (ip->c == 1 && is_owned(ip + 1, at)) return move_text(session, ip, at, record);
    bool is_done =
        ip->c == 1 ? copies_at_once(session, record, ip + 1, at) : appends_at_once(record, ip + 1, ip->c, at);
    if (!is_done) return put_other_texts(session, ip, at, record);
    ip += 1 + ip->c;
    NEXT(ip, at);
}

namespace {

// Whether no operand shares the record's data; completing the frames notes what operands share. Lasting texts
// are never freed, so they don't matter.
template <typename Leave>
bool may_replace(COB_THIS* session, frame* at, const value_record& record, Leave&& leaves) {
    if (!record.bits || (values::owns_text(record) && values::is_lasting(record.pointer<char16_t>())))
        return true;
    if (at != session->call_stack_list && may_be_shared(session, at, record)) {
        if (leaves()) return true;
        complete_frames(session, at);
    }
    return !session->shared_operands || !objmgr::is_shared_by_operand(session, record.pointer<void>());
}

[[gnu::noinline]] bool may_replace_text(COB_THIS* session, frame* at, value_record& record) {
    return may_replace(session, at, record, [&] { return leave_text_to_argument(session, at, record); });
}

}  // namespace

bool may_replace_data(COB_THIS* session, frame* at, const value_record& record) {
    return may_replace(session, at, record, [] { return false; });
}

position put_public_texts(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    if (!may_replace_text(session, at, record)) return bail_out(session, ip, at);
    return put_texts(session, ip, at, record);
}

}  // namespace engine
