// Functions, subroutines and events: their heads, as prototypes have them too, and their scripts.
#include "parser.h"

namespace quillon {

// Parses prototypes, one on each line.
void parser::parse_prototypes(type_declaration& type, bool is_forward) {
    variable section{};
    for (skip_lines(); !at(word::end_) && !at_end(); skip_lines()) {
        // A copy, so that words on one line do not reach the next. Only a colon writes them back
        // to the section. Words on a line add to those of the section or replace the same kind of
        // access.
        variable words = section;
        bool has_global = take(word::global_);
        parse_access(words);
        if (take(token_kind::colon)) {
            section = words;
            end_line();
            continue;
        }
        routine made = parse_routine_head();
        made.access = words.access;
        made.is_global = has_global;
        // Outside of forward prototypes a function must come from a library or be a remote
        // procedure. One that is neither is reported but still added. Forward prototypes go to
        // `forward`, except in a type with a native library, where they join the other prototypes.
        if (!is_forward && made.library.empty() && !made.is_remote)
            fail(message::expected_before, {u"\"library\"", text_of(peek())});
        (is_forward && type.library.empty() ? type.forward : type.prototypes).push_back(made);
        end_line();
    }
}

// Whether the event has a result. Takes the word `type` before it, or reports that it is missing.
bool parser::at_event_result() {
    // `type` with no name behind it is not taken; it may be the name of the event itself.
    if (at(word::type_) && peek(1).is(token_kind::name)) {
        scanner_.next();
        return true;
    }
    // Three tokens decide: `event long changed(` has a result whose `type` was forgotten, while
    // `event changed other` is an event with a system event.
    if (!at(token_kind::name) || !peek(1).is(token_kind::name) || !peek(2).is(token_kind::open_parenthesis))
        return false;
    const std::u16string result(peek().word->text);
    // Reported without failed_, and nothing is taken, so parse_result() reads the type as if
    // `type` stood before it.
    errors_.add(peek().line, message::written_otherwise, {u"event " + result, u"event type " + result});
    return true;
}

void parser::parse_result(routine& made) {
    // `function void f()` is reported and then read like a subroutine: the word is taken, and the
    // result stays unset.
    if (peek().word && peek().word->text == u"void") {
        errors_.add(made.line, message::written_otherwise, {u"function void", u"subroutine"});
        scanner_.next();
        return;
    }
    made.result = parse_type_name();
    // These bounds are only read to be refused. `long[]` sets returns_array and passes, `long[3]`
    // is reported.
    std::span<const written_bound> bounds;
    parse_bounds(made.returns_array, bounds);
    if (!bounds.empty()) fail(message::result_with_bounds);
}

// function TYPE NAME (...), subroutine NAME (...), event [type TYPE] NAME [(...) or SYSTEM-EVENT]
routine parser::parse_routine_head() {
    routine made;
    made.line = peek().line;
    made.is_event = at(word::event_);
    bool has_result = at(word::function_);
    if (!made.is_event && !has_result && !at(word::subroutine_))
        fail(message::expected_before, {u"A function", text_of(peek())});
    else
        scanner_.next();
    // at_event_result() may take a token, so it must be asked only for events; the order of the
    // conditions sees to that.
    if (has_result || (made.is_event && at_event_result())) parse_result(made);
    // Kept before the name is taken, because finish_external() needs the spelling in the source,
    // which may differ from the text in the name table.
    const token spelled = peek();
    made.word = take_name(made.is_event ? u"The name of the event" : u"The name of the function");
    if (at(token_kind::open_parenthesis))
        parse_parameters(made);
    else if (!made.is_event)
        expect(token_kind::open_parenthesis, u"\"(\"");
    else if (at(token_kind::name) && !at(word::throws_))
        made.system_event = scanner_.next().word;
    parse_throws(made);
    // These clauses are read in this order only. finish_external() comes last, as it must know
    // whether an alias was given.
    if (take(word::library_)) made.library = take_text();
    if (take(word::procedure_)) made.is_remote = true;
    if (take(word::alias_)) made.external_name = take_text();
    if (!made.library.empty()) finish_external(made, scanner_.text_of(spelled));
    return made;
}

// Names in native libraries are case-sensitive, so a name with capital letters is kept as it is written.
void parser::finish_external(routine& made, std::u16string_view spelling) {
    // An alias goes first. Otherwise a spelling such as `Beep` is stored if the name table has
    // `beep`; when both are the same, external_name stays empty.
    if (made.external_name.empty() && spelling != made.word->text)
        made.external_name = memory_.keep(spelling);
    if (!take(word::packing_)) return;
    const std::u16string_view bytes = scanner_.text_of(peek());
    // The size is compared as text, so `01` is refused like any other number. A refused token is
    // left for end_line() to skip.
    if (bytes != u"1" && bytes != u"8") return fail(message::expected_before, {u"1 or 8", text_of(peek())});
    made.packing = bytes == u"1" ? 1 : 8;
    scanner_.next();
}

void parser::parse_parameters(routine& made) {
    std::vector<parameter> parameters;
    // Takes the opening parenthesis, which the caller has already seen.
    scanner_.next();
    while (!at(token_kind::close_parenthesis) && !at_end()) {
        parameter each{};
        if (take(token_kind::dots)) {
            each.mode = pass_variable;
        } else {
            // A type may be called `ref` or `readonly`.
            bool is_mode = !peek(1).is(token_kind::comma) && !peek(1).is(token_kind::close_parenthesis);
            if (is_mode && take(word::ref_)) each.mode = pass_reference;
            if (is_mode && take(word::readonly_)) each.mode = pass_readonly;
            each.type = parse_type_name();
            if (at(token_kind::name)) each.word = take_name(u"The name of the parameter");
            parse_bounds(each.is_array, each.bounds);
        }
        parameters.push_back(each);
        // Without a comma the list is over, and expect() below reports whatever stands there
        // instead of the closing parenthesis. With a comma behind `...`, the parameters that
        // follow are still read after the report.
        if (!take(token_kind::comma)) break;
        if (each.mode == pass_variable) fail(message::list_not_last);
    }
    expect(token_kind::close_parenthesis, u"\")\"");
    made.parameters = memory_.keep(parameters);
    // Tells `f()` from an event head without parentheses; both have an empty parameter list.
    made.has_parentheses = true;
}

void parser::parse_throws(routine& made) {
    if (!take(word::throws_)) return;
    std::vector<type_name> types;
    do types.push_back(parse_type_name());
    while (take(token_kind::comma));
    made.throws = memory_.keep(types);
}

// on TYPE.EVENT
routine parser::parse_on_head(const name*& owner) {
    routine made;
    made.line = peek().line;
    // Takes `on`. The type before the dot is handed back through `owner`, as the routine has only
    // the name of its event.
    scanner_.next();
    made.is_event = true;
    owner = take_name(u"The name of a type");
    expect(token_kind::dot, u"\".\"");
    // `create` and `destroy` are events, too.
    made.word =
        at(word::create_) || at(word::destroy_) ? scanner_.next().word : take_name(u"The name of the event");
    return made;
}

void parser::parse_script_body(routine& made, word end, std::uint32_t line) {
    // The statements also stop at an `end` that fits nothing open. The loop below reports it, for
    // example as `end if`, skips its line and goes on. What it then parses is not kept; it only
    // brings out further mistakes.
    made.body = parse_statements();
    while (!at_end() && !(at(word::end_) && peek(1).is(end))) {
        std::u16string ends(scanner_.text_of(peek()));
        if (at(word::end_)) ends += u" " + std::u16string(scanner_.text_of(peek(1)));
        fail(message::wrong_end, {u"\"" + ends + u"\""});
        while (!at_end_of_statement()) scanner_.next();
        end_line();
        parse_statements();
    }
    made.end_line = peek().line;
    // When the end is missing, the end of the text has been reached, and there is nothing behind
    // it to check.
    if (!end_block(end, line)) return;
    skip_lines();
    if (!at_end()) fail(message::outside_of_blocks, {text_of(peek())});
}

void parser::parse_script(source_entry& entry, source_block_kind kind, bool with_body) {
    variable words{};
    bool is_global = take(word::global_);
    parse_access(words);
    std::uint32_t line = peek().line;
    word end = kind == source_function ? word::function_ : word::event_;
    // Stays null for a script that names no type; current_type() then gives it to the last class.
    const name* owner = nullptr;
    routine made;
    if (at(word::on_)) {
        end = word::on_;
        made = parse_on_head(owner);
    } else {
        if (at(word::subroutine_)) end = word::subroutine_;
        made = parse_routine_head();
    }
    made.is_global = is_global;
    made.access = words.access;
    // A global function belongs to a type with its own name. If the entry has none yet, one is
    // added and marked as implied. This must come before current_type(), which would otherwise not
    // find it.
    if (is_global) owner = made.word;
    if (is_global && std::ranges::find(entry.types, owner, &type_declaration::word) == entry.types.end()) {
        type_declaration& type = entry.types.emplace_back();
        type.word = made.word;
        type.line = made.line;
        type.is_global = type.is_implied = true;
        type.ancestor = {names_.find(u"function_object"), nullptr, made.line, -1};
    }
    type_declaration* type = current_type(entry, owner, made.word->text);
    end_line();
    if (!type) return;
    made.source = scanner_.text();
    // The count is compared again behind the body. One more report leaves has_body false, but the
    // script is still added, so its head stays known.
    std::size_t told = errors_.all().size();
    if (with_body) parse_script_body(made, end, line);
    // A script with syntax errors is not compiled.
    made.has_body = with_body && errors_.all().size() == told;
    type->scripts.push_back(made);
}

}  // namespace quillon
