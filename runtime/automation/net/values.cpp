// One table has the Quillon types with their way to .NET and back. Numbers, letters and truth values
// have the same bits on both sides.
#include "values.h"

#include "../places.h"
#include "automation/dispatcher.h"
#include "automation/objectgate.h"
#include "instance.h"
#include "objmgr/crossing.h"
#include "sysfunc/arguments.h"
#include "systemtypes/ole.h"
#include "values/moments.h"

namespace automation::net {

namespace {

using dotnet::cell, dotnet::kind;

// ---- moments, in units of 100 ns

constexpr std::int64_t microsecond = 10, second = 1'000'000 * microsecond, day = 86'400 * second;
// The year is kept as its distance from 1900, so 1 - 1900 = -1899 means year 1. Day 0 of both
// conversions below is the first day of that year, from which .NET counts its ticks.
constexpr shr_datetime first_moment{0, 1 - 1900, 0, 1, 0, 0, 0, 0};

// The sum in the brackets stays below 86,400, and multiplying by the 64-bit `second` widens it
// before it grows. 01:02:03 is 3723 seconds, so 37,230,000,000 units.
std::int64_t time_in(const shr_datetime& moment) {
    return ((moment.hour * 60 + moment.minute) * 60 + moment.second) * second +
           moment.microsecond * microsecond;
}

// A time counts from midnight, a date in whole days, and a datetime is the sum of both. One second
// past midnight on 2 January of year 1 gives 864,000,000,000 + 10,000,000 units.
std::int64_t units_of(const shr_datetime& moment, std::uint16_t type) {
    if (type == type_time) return time_in(moments::time_of(moment));
    const shr_datetime date = moments::date_of(moment);
    const std::int64_t days = shr_date_days_after(&date, &first_moment);
    return days * day + (type == type_date ? 0 : time_in(moment));
}

// Undoes units_of without knowing the type: the units of a time are less than a day, so its date
// half becomes first_moment. What is finer than a microsecond is cut off, so 19 units give 1
// microsecond.
shr_datetime moment_of(std::int64_t units) {
    shr_datetime moment;
    shr_date_add_days(&moment, &first_moment, static_cast<std::int32_t>(units / day));
    const std::int64_t time = units % day;
    moment.hour = static_cast<std::uint8_t>(time / second / 3600);
    moment.minute = static_cast<std::uint8_t>(time / second / 60 % 60);
    moment.second = static_cast<std::uint8_t>(time / second % 60);
    moment.microsecond = static_cast<std::uint32_t>(time % second / microsecond);
    return moment;
}

// ---- each type

struct number_way {
    template <std::uint16_t type>
    static bool send(COB_THIS* session, const value_record& value, cell& to) {
        // A real goes as its bit pattern, not as a rounded number: 1.0 as a float becomes
        // 0x3F800000. Whole numbers are widened to 64 bits, and signed ones keep their sign.
        const numbers::number<type> number = numbers::get<type>(session, value);
        if constexpr (std::is_same_v<decltype(number), const float>)
            to.bits = std::bit_cast<std::int32_t>(number);
        else if constexpr (std::is_same_v<decltype(number), const double>)
            to.bits = std::bit_cast<std::int64_t>(number);
        else
            to.bits = static_cast<std::int64_t>(number);
        return true;
    }
    template <std::uint16_t type>
    static outcome receive(COB_THIS* session, const cell& given, value_record& place) {
        numbers::number<type> number;
        // Takes the low bytes of the cell, as many as the type has. This undoes both the widening
        // and the bit patterns of `send`, given the little-endian order of Windows.
        std::memcpy(&number, &given.bits, sizeof number);
        return put_number<type>(session, number, place);
    }
};

struct unit_way {  // a letter or a truth value
    template <std::uint16_t type>
    static bool send(COB_THIS*, const value_record& value, cell& to) {
        to.bits = value.as_uint();
        return true;
    }
    template <std::uint16_t type>
    static outcome receive(COB_THIS*, const cell& given, value_record& place) {
        // The record holds the 16 bits itself and needs no memory, so this can't fail.
        place = {static_cast<std::uint16_t>(given.bits), value_word::inline16, type};
        return outcome::ok;
    }
};

struct decimal_way {
    template <std::uint16_t type>
    static bool send(COB_THIS* session, const value_record& value, cell& to) {
        const std::optional<DECIMAL> number = com::to_automation(numbers::get<type>(session, value));
        // No DECIMAL means that the number doesn't fit its 96 bits and scale; the whole argument
        // is then refused.
        if (!number) return false;
        to.bits = static_cast<std::int64_t>(number->Lo64);
        to.length = number->Hi32;
        // The 96-bit number is split over `bits` and `length`, and scale and sign share the flags.
        // For -12.5 that is 125, 0, and scale 1 with the negative flag. The flags are added with
        // |=, as `set` may have put by_reference there before.
        to.flags |= static_cast<std::uint16_t>(number->scale << dotnet::decimal_scale_shift |
                                               (number->sign ? dotnet::decimal_negative : 0));
        return true;
    }
    template <std::uint16_t type>
    static outcome receive(COB_THIS* session, const cell& given, value_record& place) {
        constexpr std::uint8_t negative = 0x80, scales = 0x1F;
        // The shift comes before the mask, so the scale is moved down first and then cut to five
        // bits, which drops the flags above it.
        const auto scale = static_cast<std::uint8_t>(given.flags >> dotnet::decimal_scale_shift & scales);
        const std::uint8_t sign = given.flags & dotnet::decimal_negative ? negative : 0;
        // The parts stand in the order of DECIMAL: the reserved word, scale, sign, high 32 bits,
        // low 64 bits. Its sign byte is 0x80 for negative numbers.
        const std::optional<shr_dec> number =
            com::to_decimal({0, scale, sign, given.length, static_cast<std::uint64_t>(given.bits)});
        return number ? put_number<type>(session, *number, place) : outcome::type_unsupported;
    }
};

struct text_way {
    template <std::uint16_t>
    static bool send(COB_THIS* session, const value_record& value, cell& to) {
        const auto* const text = static_cast<const char16_t*>(ot_get_valptr(session, &value));
        // A text without memory goes as an empty one with a valid address, so it stays different
        // from null, which `sent_values::send` deals with earlier. The length counts UTF-16 units
        // without the closing zero.
        const std::u16string_view units = text ? text : u"";
        to.bits = reinterpret_cast<std::int64_t>(units.data());
        to.length = static_cast<std::uint32_t>(units.size());
        return true;
    }
    template <std::uint16_t type>
    static outcome receive(COB_THIS* session, const cell& given, value_record& place) {
        const auto* const text = reinterpret_cast<const char16_t*>(given.bits);
        // The length comes from the cell, so .NET's text needs no closing zero. The copy belongs
        // to the record, and put_cell turns a failed copy into no_memory.
        return put_cell(sysfunc::copy_text(session, {text, given.length}), type, place);
    }
};

struct blob_way {
    template <std::uint16_t>
    static bool send(COB_THIS* session, const value_record& value, cell& to) {
        const auto* const blob = static_cast<const ob_blob*>(ot_get_valptr(session, &value));
        // A blob without memory has address 0 and length 0, but no null flag: it is empty, not
        // null.
        to.bits = blob ? reinterpret_cast<std::int64_t>(blob->data) : 0;
        to.length = blob ? blob->length : 0;
        return true;
    }
    template <std::uint16_t type>
    static outcome receive(COB_THIS* session, const cell& given, value_record& place) {
        const auto* const bytes = reinterpret_cast<const std::byte*>(given.bits);
        return put_cell(sysfunc::copy_blob(session, {bytes, given.length}), type, place);
    }
};

struct moment_way {
    template <std::uint16_t type>
    static bool send(COB_THIS* session, const value_record& value, cell& to) {
        const auto* const moment = static_cast<const shr_datetime*>(ot_get_valptr(session, &value));
        // A moment without memory counts as the first day the runtime knows, not as null.
        to.bits = units_of(moment ? *moment : moments::first_day, type);
        return true;
    }
    template <std::uint16_t type>
    static outcome receive(COB_THIS* session, const cell& given, value_record& place) {
        const shr_datetime moment = moment_of(given.bits);
        return put_cell(ob_dup_time(session, &moment), type, place);
    }
};

struct way {
    std::uint16_t type;
    bool (*send)(COB_THIS* session, const value_record& value, cell& to);
    outcome (*receive)(COB_THIS* session, const cell& given, value_record& place);
};
// Makes the table's line for one type by fixing both templates of its way to that type. A way
// needs a `send` and a `receive` with these signatures.
template <std::uint16_t type, typename Way>
constexpr way by{type, Way::template send<type>, Way::template receive<type>};

constexpr way ways[] = {
    by<type_int, number_way>,      by<type_uint, number_way>,     by<type_long, number_way>,
    by<type_ulong, number_way>,    by<type_longlong, number_way>, by<type_longptr, number_way>,
    by<type_byte, number_way>,     by<type_real, number_way>,     by<type_double, number_way>,
    by<type_decimal, decimal_way>, by<type_boolean, unit_way>,    by<type_char, unit_way>,
    by<type_string, text_way>,     by<type_blob, blob_way>,       by<type_date, moment_way>,
    by<type_time, moment_way>,     by<type_datetime, moment_way>,
};

// Null for types that are not in the table, such as classes.
const way* way_of(std::uint16_t type) {
    // Built at compile time, so that a lookup is one index and not a search. A type number beyond
    // simple_type_count in `ways` would stop the compilation.
    static constexpr auto places = [] {
        std::array<const way*, simple_type_count> all{};
        for (const way& each : ways) all[each.type] = &each;
        return all;
    }();
    return type < places.size() ? places[type] : nullptr;
}

// The type in .NET, where enumerations are numbers.
std::uint16_t type_there(const value_record& value) {
    // A class type whose value isn't on the heap is an enumeration, and goes as an int. Objects
    // keep their class type, which has no way in the table.
    return is_class_type(value.type) && value.kind() != storage_kind::heap ? std::uint16_t{type_int}
                                                                           : value.type;
}
// The cast needs the numbers of dotnet::kind to equal the type numbers for each type in `ways`.
// Add a type in both places.
kind kind_of(std::uint16_t type) { return way_of(type) ? static_cast<kind>(type) : kind::object; }

}  // namespace

// ---- to .NET

bool sent_values::set(std::size_t place, const value_record& value) {
    const bool refers = value.is_packet();
    // .NET gets the present value of the variable, so the packet itself must be resolved before
    // its type is looked at.
    const value_record held =
        refers ? sysfunc::variable(session_, const_cast<value_record*>(&value)).look() : value;
    cell& to = cells_[place];
    // Set before `send`, which may only add flags after this; a plain assignment there would lose
    // the mark.
    if (refers) to.flags = dotnet::by_reference;
    return send(held, to);
}

// The order matters: arrays go first, since a null array must still be marked as an array. The
// kind is written before the test for null, so that a null has its type too.
bool sent_values::send(const value_record& value, cell& to) {
    if (value.is_array()) return send_array(value, to);
    const std::uint16_t type = type_there(value);
    to.type = kind_of(type);
    const bool holds_nothing = value.type == type_any || (holds_object(value) && !value.pointer<OB_OBJECT>());
    if (value.is_null() || holds_nothing) {
        to.flags |= dotnet::null;
        return true;
    }
    const way* const known = way_of(type);
    return known ? known->send(session_, value, to) : send_object(value, to);
}

bool sent_values::send_array(const value_record& value, cell& to) {
    auto* const given = value.pointer<ob_array>();
    const std::uint16_t type = given ? given->item_type : value.type;
    // An array that was not made has no items to ask, so the type comes from the value. The
    // made-up record lets type_there see an array of enumerations as an array of ints.
    to.type = kind_of(type_there({0, given ? given->item_flags : value.flags, type}));
    to.flags |= dotnet::array;
    if (value.is_null() || !given) {
        to.flags |= dotnet::null;
        return true;
    }
    // An item may be an array too and come back here through `send`, so the depth is limited as
    // well as the dimensions.
    if (given->dimensions > 2 || !objmgr::may_send_deeper()) return false;
    const auto extent = [&](int dimension) {
        const ob_array_bound& bound = given->bounds()[dimension];
        // Both bounds are included: 1 to 5 gives 5. The lower bound isn't passed on.
        return static_cast<std::int32_t>(bound.upper - bound.lower + 1);
    };
    // A list, because items that are arrays add more entries during the loop below. `sent` and the
    // address in `to.bits` stay valid then, which a vector would not ensure.
    array& sent = arrays_.emplace_front();
    sent.cells.resize(given->size());
    // A second extent of -1 means one dimension: three items give 3 and -1, while a 2 by 3 array
    // gives 2 and 3.
    sent.whole = {sent.cells.data(), static_cast<std::int32_t>(given->size()), -1};
    if (!given->is_unbounded() && given->dimensions == 2) {
        sent.whole.first = extent(0);
        sent.whole.second = extent(1);
    }
    to.bits = reinterpret_cast<std::int64_t>(&sent.whole);
    auto next = sent.cells.begin();
    // The items may lie in several pieces, so each round takes the run that starts at `i` and goes
    // on behind it. The cells are in one piece and were sized before, so `next` stays valid.
    for (std::uint32_t i = 0; i < given->size();) {
        const std::span<value_record> run = given->run(i);
        for (const value_record& item : run)
            if (!send(item, *next++)) return false;
        i += static_cast<std::uint32_t>(run.size());
    }
    return true;
}

bool sent_values::send_object(const value_record& value, cell& to) const {
    const auto held = holds_object(value) ? instance_in(session_, value.pointer<OB_OBJECT>()) : nullptr;
    // An object can go only to the runtime it lives in, because its handle means nothing in
    // another one. Objects that are not from .NET are refused here too.
    if (!held || &held->home() != &home_) return false;
    to.bits = held->object();
    return true;
}

// ---- from .NET

namespace {

class receiver {
  public:
    receiver(COB_THIS* session, dotnet::runtime& home) : session_(session), home_(home) {}

