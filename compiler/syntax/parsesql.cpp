// Embedded SQL. A statement ends with a semicolon; line ends in it count as blanks.
//
// The database gets most statements as they are written. The parser only replaces their host variables, and
// takes out `into` and the `using` with the transaction object at the end.
#include "parser.h"
#include "shr/textview.h"

namespace quillon {

namespace {

// Links the word that begins a statement to its verb. Some verbs are only a first guess:
// parse_declared() may turn declare_cursor into declare_procedure, and parse_execute() may turn
// execute into execute_immediate.
struct sql_word {
    word first;
    sql_verb verb;
};
constexpr sql_word verbs[] = {
    {word::connect_, sql_verb::connect},
    {word::disconnect_, sql_verb::disconnect},
    {word::commit_, sql_verb::commit},
    {word::rollback_, sql_verb::rollback},
    {word::insert_, sql_verb::insert},
    {word::update_, sql_verb::update},
    {word::delete_, sql_verb::erase},
    {word::select_, sql_verb::select},
    {word::selectblob_, sql_verb::select_blob},
    {word::updateblob_, sql_verb::update_blob},
    {word::declare_, sql_verb::declare_cursor},
    {word::open_, sql_verb::open},
    {word::fetch_, sql_verb::fetch},
    {word::close_, sql_verb::close},
    {word::execute_, sql_verb::execute},
    {word::prepare_, sql_verb::prepare},
    {word::describe_, sql_verb::describe},
};

// Returns null for a token that begins no SQL. Otherwise the pointer leads into the constant table
// and stays valid.
const sql_word* verb_at(const token& next) {
    for (const sql_word& each : verbs)
        if (next.is(each.first)) return &each;
    return nullptr;
}

using shr::is_blank;

}  // namespace

// Copies a statement's text, up to its semicolon, and takes out what is not for the database.
class sql_text {
  public:
    // Copying starts at the parser's next token. For `insert` or `select` that is the verb itself,
    // for a declaration what stands behind `for`. The verb must be settled before, since a
    // declared procedure gets `execute ` in front of its text.
    sql_text(parser& owner, sql_statement& made)
        : owner_(owner),
          made_(made),
          whole_(owner.scanner_.text()),
          at_(owner.peek().start),
          line_(owner.peek().line),
          text_(made.verb == sql_verb::declare_procedure ? u"execute " : u"") {}

    void run() {
        while (at_ < whole_.size() && whole_[at_] != u';' && !is_past_end()) copy_next();
        // Sets the scanner to where the copying stopped, so the parser next sees the semicolon, or
        // what stands there in its place.
        owner_.scanner_.move_to(at_, line_);
        while (!text_.empty() && text_.back() == u' ') text_.pop_back();
        // Markers hold their places in 16 bits. With at most 65534 units, each place and the one
        // behind it fit.
        if (text_.size() >= 0xFFFF) owner_.fail(message::script_too_long);
        made_.text = owner_.memory_.keep(text_);
        made_.markers = owner_.memory_.keep(markers_);
        made_.inputs = owner_.memory_.keep(inputs_);
    }

  private:
    // Gives a null character behind the end, so looking ahead needs no check of its own.
    char16_t unit_at(std::size_t place) const { return place < whole_.size() ? whole_[place] : u'\0'; }
    char16_t unit(std::size_t ahead = 0) const { return unit_at(at_ + ahead); }

    // Returns the next word of the line, and moves `place` behind it.
    word next_word(std::uint32_t& place) const {
        while (place < whole_.size() && (whole_[place] == u' ' || whole_[place] == u'\t')) ++place;
        // Only blanks and tabs were skipped, not line ends, so the word is searched on this line
        // alone. Without one, `place` stands at the character that stopped the search, and the
        // result is word::none.
        const std::uint32_t start = place;
        while (place < whole_.size() && continues_name(whole_[place])) ++place;
        return place == start ? word::none : owner_.names_.find(whole_.substr(start, place - start))->meaning;
    }

