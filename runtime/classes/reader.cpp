#include "reader.h"

#include <algorithm>
#include <charconv>

namespace classes {

namespace {

std::u16string widen(std::string_view text) { return {text.begin(), text.end()}; }

// Cuts off a comment, which begins with "#", or a note, which begins with " -- " and is stored in `note`.
// Neither begins inside quotes.
std::string_view without_comment(std::string_view line, std::string& note) {
    constexpr std::string_view mark = " -- ";
    bool quoted = false;
    note.clear();
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (line[i] == '"') quoted = !quoted;
        const bool has_note = !quoted && line.substr(i, mark.size()) == mark;
        if (has_note) note = line.substr(i + mark.size());
        if (has_note || (!quoted && line[i] == '#')) return line.substr(0, i);
    }
    return line;
}

// Takes the parts of one line. After the first mistake everything else is empty.
class line_reader {
  public:
    explicit line_reader(std::string_view line) : rest_(line) { skip(); }

    const std::string& mistake() const { return mistake_; }
    void fail(std::string what) {
        if (mistake_.empty()) mistake_ = std::move(what);
        rest_ = {};
    }

    bool at_end() const { return rest_.empty(); }
    bool next_is(char c) const { return rest_.starts_with(c); }
    bool accept(std::string_view part) {
        if (!rest_.starts_with(part)) return false;
        rest_.remove_prefix(part.size());
        skip();
        return true;
    }
    void expect(std::string_view part) {
        if (!accept(part)) fail("'" + std::string(part) + "' expected");
    }
    void expect_end() {
        if (!at_end()) fail("'" + std::string(rest_) + "' is too much");
    }

    std::string_view word(const char* what) {
        std::string_view found = take_word();
        if (found.empty()) fail(std::string(what) + " expected");
        return found;
    }
    // Takes the word when it stands alone; a type may begin with it.
    bool accept_word(std::string_view wanted) {
        std::string_view before = rest_;
        if (take_word() == wanted) return true;
        rest_ = before;
        return false;
    }
    bool next_is_word(std::string_view wanted) {
        std::string_view before = rest_;
        const bool is_next = accept_word(wanted);
        rest_ = before;
        return is_next;
    }
    template <typename Number>
    Number number(const char* what) {
        std::optional<Number> found = optional_number<Number>();
        if (!found) fail(std::string(what) + " expected");
        return found.value_or(0);
    }
    template <typename Number>
    std::optional<Number> optional_number() {
        std::string_view before = rest_, digits = take_word();
        Number value;
        auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
        if (!digits.empty() && error == std::errc() && end == digits.data() + digits.size()) return value;
        rest_ = before;
        return std::nullopt;
    }
    // Numbers and names joined by '|'.
    std::string bits() {
        std::string all(word("style"));
        while (accept("|")) all += "|" + std::string(word("style"));
        return all;
    }
    std::u16string value() {
        if (!next_is('"')) return widen(word("value"));
        std::size_t end = rest_.find('"', 1);
        if (end == rest_.npos) {
            fail("'\"' expected");
            return {};
        }
        std::u16string text = widen(rest_.substr(1, end - 1));
        rest_.remove_prefix(end + 1);
        skip();
        return text;
    }

  private:
    static bool belongs_to_word(char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' ||
               c == '`' || c == ':' || c == '-';
    }
    std::string_view take_word() {
        auto end = std::find_if_not(rest_.begin(), rest_.end(), belongs_to_word);
        std::string_view found = rest_.substr(0, static_cast<std::size_t>(end - rest_.begin()));
        rest_.remove_prefix(found.size());
        skip();
        return found;
    }
    void skip() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t\r"), rest_.size())); }

