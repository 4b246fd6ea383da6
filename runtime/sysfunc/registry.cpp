// The registry for scripts. A key's path begins with the name of a root, or with a beginning of that name.
// All functions answer 1, null for a null argument, or -1 and leave their variable as it was.
#include "sysfunc/registry.h"

#include "objmgr/arrays.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "sysfunc/arguments.h"

using namespace sysfunc;
using win::registry_value;

namespace {

// A path that begins with a part of several names means the first one.
constexpr std::pair<std::u16string_view, HKEY> roots[] = {{u"HKEY_CLASSES_ROOT", HKEY_CLASSES_ROOT},
                                                          {u"HKEY_LOCAL_MACHINE", HKEY_LOCAL_MACHINE},
                                                          {u"HKEY_USERS", HKEY_USERS},
                                                          {u"HKEY_CURRENT_USER", HKEY_CURRENT_USER},
                                                          {u"HKEY_PERFORMANCE_DATA", HKEY_PERFORMANCE_DATA},
                                                          {u"HKEY_CURRENT_CONFIG", HKEY_CURRENT_CONFIG},
                                                          {u"HKEY_DYN_DATA", HKEY_DYN_DATA}};

// Calls `call` with the root and the rest of the path. Returns an empty result when there is no such root.
template <typename Result>
Result from_root(std::u16string_view path, Result (*call)(HKEY, std::u16string_view)) {
    // Without a backslash, find gives npos and the whole path is taken as the root's name.
    const std::u16string_view first = path.substr(0, path.find(u'\\'));
    // Each name is shortened to the length of the first part: "HKEY_C" meets HKEY_CLASSES_ROOT
    // before the other names with that beginning, so the order of `roots` matters.
    // "HKEY_LOCAL_MACHINE\Software" has a first part of 18 units, and the rest starts at 19. The
    // std::min keeps substr from throwing when nothing follows the root.
    for (const auto& [name, root] : roots)
        if (shr::same_name(first, name.substr(0, first.size())))
            return call(root, path.substr(std::min(first.size() + 1, path.size())));
    return {};
}

// Returns the script's type for a registry value, or for the items of a list. Nothing for other types.
std::optional<std::uint16_t> language_type(registry_type type) {
    // REG_MULTI_SZ gives the type of its items; that it also needs an array is left to suits.
    switch (type) {
        case REG_SZ:
        case REG_EXPAND_SZ:
        case REG_LINK:
        case REG_MULTI_SZ: return type_string;
        case REG_BINARY: return type_blob;
        case REG_DWORD:
        case REG_DWORD_BIG_ENDIAN: return type_ulong;
        case REG_QWORD: return type_longlong;
    }
    return std::nullopt;
}

// Whether the value suits the type number, which the compiler doesn't check. Numbers are converted.
bool suits(registry_type type, std::uint16_t given, bool is_array) {
    // An empty optional equals neither type, so a registry type without a script type suits
    // nothing.
    const auto is_whole = [](std::optional<std::uint16_t> each) {
        return each == type_ulong || each == type_longlong;
    };
    const std::optional<std::uint16_t> wanted = language_type(type);
    // An array is required for REG_MULTI_SZ and refused for the others. Whole numbers may differ
    // in width: REG_DWORD suits a longlong, and REG_QWORD a ulong, whose range store_number checks
    // later. REG_SZ doesn't suit a ulong.
    return is_array == (type == REG_MULTI_SZ) && (wanted == given || (is_whole(wanted) && is_whole(given)));
}

bool store_number(COB_THIS* session, std::optional<std::uint64_t> number, variable target) {
    // For a ulong 4294967295 is stored, while 4294967296 is refused before the variable is
    // touched.
    if (!number || (target.type() == type_ulong && *number > UINT32_MAX)) return false;
    // After suits only ulong and longlong can arrive here. A longlong takes the 64 bits as they
    // are, so a number with all of them set arrives as -1.
    if (target.type() == type_ulong)
        ot_assign_ref_ulong(session, target.packet(), static_cast<std::uint32_t>(*number), 0);
    else
        ot_assign_ref_longlong(session, target.packet(), static_cast<std::int64_t>(*number), 0);
    return true;
}

bool store(COB_THIS* session, const registry_value& value, variable target) {
    // Checked before anything is assigned, so that a mismatch leaves the script's variable as it
    // was.
    if (!suits(value.type, target.type(), target.look().is_array())) return false;
    // The list has to be tested first: its target is an array of strings, whose type would also
    // meet the next condition.
    if (value.type == REG_MULTI_SZ)
        target.set_texts(value.texts());
    else if (target.type() == type_string)
        target.set_text(value.text());
    else if (target.type() == type_blob)
        target.set_blob(value.bytes);
    else
        return store_number(session, value.number(), target);
    return true;
}

// Items that are null count as empty.
registry_value list_of(COB_THIS* session, ob_array* array) {
    // The views start out empty, so an item that is skipped below still keeps its place in the
    // list.
    std::vector<std::u16string_view> texts(array->size());
    for (std::uint32_t i = 0; i < texts.size(); ++i)
        if (const value_record* item = array_item(array, i); !item->is_null())
            if (auto* text = static_cast<const char16_t*>(ot_get_valptr(session, item))) texts[i] = text;
    return registry_value::of_texts(texts);
}

// The counterpart of store. An empty result makes set_registry_value fail, and the script gets -1.
std::optional<registry_value> value_of(COB_THIS* session, registry_type type, const value_record& given) {
    if (!suits(type, given.type, given.is_array())) return std::nullopt;
    if (given.is_array()) return list_of(session, given.pointer<ob_array>());
    // Only ulong and longlong are left here, as suits has refused the other types. The registry
    // type goes along because it decides how the number is written.
    if (given.type != type_string && given.type != type_blob)
        return registry_value::of_number(static_cast<std::uint64_t>(ot_get_longlong_value(session, &given)),
                                         type);
    const void* cell = ot_get_valptr(session, &given);
    // A string without a pointer is written as empty text. The type is passed on to keep, for
    // instance, REG_EXPAND_SZ apart from REG_SZ.
    if (given.type == type_string)
        return registry_value::of_text(cell ? static_cast<const char16_t*>(cell) : u"", type);
    auto* blob = static_cast<const ob_blob*>(cell);
    // Unlike an empty string, an empty blob isn't written, and the call answers -1.
    if (!blob || !blob->length) return std::nullopt;
    return registry_value{type, {blob->data, blob->data + blob->length}};
}

// The common part of RegistryKeys and RegistryValues, which differ only in `list`. The callers
// check for a refusal first.
std::uint32_t give_names(COB_THIS* session, std::uint32_t count,
                         std::optional<std::vector<std::u16string>> (*list)(HKEY)) {
    arguments given(session, count);
    const std::u16string_view path = given.text();
    const variable target = given.reference();
    if (given.has_null()) return give_null(session, type_int);
    const std::optional<HKEY> key = from_root(path, RegOpenKeyExW);
    const std::optional<std::vector<std::u16string>> names = key ? list(*key) : std::nullopt;
    // An empty list is still a list: it is assigned and counts as success. Without a root, key or
    // list the variable isn't touched.
    if (names) target.set_texts(*names);
    return give_success(session, names.has_value());
}

}  // namespace

