// Looking for a text or a long in an array (translation/searches.h), one block of items after the other.
//
// Texts are compared four letters at a time, since they begin at whole eighths of bytes. Two of them differ
// when letters that stand alone do, where they part. What takes a closer look is left to the loop's round.
#include "../translation/patterns/searches.h"
#include "../translation/steps/transfersteps.h"

#include "foundtexts.h"
#include "placeemitters.h"
#include "shr/sametext.h"

namespace engine::machine {

namespace {

using label = assembler::label;

constexpr std::int32_t item_size = sizeof(value_record);

// How many items an unbounded array has up to the end of the block with that bit.
constexpr std::array<std::uint32_t, ob_dynarray::last_bit + 1> items_up_to = [] {
    std::array<std::uint32_t, ob_dynarray::last_bit + 1> all{};
    for (std::size_t bit = ob_dynarray::first_bit; bit < all.size(); ++bit)
        all[bit] = (2u << bit) - ob_dynarray::first_block;
    return all;
}();

// What leads to the array and the wanted text is read as ever.
using load_emitters = std::unordered_map<step*, emitter>;

memory count_of(item_kind kind, reg array) {
    return kind == item_kind::unbounded ? item_count_of(array) : memory{array, offsetof(ob_array, count)};
}

class search_writer {
  public:
    search_writer(writer& code, const rt_instruction* test)
        : code_(code), test_(test), sought_(search_of(*test)) {}
    void write(const load_emitters& loads);

  private:
    enum result : std::int32_t { stopped, found, ended };

    reg find_items(const item_search::array& each);
    void load_round();
    void leave_no_text();
    void begin_block();
    memory find_record(const rt_instruction* field);
    void compare_number(const memory& record);
    void slow_if_others_are_shorter();
    void look_at_item();
    void find_text(const memory& record);
    void look_at_letters();
    void look_at_wanted();
    void compare_beginning();
    void compare_text();
    void compare_parting();
    void finish();
    void load_address_of(const memory& from);
    void compare_with_last(reg round);
    void jump_behind_end(reg letter);