    std::string_view rest_;
    std::string mistake_;
};

type_choice read_type(line_reader& line) {
    type_choice type{widen(line.word("type"))};
    type.is_array = line.accept("[]");
    return type;
}

// low(w) is called low_w in native code.
std::string read_source(line_reader& line) {
    std::string source(line.word("source of the argument"));
    if (!line.accept("(")) return source;
    source += "_" + std::string(line.word("part"));
    line.expect(")");
    return source;
}

argument read_argument(line_reader& line) {
    argument read;
    if (line.accept_word("ref"))
        read.mode = pass_reference;
    else if (line.accept_word("readonly"))
        read.mode = pass_readonly;
    do read.types.push_back(read_type(line));
    while (line.accept("|"));
    if (line.accept("...")) {
        if (read.mode != pass_value) line.fail("a list of any length is passed by value");
        read.mode = pass_variable;
    } else if (!line.next_is(',') && !line.next_is(')') && !line.next_is(']')) {
        read.name = widen(line.word("argument name"));
    }
    if (line.accept("=")) read.source = read_source(line);
    return read;
}

std::vector<argument> read_arguments(line_reader& line) {
    std::vector<argument> arguments;
    bool optional = false;
    line.expect("(");
    if (line.accept(")")) return arguments;
    do {
        bool opens = line.accept("[");
        if (opens && optional) line.fail("']' expected");
        if (!opens && !optional && std::any_of(arguments.begin(), arguments.end(), [](const argument& each) {
                return each.call_may_end_before;
            }))
            line.fail("what follows an optional argument is optional too");
        optional = optional || opens;
        arguments.push_back(read_argument(line));
        arguments.back().call_may_end_before = opens;
        if (optional && line.accept("]")) optional = false;
    } while (line.accept(","));
    if (optional) line.expect("]");
    line.expect(")");
    return arguments;
}

signature read_signature(line_reader& line) {
    signature read;
    read.arguments = read_arguments(line);
    read.result = read_type(line);
    return read;
}

std::string read_export(line_reader& line) {
    std::string_view name = line.word("exported function");
    return name == "-" ? std::string() : std::string(name);
}

bool is_at_style_word(line_reader& line) {
    return std::ranges::any_of(style_words, [&](std::string_view each) { return line.next_is_word(each); });
}

// style BITS, style not BITS, style BITS-FOR-0 BITS-FOR-1 ...
void read_styles(line_reader& line, std::vector<style_rule>& rules) {
    while (is_at_style_word(line)) {
        style_rule& read = rules.emplace_back();
        read.word = line.word("style");
        const bool is_reversed = line.accept_word("not");
        do read.bits.push_back(line.bits());
        while (!line.at_end() && !is_at_style_word(line));
        read.is_of_truth = read.bits.size() == 1;
        if (read.is_of_truth) read.bits.insert(is_reversed ? read.bits.end() : read.bits.begin(), "0");
    }
}

field read_field(line_reader& line) {
    field read;
    read.number = line.optional_number<std::uint16_t>();
    read.name = widen(line.word("field name"));
    read.type = read_type(line);
    read.is_private = line.accept_word("private");
    if (line.accept("=")) read.initial = line.value();
    read_styles(line, read.styles);
    return read;
}

initial_value read_initial(line_reader& line) {
    initial_value read{widen(line.word("field name")), {}};
    line.expect("=");
    read.value = line.value();
    return read;
}

control read_control(line_reader& line) {
    control read{std::string(line.word("control"))};
    if (read.name == "-") read.name.clear();
    for (std::size_t i = 0; i < style_words.size(); ++i)
        if (line.accept_word(style_words[i])) read.styles[i] = line.bits();
    return read;
}

attribute read_attribute(line_reader& line) {
    attribute read;
    read.name = widen(line.word("attribute name"));
    read.type = read_type(line);
    struct {
        const char* key;
        std::string& value;
    } const keys[] = {{"get=", read.get},
                      {"set=", read.set},
                      {"low=", read.low},
                      {"count=", read.count},
                      {"item=", read.item}};
    while (!line.at_end()) {
        auto* key = std::find_if(std::begin(keys), std::end(keys),
                                 [&](const auto& each) { return line.accept(each.key); });
        if (key == std::end(keys))
            line.fail("get=, set=, low=, count= or item= expected");
        else
            key->value = line.word("exported function");
    }
    if (read.get.empty()) line.fail("get= is missing");
    return read;
}

event read_event(line_reader& line) {
    event read;
    read.name = widen(line.word("event name"));
    if (!line.next_is('(') && !line.next_is('@') && !line.at_end()) {
        std::string_view name = line.word("system event or exported function");
        if (line.next_is('(') && !name.starts_with("ovm_"))
            read.exported = name;
        else
            read.token = widen(name);  // a system event; its arguments may follow
    }
    if (line.next_is('(')) read.shape = read_signature(line);
    if (line.accept("@")) read.slot = line.number<std::uint16_t>("slot");
    return read;
}

function read_function(line_reader& line) {
    function read;
    read.name = widen(line.word("function name"));
    read.exported = read_export(line);
    read.shape = read_signature(line);
    read.only_computes = line.accept_word("computes");
    return read;
}

class file_reader {
  public:
    file_reader(declarations& all, const std::string& file) : all_(all), file_(file) {}