// Empty when the root, the key or the value can't be had; the caller can't tell which.
std::optional<registry_value> sysfunc::get_registry_value(std::u16string_view path,
                                                          std::u16string_view name) {
    const std::optional<HKEY> key = from_root(path, RegOpenKeyExW);
    return key ? RegQueryValueExW(*key, name) : std::nullopt;
}

bool sysfunc::set_registry_value(std::u16string_view path, std::u16string_view name,
                                 const std::optional<registry_value>& value) {
    // Unlike the reading functions, this one makes the key when it doesn't exist yet.
    const std::optional<HKEY> key = from_root(path, RegCreateKeyExW);
    return key && value && RegSetValueExW(*key, name, *value);
}

OV_EXPORT std::uint32_t fnRegistryGet(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"RegistryGet")) return 0;
    arguments given(session, count);
    const std::u16string_view path = given.text(), name = given.text();
    const variable target = given.reference();
    if (given.has_null()) return give_null(session, type_int);
    const std::optional<registry_value> value = get_registry_value(path, name);
    // Only these two types are read here, although store could take others. A number, a blob or a
    // list needs RegistryGet2, where the script names the type.
    return give_success(session, value && (value->type == REG_SZ || value->type == REG_EXPAND_SZ) &&
                                     store(session, *value, target));
}

