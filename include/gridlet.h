// What the runtime and the Gridlet engine know of each other.
//
// The engine knows a session as a host, which runs scripts, finds functions for expressions and reads the
// entries of libraries. Any script may run in a call of the host: it may destroy the Gridlet.
#pragma once

#include <string>

#include "shr/database.h"

namespace gridlet {

using value = shr::db::value;  // wherever values travel
using type = shr::db::type;
using number = std::uint32_t;  // of a Gridlet, below 2^31; 0 for none

// As the enumerations of scripts count them.
enum class buffer : std::uint8_t { main, filtered, deleted };
enum class status : std::uint8_t { unchanged, changed, new_, new_changed };

// What operations answer in place of a count.
namespace answer {
inline constexpr std::int32_t done = 1, failed = -1, not_there = -2, refused = -3, damaged = -5, null = -6;
}

enum class event : std::uint16_t {  // the numbers of the system events
    dberror = 183, retrieveend = 211, retrieverow, retrievestart, sql = 220, updateend = 224, updatestart
};

struct function {  // the host's own descends from it
    type result;
};

struct host {
    // Runs the script of an event; 0 without one.
    virtual std::int32_t notify(number gridlet, event happened, std::span<const value> arguments) = 0;
    // Null when there is none that takes these arguments. One that only computes sees nothing else.
    virtual const function* find_function(std::u16string_view name, std::span<const type> arguments,
                                          bool only_computing) = 0;
    virtual bool call(const function& called, std::span<const value> arguments, value& result) = 0;
    virtual bool read_entry(std::u16string_view name, std::u16string& definition) = 0;

  protected:
    ~host() = default;
};

}  // namespace gridlet
