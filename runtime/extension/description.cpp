/*
 * Parses the text of a description into classes, global functions and, after an error, one
 * message. The reader goes line by line: read_statement() takes the first word and hands the rest
 * of the line to the function for that statement. section_ remembers between lines which block is
 * open; it decides which statements may come and where add() puts a method. taken_ holds the
 * latest token, which both the error messages and the loops over lists read. An error travels up
 * as false and ends the loop in read(), and what was found before it stays in the result.
 */
#include "description.h"

#include <algorithm>
#include <charconv>

#include "descriptiontokens.h"
#include "objmgr/status.h"
#include "objmgr/systemevents.h"
#include "shr/format.h"

namespace extension {

namespace {

// A ninth range is an error: read_bounds() stops after the eighth and then finds a comma where the
// closing bracket has to be.
constexpr std::size_t most_dimensions = 8;

// Reads a description. Every function returns false after an error, which ends the reading.
class description_reader {
  public:
    description_reader(std::u16string_view text, reading depth) : lines_(text), depth_(depth) {}

    // Moves the findings out, so a reader serves for one reading only.
    description read() {
        while (lines_.next() && read_statement()) {
        }
        return std::move(found_);
    }

  private:
    enum class section { none, forward, of_class, functions };

    // Returns false in every case, so that a caller can report and stop in one statement.
    template <typename... Arguments>
    bool fail(const char* format, Arguments... arguments) {
        found_.problem = shr::format(format, arguments...);
        return false;
    }
    // Names the token taken last as the culprit. Call it after taking the wrong token, not after
    // merely peeking at it with next_is().
    bool fail_expecting(const char* expected) {
        return fail("Command syntax error at line %d. Found '%s', expected '%S'\n", lines_.number(),
                    taken_.text.c_str(), expected);
    }
    token_kind take() {
        taken_ = lines_.take();
        return taken_.kind;
    }
    bool take(token_kind kind, const char* expected) { return take() == kind || fail_expecting(expected); }
    // Keywords are no words here, so a method or argument called "end" or "to" is refused. `word`
    // is written only on success.
    bool take_word(std::u16string& word, const char* expected = "<word>") {
        if (!take(token_kind::word, expected)) return false;
        word = taken_.text;
        return true;
    }

    bool read_statement();
    bool begin_section(section begun, const char* inside, const char* end);
    bool end_section();
    bool read_class();
    bool read_method(token_kind keyword);
    bool read_system_event(described_method& method);
    bool read_arguments(described_method& method);
    bool read_argument(described_argument& argument);
    bool read_bounds(described_argument& argument);
    bool read_range(described_bounds& range);
    bool read_bound(std::int32_t& bound);
    described_method* add(described_method method);