OV_EXPORT std::uint32_t fnRegistryGet2(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"RegistryGet2")) return 0;
    arguments given(session, count);
    const std::u16string_view path = given.text(), name = given.text();
    // The number isn't checked here. One that matches no registry type fails at the comparison
    // with the stored type.
    const auto type = static_cast<registry_type>(given.enumerated());
    const variable target = given.reference();
    if (given.has_null()) return give_null(session, type_int);
    const std::optional<registry_value> value = get_registry_value(path, name);
    // The type must be exactly the stored one: asking for REG_SZ when the value is REG_EXPAND_SZ
    // answers -1, though both are text.
    return give_success(session, value && value->type == type && store(session, *value, target));
}

OV_EXPORT std::uint32_t fnRegistrySet(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"RegistrySet")) return 0;
    arguments given(session, count);
    const std::u16string_view path = given.text(), name = given.text(), text = given.text();
    if (given.has_null()) return give_null(session, type_int);
    return give_success(session, set_registry_value(path, name, registry_value::of_text(text)));
}

OV_EXPORT std::uint32_t fnRegistrySet2(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"RegistrySet")) return 0;
    arguments given(session, count);
    const std::u16string_view path = given.text(), name = given.text();
    const auto type = static_cast<registry_type>(given.enumerated());
    // Taken as a raw record, because it may be a string, a number, a blob or an array, and
    // value_of checks it against `type`.
    value_record* last = given.value();
    if (given.has_null()) return give_null(session, type_int);
    const bool is_list = last->is_packet();
    // A packet stands for a variable, so the value is looked up inside it; another argument is
    // used directly.
    const value_record value = is_list ? variable(session, last).look() : *last;
    // The value inside a packet is tested for null only here. The test of `bits` has to precede
    // the use of the array pointer. Arrays of more than one dimension answer null, not -1.
    if (value.is_null() || (value.is_array() && (!value.bits || value.pointer<ob_array>()->dimensions > 1)))
        return give_null(session, type_int);
    return give_success(session, set_registry_value(path, name, value_of(session, type, value)));
}

// Deletes a value, or without its name the key itself.
OV_EXPORT std::uint32_t fnRegistryDelete(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"RegistryDelete")) return 0;
    arguments given(session, count);
    const std::u16string_view path = given.text(), name = given.text();
    if (given.has_null()) return give_null(session, type_int);
    // The root and the rest of the path go straight to RegDeleteKeyW, without opening the key.
    // Since an empty name means the key, a key's unnamed value can't be deleted alone.
    if (name.empty()) return give_success(session, from_root(path, RegDeleteKeyW));
    // Opens and doesn't create, so deleting from a missing key answers -1 and leaves no new key.
    const std::optional<HKEY> key = from_root(path, RegOpenKeyExW);
    return give_success(session, key && RegDeleteValueW(*key, name));
}

// Lists the names of the subkeys directly under the key.
OV_EXPORT std::uint32_t fnRegistryKeys(COB_THIS* session, std::uint32_t count) {
    return is_refused(session, u"RegistryKeys") ? 0 : give_names(session, count, RegEnumKeyExW);
}

// Lists the names of the key's values, not what they hold.
OV_EXPORT std::uint32_t fnRegistryValues(COB_THIS* session, std::uint32_t count) {
    return is_refused(session, u"RegistryValues") ? 0 : give_names(session, count, RegEnumValueW);
}
