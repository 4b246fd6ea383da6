// Calls stored procedures.
//
// An unknown driver gets the call escape of ODBC. PostgreSQL has procedures and functions, which are called
// differently; both give their outputs as a row, and result sets as cursors named in that row. So its
// catalogue is asked what the name stands for, and the arguments are cast to the types found there.
#include <algorithm>

#include "shr/db/cursor.h"
#include "shr/db/values.h"
#include "shr/text.h"
#include "win/utf8.h"

namespace shr::db {

namespace {

// Larger than any count of columns, so that a test like `column < row.size()` also sorts out
// arguments without a column.
constexpr std::size_t no_column = -1;

struct written_argument {
    std::u16string name;  // empty when the place tells the parameter
    std::u16string text;
    std::span<const value> parameters;  // values of the markers in the text
    bool is_output = false;
    std::size_t column = no_column;  // index in the row of outputs
};

struct written_call {
    std::u16string name;
    std::vector<written_argument> arguments;
};

// Returns the index of the first such sign outside parentheses and brackets, or the count of tokens.
std::size_t find_outside(std::span<const token> tokens, char16_t sign) {
    // The sign is tested before the depth changes, so a closing parenthesis can be looked for as
    // well: in `1, f(2), 3)` the search for `)` passes that of f and stops at the last.
    std::size_t at = 0;
    for (int depth = 0; at < tokens.size() && (depth || !tokens[at].is(sign)); ++at)
        depth += tokens[at].is(u'(') + tokens[at].is(u'[') - tokens[at].is(u')') - tokens[at].is(u']');
    return at;
}

// Takes the argument's values from the front of `parameters`.
written_argument read_argument(std::span<const token> tokens, std::span<const value>& parameters) {
    written_argument made;
    if (tokens.size() > 1 && (tokens.back().is("out") || tokens.back().is("output"))) {
        made.is_output = true;
        tokens = tokens.first(tokens.size() - 1);
    }
    // `name` is the index of the name, 1 behind an `@`. From `@a = 5` this drops 1 + 2 tokens and
    // from `a => 5` 0 + 2 + 1, which leaves `5` both times.
    const std::size_t name = !tokens.empty() && tokens[0].is(u'@');
    if (tokens.size() > name + 2 && tokens[name].what == token::kind::word && tokens[name + 1].is(u'=')) {
        made.name = tokens[name].text;
        tokens = tokens.subspan(name + 2 + tokens[name + 2].is(u'>'));
    }
    made.text = text_of(tokens);
    // Each marker uses up one value in the order of the text, so arguments must be read from left
    // to right. execute_procedure has compared the counts, so the values do not run short.
    made.parameters = parameters.first(
        static_cast<std::size_t>(std::ranges::count(tokens, token::kind::marker, &token::what)));
    parameters = parameters.subspan(made.parameters.size());
    return made;
}

written_call read_call(std::span<const token> tokens, std::span<const value> parameters) {
    // Needs at least one token. Each point takes the next token into the name: `a.b.c` ends at 5.
    std::size_t end = 1;
    while (end + 1 < tokens.size() && tokens[end].is(u'.')) end += 2;
    written_call made{std::u16string(text_of(tokens.first(end)))};
    tokens = tokens.subspan(end);
    // The parentheses go only when the first closes at the very end. In `(1) + (2)` it closes at
    // once, 1 + 2 is not 7, and the whole stays an argument.
    if (!tokens.empty() && tokens[0].is(u'(') && find_outside(tokens.subspan(1), u')') + 2 == tokens.size())
        tokens = tokens.subspan(1, tokens.size() - 2);
    while (!tokens.empty()) {
        const std::size_t comma = find_outside(tokens, u',');
        made.arguments.push_back(read_argument(tokens.first(comma), parameters));
        // Without a further comma `comma` is the count of tokens, and min ends the loop there
        // instead of one beyond.
        tokens = tokens.subspan(std::min(comma + 1, tokens.size()));
    }
    return made;
}

void append_listed(std::u16string& list, std::u16string_view item) {
    list.append(list.empty() ? u"" : u", ") += item;
}

// Writes for example `{? = call f(?, @b = ?)}`. The marker of the result comes first, so
// call_standard binds it before the arguments.
std::u16string call_escape(const written_call& called, bool has_result) {
    std::u16string list;
    for (const written_argument& each : called.arguments)
        append_listed(list, each.name.empty() ? each.text : u'@' + each.name + u" = " + each.text);
    return (has_result ? u"{? = call " : u"{call ") + called.name + u'(' + list + u")}";
}

struct declared_parameter {
    std::u16string name;
    std::u16string type;  // empty for a parameter that takes several types
    char16_t mode;        // i in, o out, b both, v variadic, t column of a table

