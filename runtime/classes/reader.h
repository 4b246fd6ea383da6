// Declarations of classes, enumerations and system events as text, read into plain records. README.md tells
// their form; the id of a class and the number of a field may be missing where nothing depends on them.
//
// A line with a mistake is left out and reported; reading goes on, so that one look shows all mistakes.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "typedef.h"

namespace classes {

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
};

struct signature {
    std::vector<argument> arguments;
    type_choice result{u"void"};
};

struct field {
    std::optional<std::uint16_t> number;
    std::u16string name;
    type_choice type;
    std::optional<std::u16string> initial;
    bool is_hidden = false;  // only keeps a number free
    bool is_private = false;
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
    std::optional<signature> shape;  // not for those with a token
    std::optional<std::uint16_t> slot;
};

struct function {
    std::u16string name;
    std::string exported;  // empty: no native body
    signature shape;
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
    std::variant<field, attribute, event, function, reserved_slots, use_of_group, global_variable> fact;
};

struct class_declaration {
    source_line where;
    std::u16string name;
    std::optional<std::uint16_t> id;
    std::u16string ancestor;  // empty for none
    bool is_autoinstantiated = false;
    std::vector<member> members;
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
};

struct declarations {
    std::vector<class_declaration> classes;
    std::vector<member_group> groups;
    std::vector<enumeration> enumerations;
    std::vector<system_event> events;
    std::vector<std::string> mistakes;  // "file:line: what is wrong"
};

// Adds what the text declares.
void read(declarations& all, const std::string& file, std::string_view text);
// Once everything is read: puts the members of groups where classes use them.
void insert_groups(declarations& all);
// One line may stand for several functions: every choice of types, with every number of arguments that it
// allows, the longest first. Each argument of the results has one type and must be given.
std::vector<signature> variants(const signature& shape);

}  // namespace classes
