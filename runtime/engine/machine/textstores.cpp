// Assignment of texts to variables, fields and items: a text that an operand owns moves, a lasting one is
// shared, and a short one is appended in place. All else is left to the steps, such as copies.
#include "foundtexts.h"
#include "layouts.h"
#include "placeemitters.h"

namespace engine::machine {

namespace {

// The longest constant that is appended piece by piece.
constexpr std::int32_t most_appended = 15;
constexpr std::uint8_t by_unit = 1;

// Writes the units of a constant and an ending 0, in pieces that may overlap. There must be room.
void write_units(writer& code, const char16_t* units, std::int32_t length, const memory& to) {
    const std::int32_t all = length + 1, piece = all < 4 ? 2 : 4;
    const reg part = code.spare();
    for (std::int32_t i = 0; i < all; i += piece) {
        const std::int32_t first = std::min(i, all - piece);
        std::uint64_t bits = 0;
        std::memcpy(&bits, units + first, static_cast<std::size_t>(piece) * sizeof(char16_t));
        code.load_number(part, bits);
        code.emit(piece == 4 ? wide(store) : store, part, to.part(first * std::int32_t{sizeof(char16_t)}));
    }
}

// Loads the length of the text into `end`. The step handles a text without room for `added` more units.
void load_end(writer& code, reg text, reg end, reg other, std::int32_t added) {
    code.emit(load, end, memory{text, length_place});
    code.emit(load, other, memory{text, room_place});
    code.shift(shift_right, other, by_unit);
    code.emit_number(wide(subtract), other, added);
    code.emit(wide(compare), end, other);
    code.slow(is_not_less);  // also where the length is unknown
}

// Appends a short text by copying eight units at once.
void copy_short_text(writer& code, reg text, reg added, reg end, reg other) {
    constexpr std::int32_t most = 8;
    load_end(code, text, end, other, most);
    slow_at_end_of_page(code, added, other);
    code.emit(load, other, memory{added, length_place});
    code.emit_number(compare, other, most);
    code.slow(is_above);
    const reg units = code.spare_real();
    code.emit(load_units, units, memory{added});
    code.emit(store_units, units, memory{text, 0, end, by_unit});
    code.emit(add, end, other);
    code.emit(differ, other, other);
    code.emit(store_int, other, memory{text, 0, end, by_unit});
    code.emit(store, end, memory{text, length_place});
}

// Replaces the empty text by a lasting one, in the register alone.
void replace_empty(writer& code, reg text, reg added, assembler::label done) {
    const assembler::label has_own = code.new_label();
    code.emit_number(wide(compare), memory{text, length_place}, 0);  // length and room are 0
    code.jump(is_unequal, has_own);
    slow_unless_lasting(code, added);
    code.emit(wide(load), text, added);
    code.jump(always, done);
    code.place(has_own);
}

// Appends a short text to the variable's own one, if that has room.
void write_append(writer& code, std::int32_t variable, const rt_instruction* added) {
    const reg text = code.number(variable), from = find_measured_text(code, added), end = code.spare(),
              other = code.spare();
    slow_unless_own_measured(code, variable, text);
    const assembler::label is_letter = code.new_label(), is_done = code.new_label();
    replace_empty(code, text, from, is_done);
    const memory behind{text, 0, end, by_unit};
    if (added->b == text_constant) {
        load_end(code, text, end, other, added->c);
        write_units(code, static_cast<const char16_t*>(added->data), added->c, behind);
        code.emit_number(add, memory{text, length_place}, added->c);
        code.place(is_done);
        return code.put_number(variable, text);
    }
    code.emit_number(compare, memory{from, length_place}, 1);
    code.jump(is_equal, is_letter);
    copy_short_text(code, text, from, end, other);
    code.jump(always, is_done);
    code.place(is_letter);
    load_end(code, text, end, other, 1);
    code.emit(load_uint, other, memory{from});
    code.emit(store, other, behind);
    code.emit_number(add, memory{text, length_place}, 1);
    code.place(is_done);
    code.put_number(variable, text);
}

// Moves a text that the operand owns, mostly a result, to the variable, and frees the former text.
void write_text_move(writer& code, std::int32_t variable, std::int32_t operand) {
    const reg text = code.number(operand), former = code.number(variable), other = code.spare(),
              another = code.spare();
    slow_unless_owned(code, operand, text, other);
    slow_unless_own_measured(code, variable, former);
    free_text(code, former, other, another);
    code.put_number(variable, text);
    code.put_constant(operand, 0);
    code.store_number(memory{at_frame, operand + group_place}, no_index);
}

}  // namespace

// Assigns a text to a variable, replaces a lasting text by another, or appends a little to a variable's text.
void write_text_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    code.take_next(ip->c);
    const bool grows = ip->c == 2 && ip[1].b == text_record && ip[1].a == ip->a && ip[2].b != text_number &&
                       (ip[2].b != text_constant || (ip[2].c > 0 && ip[2].c <= most_appended));
    if (knows_blocks && grows && place.find(code, ip).record.base == at_frame)
        return write_append(code, ip->a, ip + 2);
    if (ip->c != 1 || !knows_blocks) {
        code.forget_facts(ip->a);
        return code.slow(always);
    }
    const rt_instruction& source = ip[1];
    const bool is_known = source.b == text_constant || has_lasting_text(code, source.a);
    const memory record = place.find(code, ip).record;
    if (record.base == at_frame && source.b == text_operand && !is_known)
        return write_text_move(code, record.distance, source.a);
    const reg text = find_measured_text(code, &source);
    if (!is_known) slow_unless_lasting(code, text);
    if (record.base == at_frame) {
        const reg former = code.number(record.distance);
        slow_unless_own_lasting(code, record.distance, former);
        code.put_number(record.distance, text);
        // Other texts mostly have to be copied, which the step does.
        if (is_known) learn_lasting_text(code, record.distance);
        return;
    }
    const reg former = code.spare();
    slow_unless_own_block(code, record, former);
    code.emit(wide(load), former, record);
    slow_unless_lasting(code, former);
    code.emit(wide(store), text, record);
    if (place.may_be_variable) code.forget_all();
}

}  // namespace engine::machine