    description_lines lines_;
    reading depth_;
    token taken_;
    // While this is of_class, the last element of found_.classes is the open class, and add()
    // relies on that.
    section section_ = section::none;
    description found_;
};

bool description_reader::read_statement() {
    token_kind first = take();
    bool opens =
        first == token_kind::class_ || first == token_kind::forward_ || first == token_kind::globalfunctions_;
    // Outside a section only a statement that opens one may come. This also keeps end_section()
    // and read_method() from running with no section open.
    if (section_ == section::none && !opens) return fail_expecting("<class or globalfunctions or forward>");
    switch (first) {
        case token_kind::class_: return read_class();
        case token_kind::forward_: return begin_section(section::forward, "forward", "EOL");
        case token_kind::globalfunctions_: return begin_section(section::functions, "globalfunctons", "EOL");
        case token_kind::end_: return end_section();
        case token_kind::function_:
        case token_kind::subroutine_:
        case token_kind::event_: return read_method(first);
        default: return fail_expecting("<start of command>");
    }
}

// Sections do not nest: a second one is refused until the first has ended.
bool description_reader::begin_section(section begun, const char* inside, const char* end) {
    if (section_ != section::none) return fail_expecting(inside);
    section_ = begun;
    return take(token_kind::line_end, end);
}

bool description_reader::end_section() {
    struct end {
        token_kind word;
        section ended;
        const char* name;
    };
    // Each section that can be open needs a row here, since the search by section_ below uses its
    // result without testing for a miss.
    constexpr end ends[] = {{token_kind::forward_, section::forward, "forward"},
                            {token_kind::class_, section::of_class, "class"},
                            {token_kind::globalfunctions_, section::functions, "globalfunctions"}};
    token_kind word = take();
    if (std::ranges::find(ends, word, &end::word) == std::end(ends))
        return fail_expecting("forward or class or globalfunctions");
    // The word has to close the section that is open: "end class" inside a forward section fails,
    // with "forward" as the expected word.
    const end* open = std::ranges::find(ends, section_, &end::ended);
    if (open->word != word) return fail_expecting(open->name);
    section_ = section::none;
    return take(token_kind::line_end, "<new line>");
}

bool description_reader::read_class() {
    if (section_ != section::none && section_ != section::forward) return fail_expecting("class");
    described_class made;
    made.is_forward = section_ == section::forward;
    if (!take_word(made.name) || !take(token_kind::from_, "<from>") ||
        !take_word(made.ancestor, "<super class>") ||
        !take(token_kind::line_end, made.is_forward ? "<newLine>" : "<EOL>"))
        return false;
    // A forward class is complete with its line, and the forward section stays open for the next
    // one. Any other class opens a section that takes the methods after it.
    if (!made.is_forward) section_ = section::of_class;
    found_.classes.push_back(std::move(made));
    return true;
}

bool description_reader::read_method(token_kind keyword) {
    // A forward section takes no methods at all, and the global section takes functions but
    // neither subroutines nor events.
    if (section_ == section::forward || (section_ == section::functions && keyword != token_kind::function_))
        return fail("Found %s in line:%d, Not in correct status", taken_.text.c_str(), lines_.number());
    described_method method;
    method.is_event = keyword == token_kind::event_;
    method.system_event = no_index;
    // Copied before more tokens are taken, so it keeps the blank behind the keyword, as in " long
    // changed(long row)". declaration_of() puts its own keyword directly before that blank.
    method.signature = lines_.rest();
    // Two words and nothing else mean a name and a system event, as in "pressed ovm_lbuttondown".
    // In "long changed(long row)" a sign follows the second word, so the first one is a type.
    if (method.is_event && depth_ == reading::whole && lines_.holds_two_words())
        return read_system_event(method);
    if (keyword == token_kind::subroutine_)
        method.type = u"void";
    else if (!take_word(method.type))
        return false;
    if (!take_word(method.name)) return false;
    // The local method is moved from here on, so the arguments go into the stored one. Its address
    // holds because no other method is added meanwhile.
    described_method* added = add(std::move(method));
    return added && (depth_ == reading::signatures || read_arguments(*added));
}

bool description_reader::read_system_event(described_method& method) {
    std::u16string event;
    if (!take_word(method.name) || !take_word(event)) return false;
    // The statement names no type for a system event, so the result is set to long.
    method.type = u"long";
    std::uint32_t token = FN_SysEvtSrch(event.c_str());
    method.system_event = static_cast<std::uint16_t>(token);
    // The method is added before its token is judged: a duplicate name is reported ahead of an
    // unknown token, and after an unknown token the method is still in the result.
    return add(std::move(method)) &&
           (token != no_system_event ||
            fail("Invalid event token name:%s in line:%d\n", event.c_str(), lines_.number()));
}

// Only functions of a class may have a name that another method has. Returns null after an error.
described_method* description_reader::add(described_method method) {
    bool is_global = section_ == section::functions;
    auto& methods = is_global ? found_.functions : found_.classes.back().methods;
    // Functions of a class skip this check, so overloads such as two of_add with different
    // arguments pass. With signatures alone nothing is checked.
    if (depth_ == reading::whole && (is_global || method.is_event) &&
        std::ranges::find(methods, method.name, &described_method::name) != methods.end()) {
        fail("Duplicate %S:%s in line:%d\n", is_global ? "global function" : "event", method.name.c_str(),
             lines_.number());
        return nullptr;
    }
    // The pointer is good only until the next method is added to the same vector.
    return &methods.emplace_back(std::move(method));
}

bool description_reader::read_arguments(described_method& method) {
    if (!take(token_kind::open, "<(>")) return false;
    // Empty parentheses need a case of their own, since the loop below demands at least one
    // argument. It goes on as long as read_argument() has left a comma in taken_.
    if (lines_.next_is(token_kind::close)) {
        take();
    } else {
        do {
            if (!read_argument(method.arguments.emplace_back())) return false;
        } while (taken_.kind == token_kind::comma);
    }
    return take(token_kind::line_end, "<EOL>");
}

// Reads an argument and the sign behind it.
bool description_reader::read_argument(described_argument& argument) {
    // Peeks first, because without a mode the next word is already the type and must stay for
    // take_word().
    argument.mode = lines_.next_is(token_kind::ref_)        ? passing::by_reference
                    : lines_.next_is(token_kind::readonly_) ? passing::read_only
                                                            : passing::by_value;
    if (argument.mode != passing::by_value) take();
    if (!take_word(argument.type) || !take_word(argument.name)) return false;
    if (lines_.next_is(token_kind::open_bounds) && !read_bounds(argument)) return false;
    take();
    return taken_.kind == token_kind::comma || taken_.kind == token_kind::close || fail_expecting("<,or)>");
}

bool description_reader::read_bounds(described_argument& argument) {
    take();
    // The vector exists from here on, which marks the argument as an array. For "[]" it stays
    // empty; for "[2 to 5, 3]" it gets two ranges.
    auto& bounds = argument.bounds.emplace();
    if (lines_.next_is(token_kind::close_bounds)) {
        take();
        return true;
    }
    do {
        if (!read_range(bounds.emplace_back())) return false;
        take();
    } while (taken_.kind == token_kind::comma && bounds.size() < most_dimensions);
    return taken_.kind == token_kind::close_bounds || fail_expecting("<]>");
}

bool description_reader::read_range(described_bounds& range) {
    // A single number is the upper bound: "[10]" gives 1 to 10. In "2 to 5" the first number moves
    // to the lower bound. "5 to 2" fails the last check, and so does "0", which would be 1 to 0.
    range.lower = 1;
    if (!read_bound(range.upper)) return false;
    if (lines_.next_is(token_kind::to_)) {
        take();
        range.lower = range.upper;
        if (!read_bound(range.upper)) return false;
    }
    return range.lower <= range.upper || fail_expecting("<greater number>");
}

bool description_reader::read_bound(std::int32_t& bound) {
    if (!take(token_kind::number, "<number>")) return false;
    std::string digits(taken_.text.begin(), taken_.text.end());
    // Digits alone do not make a valid bound: 2147483648 is a number token but does not fit in 32
    // bits, and is refused. A minus sign never gets this far, since the token is then no number.
    return std::from_chars(digits.data(), digits.data() + digits.size(), bound).ec == std::errc() ||
           fail_expecting("<number>");
}

}  // namespace

description read_description(std::u16string_view text, reading depth) {
    return description_reader(text, depth).read();
}

}  // namespace extension