    bool takes() const { return mode != u'o' && mode != u't'; }
    bool gives() const { return mode != u'i' && mode != u'v'; }
};

struct routine {
    std::int64_t id;
    bool is_procedure, is_void, gives_cursors;
    std::size_t default_count;
    std::vector<declared_parameter> parameters;

    std::size_t input_count() const {
        return static_cast<std::size_t>(std::ranges::count_if(parameters, &declared_parameter::takes));
    }
    // With two inputs, one of them with a default, and an output, it accepts 1 to 3 arguments: 1 +
    // 1 reaches the two inputs, and 3 is the count of parameters.
    bool accepts(std::size_t count) const {
        return count + default_count >= input_count() && count <= parameters.size();
    }
};

// Gives one row for each parameter, and for a routine without parameters one row whose place is
// null, thanks to the left joins. PostgreSQL leaves proallargtypes and proargmodes null when all
// parameters are plain inputs, hence proargtypes and 'i'. Pseudo-types such as anyelement give a
// null type, as nothing can be cast to them. A name without a schema is looked for along the
// search path. The order by oid keeps the rows of a routine together, which find_routines needs.
constexpr char16_t routines_of_name[] =
    uR"(
    select p.oid::int8, p.prokind = 'p', p.prorettype = 'void'::regtype,
           'refcursor'::regtype = any(coalesce(p.proallargtypes, '{}') || p.prorettype), p.pronargdefaults,
           a.name, case when t.typtype <> 'p' then format_type(a.type, -1) end, coalesce(a.mode::text, 'i'), a.place
    from parse_ident(?) n cross join pg_catalog.pg_proc p
    left join lateral unnest(coalesce(p.proallargtypes, p.proargtypes::oid[]), p.proargmodes, p.proargnames)
        with ordinality a(type, mode, name, place) on true
    left join pg_catalog.pg_type t on t.oid = a.type
    where p.proname = n[cardinality(n)]::name and case when cardinality(n) = 1 then pg_function_is_visible(p.oid)
        else p.pronamespace = to_regnamespace(quote_ident(n[cardinality(n) - 1])) end
    order by p.oid, a.place)";

outcome find_routines(link& over, std::u16string_view name, std::vector<routine>& found) {
    cursor rows(over);
    const value wanted[] = {{.text = name}};
    outcome step = rows.execute({routines_of_name, over.spoken}, wanted);
    value row[] = {
        {type::int64}, {type::boolean}, {type::boolean}, {type::boolean}, {type::int16}, {}, {}, {},
        {type::int64}};
    auto& [id, is_procedure, is_void, gives_cursors, defaults, its_name, its_type, mode, place] = row;
    while (step && (step = rows.fetch(row, direction::next))) {
        if (found.empty() || found.back().id != id.integer)
            found.push_back({id.integer, is_procedure.integer != 0, is_void.integer != 0,
                             gives_cursors.integer != 0, static_cast<std::size_t>(defaults.integer)});
        if (!place.is_null)
            found.back().parameters.push_back(
                {std::u16string(its_name.text), std::u16string(its_type.text), mode.text[0]});
    }
    // The end of the rows also makes step false, so only a real failure is passed on; finding
    // nothing is left to the caller to judge.
    return step.code == outcome::failure ? step : outcome{};
}

// Writes the statement that calls a routine of PostgreSQL, and sets each argument's column in the outputs.
class call_writer {
  public:
    call_writer(const routine& target, bool casts, written_call& called)
        : target_(target), casts_(casts), called_(called) {}

