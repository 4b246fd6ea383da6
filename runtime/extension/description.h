// The classes and global functions of an extension library, as it describes them: one statement on a line.
//
//     forward
//     class c_total from nonvisualobject
//     end forward
//     class c_total from nonvisualobject
//     function decimal of_add(ref long values[], readonly string name)
//     subroutine of_clear()
//     event long changed(long row)
//     event pressed ovm_lbuttondown
//     end class
//     globalfunctions
//     function string describe(any value)
//     end globalfunctions
//
// Arrays are "[]", or have bounds as in "[10]" and "[2 to 5, 3]". An event with the name of a system event
// has the arguments of that. Case counts nowhere, and all names are in lower case here. A carriage return is
// no line end.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace extension {

// The values are those of pass_mode.
enum class passing : std::uint8_t { by_value = 0, by_reference = 1, read_only = 3 };

struct described_bounds {
    std::int32_t lower, upper;
};

struct described_argument {
    std::u16string name;
    std::u16string type;
    passing mode;
    std::optional<std::vector<described_bounds>> bounds;  // of an array; empty for an unbounded one
};

struct described_method {
    std::u16string name;
    std::u16string type;  // of the result
    bool is_event;
    std::uint16_t system_event;  // no_index for none
    std::vector<described_argument> arguments;
    std::u16string signature;  // the line behind its first word, as it is written
};

struct described_class {
    std::u16string name;
    std::u16string ancestor;
    bool is_forward;  // the class has no methods yet, and mostly comes again with them
    std::vector<described_method> methods;

    bool is_visual() const { return ancestor == u"userobject"; }
};

struct description {
    std::vector<described_class> classes;
    std::vector<described_method> functions;
    std::u16string problem;  // the error that has ended the reading, or empty
};

// With signatures alone, whatever follows the name of a method is left to the compiler: methods have neither
// arguments nor system events, and the same method may come twice.
enum class reading { whole, signatures };

description read_description(std::u16string_view text, reading depth);

}  // namespace extension