    void read_line(std::string_view text, std::uint32_t number) {
        where_ = {file_, number};
        text = without_comment(text, note_);
        line_reader line(text);
        if (line.at_end()) return;
        bool indented = text.front() == ' ' || text.front() == '\t';
        std::string_view keyword = line.word("declaration");
        if (!(indented ? read_fact(keyword, line) : read_heading(keyword, line)))
            line.fail("'" + std::string(keyword) + "' is unknown here");
        if (!line.mistake().empty()) all_.mistakes.push_back(where_.with(line.mistake()));
    }

  private:
    // Ends the line, and adds what was read to the list if there is no mistake in it.
    template <typename T>
    bool add(std::vector<T>& list, T read, line_reader& line) {
        line.expect_end();
        if (line.mistake().empty()) list.push_back(std::move(read));
        return true;
    }
    template <typename Fact>
    bool add_member(Fact fact, line_reader& line) {
        return add(*members_, member{where_, std::move(fact), note_}, line);
    }

    bool read_heading(std::string_view keyword, line_reader& line) {
        members_ = nullptr;
        items_ = nullptr;
        kind_ = nullptr;
        if (keyword == "class") return read_class(line);
        if (keyword == "group") {
            add(all_.groups, {widen(line.word("group name")), {}}, line);
            members_ = line.mistake().empty() ? &all_.groups.back().members : &lost_members_;
            return true;
        }
        if (keyword == "enum") {
            std::u16string name = widen(line.word("enumeration name"));
            add(all_.enumerations, {where_, name, line.optional_number<std::uint16_t>(), {}}, line);
            items_ = line.mistake().empty() ? &all_.enumerations.back().items : &lost_items_;
            return true;
        }
        if (keyword == "kind") {
            add(all_.kinds, {where_, widen(line.word("kind of controls")), {}, {}}, line);
            kind_ = line.mistake().empty() ? &all_.kinds.back() : &lost_kind_;
            return true;
        }
        return keyword == "token" && read_event_heading(line);
    }

    bool read_event_heading(line_reader& line) {
        system_event event{line.number<std::uint16_t>("token"), widen(line.word("event name")), {}, {}};
        if (event.name != u"-") event.arguments = read_arguments(line);
        if (line.accept_word("message")) event.message = line.word("message");
        event.is_fired = line.accept_word("fired");
        event.is_never_raised = line.accept_word("never");
        return add(all_.events, std::move(event), line);
    }

    bool read_class(line_reader& line) {
        class_declaration read{where_, widen(line.word("class name")), {}, {}, false, false, {}, note_};
        read.id = line.optional_number<std::uint16_t>();
        if (line.accept("<")) read.ancestor = widen(line.word("ancestor"));
        read.is_autoinstantiated = line.accept_word("auto");
        read.is_open = line.accept_word("open");
        add(all_.classes, std::move(read), line);
        members_ = line.mistake().empty() ? &all_.classes.back().members : &lost_members_;
        return true;
    }

