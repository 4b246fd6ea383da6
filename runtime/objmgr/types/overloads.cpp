#include "overloads.h"

#include "objmgr/fields.h"
#include "routineplace.h"

using namespace objmgr;

namespace {

using match_cost = std::uint16_t;
constexpr match_cost exact_fit = 0, to_descendant = 32000, through_any = 65490, variable_list = 65500,
                     no_fit = 65533, not_set = 65534;

constexpr match_cost number_costs[][10] = {
    // int long real double decimal uint ulong longptr longlong byte
    {0, 2, 4, 5, 6, 1, 3, 7, 7, 8},  // int
    {6, 0, 2, 3, 4, 5, 1, 7, 7, 8},  // long
    {6, 4, 0, 1, 2, 5, 3, 7, 7, 8},  // real
    {6, 4, 2, 0, 1, 5, 3, 7, 7, 8},  // double
    {6, 4, 2, 1, 0, 5, 3, 7, 7, 8},  // decimal
    {6, 2, 3, 4, 5, 0, 1, 7, 7, 8},  // uint
    {6, 1, 2, 3, 4, 5, 0, 7, 7, 8},  // ulong
    {7, 5, 2, 3, 1, 6, 4, 0, 0, 8},  // longptr
    {7, 5, 2, 3, 1, 6, 4, 0, 0, 8},  // longlong
    {1, 3, 5, 6, 7, 2, 4, 8, 8, 0},  // byte
};

// Index of a number type in number_costs; 10 for other types.
constexpr std::uint8_t number_places[simple_type_count] = {10, 0,  1,  2,  3,  4,  10, 10, 10, 5, 6,
                                                           10, 10, 10, 10, 10, 10, 10, 10, 7,  8, 9};

match_cost number_cost(std::uint16_t given, std::uint16_t wanted) {
    std::uint8_t place = wanted < simple_type_count ? number_places[wanted] : 10;
    return place < 10 ? number_costs[number_places[given]][place] : no_fit;
}

// A string and an array of characters can be passed for each other.
match_cost text_cost(const call_argument& given, std::uint16_t wanted, bool wants_array) {
    constexpr match_cost near = 1, shortened = 2;
    if (given.is_array && wants_array) return given.type == wanted ? exact_fit : no_fit;
    if (given.is_array) return given.type == type_char && wanted == type_string ? near : no_fit;
    if (wants_array) return given.type == type_string && wanted == type_char ? near : no_fit;
    if (given.type == wanted) return exact_fit;
    if (wanted == type_string) return near;
    return wanted == type_char ? shortened : no_fit;
}

// How many steps up from a class the other one is.
std::uint32_t distance(COB_THIS* session, const class_place& from, const class_place& to) {
    if (from == to) return 0;
    std::uint32_t steps = 0;
    class_place found = find_ancestor(session, from, [&](const class_place& ancestor) {
        ++steps;
        return ancestor == to;
    });
    return found ? steps : no_fit;
}

match_cost object_cost(COB_THIS* session, const class_place& given, ob_group* group, std::uint16_t wanted) {
    class_place place{group, wanted};
    if (!is_class_type(wanted) || resolve(session, place) != 1) return no_fit;
    std::uint32_t up = distance(session, given, place);
    if (up < to_descendant) return static_cast<match_cost>(up);
    std::uint32_t down = distance(session, place, given);
    return static_cast<match_cost>(down < through_any - to_descendant ? to_descendant + down : no_fit);
}

match_cost value_cost(COB_THIS* session, const call_argument& given, ob_group* group,
                      const ob_prototype_argument& parameter) {
    const bool wants_array = parameter.is_array();
    if (given.kind == argument_kind::any) return parameter.type == type_any ? exact_fit : through_any;
    if (parameter.type == type_any) return wants_array && !given.is_array ? no_fit : through_any;
    if (given.kind == argument_kind::text) return text_cost(given, parameter.type, wants_array);
    if (given.is_array != wants_array) return no_fit;
    switch (given.kind) {
        case argument_kind::number: return number_cost(given.type, parameter.type);
        case argument_kind::object: return object_cost(session, given.place, group, parameter.type);
        default: return given.type == parameter.type ? exact_fit : no_fit;
    }
}

bool bounds_fit(const call_argument& given, const ob_arraydef* wanted, bool exact) {
    if (!given.bounds || given.dimensions == 0 || !wanted) return !wanted && given.dimensions == 0;
    if (given.dimensions != wanted->dimensions()) return false;
    for (std::uint32_t i = 0; i < given.dimensions; ++i) {
        const ob_array_bound &a = given.bounds[i], &b = wanted->bounds[i];
        bool same_extent = std::int64_t{a.upper} - a.lower == std::int64_t{b.upper} - b.lower;
        if (!same_extent || (exact && a.lower != b.lower)) return false;
    }
    return true;
}

template <std::size_t N>
bool is_one_of(const char16_t* name, const char16_t* const (&names)[N]) {
    return std::any_of(names, names + N, [name](const char16_t* each) { return same_name(each, name); });
}

// Whether the function takes arrays of any shape and type.
bool takes_any_array(const char16_t* name) {
    constexpr const char16_t* names[] = {u"lowerbound", u"upperbound", u"setnull"};
    return is_one_of(name, names);
}

// Whether the function gives the bounds of indirect fields. It can be called whatever access it declares.
bool gives_bounds(const char16_t* name) {
    constexpr const char16_t* names[] = {u"get1dlowerbound", u"getindirectarrayupperbound",
                                         u"getindirectarray2upperbound", u"getindirectarray3upperbound"};
    return is_one_of(name, names);
}

class routine_choice {
  public:
    routine_choice(COB_THIS* session, ob_argmatch_call& call, const class_place& asked, bool exact_bounds)
        : session_(session),
          call_(call),
          asked_(asked),
          exact_bounds_(exact_bounds),
          first_(call.count + 1),
          second_(call.count + 1),
          best_costs_(first_.get()),
          costs_(second_.get()) {
        std::fill_n(best_costs_, call.count + 1, not_set);
    }

