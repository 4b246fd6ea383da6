/*
 * Reads the XML introspection text of a D-Bus object into a library_description of types, members
 * and parameters. read() pulls pieces from the reader and keeps the names of the open elements in
 * path_; begin() and end() use its depth to tell interfaces, members and arguments apart. type_,
 * member_ and arguments_ hold what is being built, and end() moves each finished part into its
 * parent. Annotations whose names start with org.orvant. refine what the plain attributes gave.
 * Damage in the structure ends the reading with no result, while unreadable numbers and ids in
 * annotations fall back to a default or the earlier value.
 */
#include <algorithm>
#include <charconv>

#include "com/array.h"
#include "com/description.h"
#include "com/ids.h"
#include "com/signature.h"
#include "shr/xmlreader.h"
#include "win/utf8.h"

namespace com {

namespace {

using shr::xml::piece;

template <class Number>
std::optional<Number> number_in(std::string_view text) {
    Number number;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The whole text must be a number that fits: "12x" is refused, and so is 70000 for a 16-bit
    // number.
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

// Takes the text before the first `end` off the front, and `end` with it.
std::string_view take_until(std::string_view& text, char end) {
    // Without `end` the whole text is the word and nothing remains; min() keeps the cut within the
    // text. "1.0 Shop" split at the dot gives "1" and leaves "0 Shop".
    const std::string_view word = text.substr(0, text.find(end));
    text.remove_prefix(std::min(word.size() + 1, text.size()));
    return word;
}

struct argument {
    parameter told;
    bool comes_back;
};

class introspection {
  public:
    explicit introspection(std::string_view text) : reader_(text, shr::xml::type_name::passed_over) {}

    std::optional<library_description> read() {
        for (;;) {
            const piece next = reader_.next();
            if (next == piece::end) return is_damaged_ ? std::nullopt : std::optional(std::move(library_));
            if (next == piece::mistake || is_damaged_) return std::nullopt;
            if (next == piece::element) {
                path_.push_back(reader_.name());
                begin();
            } else if (next == piece::element_end) {
                // Must run before the pop, since end() still looks for the closing element at the
                // back of path_.
                end();
                path_.pop_back();
            }
        }
    }

  private:
    // How deep elements lie: the object's own interfaces in the outermost node, members in interfaces.
    enum level { in_interface = 2, in_member, in_argument };
    // The path node, interface, method, arg has sizes 1 to 4. Interfaces of child nodes don't
    // count, because the second element of their path is a node.
    bool is_at(std::size_t level) const {
        return path_.size() == level && path_.size() > 1 && path_[1] == "interface";
    }
    bool is_member() const {
        return is_at(in_member) && (path_.back() == "method" || path_.back() == "property");
    }
    std::string attribute(const char* name) const { return reader_.attribute(name); }

    void begin();
    void begin_member();
    void begin_argument();
    void annotate(const std::string& name, const std::string& value);
    void annotate_type(const std::string& name, const std::string& value);
    void describe_class(std::string_view rest);
    void describe_library(std::string_view rest);
    void describe_help(std::string_view rest);
    void end();
    void end_method();

    shr::xml::reader reader_;
    std::vector<std::string> path_;
    library_description library_;
    type_description type_;
    std::optional<type_description> class_;  // the class whose objects have the interface
    std::optional<member> member_;
    std::vector<argument> arguments_;
    bool is_exact_ = false;  // write_introspection wrote the member: then a method may have no result
    bool is_damaged_ = false;
};

void introspection::begin() {
    if (path_.size() == 1) {
        // Plain assignment loses no earlier damage here, as read() stops before another begin()
        // once the flag is set.
        is_damaged_ = path_[0] != "node";
    } else if (is_at(in_interface)) {
        type_ = {};
        class_.reset();
        type_.name = win::from_utf8(attribute("name"));
        is_damaged_ = type_.name.empty();
    } else if (path_.back() == "annotation") {
        annotate(attribute("name"), attribute("value"));
    } else if (is_member()) {
        begin_member();
    } else if (is_at(in_argument) && path_.back() == "arg" && member_) {
        // member_ is empty inside a signal, so a signal's arguments are passed over.
        begin_argument();
    }
}

void introspection::begin_member() {
    member_.emplace();
    is_exact_ = false;
    arguments_.clear();
    member_->called = attribute("name");
    member_->name = win::from_utf8(member_->called);
    // Copies the type's name of this moment: an org.orvant.Name annotation that follows the member
    // renames the type alone.
    member_->interface = win::to_utf8(type_.name);
    // Members are numbered 1, 2, 3 in their order until an Id annotation says otherwise.
    member_->id = static_cast<DISPID>(type_.members.size()) + 1;
    is_damaged_ = member_->called.empty();
    if (path_.back() == "method") return;
    member_->signature = attribute("type");
    // The first type must take up the whole signature; an empty one, or one with something behind
    // its type, is damage.
    is_damaged_ |= member_->signature.empty() || type_length(member_->signature) != member_->signature.size();
    if (is_damaged_) return;
    member_->type = type_of(member_->signature);
    const std::string access = attribute("access");
    member_->kinds = 0;
    // Access other than "read" or "write", such as "readwrite" or none at all, gives both kinds.
    if (access != "write") member_->kinds |= INVOKE_PROPERTYGET;
    if (access != "read") member_->kinds |= INVOKE_PROPERTYPUT;
}

void introspection::begin_argument() {
    argument added{{win::from_utf8(attribute("name"))}, attribute("direction") == "out"};
    added.told.signature = attribute("type");
    is_damaged_ =
        added.told.signature.empty() || type_length(added.told.signature) != added.told.signature.size();
    if (is_damaged_) return;
    added.told.type = type_of(added.told.signature);
    arguments_.push_back(std::move(added));
}

void introspection::annotate(const std::string& name, const std::string& value) {
    // Comes before the test for org.orvant. names, which would drop it.
    if (member_ && name == "org.freedesktop.DBus.Method.NoReply") member_->is_answered = value != "true";
    if (value.empty() || !name.starts_with("org.orvant.") || path_.size() < 3 || path_[1] != "interface")
        return;
    if (path_.size() == in_member) return annotate_type(name, value);
    if (!member_) return;
    // The annotation is itself on the path: size 4 means inside a member, 5 inside an argument.
    // begin_argument() added the open argument when it began, so it is the last.
    const bool is_of_argument = path_.size() > in_argument && !arguments_.empty();
    if (name == "org.orvant.Type") {
        const auto type = number_in<VARTYPE>(value);
        VARTYPE& told = is_of_argument ? arguments_.back().told.type : member_->type;
        told = type.value_or(told);
    } else if (name == "org.orvant.Declared") {
        (is_of_argument ? arguments_.back().told.declared : member_->declared) = win::from_utf8(value);
    } else if (name == "org.orvant.Name") {
        member_->name = win::from_utf8(value);
    } else if (name == "org.orvant.Id") {
        member_->id = number_in<DISPID>(value).value_or(member_->id);
        is_exact_ = true;
    } else if (name == "org.orvant.Value") {
        member_->value = number_in<std::int32_t>(value);
    }
}

void introspection::annotate_type(const std::string& name, const std::string& value) {
    if (name == "org.orvant.Id") type_.id = id_of(win::from_utf8(value)).value_or(GUID_NULL);
    if (name == "org.orvant.Name") type_.name = win::from_utf8(value);
    if (name == "org.orvant.Kind" && value == "enum") type_.kind = TKIND_ENUM;
    if (name == "org.orvant.Class") describe_class(value);
    if (name == "org.orvant.Library") describe_library(value);
    if (name == "org.orvant.About") library_.description = win::from_utf8(value);
    if (name == "org.orvant.Help") describe_help(value);
}

// Reads `{...} Name`.
void introspection::describe_class(std::string_view rest) {
    class_.emplace();
    class_->id = id_of(win::from_utf8(take_until(rest, ' '))).value_or(GUID_NULL);
    class_->name = win::from_utf8(rest);
    class_->kind = TKIND_COCLASS;
}

// Reads `{...} 1.0 Name`.
void introspection::describe_library(std::string_view rest) {
    // Each call cuts `rest` further, so the order of these lines is that of the text; the name
    // comes last and may hold spaces.
    library_.id = id_of(win::from_utf8(take_until(rest, ' '))).value_or(GUID_NULL);
    library_.major = number_in<std::uint16_t>(take_until(rest, '.')).value_or(0);
    library_.minor = number_in<std::uint16_t>(take_until(rest, ' ')).value_or(0);
    library_.name = win::from_utf8(rest);
}

// Reads a page and a file, such as `12 shop.chm`.
void introspection::describe_help(std::string_view rest) {
    library_.help_context = number_in<std::uint32_t>(take_until(rest, ' ')).value_or(0);
    library_.help_file = win::from_utf8(rest);
}

void introspection::end() {
    if (is_at(in_interface)) {
        library_.types.push_back(std::make_shared<const type_description>(std::move(type_)));
        if (!class_) return;
        // The interface was added just before, so back() is that same shared description, and the
        // class follows it.
        class_->interfaces.push_back({library_.types.back(), IMPLTYPEFLAG_FDEFAULT});
        library_.types.push_back(std::make_shared<const type_description>(std::move(*class_)));
    } else if (is_member() && member_) {
        if (path_.back() == "method") end_method();
        type_.members.push_back(std::move(*member_));
        member_.reset();
    }
}

// An output with the name and type of an input is that argument again. The first other output is the result;
// without one the first output of all is the result, too.
void introspection::end_method() {
    // Inputs a and b with outputs b, r and c give the parameters a, b, c, of which b goes both
    // ways and c only comes back. r is the result, and answers, with one entry for each output in
    // order, is 1, -1, 2.
    member& method = *member_;
    for (const argument& each : arguments_)
        if (!each.comes_back) method.parameters.push_back(each.told);
    const std::size_t sent = method.parameters.size();
    const argument* result = nullptr;
    const argument* first = nullptr;
    for (const argument& each : arguments_) {
        if (!each.comes_back) continue;
        if (!first) first = &each;
        // Found anew for each output, because push_back below may move the parameters. Only inputs
        // are searched, not outputs added meanwhile.
        const auto end_of_sent = method.parameters.begin() + static_cast<std::ptrdiff_t>(sent);
        const auto same = std::find_if(method.parameters.begin(), end_of_sent, [&](const parameter& one) {
            return !(one.flags & PARAMFLAG_FOUT) && !one.name.empty() && one.name == each.told.name &&
                   one.signature == each.told.signature;
        });
        if (same != end_of_sent) {
            same->flags |= PARAMFLAG_FOUT;
            same->declared = each.told.declared;
            method.answers.push_back(static_cast<int>(same - method.parameters.begin()));
        } else if (!result) {
            result = &each;
            method.answers.push_back(-1);
        } else {
            method.answers.push_back(static_cast<int>(method.parameters.size()));
            method.parameters.push_back(each.told);
            method.parameters.back().flags = PARAMFLAG_FOUT;
        }
    }
    // With input a and output a alone, a also becomes the result, unless an Id annotation marked
    // the member as exact; then the method has none.
    if (!result && !is_exact_) result = first;
    if (!result) return;
    method.type = result->told.type;
    method.signature = result->told.signature;
    method.declared = result->told.declared;
}

}  // namespace

std::optional<library_description> read_introspection(std::string_view text) {
    return introspection(text).read();
}

}  // namespace com