    std::u16string write() {
        auto& given = called_.arguments;
        // Callers give arguments for all parameters, or only for those with an input.
        bool counts_outputs = given.size() > target_.input_count();
        // For (in a, out b, in c), three arguments count b in by their number, and two do so when
        // the second is marked as output.
        for (std::size_t i = 0; i < given.size() && i < target_.parameters.size(); ++i)
            counts_outputs |= given[i].is_output && !target_.parameters[i].takes();
        std::vector<bool> is_used(given.size());
        std::size_t next = 0, column = 0;
        for (const declared_parameter& each : target_.parameters) {
            // An argument without a name goes to the next parameter in order. The first named one
            // stops that, as `next` does not pass it; from there on names decide.
            std::size_t place = find_named(each.name);
            if (next < given.size() && given[next].name.empty() && (each.takes() || counts_outputs))
                place = next++;
            written_argument* argument = place < given.size() ? &given[place] : nullptr;
            if (argument) is_used[place] = true;
            if (argument && each.gives()) argument->column = column;
            // Counts the outputs whether or not an argument takes them, since each is a column of
            // the row: with in a, out b, inout c, b is column 0 and c is 1.
            column += each.gives();
            add(each, argument);
        }
        // Further arguments are left to the server, which takes them as variadic or refuses them.
        for (std::size_t i = 0; i < given.size(); ++i)
            if (!is_used[i]) add_text(given[i].name, given[i].text, given[i].parameters);
        return (target_.is_procedure ? u"call " : u"select * from ") + called_.name + u'(' + list_ + u')';
    }

    // Filled by write, in the order of the markers in the text that it returns.
    std::vector<value> parameters;

  private:
    std::size_t find_named(const std::u16string& name) const {
        auto& given = called_.arguments;
        auto is_it = [&](const written_argument& each) {
            return !name.empty() && shr_text_same_name(each.name.c_str(), name.c_str());
        };
        return static_cast<std::size_t>(std::ranges::find_if(given, is_it) - given.begin());
    }

    void add(const declared_parameter& declared, const written_argument* argument) {
        // With a, b and c declared and b left out, c is written with its name; before a gap the
        // place is enough.
        const std::u16string name = has_gap_ && !declared.name.empty() ? name_in_quotes(declared.name) : u"";
        if (!declared.takes()) {
            // The call of a procedure holds a place for each output, which null fills; a
            // function's outputs are not written in its call.
            if (target_.is_procedure) add_text(name, u"null", {});
        } else if (!argument) {
            has_gap_ = true;
        } else if (casts_ && !declared.type.empty() && declared.mode != u'v') {
            // A variadic parameter is declared as an array but given item by item, so it does not
            // come here and gets no cast.
            add_text(name, u"cast(" + argument->text + u" as " + declared.type + u')', argument->parameters);
        } else {
            add_text(name, argument->text, argument->parameters);
        }
    }

    void add_text(const std::u16string& name, const std::u16string& text,
                  std::span<const value> its_parameters) {
        // Text and values are added together, since a marker finds its value by order alone.
        append_listed(list_, name.empty() ? text : name + u" => " + text);
        parameters.insert(parameters.end(), its_parameters.begin(), its_parameters.end());
    }