    outcome take(const cell& given, value_record& place, bool is_item) {
        // Tested before null, so that a null array becomes an array with the null flag and not a
        // plain null.
        if (given.flags & dotnet::array) return take_array(given, place);
        const auto type = static_cast<std::uint16_t>(given.type);
        const way* const known = way_of(type);
        if (given.flags & dotnet::null || given.type == kind::none) {
            place = {0, value_word::inline32 | value_flag::null, known ? type : std::uint16_t{type_any}};
            return outcome::ok;
        }
        if (known) return known->receive(session_, given, place);
        component_objects objects;
        // The reference from `hold` lives until put_object has returned, so the object can't go
        // away while it is put in place.
        return put_object(session_, objects, hold(session_, home_, given.bits).get(), place, is_item);
    }

  private:
    // The first item has the number 0, as in .NET. An array without items has no bounds.
    outcome take_array(const cell& given, value_record& place) {
        constexpr dotnet::items none{nullptr, 0, -1};
        const bool is_null = given.flags & dotnet::null;
        const dotnet::items& items = is_null ? none : *reinterpret_cast<const dotnet::items*>(given.bits);
        // The -1 of one dimension counts as 1 here. The product has 64 bits: 100,000 by 100,000
        // would overflow 32 bits and slip past the limit.
        const std::int64_t count = std::int64_t{items.first} * std::abs(items.second);
        if (count > largest_item_count) return outcome::array_not_made;
        // A 3 by 4 array gets the bounds 0 to 2 and 0 to 3. With one dimension the second pair is
        // meaningless, and the span below leaves it out.
        const ob_array_bound bounds[] = {{0, items.first - 1}, {0, items.second - 1}};
        const std::size_t dimensions = count == 0 ? 0 : items.second < 0 ? 1 : 2;

        const std::span<const cell> cells(items.cells, static_cast<std::size_t>(count));
        const std::uint16_t type = type_of_items(static_cast<std::uint16_t>(given.type), cells);
        const ob_class_hndl item_class =
            class_handle(is_class_type(type) ? session_->system_typedef_group_id : no_index, type);
        place = {0, value_word::array, type};
        ob_array* const array = objmgr::make_received_array(
            session_, &place, item_class, objmgr::flags_of_received(session_, item_class),
            std::span(bounds, dimensions), static_cast<std::uint32_t>(count));
        if (!array) return outcome::array_not_made;
        const objmgr::no_collection pause(session_);
        for (std::uint32_t i = 0; i < cells.size(); ++i) {
            value_record& item = *array_item(array, i);
            // A failing item leaves the array partly filled; `receive` at the end clears it.
            if (const outcome done = take(cells[i], item, true); is_failure(done)) return done;
            // Must follow `take`, which writes the whole record and would wipe the flag.
            if (type == type_any) item.flags |= value_flag::takes_any;
        }
        if (is_null) place.flags |= value_flag::null;
        return outcome::ok;
    }

    // Types in the table stay. Otherwise the array is one of oleobject if each item is an object,
    // which holds for an array without items too. One null, number or inner array among them makes
    // it an array of any.
    static std::uint16_t type_of_items(std::uint16_t type, std::span<const cell> items) {
        if (way_of(type)) return type;
        const bool has_objects_alone = std::ranges::all_of(items, [](const cell& item) {
            return item.type == kind::object && !(item.flags & (dotnet::null | dotnet::array));
        });
        return has_objects_alone ? system_type::oleobject::id : std::uint16_t{type_any};
    }

    COB_THIS* session_;
    dotnet::runtime& home_;
};

}  // namespace

bool receive(COB_THIS* session, dotnet::runtime& home, const cell& given, own_value& result) {
    result.clear();
    const bool is_done = !is_failure(receiver(session, home).take(given, result.record(), false));
    // Drops what a failed conversion has left, such as the first items of an array.
    if (!is_done) result.clear();
    return is_done;
}

}  // namespace automation::net
