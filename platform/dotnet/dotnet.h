// Classes written for .NET, with Mono or with the .NET that the user has installed.
//
// A runtime starts when the first assembly is loaded with it, and stays until the process ends. All calls may
// come from any thread. An exception inside .NET becomes a status and a text, and so does a crash; after a
// crash all further calls to that runtime fail.
//
// .NET never calls back: no script runs inside a .NET call.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace dotnet {

// The numbers are those that scripts know.
enum status : std::int32_t {
    done = 1,
    failed = -1,
    no_file = -2,
    no_runtime = -3,
    no_object = -5,
    no_class = -6,
    wrong_argument = -7,
    wrong_count = -8,
    no_method = -9,
    method_threw = -10,
    no_property = -11,
    wrong_value = -13,
    divided_by_zero = -14,
    null_reference = -15,
    out_of_bounds = -16,
    property_threw = -18,
    no_memory = -47,
};

// What a cell holds; the numbers are Quillon's. In `bits` is:
enum class kind : std::uint16_t {
    none = 0,   // nothing: what a method without a result answers
    int16 = 1,  // the number, widened to 64 bits; so for all whole numbers
    int32 = 2,
    real = 3,     // the bits of a float
    real64 = 4,   // the bits of a double
    decimal = 5,  // the low 64 bits of 96; see decimal_scale_shift
    text = 6,     // the address of `length` UTF-16 units
    boolean = 7,  // 0 or 1
    uint16 = 9,
    uint32 = 10,
    blob = 11,      // the address of `length` bytes
    date = 12,      // a moment in units of 100 ns since the beginning of the year 1
    time = 13,      // units of 100 ns since midnight
    datetime = 14,  // as a date
    character = 18,
    address = 19,
    int64 = 20,
    byte = 21,
    object = 0x4000,  // a reference
};

// A reference to an object of .NET, which its receiver releases.
using reference = std::int64_t;

enum flag : std::uint16_t {
    null = 1,          // `bits` and `length` are 0, `type` is that of the missing value
    by_reference = 2,  // an argument that a `ref` parameter may change; the flag is cleared when it has
    array = 4,         // `bits` is the address of an `items`, `type` that of the items
};

// A value on its way to or from .NET. Texts, blobs and arrays from .NET stay until this thread's next call.
struct cell {
    std::int64_t bits = 0;
    kind type = kind::none;
    std::uint16_t flags = 0;
    std::uint32_t length = 0;
};
static_assert(sizeof(cell) == 16);

// The high 32 bits of a decimal are in `length`; `flags` has the places behind the point, 0 to 28, and the
// sign.
inline constexpr unsigned decimal_scale_shift = 8;
inline constexpr std::uint16_t decimal_negative = 0x8000;

// Item (i, j) of an array with two dimensions is cells[i + j * first], as Quillon keeps them. Items of
// an array of objects have each their own type.
struct items {
    const cell* cells;
    std::int32_t first;   // items of the first dimension
    std::int32_t second;  // of the second; -1 when there is only one
};
static_assert(sizeof(items) == 16);

enum class member : std::int32_t {
    method,
    get_property,  // a field, too
    set_property,  // the argument is the value
    get_item,      // of an array or a list that the property holds; the arguments are one or two indexes
    set_item,      // the indexes, then the value
    any,           // does nothing, and fails when there is no member of the name
};

// One place in a program that uses a member. It remembers what the name meant there, so that the next call
// with such an object and such arguments is quick. Names are looked up as written, then without regard to
// case.
struct place {
    member kind;
    std::u16string name;
    std::int32_t bound = 0;  // kept by call(); threads may share it
};

struct answer {
    std::int32_t status = done;
    cell result;
    std::u16string error;  // the exception's type and message, or what is wrong
};

struct bridge_functions;
struct loaded;

class runtime {
  public:
    explicit runtime(const bridge_functions& bridge) : bridge_(bridge) {}

    // Makes an object of the class. The arguments are those of a constructor.
    answer make(reference assembly, std::u16string_view class_name, std::span<const cell> arguments);
    // Uses a member. An argument by reference gets the new value of a `ref` parameter, in its type: a `ref
    // int` gives an int32. Other parameters take such arguments, too. Numbers are converted if nothing is
    // lost.
    answer call(reference object, place& where, std::span<cell> arguments);
    void release(reference held);

  private:
    friend loaded load_in(runtime& home, std::u16string_view path);

    template <class Call>
    answer guarded(const Call& call);

    const bridge_functions& bridge_;
    std::atomic<bool> crashed_ = false;
};

struct loaded {
    std::int32_t status = done;
    runtime* home = nullptr;  // stays until the process ends
    reference assembly = 0;
    std::u16string error;
};

loaded load_with_mono(std::u16string_view path);
// The configuration is a `*.runtimeconfig.json`, which says which .NET is wanted. When it is empty, the one
// beside the assembly counts, and without that any .NET from version 6 will do.
loaded load_with_net(std::u16string_view path, std::u16string_view configuration = {});
// The version of the running .NET, else of the newest one installed; empty when there is none.
std::u16string net_version();

}  // namespace dotnet