    writer& code_;
    const rt_instruction* test_;
    const item_search& sought_;
    // `end` has the next round while no block is looked at.
    reg array_, wanted_, item_, end_, text_, place_, left_, right_;
    const label is_other_ = code_.new_label(), next_block_ = code_.new_label(),
                next_item_ = code_.new_label(), is_found_ = code_.new_label(), stops_ = code_.new_label(),
                stops_early_ = code_.new_label(), is_ended_ = code_.new_label(), is_done_ = code_.new_label();
};

void search_writer::compare_with_last(reg round) {
    if (sought_.last)
        code_.emit_number(compare, round, *sought_.last);
    else
        code_.emit(compare, round, memory{at_frame, test_->b});
}

// Leaves item and end of those to look at in the block of the next round. The counter's variable gets the
// round behind them.
void search_writer::begin_block() {
    const bool is_unbounded = sought_.items.kind == item_kind::unbounded;
    const memory count = count_of(sought_.items.kind, array_);
    compare_with_last(end_);
    code_.jump(is_greater, is_ended_);
    code_.emit(narrow(load_address), left_, memory{end_, -1});
    code_.emit(compare, left_, count);
    code_.jump(is_not_below, stops_early_);
    code_.emit(load, right_, count);
    compare_with_last(right_);
    if (sought_.last)
        code_.load_number(place_, static_cast<std::uint32_t>(*sought_.last));
    else
        code_.emit(load, place_, memory{at_frame, test_->b});
    code_.emit(load_if(is_above), right_, place_);
    if (is_unbounded) {
        code_.emit_number(add, left_, ob_dynarray::first_block);
        code_.find_highest_bit(place_, left_);
        load_block(code_, array_, place_, item_);
        code_.load_pointer(text_, items_up_to.data());
        code_.emit(load, text_, memory{text_, 0, place_, 2});
        code_.emit(compare, right_, text_);
        code_.emit(load_if(is_above), right_, text_);
    } else {
        code_.emit(wide(load), item_, memory{array_, offsetof(ob_array, items)});
    }
    code_.emit(load_address, left_, memory{left_, 0, left_, 1});
    code_.emit(load_address, item_, memory{item_, 0, left_, 2});
    code_.emit_number(add, right_, 1);
    code_.emit(wide(store), right_, memory{at_frame, sought_.counter});
    code_.emit(subtract, right_, end_);
    code_.emit(load_address, right_, memory{right_, 0, right_, 1});
    code_.emit(load_address, end_, memory{item_, 0, right_, 2});
}

void search_writer::load_address_of(const memory& from) {
    code_.emit(wide(load), text_, from);
    code_.emit(wide(test), text_, text_);
    code_.jump(is_equal, stops_);
}

// That of the item, or of its field.
memory search_writer::find_record(const rt_instruction* field) {
    if (!field) return {item_};
    const auto distance = static_cast<std::int32_t>(field->b);
    code_.emit_number(test, memory{item_, type_place}, value_flag::null);
    code_.jump(is_unequal, stops_);
    load_address_of({item_});
    code_.emit_number(wide(compare), memory{text_, place_in_object(&OB_OBJECT::runtime_class)}, 0);
    code_.jump(is_equal, stops_);
    code_.emit_number(compare, memory{text_, place_in_object(&OB_OBJECT_WITH_FIELDS::field_count)},
                      distance / item_size);
    code_.jump(is_not_above, stops_);
    code_.emit(wide(load), text_, memory{text_, place_in_object(&OB_OBJECT::fields)});
    return {text_, distance};
}

void search_writer::compare_number(const memory& record) {
    code_.emit_number(test, record.part(type_place), value_flag::null);
    code_.jump(is_unequal, stops_);
    code_.emit(compare, wanted_, record);
    code_.jump(is_equal, is_found_);
}

void search_writer::find_text(const memory& record) {
    constexpr std::int32_t checked = static_cast<std::int32_t>(0xFFFF0000) | value_flag::storage |
                                     value_flag::null | value_flag::array,
                           text = type_string << 16 | (value_word::heap & checked);
    code_.emit(load, place_, record.part(type_place));
    code_.emit_number(intersect, place_, checked);
    code_.emit_number(compare, place_, text);
    code_.jump(is_unequal, stops_);
    load_address_of(record);
}

// Behind the end of the wanted text nothing counts.
void search_writer::jump_behind_end(reg letter) {
    if (sought_.text->b == text_constant)
        code_.emit_number(compare, letter, sought_.text->c);
    else
        code_.emit(compare, letter, memory{wanted_, length_place});
    code_.jump(is_above, is_found_);
}

// For the first two letters of a text: leaves bits of `beyond_ascii` in `place` unless the first one stands
// alone, as all between the space and the tilde do.
static_assert(std::ranges::all_of(std::span(shr::ranks).subspan(' ', '~' + 1 - ' '), std::identity()));
void search_writer::look_at_letters() {
    code_.emit(narrow(load_address), place_, memory{left_, -' '});
    code_.emit(narrow(load_address), left_, memory{left_, shr::ascii_end - 1 - '~'});
    code_.emit(join, place_, left_);
}

// Leaves in `right` which of these bits tell that a text takes a closer look: all if the wanted one does.
void search_writer::look_at_wanted() {
    if (!sought_.text) return;
    code_.emit(load, left_, memory{wanted_});
    look_at_letters();
    code_.emit_number(intersect, place_, beyond_ascii);
    code_.emit(negate, rax, place_);
    code_.emit(subtract_borrow, right_, right_);
    code_.emit_number(join, right_, beyond_ascii);
}

// Most texts part in their first letter, and the program's constants are found by their address.
void search_writer::compare_beginning() {
    const label is_close = code_.new_label();
    code_.emit_number(test, text_, sizeof(std::uint64_t) - 1);
    code_.jump(is_unequal, stops_);
    code_.emit(load, left_, memory{text_});
    code_.emit(compare_int, left_, memory{wanted_});
    code_.jump(is_equal, is_close);
    look_at_letters();
    code_.emit(test, place_, right_);
    code_.jump(is_equal, is_other_);
    code_.place(is_close);
    code_.emit(wide(compare), text_, wanted_);
    code_.jump(is_equal, is_found_);
}

// Leaves the letter in which they part in `place`.
void search_writer::compare_text() {
    constexpr std::int32_t at_once = 4;
    constexpr std::uint8_t bits_of_letter = 4;
    const label next_letters = code_.new_label(), part_there = code_.new_label();
    code_.emit(differ, left_, left_);
    code_.place(next_letters);
    code_.emit(wide(load), place_, memory{text_, 0, left_, 1});
    code_.emit(wide(differ), place_, memory{wanted_, 0, left_, 1});
    code_.jump(is_unequal, part_there);
    code_.emit_number(add, left_, at_once);
    jump_behind_end(left_);
    code_.jump(always, next_letters);
    code_.place(part_there);
    code_.emit(wide(lowest_bit), place_, place_);
    code_.shift(shift_right, place_, bits_of_letter);
    code_.emit(add, place_, left_);
    jump_behind_end(place_);
}

// The letter behind is read, too, which may lie on another page.
void search_writer::compare_parting() {
    constexpr std::int32_t in_page = 0xFFF, letter_size = sizeof(char16_t);
    for (reg text : {text_, wanted_}) {
        code_.emit(load_address, left_, memory{text, letter_size, place_, 1});
        code_.emit_number(test, left_, in_page);
        code_.jump(is_equal, stops_);
    }
    code_.emit(load, left_, memory{text_, 0, place_, 1});
    code_.emit(load, right_, memory{wanted_, 0, place_, 1});
    test_standing_alone(code_, left_, right_, place_, stops_);
    look_at_wanted();
}

// The round is that behind the block, less the items that are left of it.
void search_writer::finish() {
    constexpr std::int32_t third = static_cast<std::int32_t>(0xAAAAAAAB);
    const label is_located = code_.new_label();
    code_.place(is_found_);
    if (sought_.number_field) {
        const memory record = find_record(sought_.number_field);
        code_.emit_number(test, record.part(type_place), value_flag::null);
        code_.jump(is_unequal, stops_);
        code_.emit(load, place_, record);
        code_.emit(compare, place_, memory{at_frame, sought_.place});
        code_.jump(is_unequal, is_other_);
    }
    code_.load_number(place_, found);
    code_.jump(always, is_located);
    code_.place(stops_);
    code_.load_number(place_, stopped);
    code_.place(is_located);
    code_.emit(wide(subtract), end_, item_);
    code_.shift(shift_right, end_, 2);
    code_.emit_number(multiply, end_, third);
    code_.emit(load, item_, memory{at_frame, sought_.counter});
    code_.emit(subtract, item_, end_);
    code_.emit(load, end_, item_);
    code_.jump(always, is_done_);
    code_.place(is_ended_);
    code_.load_number(place_, ended);
    code_.jump(always, is_done_);
    code_.place(stops_early_);
    code_.load_number(place_, stopped);
    code_.place(is_done_);
}

reg search_writer::find_items(const item_search::array& each) {
    const reg array = find_array(code_, each.ip, each.source);
    code_.slow_if_nothing(array);
    if (each.kind != item_kind::unbounded) return array;
    const reg shape = code_.spare();
    slow_unless_unbounded(code_, array, shape);
    code_.release(shape);
    return array;
}

// Leaves the next round in `end`.
void search_writer::load_round() {
    const reg round = code_.number(sought_.counter);
    end_ = code_.spare();
    code_.emit(sought_.is_short ? load_int : load, end_, round);
    code_.release(round);
    if (!sought_.is_short) return;
    constexpr std::int32_t behind_last = INT16_MAX;
    if (sought_.last) {
        if (*sought_.last >= behind_last) code_.slow(always);
        return;
    }
    code_.emit_number(compare, memory{at_frame, test_->b}, behind_last);
    code_.slow(is_not_less);
}

// Then the loop's test is all that is left.
void search_writer::leave_no_text() {
    const label is_text = code_.new_label(), is_none = code_.new_label();
    test_measured_text(code_, sought_.text->a, wanted_, place_, is_none);
    code_.jump(always, is_text);
    code_.place(is_none);
    compare_with_last(end_);
    code_.jump(is_greater, is_ended_);
    code_.jump(always, stops_early_);
    code_.place(is_text);
}

void search_writer::slow_if_others_are_shorter() {
    for (const item_search::array& each : sought_.others) {
        const reg other = find_items(each), count = code_.spare();
        code_.emit(load, count, count_of(sought_.items.kind, array_));
        code_.emit(compare, count, count_of(each.kind, other));
        code_.slow(is_above);
        code_.release(count);
        code_.release(other);
    }
}

void search_writer::look_at_item() {
    const memory record = find_record(sought_.field);
    if (!sought_.text) return compare_number(record);
    find_text(record);
    compare_beginning();
    compare_text();
    compare_parting();
}

void search_writer::write(const load_emitters& loads) {
    for (const item_search::load& each : sought_.loads) {
        loads.at(each.run)(code_, each.ip);
        for (reg used : {rax, rcx, rsi, rdi, r8, r9, r10, r11}) code_.release(used);
    }
    array_ = find_items(sought_.items);
    slow_if_others_are_shorter();
    wanted_ = sought_.may_be_no_text ? code_.number(sought_.text->a)
              : sought_.text         ? find_measured_text(code_, sought_.text)
                                     : code_.number(sought_.place);
    load_round();
    for (reg* each : {&item_, &text_, &place_, &left_, &right_}) *each = code_.spare();
    code_.complete_all();
    if (sought_.may_be_no_text) leave_no_text();
    code_.place(next_block_);
    begin_block();
    look_at_wanted();
    code_.place(next_item_);
    look_at_item();
    code_.place(is_other_);
    code_.emit_number(wide(add), item_, item_size);
    code_.emit(wide(compare), item_, end_);
    code_.jump(is_unequal, next_item_);
    code_.emit(load, end_, memory{at_frame, sought_.counter});
    code_.jump(always, next_block_);
    finish();
    code_.put_number(sought_.counter, end_);
    code_.emit_number(compare, place_, found);
    code_.go(is_equal, sought_.found);
    code_.go(is_above, jump_target(test_));
}

}  // namespace

void add_searches(emitter_table& table) {
    load_emitters loads;
    const auto add = [&](step* load) { loads[load] = table.find(load)->write; };
    const auto add_loads = [&](const place_steps& from) {
        for (step* each : {from.load[as_record], from.load[as_inline], from.load_value[as_inline]}) add(each);
    };
    add(load_inline);
    for (place_kind kind :
         {place_kind::own_field, place_kind::field, place_kind::fixed, place_kind::referent})
        add_loads(steps_of(kind));
    for (item_kind kind : {item_kind::unbounded, item_kind::bounded})
        for (array_source from : {array_source::slot, array_source::own_field, array_source::referent})
            add_loads(steps_of_items(kind, true, from));
    const auto write = [loads](writer& code, const rt_instruction* test) {
        if (!knows_blocks) return code.slow(always);
        search_writer(code, test).write(loads);
    };
    table.add(find_round, write, may_come_back);
}

}  // namespace engine::machine
