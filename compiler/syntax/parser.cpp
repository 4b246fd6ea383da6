/*
 * Reads one block of source at a time and records what it declares in a shared entry.
 * parse_block() picks the method for the block; parse_type_head() appends types to the entry, and
 * blocks of members find their owner there through current_type(), so a type must come before its
 * members. A mistake goes through fail(), which sets failed_ and so mutes further ones until
 * end_line() skips the rest of the line and clears it. take_name() and expect() leave a wrong
 * token in place, so the loops over lines rely on end_line() to move on.
 */
#include "parser.h"

#include "shr/textview.h"

namespace quillon {

namespace {

// Expands the word list into one case for each word, so a word added to the list is spelled here
// without further change. A meaning outside the list gives an empty view. The views point to
// literals and stay valid.
std::u16string_view spelling_of(word meaning) {
    switch (meaning) {
#define WORD(name, reserved) \
    case word::name##_:      \
        return u## #name;
#include "words.def"
#undef WORD
        default: return {};
    }
}

}  // namespace

// Records a mistake only while failed_ is unset, as later ones on the line mostly follow from the
// first. When the next token already stands on a later line, the mistake is put on the line of the
// last taken token, where something is missing.
void parser::fail(message number, std::initializer_list<std::u16string_view> arguments) {
    if (!failed_) errors_.add(is_past_line_end() ? scanner_.taken_line() : peek().line, number, arguments);
    failed_ = true;
}

// Compares the text of the word, not its meaning, so it also works for words that have no meaning
// of their own here. Taking the word lets the caller go on as if the right one stood there.
bool parser::refuse_word(std::u16string_view foreign, std::u16string_view own) {
    if (!peek().word || peek().word->text != foreign) return false;
    fail(message::written_otherwise, {foreign, own});
    scanner_.next();
    return true;
}

// Whether the next token stands on a later line than the last one, as it may in parentheses.
bool parser::is_past_line_end() {
    // A taken line of 0 counts as no token taken yet; there is then no earlier line to compare
    // with.
    return scanner_.taken_line() && !at_end() && peek().line > scanner_.taken_line();
}

std::u16string parser::text_of(const token& each) {
    // The comparison of the starts makes sure that `each` is the very next token. A token further
    // ahead, or one taken before, is named by its own text.
    if (each.is(token_kind::line_end) || (is_past_line_end() && each.start == peek().start))
        return u"the end of the line";
    if (each.is(token_kind::end_of_text)) return u"the end";
    if (each.is(token_kind::text)) return std::u16string(scanner_.text_of(each));
    return u"\"" + std::u16string(scanner_.text_of(each)) + u"\"";
}

// A wrong token is reported but not taken. Parsing goes on in front of it, and the mistakes that
// follow stay silent until end_line().
void parser::expect(token_kind kind, std::u16string_view what) {
    if (!take(kind)) fail(message::expected_before, {what, text_of(peek())});
}
void parser::expect(word expected) {
    if (!take(expected))
        fail(message::expected_before,
             {u"\"" + std::u16string(spelling_of(expected)) + u"\"", text_of(peek())});
}

// Expects `from` behind the name of a type. Another word there means that the name was written with a blank.
void parser::expect_from() {
    // For `type my window from ...` the name taken is `my`, and `window` is reported here. The
    // expect() below then fails too, but failed_ is set by now and keeps its more general message
    // out.
    if (at(token_kind::name) && !at(word::from_)) fail(message::from_expected, {text_of(peek())});
    expect(word::from_);
}

// Expects the end of the line, and skips what stands before it. Only the first mistake of a line is reported.
void parser::end_line() {
    // In parentheses the scanner may have run on to a later line. Going back to the end of the
    // last taken token lets the skipping below stop at the end of the faulty line; otherwise it
    // would swallow the next line unread.
    if (failed_ && is_past_line_end()) scanner_.move_to(scanner_.taken_end(), scanner_.taken_line());
    if (!at(token_kind::line_end) && !at_end()) {
        // After an earlier mistake this reports nothing, but the rest of the line is skipped all
        // the same.
        fail(message::more_than_a_statement, {text_of(peek())});
        while (!at(token_kind::line_end) && !at_end()) scanner_.next();
    }
    take(token_kind::line_end);
    // From here on the next line may report a mistake of its own. Code that leaves a line without
    // coming through here keeps that line muted.
    failed_ = false;
}
void parser::skip_lines() {
    while (take(token_kind::line_end)) {
    }
}

// Does not return null: without a name it gives the shared `unnamed`, so callers may read the text
// of the result at once. The token that is no name stays where it is.
const name* parser::take_name(std::u16string_view what) {
    static constexpr name unnamed{u""};
    if (!at(token_kind::name)) {
        fail(message::expected_before, {what, text_of(peek())});
        return &unnamed;
    }
    // A reserved word is reported but still taken as the name, which keeps the rest of the line in
    // step with its grammar.
    if (peek().word->is_reserved) fail(message::reserved_word, {text_of(peek())});
    return scanner_.next().word;
}

std::u16string_view parser::take_text() {
    if (!at(token_kind::text)) {
        fail(message::expected_before, {u"A text in quotes", text_of(peek())});
        return u"";
    }
    token text = scanner_.next();
    // Removing the escapes makes a new string, so the result is put into the arena, where it
    // outlives this call.
    return memory_.keep(without_escapes(scanner_.text_of(text), text.line, errors_));
}

block parser::parse_body() { return parse_statements(); }

void parser::parse_block(source_entry& entry, source_block_kind kind, bool with_bodies) {
    skip_lines();
    switch (kind) {
        case source_declaration: return parse_forward(entry);
        case source_namespaces: return parse_namespaces(entry);
        case source_type: return parse_type(entry);
        case source_event:
        case source_function: return parse_script(entry, kind, with_bodies);
        case source_variables: {
            bool is_global = at(word::global_);
            (is_global ? entry.global_source : entry.shared_source) = scanner_.text();
            while (scanner_.next(), !at_end()) {
                parse_variables(is_global ? entry.globals : entry.shared);
                skip_lines();
            }
            return;
        }
        case source_prototypes:
        case source_instance_variables:
        case source_forward_prototypes: break;
        default: return refuse_block();
    }
    // The line of the block's head is kept for end_block(), which names it when the end is
    // missing. The two words of the head are taken unchecked, because `kind` already stands for
    // them.
    std::uint32_t line = peek().line;
    scanner_.next();
    scanner_.next();
    end_line();
    // No type is wanted by name, so this finds the last class of the entry. The first token behind
    // the head only serves the message when there is no class.
    type_declaration* type = current_type(entry, nullptr, text_of(peek()));
    if (!type) return;
    if (kind == source_instance_variables) {
        type->variable_source = scanner_.text();
        parse_fields(*type);
        end_block(word::variables_, line);
    } else {
        bool is_forward = kind == source_forward_prototypes;
        (is_forward ? type->forward_source : type->prototype_source) = scanner_.text();
        parse_prototypes(*type, is_forward);
        end_block(word::prototypes_, line);
    }
}

void parser::refuse_block() {
    // A copy, since the tokens move on below while the messages still need the first one.
    const token first = peek();
    bool has_access = at(word::public_) || at(word::private_) || at(word::protected_);
    // Two names in a row look like a variable: `long total` is reworded to variable_outside.
    // `public long f(` stops at the parenthesis and is reworded to routine_word_missing instead.
    // `long f(` fits neither case and keeps the general message.
    const bool has_name = first.is(token_kind::name) && peek(1).is(token_kind::name);
    fail(message::outside_of_blocks, {text_of(first)});
    while (!at_end_of_statement() && !at(token_kind::open_parenthesis)) scanner_.next();
    if (has_name && !has_access && at_end_of_statement())
        errors_.reword(first.line, message::variable_outside);
    if (has_access && at(token_kind::open_parenthesis))
        errors_.reword(first.line, message::routine_word_missing, {text_of(first)});
    tell_habit(first, false);
}

// Takes `end` and the word behind it, and tells when they are missing.
bool parser::end_part(word begun, std::uint32_t line) {
    // Both words are checked before either is taken. An `end` that belongs to something else thus
    // stays for the caller to deal with.
    if (at(word::end_) && peek(1).is(begun)) {
        scanner_.next();
        scanner_.next();
        return true;
    }
    std::u16string text(spelling_of(begun));
    // A type gets its own message. It sets failed_, so the general message in the next line is
    // then not recorded.
    if (begun == word::type_) fail(message::type_not_closed, {shr::digits(line)});
    fail(message::not_closed, {u"\"" + text + u"\"", shr::digits(line), u"\"end " + text + u"\""});
    return false;
}

bool parser::end_block(word begun, std::uint32_t line) {
    bool is_ended = end_part(begun, line);
    end_line();
    return is_ended;
}

// Checks forward declarations, but keeps only their text: the types are known without them.
void parser::parse_forward(source_entry& entry) {
    // Takes `forward` itself; its line is kept for the message about a missing end.
    std::uint32_t line = scanner_.next().line;
    entry.forward_source = scanner_.text();
    end_line();
    skip_lines();
    while (at(word::global_) || at(word::type_)) {
        std::uint32_t type_line = peek().line;
        // Receives the variables of this pass and is dropped with it, so nothing but the text
        // reaches the entry.
        type_declaration ignored;
        // `global` is taken in either case. In `global long total` no `type` follows, so the rest
        // is read as a variable; in `global type a from b` the parser now stands at `type`, just
        // as it does without `global`.
        if (take(word::global_) && !at(word::type_)) {  // a variable
            parse_variables(ignored.fields);
            skip_lines();
            continue;
        }
        scanner_.next();
        take_name(u"The name of a type");
        expect_from();
        parse_type_name();
        if (take(word::within_)) take_name(u"The name of a type");
        end_line();
        skip_lines();
        end_block(word::type_, type_line);
        skip_lines();
    }
    end_block(word::forward_, line);
}

void parser::parse_namespaces(source_entry& entry) {
    while (at(word::namespace_) || at(word::using_)) {
        bool is_own = at(word::namespace_);
        scanner_.next();
        // A name with dots is cut out of the text as one piece. In `using a.b` the name starts at
        // 6 and ends at 9, which gives the three characters `a.b`. When nothing was taken, start
        // and end are equal, and take_name() is called for its message.
        std::uint32_t start = peek().start, end = start;
        while (at(token_kind::name) || at(token_kind::dot)) end = scanner_.next().end;
        if (start == end) take_name(u"The name of a namespace");
        const name* named = names_.find(scanner_.text().substr(start, end - start));
        is_own ? void(entry.own_namespace = named) : entry.used_namespaces.push_back(named);
        end_line();
        skip_lines();
    }
    entry.namespace_source = scanner_.text();
}

// A member without a type name belongs to the class before it. Structures and enumerations have no scripts.
type_declaration* parser::current_type(source_entry& entry, const name* wanted, std::u16string_view member) {
    // Runs backwards, so the latest match wins. The decrement stands in the condition, which also
    // makes the loop right for an entry without types.
    for (std::size_t i = entry.types.size(); i--;) {
        type_declaration& each = entry.types[i];
        // This matters only without a wanted name. A type asked for by name may also be a
        // structure or an enumeration.
        bool is_class = !each.is_enumeration && each.ancestor.word != names_.find(u"structure");
        if (wanted ? each.word == wanted : is_class) return &each;
    }
    fail(wanted ? message::unknown_type : message::no_class_for_member, {wanted ? wanted->text : member});
    return nullptr;
}

type_declaration* parser::parse_type_head(source_entry& entry) {
    std::uint32_t line = peek().line;
    bool is_global = take(word::global_);
    scanner_.next();
    const name* word = take_name(u"The name of the type");
    // A second type of the same name is reported but still added. The report goes directly to
    // errors_ and leaves failed_ alone, so the rest of the head can still report its own mistake.
    for (const type_declaration& each : entry.types)
        if (each.word == word) errors_.add(line, message::type_declared_twice, {word->text});
    type_declaration& type = entry.types.emplace_back();
    type.word = word;
    type.line = line;
    type.is_global = is_global;
    expect_from();
    // Has to be asked before parse_type_name(), which takes the word.
    type.is_enumeration = at(word::enumeration_);
    type.ancestor = parse_type_name();
    if (take(word::within_)) type.outer = take_name(u"The name of the outer type");
    // The clauses are read in a fixed order: `within`, `autoinstantiate`, `native`. One out of
    // order is left over and reported by end_line().
    type.is_autoinstantiated = take(word::autoinstantiate_);
    if (take(word::native_)) type.library = take_text();
    end_line();
    return &type;
}

void parser::parse_type(source_entry& entry) {
    std::uint32_t line = peek().line;
    type_declaration* type = parse_type_head(entry);
    type->source = scanner_.text();
    if (type->is_enumeration)
        parse_items(*type);
    else
        parse_fields(*type);
    end_block(word::type_, line);
}

// Parses the items of an enumeration, one or several on a line.
void parser::parse_items(type_declaration& type) {
    for (skip_lines(); !at(word::end_) && !at_end(); skip_lines()) {
        do {
            // The line is read before the name is taken. `red = 1, green` adds two items, and the
            // value of `green` stays null.
            enumeration_item item{nullptr, peek().line, nullptr};
            item.word = take_name(u"The name of an item");
            if (take(token_kind::equal)) item.value = parse_expression();
            type.items.push_back(item);
        } while (take(token_kind::comma));
        end_line();
    }
}

// An access word such as `private` holds for its line, or, with a colon behind it, for all lines that follow.
void parser::parse_fields(type_declaration& type) {
    // Carries the access words from line to line. parse_member() changes it only at a colon.
    variable words{};
    for (skip_lines(); !at(word::end_) && !at_end(); skip_lines()) {
        parse_member(type, words);
        end_line();
    }
}

void parser::parse_member(type_declaration& type, variable& section) {
    // `event` without a name behind it is not taken as the head of an event and falls through to
    // the cases below.
    if (at(word::event_) && peek(1).is(token_kind::name)) {
        type.prototypes.push_back(parse_routine_head());
        return;
    }
    const std::uint32_t start = peek().start;
    if (sql_statement* declared = parse_declaration()) {
        // Keeps the declaration as it is written, from its first token to the end of the last one
        // taken.
        declared->written = scanner_.text().substr(start, scanner_.taken_end() - start);
        return type.cursors.push_back(declared);
    }
    // An access word drops what the section says. Behind `private:` the line `public long a`
    // starts from empty words, while `constant long b` stays private and becomes constant as well.
    bool begins_anew = at(word::public_) || at(word::private_) || at(word::protected_) || at(word::system_);
    variable words = begins_anew ? variable{} : section;
    parse_access(words);
    if (take(token_kind::colon))
        section = words;
    else if (at(token_kind::name) && peek(1).is(token_kind::equal))  // an inherited field
        parse_names(words, type.fields);
    else if (at(token_kind::name) && peek(1).is(token_kind::open_bracket) && peek(3).is(token_kind::equal)) {
        // With empty brackets the equal sign is the fourth token, which is how `items[] = ...`
        // gets here. The message shows the line with and without the brackets.
        const std::u16string name(scanner_.text_of(peek()));
        fail(message::written_otherwise, {name + u"[] =", name + u" ="});
        while (!at_end_of_statement()) scanner_.next();
    } else
        parse_declarators(words, type.fields);
}

// Takes words in any order until one is not listed, and leaves that one. Of two words for the same
// kind of access the later holds. A token without a word, such as a colon, ends the loop too.
void parser::parse_access(variable& words) {
    for (;; scanner_.next()) {
        const token& next = peek();
        if (!next.word) return;
        switch (next.word->meaning) {
            case word::constant_: words.is_constant = true; break;
            case word::public_: words.access = access_public; break;
            case word::private_: words.access = access_private; break;
            case word::protected_: words.access = access_protected; break;
            case word::system_: words.access = access_system; break;
            case word::privateread_: words.read_access = access_private; break;
            case word::protectedread_: words.read_access = access_protected; break;
            case word::systemread_: words.read_access = access_system; break;
            case word::privatewrite_: words.write_access = access_private; break;
            case word::protectedwrite_: words.write_access = access_protected; break;
            case word::systemwrite_: words.write_access = access_system; break;
            default: return;
        }
    }
}

// Parses a line that declares variables of one type.
void parser::parse_variables(std::vector<variable>& variables) {
    variable words{};
    parse_access(words);
    parse_declarators(words, variables);
    end_line();
}
void parser::parse_declarators(variable words, std::vector<variable>& variables) {
    words.type = parse_type_name();
    parse_names(words, variables);
}
void parser::parse_names(const variable& words, std::vector<variable>& variables) {
    do {
        // Each variable starts as a copy of the shared words and type. In `long a = 1, b[3]` only
        // `a` gets the initial value and only `b` becomes an array.
        variable made = words;
        made.line = peek().line;
        made.word = take_name(u"The name of a variable");
        parse_bounds(made.is_array, made.bounds);
        if (take(token_kind::equal)) made.initial = parse_expression();
        variables.push_back(made);
    } while (take(token_kind::comma));
}

type_name parser::parse_type_name() {
    type_name made;
    made.line = peek().line;
    std::uint32_t start = peek().start, end = 0;
    // Without a usable name nothing is taken, and only the line of the result is filled in.
    if (!at(token_kind::name) || peek().word->is_reserved) {
        fail(message::expected_before, {u"A type", text_of(peek())});
        return made;
    }
    made.word = peek().word;
    end = scanner_.next().end;
    while (take(token_kind::double_colon)) {
        // The parts are looked up as one name, cut from the text between the first start and the
        // latest end: `a::b` becomes a single name, not two.
        end = peek().end;
        take_name(u"The name of a type");
        made.word = names_.find(scanner_.text().substr(start, end - start));
    }
    if (take(token_kind::grave)) {
        // In a name with a grave accent the outer type comes first, so the name read so far moves
        // to `outer`, and the one behind the accent becomes the type itself.
        made.outer = made.word;
        made.word = take_name(u"The name of a type");
    }
    if (at(token_kind::open_brace)) {
        scanner_.next();
        token size = peek();
        // At most eight digits are let through. The largest such size, 99999999, fits into an int,
        // so stoi cannot overflow. A longer number is reported like a missing size.
        if (at(token_kind::whole_number) && size.end - size.start < 9) {
            made.detail = std::stoi(
                std::string(scanner_.text().begin() + size.start, scanner_.text().begin() + size.end));
            scanner_.next();
        } else {
            fail(message::expected_before, {u"A size", text_of(size)});
        }
        expect(token_kind::close_brace, u"\"}\"");
    }
    return made;
}

void parser::parse_bounds(bool& is_array, std::span<const written_bound>& bounds) {
    // Without brackets both results stay as the caller set them. `[]` sets is_array and leaves the
    // bounds as they were.
    if (!take(token_kind::open_bracket)) return;
    is_array = true;
    if (take(token_kind::close_bracket)) return;
    std::vector<written_bound> read;
    do {
        // The first expression counts as the upper bound until `to` shows that it was the lower
        // one: `[3]` gives {null, 3}, and `[1 to 5]` first gives {null, 1} and then {1, 5}.
        written_bound bound{nullptr, parse_expression()};
        if (take(word::to_)) bound = {bound.upper, parse_expression()};
        read.push_back(bound);
    } while (take(token_kind::comma));
    expect(token_kind::close_bracket, u"\"]\"");
    bounds = memory_.keep(read);
}

}  // namespace quillon