    // Whether the semicolon was forgotten: the next line ends a script, a block or the transaction, which no
    // SQL does.
    bool is_past_end() const {
        // Asked before each step of run(), but only a line end can be the place of a forgotten
        // semicolon.
        if (unit() != u'\n') return false;
        std::uint32_t place = at_ + 1;
        // The declarators are evaluated from left to right, so the second search starts behind the
        // first word.
        const word first = next_word(place), second = next_word(place);
        // For `commit;` there is no second word, and the semicolon is found at `place`. A line
        // with nothing but `commit` does not end the statement.
        if (first == word::commit_ || first == word::rollback_ || first == word::disconnect_)
            return second == word::using_ || next_behind(place) == u';';
        // SQL has an `end` of its own, as in `case ... end`, so the word behind it decides: `end
        // if` stops the copying, `end as total` does not.
        if (first != word::end_) return false;
        switch (second) {
            case word::function_:
            case word::subroutine_:
            case word::event_:
            case word::on_:
            case word::if_:
            case word::for_:
            case word::while_:
            case word::try_: return true;
            default: return false;
        }
    }

    void copy_next() {
        char16_t next = unit();
        // Quoted text must come first: a comment sign, a colon or a semicolon inside quotes is
        // then copied like any other character.
        if (next == u'\'' || next == u'"') return copy_quoted(next);
        if (const std::uint32_t end = behind_comment(at_); end != at_) {
            pass_to(end);
            add_blank();
        } else if (next == u':' && begins_name(unit(1)) && (text_.empty() || text_.back() != u':')) {
            // A colon counts only before a name and not behind another colon. In `a::int` the
            // first colon has no name behind it, and the second follows a copied colon, so both
            // stay in the text.
            add_input();
        } else if (begins_name(next)) {
            copy_word();
        } else {
            // A row of blanks, line ends and comments shrinks to one blank.
            is_blank(next) ? add_blank() : text_.push_back(next);
            pass_to(at_ + 1);
        }
    }

    // Returns the end of the comment that begins at this place, without the line end; else the place itself.
    std::uint32_t behind_comment(std::uint32_t place) const {
        // The start is limited to the size of the text, because substr throws for a place beyond
        // it.
        const std::u16string_view start = whole_.substr(std::min<std::size_t>(place, whole_.size()), 2);
        std::size_t end = place;
        if (start == u"--" || start == u"//") end = whole_.find(u'\n', place);
        if (start == u"/*") end = std::min(whole_.find(u"*/", place + 2), whole_.size() - 2) + 2;
        return static_cast<std::uint32_t>(std::min(end, whole_.size()));
    }
    // Returns the first place that is neither blank nor comment.
    std::uint32_t behind_blanks(std::uint32_t place) const {
        // Takes blanks and comments in turns until neither moves the place on.
        for (std::uint32_t end;; place = end) {
            end = is_blank(unit_at(place)) ? place + 1 : behind_comment(place);
            if (end == place) return place;
        }
    }

    void add_blank() {
        if (!text_.empty() && text_.back() != u' ') text_ += u' ';
    }
    // Moves on by counting line ends, which keeps line_ in step with at_. Moving at_ past a line
    // end without this would put later mistakes on the wrong line.
    void pass_to(std::uint32_t place) {
        while (at_ < place) line_ += whole_[at_++] == u'\n';
    }

    void copy_quoted(char16_t quote) {
        // The opening quote is copied before the first comparison. A doubled quote, as in
        // `'it''s'`, is read as two quoted pieces side by side, which gives the same text. Without
        // a closing quote everything to the end is copied.
        do {
            line_ += unit() == u'\n';
            text_ += whole_[at_++];
        } while (at_ < whole_.size() && unit() != quote);
        if (at_ < whole_.size()) text_ += whole_[at_++];
    }

    // Lets the parser read a clause from here, and continues behind it.
    void parse(void (parser::*read)(sql_statement&)) {
        // The scanner and this class each keep a place of their own. The scanner is sent here
        // first; afterwards copying goes on behind the last token it took, not behind tokens it
        // only looked at.
        owner_.scanner_.move_to(at_, line_, true);
        (owner_.*read)(made_);
        pass_to(owner_.scanner_.taken_end());
    }

    // Returns the place behind the bracket that closes the one here, or that of a semicolon before it.
    std::uint32_t behind_brackets(std::uint32_t place) const {
        char16_t quote = 0;
        // The place given is that of the opening bracket, so depth is 1 after the first step. For
        // `[f(1)]` it runs 1, 2, 1, 0, and the place behind the last bracket is returned. Round
        // and square brackets are counted alike.
        for (int depth = 0; unit_at(place); ++place) {
            const char16_t next = unit_at(place);
            if (quote) {
                // A tilde escapes the next character, so `~"` does not close the quotes. Brackets
                // and semicolons in quotes do not count.
                if (next == u'~')
                    ++place;
                else if (next == quote)
                    quote = 0;
            } else if (next == u'"' || next == u'\'') {
                quote = next;
            } else if (next == u'[' || next == u'(') {
                ++depth;
            } else if (next == u';' || ((next == u']' || next == u')') && !--depth)) {
                return next == u';' ? place : place + 1;
            }
        }
        return static_cast<std::uint32_t>(whole_.size());
    }

