// What expressions mean, and which types they have. An expression that means nothing has the type void, after
// a message.
#include "constants.h"
#include "script.h"
#include "shr/textview.h"
#include "syntax/habits.h"
#include "systemtypes/base.h"

namespace quillon {

namespace {

// Gives expressions their types, working from the parts outward, and reports those without a
// meaning. `analyse` picks a method by kind and stores the type in the node; these methods call it
// again for the parts. What a lookup finds, such as a place or a call that reads the field, stays
// in the node too. `check_as` then compares the type with the one wanted. The questions at the
// end, such as whether a value can be assigned to or left uncomputed, rely on what analysis has
// stored, so they come after it.
constexpr ob_class_id any_object = system_type::kernobject::id;

// The value of the operation is the index, so the order here must be that of the enumeration. The
// quotation marks are part of the text, for use in messages.
std::u16string_view sign_of(operation operation) {
    constexpr std::u16string_view signs[] = {u"\"+\"",  u"\"-\"",   u"\"*\"", u"\"/\"", u"\"^\"",
                                             u"\"=\"",  u"\"<>\"",  u"\">\"", u"\"<\"", u"\">=\"",
                                             u"\"<=\"", u"\"and\"", u"\"or\""};
    return signs[static_cast<std::size_t>(operation)];
}

bool is_null(const expression& value) {
    return value.kind == expression_kind::literal && as<literal>(value).is_null;
}

// Returns the path to a part within another part, such as "pages.orders.list"; empty for other types.
std::u16string path_to(const unit& unit, ob_class_id part) {
    std::u16string path;
    int depth = 0;
    ob_class_hndl each = class_handle(unit.group->id, part), outer;
    // Each round puts one name in front and steps outward: "list", "orders.list",
    // "pages.orders.list". The loop ends when the class around `each` is no group class, and the
    // name of that last `each` stays out.
    for (; is_group_class(class_of(outer = ob_get_within_class(unit.session, each))); each = outer, ++depth)
        path.insert(0, ob_class_name(unit.session, each) + std::u16string(path.empty() ? u"" : u"."));
    // One round means that the type lies in no other part, so there is no path to show.
    return depth > 1 ? path : std::u16string();
}

}  // namespace

value_type script_compiler::analyse(expression* value) {
    switch (value->kind) {
        // A literal keeps the type that it has already.
        case expression_kind::literal: break;
        case expression_kind::name: value->type = analyse_name(as<name_use>(*value)); break;
        case expression_kind::object: value->type = analyse_object(as<object_use>(*value)); break;
        case expression_kind::member: value->type = analyse_member(as<member_use>(*value)); break;
        case expression_kind::item: value->type = analyse_item(as<item_use>(*value)); break;
        case expression_kind::call: value->type = analyse_call(as<call_use>(*value)); break;
        case expression_kind::sign: value->type = analyse_sign(as<sign_use>(*value)); break;
        case expression_kind::operation: value->type = analyse_operation(as<operation_use>(*value)); break;
        case expression_kind::list: value->type = analyse_list(as<list_use>(*value)); break;
        case expression_kind::create: value->type = analyse_create(as<create_use>(*value)); break;
    }
    return value->type;
}

value_type script_compiler::analyse_name(name_use& use) {
    if (!use.word) return use.type;  // a hidden variable has no name
    // A name with another one in front can't be a variable. It skips the scope, and is looked up
    // as a type below.
    name_scope::meaning found = use.outer ? name_scope::meaning{} : scope_.find(use.line, use.word);
    // Only the first message of a line is reported, so the more telling ones come first here and
    // the general unknown_name last.
    if (found.is_hidden) fail(use.line, message::member_hidden, {use.word->text});
    if (!found.is_known && unit_.untyped.contains(use.word)) unit_.errors.hush(use.line);
    if (!found.is_known) {
        // Finding a type doesn't make the name valid, since a type is no value. It serves to
        // choose a better message.
        const ob_class_id type = find_type(unit_, {use.word, use.outer, use.line, -1});
        const bool is_type = type != no_class;
        const std::u16string_view own = own_value_for(use.word->text);
        if (!own.empty()) fail(use.line, message::written_otherwise, {use.word->text, own});
        if (const std::u16string path = is_type ? path_to(unit_, type) : u""; !path.empty())
            fail(use.line, message::part_of_part, {use.word->text, path});
        tell_missing_parentheses(use.line, nullptr, use.word);
        fail(use.line, is_type ? message::type_as_value : message::unknown_name, {use.word->text});
        return {};
    }
    // These names are known, but have no value outside SQL statements.
    if (found.type.is(type_cursor) || found.type.is(type_dbproc)) {
        fail(use.line, message::only_in_sql, {use.word->text});
        return {};
    }
    use.place = found.place;
    use.levels = found.levels;
    // The field is read through a function, so a call takes the place of the name. It needs an
    // object: `this` at level 0, otherwise the parent that many steps outward. The name then has
    // the type of the call.
    if (found.is_indirect) {
        auto* object = make_expression<object_use>(unit_.memory, use.line);
        object->word = found.levels ? word::parent_ : word::this_;
        object->levels = found.levels;
        use.reader = reader_of(use.line, object, use.word, found);
        return analyse(use.reader);
    }
    return found.type;
}

name_use* script_compiler::make_name(std::uint32_t line, const name* word) {
    auto* made = make_expression<name_use>(unit_.memory, line);
    made->word = word;
    return made;
}

call_use* script_compiler::make_call(std::uint32_t line, expression* object, std::u16string_view function) {
    auto* call = make_expression<call_use>(unit_.memory, line);
    call->object = object;
    call->word = unit_.names.find(function);
    return call;
}

// Makes the call of get_NAME, the function that reads this field.
call_use* script_compiler::reader_of(std::uint32_t line, expression* object, const name* word,
                                     const name_scope::meaning& found) {
    call_use* call = make_call(line, object, u"get_" + std::u16string(word->text));
    // Bounds that are null stay null in the call. analyse_item takes a filled bounds[0] as the
    // sign that items can be read one by one.
    for (std::size_t i = 0; i < std::size(found.bounds); ++i)
        if (found.bounds[i]) call->bounds[i] = unit_.names.find(found.bounds[i]);
    return call;
}

// Makes the call of item_NAME, the function that returns one item of an array field.
call_use* script_compiler::reader_of_item(const item_use& use, const call_use& whole) {
    // A copy, so that the call for the whole array stays as it is while this one gets another name
    // and other arguments.
    auto* call = unit_.memory.make<call_use>(whole);
    // Cutting off three letters leaves the underscore: get_lines gives _lines, and so item_lines.
    call->word = unit_.names.find(u"item" + std::u16string(whole.word->text.substr(3)));
    call->arguments = unit_.memory.keep(passed_subscripts(unit_, use));
    return call;
}

value_type script_compiler::analyse_object(object_use& use) {
    if (use.word == word::this_) {
        // The type is returned in spite of the message, so what is built on this object is still
        // analysed.
        if (owner_.system_class == system_type::function_object::id) fail(use.line, message::no_object_here);
        return {owner_.id};
    }
    const ob_class_id outer = outer_class(use.levels);
    // With no class that far outward, the object counts as any_object, and no message is given.
    return {outer == no_class ? any_object : outer};
}

// Returns the class of the object that contains this one, `levels` steps outward.
ob_class_id script_compiler::outer_class(std::uint16_t levels) const {
    ob_class_id outer = owner_.id;
    // Stops early when there are fewer classes around than levels, and then returns no_class. With
    // 0 levels the result is the owner itself.
    for (; levels && outer != no_class; --levels) outer = ob_get_nested_class(session_, unit_.group, outer);
    return outer;
}

// When a function takes values of this type, the message names it, as a hint at what to write
// instead of the member.
void script_compiler::refuse_member(std::uint32_t line, const value_type& type) {
    const std::u16string_view function = function_taking(type);
    if (function.empty())
        fail(line, message::not_an_object, {text_of(unit_, type)});
    else
        fail(line, message::taken_by_functions, {text_of(unit_, type), function});
}

value_type script_compiler::analyse_member(member_use& use) {
    // A type may stand in front of the point, as in an item of an enumeration. It must not go
    // through analyse, which would refuse it as a type used as a value.
    ob_class_id named = scope_.class_named(*use.object);
    value_type object = named == no_class ? analyse(use.object) : value_type{named};
    // The object has been reported already, so its member gets no message.
    if (object.code == type_void) return {};
    // Nothing is known about the fields of such a value, so the reader comes from `seek` and not
    // from the scope.
    if (object.is(type_any) && is_open(use.object)) {
        use.reader = seek(use.line, use.object, use.word);
        return analyse(use.reader);
    }
    // A value of an enumeration has no members, though its type has. The type itself passes here,
    // because `named` is set then.
    if (named == no_class && (!object.is_object() || is_enumeration(unit_, object))) {
        // This comes ahead of the message from refuse_member, and so is the one reported for the
        // line.
        if (object.is(type_any)) fail(use.line, message::field_not_known);
        refuse_member(use.line, object);
        return {};
    }
    name_scope::meaning found = scope_.find_field(use.line, object.code, use.word);
    if (found.is_hidden) fail(use.line, message::member_hidden, {use.word->text});
    // An open object may still have the field, so it is sought. A hidden field is known to exist,
    // and stays refused.
    if (!found.is_known && !found.is_hidden && named == no_class && is_open(use.object)) {
        use.reader = seek(use.line, use.object, use.word);
        return analyse(use.reader);
    }
    if (!found.is_known && unit_.untyped.contains(use.word)) unit_.errors.hush(use.line);
    if (!found.is_known) {
        if (named == no_class) tell_missing_parentheses(use.line, use.object, use.word);
        fail(use.line, message::unknown_member, {text_of(unit_, object), use.word->text});
        return {};
    }
    // Through a type, without an object, just constants can be read, as there is nothing that
    // would hold another field.
    if (named != no_class && found.place.kind != variable_place::constant) {
        fail(use.line, message::needs_object, {use.word->text, text_of(unit_, object)});
        return {};
    }
    use.place = found.place;
    if (!found.is_indirect) return found.type;
    use.reader = reader_of(use.line, use.object, use.word, found);
    return analyse(use.reader);
}

value_type script_compiler::analyse_item(item_use& use) {
    value_type array = analyse(use.array);
    // The subscripts are analysed even if the array has failed, so that mistakes in them on other
    // lines are found as well.
    for (expression* each : use.subscripts) analyse_as(each, {type_long});
    if (array.code == type_void) return {};
    // This comes before the test of is_array, so that an item of a sought field isn't refused for
    // the type of the whole.
    if (const call_use* whole = reader_behind(use.array); whole && whole->sought) {
        use.reader = seek_item(use, *whole);
        return analyse(use.reader);
    }
    if (!array.is_array) {
        fail(use.line, message::not_an_array, {text_of(unit_, array)});
        return {};
    }
    // An array without bounds in its type counts as one dimension. With two bounds, two subscripts
    // are needed.
    std::size_t dimensions = std::max<std::size_t>(array.bounds.size(), 1);
    // Analysis goes on after this message and still gives the type of the item, so no further
    // message follows from it.
    if (use.subscripts.size() != dimensions)
        fail(use.line, message::subscript_count, {shr::digits(dimensions)});
    // Where a function for items exists, it is called instead of the one that returns the whole
    // array.
    if (const call_use* whole = reader_behind(use.array); whole && whole->bounds[0]) {
        use.reader = reader_of_item(use, *whole);
        return analyse(use.reader);
    }
    return array.item();
}

value_type script_compiler::analyse_sign(sign_use& use) {
    value_type operand = analyse(use.operand);
    if (operand.code == type_void) return {};
    if (operand.is(type_any)) return operand;
    if (use.is_not && operand.is(type_boolean)) return operand;
    if (!use.is_not && !operand.is_array && is_number(operand.code))
        return common_type(unit_, operand, operand);
    fail(use.line, message::no_sign, {use.is_not ? u"\"not\"" : u"\"-\"", text_of(unit_, operand)});
    return {};
}

// Whether the operation takes operands of this type. Texts that are added become strings.
static bool takes(operation what, value_type& common) {
    if (common.is(type_any)) return true;
    const bool is_number_or_text = !common.is_array && (is_number(common.code) || is_text(common.code));
    switch (what) {
        case operation::and_:
        case operation::or_: return common.is(type_boolean);
        case operation::equal:
        // Equality is open to more types than order is: arrays and objects can be equal, but not
        // greater or less.
        case operation::not_equal: return common.code != type_void;
        case operation::add:
            if (is_number_or_text && is_text(common.code)) common = {type_string};
            return is_number_or_text || common.is(type_blob);
        case operation::subtract:
        case operation::multiply:
        case operation::divide:
        case operation::power: return !common.is_array && is_number(common.code);
        default:
            return is_number_or_text ||
                   (!common.is_array && common.code >= type_date && common.code <= type_datetime);
    }
}

void script_compiler::refuse_operation(const operation_use& use, const value_type& left,
                                       const value_type& right) {
    // If one side is a string, `other` is the opposite side. For a string plus a date it is the
    // date, which the message then names as the one to turn into text.
    const value_type& other = left.is(type_string) ? right : left;
    const bool joins = use.operation == operation::add && (left.is(type_string) || right.is(type_string));
    // Arrays and objects pass on to the messages below, which name both types.
    if (joins && !other.is_array && !is_class_type(other.code))
        fail(use.line, message::text_and_other, {text_of(unit_, other)});
    else if (const std::u16string_view function = function_computing(use.operation, left, right);
             !function.empty())
        fail(use.line, message::computed_by_function,
             {sign_of(use.operation), text_of(unit_, left), text_of(unit_, right), function});
    else
        fail(use.line, message::no_operation,
             {sign_of(use.operation), text_of(unit_, left), text_of(unit_, right)});
}

value_type script_compiler::analyse_operation(operation_use& use) {
    value_type left = analyse(use.left);
    // The right side is checked before it is analysed, while the type of the left is known
    // already. Otherwise the item would be reported as an unknown name.
    check_lone_item(use.right, left);
    value_type right = analyse(use.right);
    bool compares = is_comparison(use.operation);
    // Must come before null takes the type of the other side below, because after that the
    // operands would look like two ordinary values.
    if (compares && (is_null(*use.left) || is_null(*use.right))) {
        bool is_object = left.is_object() || right.is_object();
        fail(use.line, is_object ? message::object_compared_with_null : message::compared_with_null);
        return {};
    }
    // Null takes the type of the other operand, in the node as well as here, so that the common
    // type comes from the side that has one.
    if (is_null(*use.left)) left = use.left->type = right;
    if (is_null(*use.right)) right = use.right->type = left;
    if (left.code == type_void || right.code == type_void) {
        fail(use.line, message::no_value_here);
        return {};
    }
    value_type common = common_type(unit_, left, right);
    if (!takes(use.operation, common)) {
        refuse_operation(use, left, right);
        return {};
    }
    // Whole numbers are divided as doubles, so that the fraction is kept.
    bool is_exact = use.operation != operation::divide && use.operation != operation::power;
    // 7 / 2 has the common type of two whole numbers, but is computed with doubles and gives 3.5.
    // A decimal common type stays as it is.
    use.operands = !is_exact && is_whole_number(common.code) ? value_type{type_double} : common;
    // Relies on the order of the enumeration: the arithmetic operations come before `equal`.
    // Comparing values of type any falls through, and gives a boolean.
    if (common.is(type_any) && use.operation < operation::equal) return {type_any};
    // Comparisons of numbers come here as well, since `common` is the type of the operands and not
    // that of the result.
    if (!common.is_array && is_number(common.code)) use.known = constant_of(scope_, use);
    // `and` and `or` are the last operations, so this covers them and the comparisons. The others
    // return the type they compute with.
    return compares || use.operation >= operation::and_ ? value_type{type_boolean} : use.operands;
}

// A list has the common type of its items, or any, until check_as gives it the type that is wanted.
value_type script_compiler::analyse_list(list_use& use) {
    // Void stands for "no type yet" until the first item that isn't null.
    value_type item;
    bool is_whole = true;
    for (expression* each : use.items) {
        value_type type = analyse(each);
        if (is_null(*each)) continue;
        if (type.code == type_void) fail(each->line, message::no_value_here);
        // One failed item makes the whole list void, but the loop goes on to analyse the others.
        is_whole = is_whole && type.code != type_void;
        item = item.code == type_void ? type : common_type(unit_, item, type);
        // Items without a common type, and items that are arrays themselves, make it a list of
        // any.
        if (item.code == type_void || item.is_array) item = {type_any};
    }
    if (!is_whole) return {};
    // An empty list, or one of nulls alone, has found no type and becomes an array of any.
    return {item.code == type_void ? std::uint16_t{type_any} : item.code, true, item.detail};
}

value_type script_compiler::analyse_create(create_use& use) {
    // The class is given by a text, whose value may be known only when the script runs, so the
    // result is no more than any_object.
    if (use.class_name) {
        analyse_as(use.class_name, {type_string});
        return {any_object};
    }
    value_type type = type_of(unit_, use.of_type);
    if (type.code == type_void) {
        // No fail is called on this path, so the flag is set directly.
        has_failed_ = true;
        return {};
    }
    type_family family = family_of(unit_, type.code);
    if (family == type_family::object) return type;
    fail(use.line, family == type_family::structure ? message::comes_by_itself : message::not_made,
         {text_of(unit_, type)});
    return {};
}

// Refuses an item of an enumeration without its type in front. The message shows how to write it.
void script_compiler::check_lone_item(expression* value, const value_type& wanted) {
    const auto* item = when<name_use>(value);
    // A variable with the same name takes precedence: if the scope knows the word, it is left
    // alone. With a type `color` that has an item `red`, a lone red gets a message that shows
    // color.red.
    if (item && item->word && is_enumeration(unit_, wanted) &&
        !scope_.find(item->line, item->word).is_known &&
        scope_.find_field(item->line, wanted.code, item->word).is_known)
        fail(item->line, message::written_otherwise,
             {item->word->text, text_of(unit_, wanted) + u"." + item->word->c_str()});
}

void script_compiler::analyse_as(expression* value, const value_type& wanted) {
    // Comes before analyse, whose message about an unknown name would otherwise be the first of
    // the line, and so the one reported.
    check_lone_item(value, wanted);
    analyse(value);
    check_as(*value, wanted);
}

// The items of a list take the type that is wanted.
void script_compiler::check_as(expression& value, const value_type& wanted) {
    // A list that is wanted as a single value takes the ordinary check. With an array, the items
    // are checked one by one.
    if (value.kind != expression_kind::list || !wanted.is_array) return check_conversion(value, wanted);
    if (!has_room(unit_, wanted, as<list_use>(value))) has_failed_ = true;
    for (const expression* each : as<list_use>(value).items) check_conversion(*each, wanted.item());
    // Replaces the type that analyse_list found. A list of whole numbers for an array of doubles
    // is an array of doubles from here on.
    value.type = wanted;
}

// As in refuse_member, a function that does the conversion is named in the message if there is
// one.
void script_compiler::refuse_conversion(const expression& value, const value_type& wanted) {
    const std::u16string from = text_of(unit_, value.type), to = text_of(unit_, wanted);
    const std::u16string_view function = function_making(value.type, wanted);
    if (function.empty())
        fail(value.line, message::does_not_convert, {from, to});
    else
        fail(value.line, message::made_by_function, {from, to, function});
}

void script_compiler::check_conversion(const expression& value, const value_type& wanted) {
    // Null fits any type, and against void there is nothing to check.
    if (wanted.code == type_void || is_null(value)) return;
    // A value with a mistake gets no second message: only the first one of a line is reported.
    if (value.type.code == type_void) return fail(value.line, message::no_value_here);
    if (!converts(unit_, value.type, wanted))
        refuse_conversion(value, wanted);
    else if (value.kind == expression_kind::literal && !wanted.is_array &&
             !turned_into(unit_, as<literal>(value), wanted))
        has_failed_ = true;
}

// Whether the expression is a place that a value can be stored in.
bool script_compiler::is_variable(const expression& value) const {
    switch (value.kind) {
        case expression_kind::name: {
            const auto& use = as<name_use>(value);
            // A name with a reader is the result of a call, so there is no place to store to.
            return !use.reader && use.place.kind != variable_place::none &&
                   use.place.kind != variable_place::constant;
        }
        case expression_kind::member: {
            const auto& use = as<member_use>(value);
            return !use.reader && use.place.kind == variable_place::field;
        }
        // An item can be stored in if its array can: a[3] depends on a.
        case expression_kind::item: return is_variable(*as<item_use>(value).array);
        default: return false;
    }
}

// Finds the variable that an assignment really changes, and its name for messages. For a[3] that
// is a; for a field of a structure, it is the variable that holds the structure. Other kinds of
// expression give a null place.
std::pair<const variable_place*, const name*> script_compiler::place_in(const expression& target) {
    if (target.kind == expression_kind::item) return place_in(*as<item_use>(target).array);
    if (target.kind == expression_kind::name) return {&as<name_use>(target).place, as<name_use>(target).word};
    if (target.kind != expression_kind::member) return {};
    const auto& use = as<member_use>(target);
    // A structure is part of its variable, so with a read-only p, assigning to p.x is refused with
    // the name p. The search stops at a field that is read-only itself, and at fields of objects,
    // which don't belong to the variable that refers to them.
    bool is_part = !use.place.is_read_only && use.object->kind != expression_kind::object &&
                   is_structure(unit_, use.object->type);
    return is_part ? place_in(*use.object) : std::pair(&use.place, use.word);
}

bool script_compiler::check_changeable(const expression& target) {
    const auto [place, word] = place_in(target);
    if (!place)
        fail(target.line, message::not_a_variable);
    else if (place->kind == variable_place::constant)
        fail(target.line, message::is_constant, {word->text});
    else if (place->is_read_only)
        fail(target.line, message::is_read_only, {word->text});
    // True exactly when none of the messages above was given.
    return place && place->kind != variable_place::constant && !place->is_read_only;
}

// Whether computing the value calls a function or creates an object, so that the result may differ each time.
bool script_compiler::may_call(const expression& value) const {
    return any_part(value, [](const expression& part) {
        if (part.kind != expression_kind::call) return part.kind == expression_kind::create;
        const auto& use = as<call_use>(part);
        // Rand gives another number each time, and so is never the same value.
        return !use.known &&
               (!use.target || use.target->kind != call_target::inlined || use.target->code == op_rand_long);
    });
}

// Whether other scripts may run while the value is computed.
bool script_compiler::may_change_variables(const expression& value) const {
    return any_part(value, [](const expression& part) {
        if (part.kind != expression_kind::call) return part.kind == expression_kind::create;
        const auto& use = as<call_use>(part);
        // Wider than the exception in may_call: a function that only computes is still a call, but
        // leaves the variables alone. Rand counts as computing here, since a new number changes no
        // variable.
        bool computes = use.target && (use.target->kind == call_target::inlined || use.target->only_computes);
        return !use.known && !computes;
    });
}

// Whether the value asks for the upper bound of an array. Assigning to an item behind the last one changes
// that bound.
bool script_compiler::asks_for_bound(const expression& value) const {
    return any_part(value, [](const expression& part) {
        const call_target* target = part.kind == expression_kind::call ? as<call_use>(part).target : nullptr;
        // A call without a target gives false here, unlike in the two questions above.
        return target && target->code == op_upperbound;
    });
}

namespace {

// Whether both are written alike, and so have the same value while no variable changes.
bool is_same(const expression& a, const expression& b) {
    if (a.kind != b.kind) return false;
    switch (a.kind) {
        case expression_kind::literal:
            // Literals with a cell aren't compared, so two of them count as different even with
            // the same content.
            return a.type.code == b.type.code && !as<literal>(a).cell && !as<literal>(b).cell &&
                   as<literal>(a).bits == as<literal>(b).bits;
        case expression_kind::name:
            // Words are compared by address, not by their letters.
            return as<name_use>(a).word == as<name_use>(b).word &&
                   as<name_use>(a).outer == as<name_use>(b).outer;
        case expression_kind::object:
            return as<object_use>(a).word == as<object_use>(b).word &&
                   as<object_use>(a).levels == as<object_use>(b).levels;
        case expression_kind::member:
            return as<member_use>(a).word == as<member_use>(b).word &&
                   is_same(*as<member_use>(a).object, *as<member_use>(b).object);
        case expression_kind::item:
            return is_same(*as<item_use>(a).array, *as<item_use>(b).array) &&
                   std::ranges::equal(as<item_use>(a).subscripts, as<item_use>(b).subscripts,
                                      [](auto* one, auto* other) { return is_same(*one, *other); });
        case expression_kind::operation:
            return as<operation_use>(a).operation == as<operation_use>(b).operation &&
                   is_same(*as<operation_use>(a).left, *as<operation_use>(b).left) &&
                   is_same(*as<operation_use>(a).right, *as<operation_use>(b).right);
        default: return false;
    }
}

// Whether the value must exist since `read` does: it is the same item, or a field of the same structure.
bool is_there(const expression& value, const expression& read) {
    if (value.kind != expression_kind::member) return is_same(value, read);
    return read.kind == expression_kind::member &&
           is_same(*as<member_use>(value).object, *as<member_use>(read).object);
}

// Whether computing with values of this type raises no error.
bool is_safe(const value_type& type) {
    return !type.is_array && (is_text(type.code) || type.code == type_boolean || type.code == type_double ||
                              (is_number(type.code) && type.code != type_decimal && type.code != type_real));
}
// Whether reading and comparing values of this type changes nothing.
bool is_simple(const value_type& type) {
    return is_safe(type) || type.is(type_decimal) || type.is(type_date) || type.is(type_time) ||
           type.is(type_datetime);
}

}  // namespace

// For the array a, the value a[i - 1] + 1 gives true, however deep the item lies in the
// expression.
bool script_compiler::reads_item_of(const expression& array, const expression& value) const {
    return any_part(value, [&](const expression& part) {
        return part.kind == expression_kind::item && is_same(*as<item_use>(part).array, array);
    });
}

// Whether the value may stay uncomputed when it isn't needed: no other code runs, and no error can come of
// it. Items and fields of structures are harmless when `before` has read them already.
bool script_compiler::is_harmless(const expression& value, const expression* before) const {
    switch (value.kind) {
        case expression_kind::literal: return true;
        case expression_kind::name: return !as<name_use>(value).reader && is_simple(value.type);
        case expression_kind::member:
            // A field of an object is refused even if `before` has read it. Just fields of
            // structures go on to the rule for items.
            if (as<member_use>(value).reader || !is_structure(unit_, as<member_use>(value).object->type))
                return false;
            [[fallthrough]];
        case expression_kind::item:
            // Without `before`, an item is refused, because its subscript may lie outside the
            // array.
            return before && is_simple(value.type) &&
                   any_part(*before, [&](const expression& read) { return is_there(value, read); });
        case expression_kind::sign:
            return is_safe(value.type) && is_harmless(*as<sign_use>(value).operand, before);
        case expression_kind::operation: {
            const auto& use = as<operation_use>(value);
            // Division and power can fail for particular numbers, such as a divisor of 0, whatever
            // their types are.
            return use.operation != operation::divide && use.operation != operation::power &&
                   (is_comparison(use.operation) ? is_simple(use.operands)
                                                 : is_safe(use.operands) && !is_text(use.operands.code)) &&
                   is_harmless(*use.left, before) && is_harmless(*use.right, before);
        }
        case expression_kind::call: {
            // These functions raise no error for any text or number.
            static constexpr std::u16string_view functions[] = {u"asc", u"left",  u"len",  u"lower", u"mid",
                                                                u"pos", u"right", u"trim", u"upper"};
            const auto& use = as<call_use>(value);
            // The name alone doesn't decide, since another function could bear it. The target must
            // be inlined or only compute, and the arguments must pass the same test.
            return use.target && (use.target->kind == call_target::inlined || use.target->only_computes) &&
                   std::ranges::count(functions, use.word->text) &&
                   std::ranges::all_of(use.arguments,
                                       [&](const expression* each) { return is_harmless(*each, before); });
        }
        default: return false;
    }
}

}  // namespace quillon