    const routine& target_;
    const bool casts_;
    written_call& called_;
    std::u16string list_;
    bool has_gap_ = false;  // a parameter keeps its default, so those behind it need their names
};

// Reads the rows of the cursor that this column of the outputs names, and puts them before the outputs.
outcome read_named_cursor(cursor& into, std::size_t place) {
    value name;
    if (outcome got = into.results.back().read(place, name); !got || name.is_null) return got;
    // The outputs stay last, so results.back() is still theirs for the next column, and several
    // cursors come out in the order of their columns.
    result& rows = *into.results.emplace(std::prev(into.results.end()), *into.over);
    rows.let_scroll();
    outcome fetched = rows.execute({u"fetch all from " + name_in_quotes(name.text), into.over->spoken}, {});
    return fetched ? into.over->run(u"close " + name_in_quotes(name.text)) : fetched;
}

// Replaces the names of cursors in the outputs by their rows. Other outputs stay, in one row.
outcome read_named_cursors(cursor& into) {
    if (into.results.empty()) return {};
    result& outputs = into.results.back();
    std::vector<std::size_t> places;
    for (std::size_t i = 0; i < outputs.columns().size(); ++i)
        if (outputs.type_name(i) == "refcursor") places.push_back(i);
    if (places.empty()) return {};
    outcome step;
    while ((step = outputs.move(direction::next))) {
        for (std::size_t place : places)
            if (step = read_named_cursor(into, place); !step) return step;
        // When the outputs are nothing but cursors, each row may name more of them; otherwise only
        // the first row counts.
        if (places.size() == outputs.columns().size()) continue;
        // From the last to the first, so that the indexes still to come do not shift.
        for (auto place = places.rbegin(); place != places.rend(); ++place) outputs.hide(*place);
        outputs.stay();
        return {};
    }
    into.results.pop_back();
    return step.code == outcome::failure ? step : outcome{};
}

using reader = std::function<outcome()>;

// Undoes the call when its results can't be read.
outcome run_and_read(cursor& into, const sql_text& text, std::span<const value> parameters,
                     const reader& read) {
    outcome ran = into.execute(text, parameters, true);
    if (!ran || (ran = read())) return ran;
    into.drop_results();
    into.over->after(text, ran);
    return ran;
}

// With autocommit, puts a transaction around the call, since cursors end with their transaction.
outcome run_in_transaction(cursor& into, const sql_text& text, std::span<const value> parameters,
                           const reader& read) {
    link& over = *into.over;
    if (over.is_in_transaction()) return run_and_read(into, text, parameters, read);
    outcome ran = over.run(u"begin");
    if (ran) ran = run_and_read(into, text, parameters, read);
    // The first failure is the one reported. When the commit fails the call has not taken effect,
    // so its results go, too.
    outcome ended = over.run(ran ? u"commit" : u"rollback");
    if (!ended) into.drop_results();
    return ran ? ended : ran;
}

// Where possible there is no transaction around the call, so that the procedure can end its own.
outcome call_postgresql(cursor& into, written_call& called, const reader& read) {
    std::vector<routine> found;
    if (outcome searched = find_routines(*into.over, called.name, found); !searched) return searched;
    if (found.empty()) return failure(u"There is no procedure or function " + called.name);
    auto fits = [&](const routine& each) { return each.accepts(called.arguments.size()); };
    const auto fitting = std::ranges::find_if(found, fits);
    // When none accepts the count of arguments, the first found is called anyway and the server
    // answers; no routine fits then, so nothing is cast.
    const routine& target = fitting == found.end() ? found.front() : *fitting;
    // Arguments are cast only for a single routine: among several the server chooses by their types.
    call_writer writer(target, std::ranges::count_if(found, fits) == 1, called);
    const std::u16string sql = writer.write();
    const sql_text text(sql, into.over->spoken);
    const reader read_values = [&] {
        // A function without a result still gives a column through `select * from`, which must not
        // be read as an output.
        if (target.is_void) into.drop_results();
        return read();
    };
    // A function that gives a value runs in a transaction, a procedure or void function without
    // one, unless it gives cursors: these would be gone before read_named_cursors could fetch
    // them.
    const bool is_whole = target.gives_cursors || !(target.is_procedure || target.is_void);
    return (is_whole ? run_in_transaction : run_and_read)(into, text, writer.parameters, read_values);
}

outcome read_items(cursor& owner, const value& fetched, argument& array) {
    std::vector<std::optional<std::u16string>> texts;
    bool fits = fetched.is_null || read_array_text(fetched.text, texts);
    array.items.assign(texts.size(), {array.value.type});
    for (std::size_t i = 0; fits && i < texts.size(); ++i) {
        value& item = array.items[i];
        item.is_null = !texts[i];
        if (item.is_null) continue;
        // `item.text` only points to the characters, so the cursor keeps them beyond this call.
        if (item.type == type::text)
            item.text = owner.item_texts.emplace_back(std::move(*texts[i]));
        else
            fits = read_plain_text(win::to_utf8(*texts[i]), item);
    }
    return fits ? outcome{} : failure(u"An array that the procedure gives does not fit its variable");
}

// The function's result is the first column that belongs to no argument.
outcome read_outputs(cursor& from, const written_call& called, std::span<argument> arguments, value* wanted) {
    // Stays so when the call gives no row, and when each column belongs to an argument.
    if (wanted) wanted->is_null = true;
    if (from.results.empty() || from.results.front().columns().empty()) return {};
    std::vector<value> row(from.results.front().columns().size());
    std::vector<argument*> takers(row.size());
    for (std::size_t i = 0; i < arguments.size(); ++i)
        if (std::size_t column = called.arguments[i].column; arguments[i].is_output && column < row.size()) {
            // call_writer has set the columns before. The types go into the row before the fetch,
            // so that each value arrives as its variable needs it; an array is taken apart by
            // read_items afterwards.
            takers[column] = &arguments[i];
            if (!arguments[i].is_array) row[column].type = arguments[i].value.type;
        }
    const auto free_column = static_cast<std::size_t>(std::ranges::find(takers, nullptr) - takers.begin());
    if (wanted && free_column < row.size()) row[free_column].type = wanted->type;
    outcome step = from.fetch(row, direction::next);
    if (step.code == outcome::not_found) return {};
    if (wanted && free_column < row.size()) *wanted = row[free_column];
    for (std::size_t i = 0; step && i < row.size(); ++i) {
        if (takers[i] && takers[i]->is_array)
            step = read_items(from, row[i], *takers[i]);
        else if (takers[i])
            takers[i]->value = row[i];
    }
    return step ? outcome{} : step;
}

outcome call_standard(cursor& into, const written_call& called, std::span<argument> arguments,
                      value* wanted) {
    std::vector<parameter>& bound = into.outputs;
    // The result stands at index 0 and moves the arguments by one, so `bound` must be empty here.
    // All parameters are added before execute_bound, because a growing vector moves them and the
    // driver keeps their addresses. They live in the cursor, since the texts read from them point
    // into them.
    if (wanted) bound.emplace_back(value{wanted->type, true}, dialect::standard, SQL_PARAM_OUTPUT);
    for (const argument& each : arguments)
        bound.emplace_back(each.value, dialect::standard,
                           each.is_output ? SQL_PARAM_INPUT_OUTPUT : SQL_PARAM_INPUT);
    result& made = into.results.emplace_back(*into.over);
    outcome step = made.execute_bound(call_escape(called, wanted), bound);
    while (step) step = made.advance();  // outputs may come after all result sets
    if (step.code == outcome::failure) return step;
    step = wanted ? bound[0].read(*wanted) : outcome{};
    for (std::size_t i = 0; step && i < arguments.size(); ++i)
        if (arguments[i].is_output) step = bound[i + (wanted != nullptr)].read(arguments[i].value);
    return step;
}

outcome start_call(cursor& into) {
    outcome usable = into.start();
    return usable && !into.over->can.procedures ? failure(u"The database has no stored procedures") : usable;
}

}  // namespace

