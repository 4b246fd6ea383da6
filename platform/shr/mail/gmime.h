// GMime and the GLib below it, loaded at first use.
#pragma once

#include <gmime/gmime.h>

#include <memory>
#include <string_view>

#include "win/latelibrary.h"

namespace shr::mail {

const win::late_library& gmime();
#define GMIME(function) KEPT_LATE_FUNCTION(shr::mail::gmime(), function)

// Whether the library is there. Must be called before any other function.
bool has_gmime();

struct unref {
    void operator()(void* object) const { GMIME(g_object_unref)(object); }
};
template <typename Type>
using object = std::unique_ptr<Type, unref>;
struct release {
    void operator()(void* memory) const { GMIME(g_free)(memory); }
};
using owned_text = std::unique_ptr<char, release>;

// Casts an object of GLib to a type that it descends from. Returns null when it doesn't.
template <typename To, typename From>
To* as(From* from, GType type) {
    auto* instance = reinterpret_cast<GTypeInstance*>(from);
    const bool is_it = from && GMIME(g_type_check_instance_is_a)(instance, type);
    return is_it ? reinterpret_cast<To*>(from) : nullptr;
}
#define AS_GMIME(Type, type, from) (shr::mail::as<Type>(from, GMIME(type##_get_type)()))
template <typename From>
GMimeObject* as_object(From* from) {
    return reinterpret_cast<GMimeObject*>(from);
}

object<GMimeMessage> parse(std::string_view bytes);
// Returns all that was written to a stream in memory.
std::string_view written(GMimeStream* memory);
// Returns the decoded contents.
std::string bytes_of(GMimePart* part);
// Returns the bytes with CR LF, as servers want it.
std::string bytes_of(GMimeObject* whole);

}  // namespace shr::mail