    // Compares a routine with the best one so far. Returns true when no other can fit better.
    bool consider(std::uint16_t slot, const slot_routine& routine) {
        const ob_prototype& prototype = routine.prototype();
        if (prototype.is_event() != call_.is_event) return false;
        if (!is_accessible(routine)) return refuse(proto_not_accessible);
        if (call_.count + 1 < prototype.argument_count()) return refuse(proto_argument_count);
        bool is_better = false, is_exact = true, has_list = false;
        std::uint64_t texts = 0;
        for (std::uint32_t i = 0; i <= call_.count; ++i) {
            match_cost cost = cost_at(i, routine, has_list);
            if (cost == not_set) {
                status_ = proto_argument_count;
                return false;
            }
            if (!is_better && cost > best_costs_[i]) cost = no_fit;
            if (cost == no_fit) return refuse(proto_argument_type);
            is_better = is_better || cost < best_costs_[i];
            is_exact = is_exact && cost == exact_fit;
            costs_[i] = cost;
            texts = texts << 1 | is_text_of_any(i, routine);
        }
        if (is_better || texts > best_texts_) {
            best_ = slot;
            best_texts_ = texts;
            std::swap(best_costs_, costs_);
            return is_exact;
        }
        if (!has_list && texts == best_texts_) best_ = ambiguous;
        return false;
    }

    std::int32_t best(std::uint32_t* status) const {
        *status = best_ == ambiguous ? proto_ambiguous : best_ == none ? std::max(status_, 1u) : proto_found;
        return best_;
    }

  private:
    static constexpr std::int32_t none = -1, ambiguous = -2;

    // Keeps the reason why the nearest candidate doesn't fit.
    bool refuse(std::uint32_t reason) {
        bool is_reference = status_ == proto_not_by_reference || status_ == proto_reference_type ||
                            status_ == proto_reference_ancestor;
        bool is_first = status_ == proto_found;
        bool says_more = reason == proto_argument_type    ? !is_reference
                         : reason == proto_argument_count ? is_first || status_ == proto_not_accessible
                                                          : is_first;
        if (says_more) status_ = reason;
        return false;
    }

    bool is_accessible(const slot_routine& routine) const {
        std::uint32_t levels = routine.place == asked_ ? 0 : 1;
        return ob_is_class_member_accessable(session_, routine.prototype().access(), call_.situation, levels,
                                             0) ||
               (routine.place.group == session_->system_typedef_group && !call_.is_event &&
                gives_bounds(call_.name));
    }

    bool is_text_of_any(std::uint32_t position, const slot_routine& routine) const {
        const ob_prototype& prototype = routine.prototype();
        if (position >= std::min(call_.count, prototype.argument_count())) return false;
        const ob_prototype_argument& parameter = arguments_of(routine.place.group, prototype)[position];
        return call_.arguments[position].kind == argument_kind::any && parameter.type == type_string &&
               !parameter.is_array() && parameter.mode() == pass_value;
    }