    // Returns the end of a host variable. The scanner must not see what follows it, which is SQL.
    std::uint32_t end_of_variable() const {
        // Starts behind the colon. A dot belongs to the variable only when a name follows:
        // `:item[1].price, 2` ends at the comma.
        for (std::uint32_t place = at_ + 1;;) {
            const char16_t next = unit_at(place);
            if (next == u'[' || next == u'(')
                place = behind_brackets(place);
            else if (continues_name(next) || (next == u'.' && begins_name(unit_at(place + 1))))
                ++place;
            else
                return place;
        }
    }

    void add_input() {
        std::uint32_t end = end_of_variable();
        // A parser of its own sees nothing but the variable, so the SQL behind it cannot be taken
        // for a part of it. Names, memory and errors are shared, which lets the result join this
        // statement's tree.
        parser inner(whole_.substr(at_, end - at_), line_, owner_.names_, owner_.memory_, owner_.errors_);
        inputs_.push_back(inner.parse_host_variable());
        // Reports what is left of the piece when the variable did not use all of it.
        inner.end_line();
        pass_to(end);
        // Read before the question mark is added, so the marker covers just that character. In
        // `delete from t where id = :n` the text before the variable has 25 characters, and the
        // marker is {25, 26}.
        auto place = static_cast<std::uint16_t>(text_.size());
        markers_.push_back({place, static_cast<std::uint16_t>(place + 1)});
        text_ += u'?';
    }

    void copy_word() {
        std::uint32_t end = at_;
        while (end < whole_.size() && continues_name(whole_[end])) ++end;
        const name* found = owner_.names_.find(whole_.substr(at_, end - at_));
        bool selects = made_.verb == sql_verb::select || made_.verb == sql_verb::select_blob;
        bool changes = made_.verb == sql_verb::update || made_.verb == sql_verb::erase;
        // The colon behind it tells `into :total` from the `into` of `insert into t`, which must
        // stay in the text.
        const bool is_into = found->meaning == word::into_ && next_behind(end) == u':';
        if (is_into && selects && made_.into.empty()) {
            // Only the first such clause of a select is taken out; with targets already read, a
            // further `into` is copied.
            parse(&parser::parse_into);
        } else if (found->meaning == word::using_ && is_last_name(end)) {
            // Only a `using` at the very end names the transaction. One with more SQL behind its
            // object is copied as part of the statement.
            parse(&parser::parse_transaction);
        } else {
            if (is_into && (changes || made_.verb == sql_verb::insert))
                owner_.errors_.add(line_, message::written_otherwise,
                                   {u"returning ... into", u"a select behind the statement"});
            // In `where current of c` the words `current` and `of` set the flag, and the next
            // word, `c`, is noted as the cursor. All of them are still copied to the text.
            if (changes && last_word_ == word::current_ && found->meaning == word::of_)
                is_cursor_next_ = true;
            else if (std::exchange(is_cursor_next_, false))
                made_.declared = found;
            last_word_ = found->meaning;
            text_ += whole_.substr(at_, end - at_);
            at_ = end;
        }
    }
    char16_t next_behind(std::uint32_t place) const { return unit_at(behind_blanks(place)); }
    // Whether only an object stands between here and the semicolon: a name with members, brackets and calls.
    bool is_last_name(std::uint32_t place) const {
        // is_named tells whether a name has just been read: a dot or bracket is allowed only
        // behind one, and a name only at the start or behind a dot. `using a.b(1);` passes, `using
        // a where ...` stops at `where`.
        for (bool is_named = false;;) {
            place = behind_blanks(place);
            const char16_t next = unit_at(place);
            if (!is_named && begins_name(next)) {
                while (continues_name(unit_at(place))) ++place;
                is_named = true;
            } else if (is_named && next == u'.') {
                ++place;
                is_named = false;
            } else if (is_named && (next == u'[' || next == u'(')) {
                place = behind_brackets(place);
            } else {
                return is_named && next == u';';
            }
        }
    }