outcome statement::execute_procedure(std::u16string_view sql, std::span<const value> parameters) {
    if (outcome usable = cursor_->start(); !usable) return usable;
    const dialect spoken = cursor_->over->spoken;
    const sql_text text(sql, spoken);
    // true counts as 1 and drops the leading `exec`.
    std::span<const token> tokens = text.tokens().subspan(text.begins_with({"exec", "execute"}));
    // `exec p 1, 2` and `p(1, 2)` are calls; a text that begins with a sign, such as `{call
    // p(1)}`, runs as it is, and so does one whose markers do not match the values in number.
    const bool is_call =
        !tokens.empty() && tokens[0].what != token::kind::sign && text.marker_count() == parameters.size() &&
        !text.begins_with({"select", "with", "values", "call", "insert", "update", "delete"});
    const reader read_cursors = [this] { return read_named_cursors(*cursor_); };
    outcome ran;
    if (!is_call) {
        ran = spoken == dialect::postgresql ? run_and_read(*cursor_, text, parameters, read_cursors)
                                            : cursor_->execute(text, parameters, spoken == dialect::sqlite);
    } else if (ran = start_call(*cursor_); ran) {
        written_call called = read_call(tokens, parameters);
        ran = spoken == dialect::postgresql
                  ? call_postgresql(*cursor_, called, read_cursors)
                  : cursor_->execute({call_escape(called, false), spoken}, parameters);
    }
    // Counts of rows may come before the first result set.
    if (ran && columns().empty())
        if (outcome next = next_result(); next.code == outcome::failure) return next;
    return ran;
}

outcome statement::call(std::u16string_view name, std::span<argument> arguments, value* wanted) {
    if (outcome usable = start_call(*cursor_); !usable) return usable;
    written_call called{std::u16string(name)};
    std::vector<value> inputs;
    // The spans below point into `inputs`, so it must not outgrow this room and move its values.
    inputs.reserve(arguments.size());
    for (const argument& each : arguments) {
        if (each.is_array && (!cursor_->over->can.array_arguments || each.value.type == type::blob))
            return failure(u"The database takes no such array");
        inputs.push_back(each.is_array
                             ? value{.text = cursor_->item_texts.emplace_back(array_text(each.items))}
                             : each.value);
        called.arguments.push_back({{}, u"?", {&inputs.back(), 1}, each.is_output});
    }
    if (cursor_->over->spoken == dialect::standard) return call_standard(*cursor_, called, arguments, wanted);
    // The reader may use references, as it runs before this method returns; by then call_writer
    // has set the columns in `called`.
    return call_postgresql(*cursor_, called,
                           [&] { return read_outputs(*cursor_, called, arguments, wanted); });
}

}  // namespace shr::db