    // Cost of an argument, or of the list of any length behind the last one. not_set when the routine takes
    // another number of arguments.
    match_cost cost_at(std::uint32_t position, const slot_routine& routine, bool& has_list) {
        const ob_prototype& prototype = routine.prototype();
        ob_group* group = routine.place.group;
        const ob_prototype_argument* parameter = arguments_of(group, prototype) + position;
        bool is_given = position < call_.count;
        if (position < prototype.argument_count()) {
            has_list = has_list || parameter->mode() == pass_variable;
            if (!is_given) return has_list ? variable_list : not_set;
            if (parameter->mode() == pass_variable) return variable_list;
            const call_argument& given = call_.arguments[position];
            match_cost cost = value_cost(session_, given, group, *parameter);
            return parameter->mode() == pass_reference ? reference_cost(given, group, *parameter, cost)
                                                       : cost;
        }
        if (has_list) return variable_list;
        return is_given ? not_set : exact_fit;
    }

    // The routine writes what it likes into the caller's variable, so its type must be the same.
    match_cost reference_cost(const call_argument& given, ob_group* group,
                              const ob_prototype_argument& parameter, match_cost cost) {
        if (!given.by_reference) return misfit(proto_not_by_reference);
        if (cost == exact_fit) {
            if (given.kind == argument_kind::number && given.type != parameter.type)
                return misfit(proto_reference_type);
            bool fits = !given.is_array || takes_any_array(call_.name) ||
                        bounds_fit(given, bounds_of(group, parameter), exact_bounds_);
            return fits ? exact_fit : no_fit;
        }
        if (cost == through_any) {
            bool is_checked_later = session_->run_mode != mode_minimal || takes_any_array(call_.name);
            return is_checked_later ? cost : misfit(proto_reference_type);
        }
        if (given.kind != argument_kind::object) return misfit(proto_reference_type);
        // An object that a script stores through the reference is checked; the items of an array are not.
        if (cost < to_descendant && (!given.is_array || group == session_->system_typedef_group)) return cost;
        return misfit(given.is_array ? proto_reference_type : proto_reference_ancestor);
    }

    match_cost misfit(std::uint32_t reason) {
        status_ = reason;
        return no_fit;
    }

    COB_THIS* session_;
    ob_argmatch_call& call_;
    class_place asked_;
    bool exact_bounds_;
    short_array<match_cost, usual_arguments + 1> first_, second_;
    match_cost *best_costs_, *costs_;
    std::int32_t best_ = none;
    std::uint64_t best_texts_ = 0;  // between equals, the one with strings for arguments of type any wins
    std::uint32_t status_ = proto_found;
};

}  // namespace

std::uint32_t ob_argmatch_arg_add(COB_THIS* session, ob_argmatch_call* call, const ob_given_argument& given) {
    call_argument& argument = call->arguments[call->count];
    argument = {.kind = argument_kind::other,
                .is_array = (given.flags & 1) != 0,
                .by_reference = (given.flags & 2) != 0,
                .type = given.type,
                .place = no_place,
                .dimensions = given.dimensions,
                .bounds = given.bounds};
    if (is_class_type(given.type)) {
        argument.kind = argument_kind::object;
        argument.place = {find_group(session, given.group_id), given.type};
        if (resolve(session, argument.place) != 1 || !argument.place.record()) return proto_argument_type;
    } else if (given.type >= simple_type_count) {
        return proto_argument_type;
    } else if (given.type == type_any || given.type == type_void) {
        argument.kind = argument_kind::any;
    } else if (given.type == type_string || given.type == type_char) {
        argument.kind = argument_kind::text;
    } else if (number_places[given.type] < 10) {
        argument.kind = argument_kind::number;
    }
    ++call->count;
    return proto_found;
}

std::int32_t ob_argmatch_best_prototype(COB_THIS* session, ob_argmatch_call* call, ob_group* group,
                                        ob_class_entry* record, std::uint32_t* status,
                                        std::uint32_t exact_bounds) {
    routine_choice choice(session, *call, {group, record->header->class_id}, exact_bounds != 0);
    find_routine_named(session, group, record, call->name,
                       [&choice](std::uint16_t slot, const slot_routine& routine) {
                           return choice.consider(slot, routine);
                       });
    return choice.best(status);
}