    bool read_fact(std::string_view keyword, line_reader& line) {
        if (items_ && keyword == "item") {
            auto value = line.number<std::int16_t>("value");
            return add(*items_, {value, widen(line.word("item name"))}, line);
        }
        if (kind_) return read_code(keyword, line);
        if (!members_) return false;
        if (keyword == "field") return add_member(read_field(line), line);
        if (keyword == "attribute") return add_member(read_attribute(line), line);
        if (keyword == "event") return add_member(read_event(line), line);
        if (keyword == "function") return add_member(read_function(line), line);
        if (keyword == "reserved")
            return add_member(reserved_slots{line.number<std::uint16_t>("number of slots")}, line);
        if (keyword == "use") return add_member(use_of_group{widen(line.word("group name"))}, line);
        if (keyword == "initial") return add_member(read_initial(line), line);
        if (keyword == "control") return add_member(read_control(line), line);
        if (keyword == "kind") return add_member(use_of_kind{widen(line.word("kind of controls"))}, line);
        if (keyword == "family")
            return add_member(use_of_family{std::string(line.word("family of controls"))}, line);
        if (keyword == "backing") return add_member(use_of_backing{std::string(line.word("backing"))}, line);
        if (keyword == "global")
            return add_member(global_variable{widen(line.word("variable name")), read_type(line)}, line);
        return false;
    }

    bool read_code(std::string_view keyword, line_reader& line) {
        const bool is_message = keyword == "message";
        std::string number(is_message ? line.word("message") : keyword);
        return add(is_message ? kind_->messages : kind_->codes,
                   {where_, std::move(number), widen(line.word("system event"))}, line);
    }

    declarations& all_;
    const std::string& file_;
    source_line where_;
    std::string note_;
    // Where the next facts belong; those below a heading with a mistake are read and lost.
    std::vector<member>* members_ = nullptr;
    std::vector<enumeration::item>* items_ = nullptr;
    control_kind* kind_ = nullptr;
    std::vector<member> lost_members_;
    std::vector<enumeration::item> lost_items_;
    control_kind lost_kind_;
};

}  // namespace

std::string source_line::with(const std::string& message) const {
    return file + ":" + std::to_string(number) + ": " + message;
}

void read(declarations& all, const std::string& file, std::string_view text) {
    file_reader reader(all, file);
    for (std::uint32_t number = 1; !text.empty(); ++number) {
        std::size_t end = std::min(text.find('\n'), text.size());
        reader.read_line(text.substr(0, end), number);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

void insert_groups(declarations& all) {
    for (class_declaration& each : all.classes) {
        std::vector<member> members;
        for (member& one : each.members) {
            auto* use = std::get_if<use_of_group>(&one.fact);
            if (!use) {
                members.push_back(std::move(one));
                continue;
            }
            auto group =
                std::find_if(all.groups.begin(), all.groups.end(),
                             [&](const member_group& candidate) { return candidate.name == use->group; });
            if (group == all.groups.end())
                all.mistakes.push_back(one.where.with("there is no such group"));
            else
                for (member each_of_group : group->members) {
                    each_of_group.group = group->name;
                    members.push_back(std::move(each_of_group));
                }
        }
        each.members = std::move(members);
    }
}

std::vector<signature> variants(const signature& shape) {
    std::vector<signature> all, open{{{}, shape.result}};
    for (const argument& each : shape.arguments) {
        if (each.call_may_end_before) all.insert(all.begin(), open.begin(), open.end());
        std::vector<signature> longer;
        for (const signature& start : open)
            for (const type_choice& type : each.types) {
                longer.push_back(start);
                longer.back().arguments.push_back({each.mode, {type}, each.name});
            }
        open = std::move(longer);
    }
    all.insert(all.begin(), open.begin(), open.end());
    return all;
}

}  // namespace classes