    parser& owner_;
    sql_statement& made_;
    std::u16string_view whole_;
    std::uint32_t at_, line_;
    std::u16string text_;
    std::vector<sql::stored_marker> markers_;
    std::vector<expression*> inputs_;
    word last_word_ = word::none;
    bool is_cursor_next_ = false;
};

// Whether an SQL statement begins here, and not a call or declaration with a name such as `open`.
bool parser::at_sql() {
    const sql_word* found = verb_at(peek());
    if (!found) return false;
    const token& second = peek(1);
    // A semicolon is enough, as in `commit;`. At a line end `open` and `close` are not taken for
    // SQL, but the other verbs are.
    if (second.is(token_kind::semicolon)) return true;
    if (second.is(token_kind::line_end))
        return found->verb != sql_verb::open && found->verb != sql_verb::close;
    // The blank makes the difference: `select (a) ...` is SQL, `select(a)` is a call.
    if (second.is(token_kind::open_parenthesis))
        return found->verb == sql_verb::select && second.follows_blank;
    using enum token_kind;
    // These kinds can stand second in a statement, as in `select *` or `fetch c`. An equal sign or
    // a dot is not among them, so `open = 1` and `open.x` are left to the other statements.
    for (token_kind kind : {name, times, minus, colon, text, whole_number, decimal_number, real_number})
        if (second.is(kind)) return true;
    return false;
}

// with NAME as (...), or with NAME (...) as (...)
bool parser::refuse_with_query() {
    const token first = peek(), second = peek(1), third = peek(2);
    if (!first.word || first.word->text != u"with" || !second.is(token_kind::name) ||
        !(third.is(token_kind::open_parenthesis) || (third.word && third.word->text == u"as")))
        return false;
    auto* skipped = make<sql_statement>(statement_kind::sql, first.line);
    // The verb makes the text be read as a select, with its `into` clause parsed. The statement is
    // only built to get past its semicolon and is then dropped.
    skipped->verb = sql_verb::select;
    parse_sql_text(*skipped);
    // Sets the scanner anew behind the semicolon, so that line ends count again.
    if (take(token_kind::semicolon)) scanner_.move_to(scanner_.taken_end(), scanner_.taken_line());
    errors_.add(first.line, message::written_otherwise, {u"with", u"select ... from (select ...) name"});
    return true;
}

statement* parser::parse_sql() {
    token first = peek();
    auto* made = make<sql_statement>(statement_kind::sql, first.line);
    // Must only be called where verb_at() finds a verb, as at_sql() checks; the result is used
    // without a test for null.
    made->verb = verb_at(first)->verb;
    // Goes back to the first word, so that tokens already looked at are read again under the rules
    // for SQL.
    scanner_.move_to(first.start, first.line, true);
    parse_sql_verb(*made);
    if (at(token_kind::semicolon)) {
        scanner_.next();
    } else if (!failed_) {
        // Reported on the line where the statement begins, which fail() would not do. For the same
        // reason failed_ is set by hand here.
        errors_.add(first.line, message::sql_not_closed);
        failed_ = true;
    }
    scanner_.move_to(scanner_.taken_end(), scanner_.taken_line());
    return made;
}

void parser::parse_sql_text(sql_statement& made) { sql_text(*this, made).run(); }

void parser::parse_sql_verb(sql_statement& made) {
    // These verbs are part of the text for the database, so sql_text must still find them untaken.
    // The verbs below this switch are taken first.
    switch (made.verb) {
        case sql_verb::insert:
        case sql_verb::update:
        case sql_verb::erase: return parse_sql_text(made);
        case sql_verb::select:
        case sql_verb::select_blob:
            parse_sql_text(made);
            // Asked only when the semicolon was reached. A statement without one gets the message
            // about that instead.
            if (made.into.empty() && at(token_kind::semicolon)) fail(message::sql_not_understood, {u"into"});
            return;
        case sql_verb::update_blob:
            parse_sql_text(made);
            // The first variable is the new value and moves to `source`; the others stay as
            // inputs. Without this check front() would be called on an empty list.
            if (made.inputs.empty()) return fail(message::sql_not_understood, {u":variable"});
            made.source = made.inputs.front();
            made.inputs = made.inputs.subspan(1);
            return;
        default: break;
    }
    scanner_.next();
    switch (made.verb) {
        case sql_verb::declare_cursor: return parse_declared(made);
        case sql_verb::open:
        case sql_verb::close:
            // `dynamic` may stand here but is not stored. Behind the name only `open` can have
            // values.
            take(word::dynamic_);
            made.declared = take_name(u"The name of a cursor");
            return made.verb == sql_verb::open ? parse_values(made) : void();
        case sql_verb::fetch: return parse_fetch(made);
        case sql_verb::execute: return parse_execute(made);
        case sql_verb::prepare:
            made.staging_area = parse_sql_object();
            expect(word::from_);
            made.source = parse_sql_source();
            return parse_transaction(made);
        case sql_verb::describe:
            made.staging_area = parse_sql_object();
            expect(word::into_);
            made.descriptor = parse_sql_object();
            return;
        default: return parse_transaction(made);
    }
}

// declare NAME cursor for SELECT..., declare NAME dynamic cursor for STAGING-AREA; the same for procedures.
void parser::parse_declared(sql_statement& made) {
    made.declared = take_name(u"The name of a cursor");
    bool is_dynamic = take(word::dynamic_);
    // The verb has to change before parse_sql_text(), which puts `execute ` in front of the text
    // for procedures.
    if (take(word::procedure_))
        made.verb = sql_verb::declare_procedure;
    else
        expect(word::cursor_);
    if (!take(word::for_)) return fail(message::sql_not_understood, {u"for"});
    if (is_dynamic)
        made.staging_area = parse_sql_object();
    else
        parse_sql_text(made);
}

// fetch [DIRECTION] NAME into VARIABLES, or using descriptor AREA
void parser::parse_fetch(sql_statement& made) {
    constexpr std::pair<word, sql::direction> directions[] = {{word::next_, sql::direction::next},
                                                              {word::first_, sql::direction::first},
                                                              {word::last_, sql::direction::last},
                                                              {word::prior_, sql::direction::prior}};
    // A word such as `next` is a direction only if another name follows that is neither `into` nor
    // `using`. In `fetch next c into :a` it is one; in `fetch next into :a` it is the name of the
    // cursor.
    for (auto [spelling, direction] : directions)
        if (peek(1).is(token_kind::name) && !peek(1).is(word::into_) && !peek(1).is(word::using_) &&
            take(spelling))
            made.direction = direction;
    made.declared = take_name(u"The name of a cursor");
    if (at(word::into_)) return parse_into(made);
    if (!take(word::using_) || !take(word::descriptor_)) return fail(message::sql_not_understood, {u"into"});
    made.descriptor = parse_sql_object();
}

// execute immediate TEXT; execute PROCEDURE or STAGING-AREA, which only their declarations tell apart.
void parser::parse_execute(sql_statement& made) {
    if (take(word::immediate_)) {
        made.verb = sql_verb::execute_immediate;
        made.source = parse_sql_source();
        return parse_transaction(made);
    }
    take(word::dynamic_);
    made.staging_area = parse_sql_object();
    // A plain name is kept both as an object and as a declared name, so either reading remains
    // possible. An object with members is no name_use and leaves `declared` unset.
    if (const name_use* plain = when<name_use>(made.staging_area)) made.declared = plain->word;
    parse_values(made);
}

// using TRANSACTION
void parser::parse_transaction(sql_statement& made) {
    // The clause is optional; without it the transaction stays as it was.
    if (take(word::using_)) made.transaction = parse_sql_object();
}

// using descriptor AREA, or using :a, :b
void parser::parse_values(sql_statement& made) {
    if (!take(word::using_)) return;
    if (take(word::descriptor_)) {
        made.descriptor = parse_sql_object();
        return;
    }
    std::vector<expression*> values;
    do values.push_back(parse_host_variable());
    while (take(token_kind::comma));
    made.inputs = memory_.keep(values);
}

// into :a, :b :indicator, ...
void parser::parse_into(sql_statement& made) {
    std::vector<sql_target> targets;
    // Takes `into`, which the callers have already seen.
    scanner_.next();
    do {
        expression* variable = parse_host_variable();
        // A second variable without a comma before it is the indicator: `:a :b, :c` gives the
        // targets {a, b} and {c, null}.
        targets.push_back({variable, at(token_kind::colon) ? parse_host_variable() : nullptr});
    } while (take(token_kind::comma));
    made.into = memory_.keep(targets);
}

expression* parser::parse_host_variable() {
    expect(token_kind::colon, u"\":\"");
    expression* made = make_null(peek().line);
    // `this` is no ordinary name and goes to parse_primary(). In either case only members are read
    // behind it, not a whole expression, so in `:a + 1` the plus sign is left.
    if (at(word::this_)) {
        made = parse_primary();
    } else {
        std::uint32_t line = peek().line;
        auto* variable = make_expression<name_use>(line);
        variable->word = take_name(u"The name of a variable");
        made = variable;
    }
    return parse_members(made);
}

}  // namespace quillon
