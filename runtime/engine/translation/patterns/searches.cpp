/*
 * During translation, join_searches looks for loops that count up by one and whose condition can
 * hold only if an item equals a wanted text or long. round_reader goes through the instructions of
 * a round, noting what each slot holds, and counts checks that a failed condition leads back to
 * the test with nothing but an addition. The findings go into an item_search, and the test gets
 * the step find_round. At run time skip_rounds does the loads of a round once, compares the items,
 * sets the counter and gives the instruction to go on with. Where it can't decide, that is the one
 * behind the test, so the ordinary round runs.
 */
#include "searches.h"

#include <map>

#include "../steps/anysteps.h"
#include "../steps/momentsteps.h"
#include "../steps/numberoperands.h"
#include "../steps/objectsteps.h"
#include "../steps/places.h"
#include "../steps/transfersteps.h"
#include "../texts/texts.h"
#include "shr/sametext.h"

namespace engine {

namespace {

// ---- going through the items

// Null for what takes a closer look.
const value_record* record_in(const value_record& item, const rt_instruction* field) {
    // The b of the instruction that loads a field names it within the object. An item without an
    // object, or a null value, gives null, which compare turns into undecided.
    const value_record* record = &item;
    if (field) record = item.is_null() ? nullptr : places::field_of(item.pointer<OB_OBJECT>(), field->b);
    return record && !record->is_null() ? record : nullptr;
}

// What is wanted, beside that of a round: whether they are equal, or shr::undecided.
struct wanted_number {
    const rt_instruction* field;
    std::int32_t number;
    int compare(const value_record& item) const {
        const value_record* record = record_in(item, field);
        // The answer is 1, 0 or undecided, and undecided has to differ from 0, because go_through
        // stops at whatever isn't 0.
        return record ? record->as_long() == number : shr::undecided;
    }
};
struct wanted_text {
    const rt_instruction* field;
    const char16_t* units;
    std::optional<wanted_number> beside;
    int compare(const value_record& item) const {
        const value_record* record = record_in(item, field);
        // An item may hold something other than a text, so its type, storage and pointer are
        // checked before its bits are taken for letters.
        const bool has_text = record && record->type == type_string && !record->is_array() &&
                              record->kind() == storage_kind::heap && record->bits;
        const int is_same =
            has_text ? shr::tell_equality(record->pointer<char16_t>(), units) : shr::undecided;
        // The number is looked at only when the text is equal. A different text rules the item out
        // even if its number is null.
        return is_same == true && beside ? beside->compare(item) : is_same;
    }
};

// The index counts from 0. Without a match, an index below the end is that of an item that could
// not be decided, and the end itself means that no item matched.
struct outcome {
    std::uint32_t index;
    bool is_found;
};
template <typename Wanted>
outcome go_through(const ob_array& items, std::uint32_t index, std::uint32_t end, const Wanted& wanted) {
    // The items come in runs, and the outer loop asks for the next one. The inner loop checks the
    // end itself, since a run may reach beyond it.
    while (index < end)
        for (const value_record& each : items.run(index)) {
            if (const int is_same = wanted.compare(each)) return {index, is_same == true};
            if (++index == end) break;
        }
    return {end, false};
}

// False for what takes a closer look.
bool load_all(const item_search& sought, frame* at) {
    // The order is that of the code, since a later load may read a slot that an earlier one has
    // filled. The slots are needed after a match as well, because the round may then go on behind
    // these instructions. After a failure the round loads them anew.
    for (const item_search::load& each : sought.loads) {
        const value_record* record = each.find(each.ip, at);
        if (!record || (each.expects_value && record->is_null())) return false;
        copy_record(slot(at, each.ip->c).value, *record);
    }
    return true;
}

// Cutting an int to 16 bits loses nothing here, because skip_rounds refuses a last round of 32767
// or more, and the counter gets last + 1 at most.
void put_round(const item_search& sought, frame* at, std::int32_t round) {
    expr_stack_slot& counter = slot(at, sought.counter);
    if (sought.is_short)
        put_bare<type_int>(counter, static_cast<std::int16_t>(round));
    else
        put_bare<type_long>(counter, round);
}

// Gives where the routine goes on.
[[gnu::noinline]] const rt_instruction* skip_rounds(const rt_instruction* test, frame* at) {
    const item_search& sought = search_of(*test);
    const expr_stack_slot& counter = slot(at, sought.counter);
    // For an int the counter's own slot is read, not the converted long that the test compares.
    const std::int32_t first = sought.is_short ? number_in<type_int>(counter) : number_in<type_long>(counter),
                       last = sought.last ? *sought.last : number_in<type_long>(slot(at, test->b));
    if (first > last) return jump_target(test);
    // A round below 1 has no index here. An int counter ends at last + 1, and after 32767 that
    // would be 32768, which it can't hold. The loads come after these checks since they write to
    // slots.
    if (first < 1 || (sought.is_short && last >= INT16_MAX) || !load_all(sought, at) ||
        (sought.may_be_no_text && !texts::names_text(sought.text, at)))
        return test + 1;
    // This has to follow load_all, as the way to the array and to the text may lead through slots
    // that it fills.
    const ob_array* items = sought.items.find(sought.items.ip, at);
    const char16_t* text = sought.text ? texts::lent_units(sought.text, at) : nullptr;
    if (!items || (sought.text && !text)) return test + 1;
    // Rounds count from 1 and indexes from 0: rounds 3 to 10 over 8 items give begin 2 and end 8.
    const auto begin = static_cast<std::uint32_t>(first) - 1;
    std::uint32_t end = std::min(static_cast<std::uint32_t>(last), items->size());
    // A skipped round would also have read these arrays, so the shortest one sets the end. One
    // that isn't there gives 0, and nothing is skipped.
    for (const item_search::array& each : sought.others) {
        const ob_array* other = each.find(each.ip, at);
        end = std::min(end, other ? other->size() : 0);
    }
    if (begin >= end) return test + 1;
    // load_all may have filled this slot. When a text is wanted alone, the number is read but not
    // used.
    wanted_number number{sought.text ? sought.number_field : sought.field,
                         slot(at, sought.place).value.as_long()};
    const auto beside = sought.number_field ? std::optional(number) : std::nullopt;
    const outcome reached = text ? go_through(*items, begin, end, wanted_text{sought.field, text, beside})
                                 : go_through(*items, begin, end, number);
    // A match at index 4 sets the counter to 5. If rounds 1 to 10 all fail, it becomes 11, as
    // after the last addition.
    put_round(sought, at, static_cast<std::int32_t>(reached.index + 1));
    if (reached.is_found) return sought.found;
    // Only at last is there no round left. With last 10 and 8 items the search ends at index 8,
    // and round 9 runs as usual; so does the round of an undecided item.
    return reached.index == static_cast<std::uint32_t>(last) ? jump_target(test) : test + 1;
}

// ---- recognising the loops

template <item_kind kind, array_source source>
const ob_array* array_of(const rt_instruction* ip, frame* at) {
    // For the unbounded kind the array at hand must have that shape, too. Otherwise the result is
    // null, and skip_rounds leaves the work to the round.
    const ob_array* items = places::item<kind, plain, source>::array(ip, at);
    const bool is_here = items && (kind == item_kind::bounded || items->shape == ob_array::unbounded);
    return is_here ? items : nullptr;
}
bool loads_from(const place_steps& place, step* run) {
    return std::ranges::count(place.load, run) || std::ranges::count(place.load_value, run);
}
using found_array = std::optional<item_search::array>;
// Gives the different places one signature, so that item_search can keep a plain function pointer.
template <typename Place>
const value_record* record_of(const rt_instruction* ip, frame* at) {
    return Place::find(ip, at);
}
template <item_kind kind, array_source source>
void look_for(found_array& found, const rt_instruction* ip) {
    // Kind and source can be told only by the step. A match fixes them in the function pointers,
    // so nothing has to be told apart at run time.
    if (loads_from(steps_of_items(kind, true, source), ip->run))
        found = item_search::array{ip, kind, source, array_of<kind, source>,
                                   record_of<places::item<kind, plain, source>>};
}
// Nothing when the instruction loads no item.
template <array_source... sources>
found_array array_at(const rt_instruction* ip) {
    found_array found;
    (look_for<item_kind::unbounded, sources>(found, ip), ...);
    (look_for<item_kind::bounded, sources>(found, ip), ...);
    return found;
}

template <typename Place>
void look_for(std::optional<item_search::load>& found, const rt_instruction* ip, place_kind kind) {
    const place_steps& steps = steps_of(kind);
    // This is remembered so that load_all gives up on a null record instead of copying it. The
    // other two steps accept null.
    const bool expects_value = ip->run == steps.load_value[as_inline];
    if (expects_value || ip->run == steps.load[as_record] || ip->run == steps.load[as_inline])
        found = item_search::load{ip, ip->run, expects_value, record_of<Place>};
}
// The constant is put into its slot by that.
const value_record* subscript_of(const rt_instruction* ip, frame* at) {
    // load_all then copies the slot onto itself. So a constant fits among the loads, and a later
    // one can use it as its subscript.
    value_record& to = slot(at, ip->c).value;
    to.bits = ip->bits;
    put_type(to, static_cast<std::uint16_t>(ip->a), static_cast<std::uint16_t>(ip->b));
    return &to;
}

// Nothing when the instruction loads something else.
std::optional<item_search::load> load_at(const rt_instruction* ip) {
    std::optional<item_search::load> found;
    look_for<places::own_field>(found, ip, place_kind::own_field);
    look_for<places::field>(found, ip, place_kind::field);
    look_for<places::fixed>(found, ip, place_kind::fixed);
    look_for<places::referent<false>>(found, ip, place_kind::referent);
    return found;
}

bool is_conversion(const rt_instruction& each) {
    return each.run == find_conversion(type_int, type_long)->run[plain];
}

// A step doesn't tell its opcode, so the tables of the opcodes are gone through; an opcode without
// a comparison gives null.
bool compares_numbers(step* run) {
    for (std::uint16_t opcode = 0; opcode < opcode_count; ++opcode)
        if (const comparison_steps* steps = find_comparison(opcode))
            for (const auto& each : steps->value)
                if (std::ranges::count(each, run)) return true;
    return false;
}

// It stands alone, since it may also tell an error.
bool is_jump_by_anys(step* run) { return run == find_any_comparison(op_eq_any)->jump[false]; }

bool compares_moments(step* run) {
    for (std::uint16_t opcode = 0; opcode < opcode_count; ++opcode)
        if (const pair_comparison* steps = find_moment_comparison(opcode); steps && steps->value == run)
            return true;
    return false;
}

// Reads the instructions of a round up to the end of its condition.
class round_reader {
  public:
    round_reader(item_search& sought, const rt_instruction* first) : sought_(sought), ip_(first) {
        // A long counter is the subscript itself. For an int, read_load marks the slot of its
        // conversion instead.
        if (!sought.is_short) places_[sought.counter] = {is_subscript};
    }
    // The jump there; null when the round may do anything else before it.
    const rt_instruction* read();

