// Declarations of classes, enumerations and system events as text, read into plain records. README.md tells
// their form; the id of a class and the number of a field may be missing where nothing depends on them.
//
// A line with a mistake is left out and reported; reading goes on, so that one look shows all mistakes.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "objmgr/typedef.h"

namespace classes {

// Names of declarations have no other letters than those of ASCII.
inline std::string narrow(std::u16string_view text) { return {text.begin(), text.end()}; }

struct source_line {
    std::string file;
    std::uint32_t number;

    std::string with(const std::string& message) const;
};

struct type_choice {
    std::u16string name;
    bool is_array = false;
};

struct argument {
    pass_mode mode = pass_value;
    std::vector<type_choice> types;
    std::u16string name;
    bool call_may_end_before = false;
    std::string source = "given";  // of a system event: where its value comes from
};

struct signature {
    std::vector<argument> arguments;
    type_choice result{u"void"};
};

inline constexpr std::array<std::string_view, 3> style_words{"style", "extended", "flags"};

// Bits of a style as they stand in the text: numbers, and names of the window layer joined by '|'.
struct style_rule {
    std::string word;               // style, extended or flags
    std::vector<std::string> bits;  // for the values 0, 1 and so on
    bool is_of_truth = false;       // 1 stands for all values but 0
};

struct field {
    std::optional<std::uint16_t> number;
    std::u16string name;
    type_choice type;
    std::optional<std::u16string> initial;
    bool is_hidden = false;  // only keeps a number free
    bool is_private = false;
    std::vector<style_rule> styles;
};

// Another initial value for an inherited field.
struct initial_value {
    std::u16string field;
    std::u16string value;
    type_choice type = {};  // known once the classes are numbered
};

// The control that the window layer makes for objects of the class.
struct control {
    std::string name;                                  // empty for none
    std::array<std::string, 3> styles{"0", "0", "0"};  // in the order of style_words
};

struct use_of_kind {
    std::u16string kind;
};

// Native functions behind a class (runtime/subsystems.cpp).
struct use_of_family {
    std::string name;
};
struct use_of_backing {
    std::string name;
};

struct attribute {
    std::u16string name;
    type_choice type;
    std::string get, set, low, count, item;
};

struct event {
    std::u16string name;
    std::u16string token;  // the system event's name, or empty
    std::string exported;
    std::optional<signature> shape;  // missing for an event with the arguments of its token
    std::optional<std::uint16_t> slot;
};

struct function {
    std::u16string name;
    std::string exported;  // empty: no native body
    signature shape;
    bool only_computes = false;
};

struct reserved_slots {
    std::uint16_t count;
};

struct use_of_group {
    std::u16string group;
};

struct global_variable {
    std::u16string name;
    type_choice type;
};

struct member {
    source_line where;
    std::variant<field, attribute, event, function, reserved_slots, use_of_group, global_variable,
                 initial_value, control, use_of_kind, use_of_family, use_of_backing>
        fact;
    std::string note = {};      // for docs/controls.md
    std::u16string group = {};  // the group that the member comes from
};

struct class_declaration {
    source_line where;
    std::u16string name;
    std::optional<std::uint16_t> id;
    std::u16string ancestor;  // empty for none
    bool is_autoinstantiated = false;
    bool is_open = false;
    std::vector<member> members;
    std::string note = {};
};

struct member_group {
    std::u16string name;
    std::vector<member> members;
};

struct enumeration {
    struct item {
        std::int16_t value;
        std::u16string name;
    };
    source_line where;
    std::u16string name;
    std::optional<std::uint16_t> id;
    std::vector<item> items;
};

struct system_event {
    std::uint16_t token;
    std::u16string name;
    std::vector<argument> arguments;
    std::string message;    // the window message that the event stands for, or empty
    bool is_fired = false;  // the runtime raises the event itself, not only for a message or a control's code
    bool is_never_raised = false;  // nothing in this system raises the event
};

// Controls that send their parent the same notifications.
struct control_kind {
    struct row {
        source_line where;
        std::string number;
        std::u16string event;
    };
    source_line where;
    std::u16string name;
    std::vector<row> codes, messages;
};

struct declarations {
    std::vector<class_declaration> classes;
    std::vector<member_group> groups;
    std::vector<enumeration> enumerations;
    std::vector<system_event> events;
    std::vector<control_kind> kinds;
    std::vector<std::string> mistakes;  // "file:line: what is wrong"
};

// Adds what the text declares.
void read(declarations& all, const std::string& file, std::string_view text);
// Copies the members of groups to the classes that use them, once everything is read.
void insert_groups(declarations& all);
// One line may stand for several functions: every choice of types, with every number of arguments that it
// allows, the longest first. Each argument of the results has one type and must be given.
std::vector<signature> variants(const signature& shape);

}  // namespace classes
