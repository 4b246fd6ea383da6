/*
 * Lets a loop that looks for a text among the items of an array run as one step. join_searches
 * tries each instruction as the test of such a loop; when read_round and counts recognise the
 * whole round, the test's step becomes find_round and its data a text_search that the translation
 * owns. At run time skip_rounds does the loads of a round once, goes through the items and sets
 * the counter as the rounds would have. The loop's own instructions stay, because whatever can't
 * be decided here goes on there.
 */
#include "searches.h"

#include "numberoperands.h"
#include "places.h"
#include "shr/sametext.h"
#include "texts.h"
#include "transfersteps.h"

namespace engine {

namespace {

// ---- going through the items

// Null for what takes a closer look.
template <bool in_object>
const char16_t* text_in(const value_record& item, std::uint32_t distance) {
    const value_record* record = &item;
    if constexpr (in_object) {
        record = item.is_null() ? nullptr : places::field_of(item.pointer<OB_OBJECT>(), distance);
        if (!record) [[unlikely]]
            return nullptr;
    }
    // One comparison asks for two things: the text lies on the heap, and the record isn't null.
    // Anything else is left to the ordinary round.
    constexpr std::uint16_t kind = value_flag::storage | value_flag::null;
    return (record->flags & kind) == (value_word::heap & kind) ? record->pointer<char16_t>() : nullptr;
}

// When nothing is found, `index` tells why: at the end all items differ, before it that item
// couldn't be decided.
struct outcome {
    std::uint32_t index;
    bool is_found;
};
template <bool in_object>
outcome go_through(const ob_array& items, std::uint32_t index, std::uint32_t end, const char16_t* wanted,
                   std::uint32_t distance) {
    while (index < end)
        for (const value_record& each : items.run(index)) {
            const char16_t* text = text_in<in_object>(each, distance);
            // Both a match and an undecided item are non-zero and stop the search at their index;
            // only a clear difference goes on to the next item.
            const int is_same = text ? shr::tell_equality(text, wanted) : shr::undecided;
            if (is_same) return {index, is_same == true};
            if (++index == end) break;
        }
    return {end, false};
}

// False for what takes a closer look.
bool load_all(const text_search& sought, frame* at) {
    // These are the loads that each round would repeat with the same outcome. They go in their old
    // order and must come before the array and the wanted text are looked up, which may lie in the
    // slots they fill. After a failure the ordinary round does them again.
    for (const text_search::load& each : sought.loads) {
        const value_record* record = each.find(each.ip, at);
        if (!record) return false;
        copy_record(slot(at, each.ip->c).value, *record);
    }
    return true;
}

void put_round(const text_search& sought, frame* at, std::int32_t round) {
    expr_stack_slot& counter = slot(at, sought.counter);
    if (sought.is_short)
        put_bare<type_int>(counter, static_cast<std::int16_t>(round));
    else
        put_bare<type_long>(counter, round);
}

// Gives where the routine goes on.
[[gnu::noinline]] const rt_instruction* skip_rounds(const rt_instruction* test, frame* at) {
    const text_search& sought = search_of(*test);
    const expr_stack_slot& counter = slot(at, sought.counter);
    const std::int32_t first = sought.is_short ? number_in<type_int>(counter) : number_in<type_long>(counter),
                       last = sought.last ? *sought.last : number_in<type_long>(slot(at, test->b));
    if (first > last) return jump_target(test);
    // Items count from 1, so a lower counter names none. An int counter can't go beyond INT16_MAX,
    // which a last round of that number would require. In both cases test + 1 runs the ordinary
    // round.
    if (first < 1 || (sought.is_short && last >= INT16_MAX) || !load_all(sought, at)) return test + 1;
    const ob_array* items = sought.array(sought.item, at);
    const char16_t* wanted = texts::lent_units(sought.wanted, at);
    if (!items || !wanted) return test + 1;
    const auto begin = static_cast<std::uint32_t>(first) - 1,
               end = std::min(static_cast<std::uint32_t>(last), items->size());
    const outcome reached = sought.field ? go_through<true>(*items, begin, end, wanted, sought.field->b)
                                         : go_through<false>(*items, begin, end, wanted, 0);
    // The counter gets the number of the item reached. With a match at the fourth item, index is 3
    // and the counter 4; when all ten of ten differ, it is 11, as after a loop that has run out.
    put_round(sought, at, static_cast<std::int32_t>(reached.index + 1));
    if (reached.is_found) return sought.found;
    // With six items and a last round of 10, index stops at 6, and the ordinary round goes on with
    // the seventh and does whatever a missing item calls for. After an undecided item, the
    // ordinary round compares it and comes back to the test, where the search resumes.
    return reached.index == static_cast<std::uint32_t>(last) ? jump_target(test) : test + 1;
}

// ---- recognising the loops

template <item_kind kind, array_source source>
const ob_array* array_of(const rt_instruction* ip, frame* at) {
    const ob_array* items = places::item<kind, plain, source>::array(ip, at);
    const bool is_here = items && (kind == item_kind::bounded || items->shape == ob_array::unbounded);
    return is_here ? items : nullptr;
}
template <item_kind kind, array_source source>
bool is_item(text_search& sought, step* loads) {
    // Steps are told apart by their address. A match also fixes which array_of finds the array
    // again at run time.
    if (loads != steps_of_items(kind, true, source).load[as_record]) return false;
    sought.kind = kind;
    sought.source = source;
    sought.array = array_of<kind, source>;
    return true;
}
template <array_source source>
bool is_item_from(text_search& sought, step* loads) {
    return is_item<item_kind::unbounded, source>(sought, loads) ||
           is_item<item_kind::bounded, source>(sought, loads);
}
bool is_any_item(text_search& sought, step* loads) {
    using enum array_source;
    return is_item_from<slot>(sought, loads) || is_item_from<own_field>(sought, loads) ||
           is_item_from<referent>(sought, loads) || is_item_from<field>(sought, loads);
}

template <typename Place>
const value_record* record_of(const rt_instruction* ip, frame* at) {
    return Place::find(ip, at);
}
text_search::record_finder* find_record_finder(step* loads) {
    const auto is_for = [loads](place_kind kind) {
        return loads == steps_of(kind).load[as_record] || loads == steps_of(kind).load[as_inline];
    };
    return is_for(place_kind::own_field)  ? record_of<places::own_field>
           : is_for(place_kind::field)    ? record_of<places::field>
           : is_for(place_kind::fixed)    ? record_of<places::fixed>
           : is_for(place_kind::referent) ? record_of<places::referent<false>>
                                          : nullptr;
}

bool is_conversion(const rt_instruction& each) {
    return each.run == find_conversion(type_int, type_long)->run[plain];
}

// Reads the instructions of a round up to the comparison, which it gives; null when they do anything else.
const rt_instruction* read_round(text_search& sought, const rt_instruction* ip) {
    // An int counter is converted before it serves as subscript, so its subscript is known only
    // after that conversion; until then 0 stands for none.
    std::int32_t subscript = sought.is_short ? 0 : sought.counter, found = 0;  // the item, or its field
    const auto is_found = [&](std::int32_t place) { return sought.item && place == found; };
    for (;; ++ip) {
        if (sought.is_short && is_conversion(*ip) && ip->a == sought.counter) {
            subscript = ip->c;
        } else if (subscript && ip->b == subscript && !sought.item && is_any_item(sought, ip->run)) {
            sought.item = ip;
            found = ip->c;
        } else if (is_found(ip->a) && !sought.field &&
                   ip->run == steps_of(place_kind::field).load[as_record]) {
            sought.field = ip;
            found = ip->c;
        } else if (auto* find = find_record_finder(ip->run); find && !is_found(ip->a)) {
            // What is read from the item differs from round to round, so only loads that don't
            // start from it may be done once for all.
            sought.loads.push_back({ip, ip->run, find});
        } else {
            break;
        }
    }
    if (!sought.item || ip->run != find_text_comparison(op_eq_string)->jump[false]) return nullptr;
    const auto names_item = [&](const rt_instruction& text) {
        return text.b == text_record && text.a == found;
    };
    // Exactly one side must be the item: with both or neither there is no fixed text to look for.
    if (names_item(ip[1]) == names_item(ip[2])) return nullptr;
    sought.wanted = names_item(ip[1]) ? ip + 2 : ip + 1;
    // The comparison and its two texts take up three instructions. It jumps when the texts differ,
    // so a match goes on right behind them.
    sought.found = ip + 3;
    return sought.wanted->b == text_operand ? nullptr : ip;
}

// Whether nothing but counting happens from there on until the test comes again. An int stops before it
// would begin anew.
bool counts(const text_search& sought, const rt_instruction* ip, const rt_instruction* test) {
    if (sought.is_short && is_conversion(*ip)) ip += 2;
    const operation_steps& adds = *find_operation(sought.is_short ? op_add_int : op_add_long);
    // The counter must grow by exactly 1 in its own slot, and then the loop must return to the
    // test. With an int that is one instruction earlier, where the counter is converted for the
    // test.
    return ip->run == adds.run[from_instruction][plain] && ip->a == sought.counter &&
           ip->c == sought.counter && ip->bits == 1 && ip[1].run == jump_always &&
           jump_target(ip + 1) == test - sought.is_short;
}

void join_search(rt_translation& code, rt_instruction& test) {
    const comparison_steps& tests = *find_comparison(op_le_long);
    const bool names_last = test.run == tests.jump[from_instruction][plain][false];
    if (!names_last && test.run != tests.jump[from_slot][plain][false]) return;
    const rt_instruction& before = (&test)[-1];
    text_search sought;
    sought.is_short = is_conversion(before) && before.c == test.a;
    sought.counter = sought.is_short ? before.a : test.a;
    // A constant limit is copied into the search, and skip_rounds takes it from there. Otherwise
    // it reads the limit from its slot each time the test is reached.
    if (names_last) sought.last = constant_of<std::int32_t>(&test);
    const rt_instruction* comparison = read_round(sought, &test + 1);
    if (!comparison || !counts(sought, jump_target(comparison), &test)) return;
    // The instruction gets a bare pointer, which stays good while the list grows, since the list
    // moves only its shared pointers and not the searches.
    code.searches.push_back(std::make_shared<text_search>(std::move(sought)));
    test.run = find_round;
    test.data = code.searches.back().get();
}

}  // namespace

position find_round(COB_THIS* session, const rt_instruction* ip, frame* at) { NEXT(skip_rounds(ip, at), at); }

void join_searches(rt_translation& code) {
    for (rt_instruction& each : code.instructions) join_search(code, each);
}

}  // namespace engine