  private:
    // The order matters: read_load takes anything up to is_constant for a subscript that stays the
    // same from round to round.
    enum what { is_other, is_constant, is_subscript, is_item, is_field, is_answer };
    struct content {
        what is = is_other;
        const rt_instruction* item = nullptr;  // what has loaded it
        const rt_instruction* field = nullptr;
        // Set when the value can be true only if the wanted text or number is equal.
        bool needs_text = false, needs_number = false;  // to be true
    };
    // A slot that the round has not written so far counts as is_other, that is, as something that
    // doesn't change with the counter.
    content at(std::int32_t place) const {
        const auto found = places_.find(place);
        return found == places_.end() ? content{} : found->second;
    }
    bool read_load();
    bool read_comparison();
    bool read_jump();
    static std::optional<bool> find_second(const content& first, const content& second);
    static content join(const content& a, const content& b);
    bool finds_text();
    bool finds_number();
    bool choose_array();
    bool have_same_array(const rt_instruction* a, const rt_instruction* b) const;

    item_search& sought_;
    const rt_instruction* ip_;
    std::map<std::int32_t, content> places_;
    std::vector<item_search::array> arrays_;
    std::vector<const rt_instruction*> holders_;  // items of which fields are read
    content text_, number_;                       // of the rounds, that are compared
    content answer_;                              // of the whole condition
};

// Tells what changes with the counter from what doesn't. The latter goes into sought_.loads, to be
// done once for many rounds. On false ip_ stays where it is, so that read can try the instruction
// as a comparison.
bool round_reader::read_load() {
    const content from = at(ip_->a);
    const auto array = array_at<array_source::slot, array_source::own_field, array_source::referent>(ip_);
    const bool names_array = array && (from.is == is_other || array->source == array_source::own_field);
    const auto load = load_at(ip_);
    const bool is_loaded = std::ranges::count(sought_.loads, ip_->c, [](auto& each) { return each.ip->c; });
    if (sought_.is_short && is_conversion(*ip_) && ip_->a == sought_.counter) {
        places_[ip_->c] = {is_subscript};
    } else if (names_array && at(ip_->b).is == is_subscript) {
        arrays_.push_back(*array);
        places_[ip_->c] = {is_item, ip_};
    } else if (from.is == is_item && loads_from(steps_of(place_kind::field), ip_->run)) {
        // Kept for choose_array, because reading a field goes wrong if the item holds no object.
        holders_.push_back(from.item);
        places_[ip_->c] = {is_field, from.item, ip_};
    } else if (is_loaded) {
        // load_all fills the slots ahead of the comparisons, so a second load into the same slot
        // would hide the first value from what reads it in between.
        return false;
    } else if (ip_->run == load_inline) {
        sought_.loads.push_back({ip_, ip_->run, false, subscript_of});
        places_[ip_->c] = {is_constant};
    } else if (names_array && at(ip_->b).is <= is_constant) {
        // An item with a fixed subscript, such as names[3], is a load like others.
        const place_steps& steps = steps_of_items(array->kind, true, array->source);
        sought_.loads.push_back({ip_, ip_->run, ip_->run == steps.load_value[as_inline], array->item});
        places_[ip_->c] = {};
    } else if (load && from.is == is_other) {
        sought_.loads.push_back(*load);
        places_[ip_->c] = {};
    } else {
        return false;
    }
    ++ip_;
    return true;
}

// Which one of two compared values is the round's, while the other one stays as it is; nothing if it isn't
// so.
std::optional<bool> round_reader::find_second(const content& first, const content& second) {
    // False stands for the first value, true for the second. What load_inline has put into a slot
    // is is_constant and not is_other, so such a number isn't searched for.
    const auto is_in_item = [](const content& each) { return each.is == is_item || each.is == is_field; };
    if (is_in_item(first) && second.is == is_other) return false;
    if (is_in_item(second) && first.is == is_other) return true;
    return {};
}
bool round_reader::finds_text() {
    const rt_instruction* texts = ip_ + 1;
    const auto content_of = [&](const rt_instruction& text) {
        // Unlike a number, a constant text may be searched for, so it counts as is_other. Other
        // kinds of operands become is_answer, which find_second refuses.
        return text.b == text_record ? at(text.a) : content{text.b == text_constant ? is_other : is_answer};
    };
    const content both[] = {content_of(texts[0]), content_of(texts[1])};
    const auto is_second = find_second(both[0], both[1]);
    if (!is_second || sought_.text) return false;
    // This picks the operand that is not the round's: if that is the second, !true adds 0 and
    // gives the first.
    sought_.text = texts + !*is_second;
    sought_.may_be_no_text = is_jump_by_anys(ip_->run) && sought_.text->b != text_constant;
    text_ = both[*is_second];
    return true;
}
bool round_reader::finds_number() {
    const auto is_second = find_second(at(ip_->a), at(ip_->b));
    // One number is searched for per condition. A further comparison is left to the round.
    if (!is_second || number_.item) return false;
    sought_.place = *is_second ? ip_->a : ip_->b;
    number_ = at(*is_second ? ip_->b : ip_->a);
    return true;
}

round_reader::content round_reader::join(const content& a, const content& b) {
    // `and` holds only if both sides do, so it needs what either side needs: a text on the left
    // and a number on the right give both.
    return {is_answer, nullptr, nullptr, a.needs_text || b.needs_text, a.needs_number || b.needs_number};
}

// One that gives a value.
bool round_reader::read_comparison() {
    content result{is_answer};
    const std::int32_t to = ip_->c;
    const bool is_equality = ip_->run == find_text_comparison(op_eq_string)->value;
    if (is_equality || compares_moments(ip_->run)) {
        result.needs_text = is_equality && finds_text();
        // A text comparison that doesn't serve the search may still stand in the condition, but
        // not with a text_operand.
        if (!result.needs_text && (ip_[1].b == text_operand || ip_[2].b == text_operand)) return false;
        // The comparison and its two operands take three instructions.
        ip_ += 3;
    } else if (compares_numbers(ip_->run)) {
        if (std::ranges::count(find_comparison(op_and)->value[from_slot], ip_->run))
            result = join(at(ip_->a), at(ip_->b));
        else if (ip_->run == find_comparison(op_eq_long)->value[from_slot][plain])
            result.needs_number = finds_number();
        ++ip_;
    } else {
        return false;
    }
    places_[to] = result;
    return true;
}

// The same with the jump that follows.
bool round_reader::read_jump() {
    // After `and`, found stays null and join_search sets it to the start of the round, so that the
    // other conditions are still evaluated. A lone comparison is settled by the search, and the
    // round goes on behind it: three instructions further for texts with their operands, one for
    // longs.
    const auto& joins = find_comparison(op_and)->jump[from_slot];
    if (ip_->run == joins[plain][false] || ip_->run == joins[nullable][false]) {
        answer_ = join(at(ip_->a), at(ip_->b));
    } else if (ip_->run == find_text_comparison(op_eq_string)->jump[false] || is_jump_by_anys(ip_->run)) {
        sought_.found = ip_ + 3;
        answer_.needs_text = finds_text();
    } else if (ip_->run == find_comparison(op_eq_long)->jump[from_slot][plain][false]) {
        sought_.found = ip_ + 1;
        answer_.needs_number = finds_number();
    }
    // Without such a need a round could fulfil the condition although its item differs, and could
    // not be skipped.
    return answer_.needs_text || answer_.needs_number;
}

// The same variable may have been loaded into two slots. So where a load has filled the slot of
// the array, the loads are compared instead of the slots.
bool round_reader::have_same_array(const rt_instruction* a, const rt_instruction* b) const {
    const auto origin = [&](const rt_instruction* item) {
        const auto found = std::ranges::find(sought_.loads, item->a, [](auto& each) { return each.ip->c; });
        return found == sought_.loads.end() ? item : found->ip;
    };
    const rt_instruction *first = origin(a), *second = origin(b);
    return a->run == b->run && first->run == second->run && first->a == second->a && first->b == second->b;
}

// Only of items that are compared it is known that there is an object.
bool round_reader::choose_array() {
    // A text was compared, but the condition can hold without it, so the number has to lead the
    // search.
    if (!answer_.needs_text) sought_.text = nullptr;
    const content& chosen = sought_.text ? text_ : number_;
    const auto is_here = [&](const rt_instruction* item) { return have_same_array(item, chosen.item); };
    if (!std::ranges::all_of(holders_, is_here)) return false;
    sought_.field = chosen.field;
    // A number in another array doesn't narrow the search; the round checks it once the text is
    // found.
    if (sought_.text && answer_.needs_number && is_here(number_.item)) sought_.number_field = number_.field;
    for (const item_search::array& each : arrays_)
        if (each.ip == chosen.item)
            sought_.items = each;
        else if (!is_here(each.ip))
            sought_.others.push_back(each);
    return true;
}

// ip_ moves only past what is understood, so the loop ends at the first instruction that is
// neither, and that has to be the jump.
const rt_instruction* round_reader::read() {
    while (read_load() || read_comparison()) {
    }
    return read_jump() && choose_array() ? ip_ : nullptr;
}

// What a test compares is computed again in each round: the counter as a long, and how many items there are.
const rt_instruction* start_of_test(const rt_instruction* test) {
    const auto prepares = [](const rt_instruction& each) {
        return is_conversion(each) || each.run == take_upper_bound || load_at(&each);
    };
    while (prepares(test[-1])) --test;
    return test;
}

// Whether nothing but counting happens from there on until the test comes again. An int stops before it
// would begin anew.
bool counts(const item_search& sought, const rt_instruction* ip, const rt_instruction* test) {
    if (sought.is_short && is_conversion(*ip)) ip += 2;
    const operation_steps& adds = *find_operation(sought.is_short ? op_add_int : op_add_long);
    // The counter must get itself plus 1, with the jump right behind. With another increment or
    // further work, skipping rounds would change what the loop does.
    if (ip->run != adds.run[from_instruction][plain] || ip->a != sought.counter || ip->c != sought.counter ||
        ip->bits != 1 || ip[1].run != jump_always)
        return false;
    const rt_instruction* again = jump_target(ip + 1);
    // The jump may lead to the test or to what prepares it. From further back, other instructions
    // would run in each round.
    return again >= start_of_test(test) && again <= test;
}

void join_search(rt_translation& code, rt_instruction& test) {
    const comparison_steps& tests = *find_comparison(op_le_long);
    const bool names_last = test.run == tests.jump[from_instruction][plain][false];
    if (!names_last && test.run != tests.jump[from_slot][plain][false]) return;
    item_search sought;
    sought.counter = test.a;
    // A conversion into the compared slot shows that the counter is an int; its own slot is the a
    // of that conversion.
    for (const rt_instruction* each = start_of_test(&test); each < &test; ++each)
        if (is_conversion(*each) && each->c == test.a) {
            sought.is_short = true;
            sought.counter = each->a;
        }
    if (names_last) sought.last = constant_of<std::int32_t>(&test);
    const rt_instruction* jump = round_reader(sought, &test + 1).read();
    // The test finds last in slot b, so a loop whose loads write there is left alone.
    const auto is_lost = [&](const item_search::load& each) { return !names_last && each.ip->c == test.b; };
    if (!jump || !counts(sought, jump_target(jump), &test) || std::ranges::any_of(sought.loads, is_lost))
        return;
    if (!sought.found) sought.found = &test + 1;
    // The instruction holds a bare pointer, and code.searches keeps the search alive. Up to here
    // nothing is changed, so a loop that doesn't fit stays as it was.
    code.searches.push_back(std::make_shared<item_search>(std::move(sought)));
    test.run = find_round;
    test.data = code.searches.back().get();
}

}  // namespace

position find_round(COB_THIS* session, const rt_instruction* ip, frame* at) { NEXT(skip_rounds(ip, at), at); }

void join_searches(rt_translation& code) {
    // The searches point to instructions, which must therefore stay where they are from now on.
    for (rt_instruction& each : code.instructions) join_search(code, each);
}

}  // namespace engine
