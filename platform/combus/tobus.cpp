/*
 * Turns a COM value into a tree of bus values and writes such a tree into a message. to_bus starts
 * convert at depth 0; convert picks a branch by the wanted signature and is called again for
 * items, members and entries. Where the signature leaves the type open, to_any takes one from the
 * value itself. A failed conversion may leave the result half filled, so it counts only after
 * success. Objects without a path stay in the tree as references, and server::give_paths must
 * replace them before append runs.
 */
#include "combus/value.h"

#include <algorithm>
#include <cstring>

#include "com/array.h"
#include "com/dates.h"
#include "com/declaredtype.h"
#include "com/description.h"
#include "com/signature.h"
#include "combus/dictionary.h"
#include "combus/proxy.h"
#include "combus/types.h"
#include "win/utf8.h"

namespace combus {

namespace {

using com::variant;

// The bus allows no signature longer than this many bytes.
constexpr std::size_t longest_type = 255;

// How deep a value is nested, and its declared type, which may be that of the value around it.
struct nesting {
    int depth;
    std::u16string_view declared;
    // The declared type is handed down, so the items of an array are read by the declaration of
    // the array unless they have their own.
    nesting inner() const { return {depth + 1, declared}; }
};

bool is_nothing(const VARIANT& given) { return given.vt == VT_EMPTY || given.vt == VT_NULL; }
bool is_object(const VARIANT& given) { return given.vt == VT_DISPATCH || given.vt == VT_UNKNOWN; }

com::reference<dictionary> dictionary_in(const VARIANT& given) {
    return is_object(given) ? com::reference(given.punkVal).as<dictionary>() : com::reference<dictionary>();
}

// Whether the object describes members: without them other programs could call nothing.
bool has_members(IUnknown& object) {
    return com::reference(&object).as<com::members>() || com::describe(object);
}

// ---- numbers

HRESULT to_number(const number& wanted, const VARIANT& given, std::uint64_t& bits) {
    variant number;
    if (const HRESULT changed = com::change_exactly(given, wanted.type, number); FAILED(changed))
        return changed;
    // Only wanted.size bytes are copied below, so the others must be zero already.
    bits = 0;
    // VARIANT_TRUE is -1, but the bus knows only 0 and 1 as booleans.
    if (wanted.type == VT_BOOL)
        bits = number.boolVal != VARIANT_FALSE;
    else
        std::memcpy(&bits, &number.llVal, wanted.size);
    return S_OK;
}

// ---- texts

bool is_allowed(char type, const std::string& text) {
    // append passes texts as C strings, which would end at the first null character.
    if (text.find('\0') != text.npos) return false;
    if (type == 'o') return sd_bus_object_path_is_valid(text.c_str()) > 0;
    if (type != 'g') return true;
    // Takes one complete type after another off the front. "a{sv}i" loses "a{sv}", then "i", and
    // nothing is left; of a broken signature a rest stays, and it is refused. An empty signature
    // is allowed.
    std::string_view rest = text;
    while (const std::size_t length = com::type_length(rest)) rest.remove_prefix(length);
    return rest.empty() && text.size() <= longest_type;
}

HRESULT text_of_moment(DATE given, std::u16string_view declared, std::string& text) {
    const auto written = com::text_of_moment(given, declared);
    if (!written) return E_INVALIDARG;
    text = win::to_utf8(*written);
    // Puts a T between day and time, as ISO 8601 writes them.
    std::ranges::replace(text, ' ', 'T');
    return S_OK;
}

HRESULT to_text(char type, const VARIANT& given, std::u16string_view declared, std::string& text) {
    // An object path can't be empty, so "/" stands for no object. An empty text is valid for the
    // other types.
    if (is_nothing(given) || (is_object(given) && !given.punkVal)) {
        text = type == 'o' ? "/" : "";
        return S_OK;
    }
    // Dates must be caught before VariantChangeType, which would write them in the format of the
    // user's locale.
    if (given.vt == VT_DATE)
        return type == 's' ? text_of_moment(given.date, declared, text) : DISP_E_TYPEMISMATCH;
    variant converted;
    // VARIANT_ALPHABOOL gives words for booleans, where the plain conversion would give "-1" and
    // "0".
    const HRESULT result = VariantChangeType(&converted, &given, VARIANT_ALPHABOOL, VT_BSTR);
    if (FAILED(result)) return result;
    text = text_for_bus(com::view(converted.bstrVal));
    return is_allowed(type, text) ? S_OK : DISP_E_TYPEMISMATCH;
}

// ---- what a value is by itself, for places that take any

// Empty for types that are no values. Numbers of 16 bits, and signed ones of 8, get 32, since some services
// silently ignore shorter ones.
std::string own_type_of(VARTYPE type) {
    switch (type) {
        case VT_EMPTY:
        case VT_NULL:
        case VT_ERROR: return "";
        case VT_I1:
        case VT_I2: return "i";
        case VT_UI2: return "u";
        default: return com::signature_of(type);
    }
}

std::string own_type(const VARIANT& given) {
    if (!(given.vt & VT_ARRAY)) {
        const auto held = dictionary_in(given);
        return held ? held->type() : own_type_of(given.vt);
    }
    // An array that was never allocated has no item type to tell, so it counts as no value.
    if (!given.parray) return "";
    const std::string item = own_type_of(com::item_type(*given.parray));
    // Each dimension becomes one level of arrays: 16-bit signed numbers in two dimensions give
    // "aai".
    return item.empty() ? item : std::string(given.parray->cDims, 'a') + item;
}

HRESULT to_any(const VARIANT& given, nesting at, value& result);
HRESULT convert(const VARIANT& given, std::string_view type, nesting at, value& result);

// ---- arrays

// The part of an array that is left when the indices of its first dimensions are fixed.
struct part {
    // Not owned: the array must outlive each part of it.
    SAFEARRAY& array;
    std::uint32_t dimension;  // the first that is left, from 0
    std::size_t first, step;  // counted in items, as they lie in memory

    // A SAFEARRAY keeps its bounds in reverse, with those of the last dimension first.
    std::uint32_t count() const { return array.rgsabound[array.cDims - 1 - dimension].cElements; }
    // The first dimension varies fastest in memory, so a step in the next one skips all items of
    // this one. In an array of 2 by 3, inner(1) of the whole starts at item 1 with step 2, and its
    // item(2) is item 1 + 2 * 2 = 5, the last.
    part inner(std::uint32_t place) const {
        return {array, dimension + 1, first + place * step, step * count()};
    }
    bool is_last() const { return dimension + 1u == array.cDims; }
    // The result still belongs to the array.
    VARIANT item(std::uint32_t place) const { return com::item_at(array, first + place * step); }
};

HRESULT numbers_to_bus(const part& given, const number& wanted, std::string& bytes) {
    const std::uint32_t count = given.count();
    // Items of the wanted type that lie side by side are copied as one block. With a wider step,
    // or another type, they must be gathered one by one.
    if (com::item_type(given.array) == wanted.type && given.step == 1) {
        bytes.assign(static_cast<const char*>(given.array.pvData) + given.first * wanted.size,
                     count * wanted.size);
        return S_OK;
    }
    bytes.resize(count * wanted.size);
    for (std::uint32_t i = 0; i < count; ++i) {
        std::uint64_t bits;
        const HRESULT result = to_number(wanted, given.item(i), bits);
        if (FAILED(result)) return result;
        std::memcpy(bytes.data() + i * wanted.size, &bits, wanted.size);
    }
    return S_OK;
}

HRESULT array_to_bus(const part& given, std::string_view type, nesting at, value& result) {
    result.type = type;
    // Reached with another letter when the array has more dimensions than the type has levels,
    // such as two dimensions for "ai".
    if (type[0] != 'a') return DISP_E_TYPEMISMATCH;
    const std::string_view items = type.substr(1);
    // The numbers are kept as raw bytes in one string instead of one value each; append recognizes
    // this form by a string whose type begins with 'a'.
    if (given.is_last() && is_in_one_piece(items))
        return numbers_to_bus(given, *number_type(items), result.held.emplace<std::string>());
    auto& inside = result.held.emplace<std::vector<value>>(given.count());
    for (std::uint32_t i = 0; i < given.count(); ++i) {
        // If the type has more levels than the array has dimensions, convert gets the items with
        // an array type, and accepts them only if they fit it themselves, for example as arrays.
        const HRESULT converted = given.is_last()
                                      ? convert(given.item(i), items, at.inner(), inside[i])
                                      : array_to_bus(given.inner(i), items, at.inner(), inside[i]);
        if (FAILED(converted)) return converted;
    }
    return S_OK;
}

// The types inside of a structure or an entry.
std::vector<std::string_view> types_in(std::string_view type) {
    // Cuts off the brackets and splits the rest: "(sa{sv}i)" gives "s", "a{sv}" and "i". The type
    // must be well formed, since the loop ends only if each turn takes something off. The results
    // point into the caller's text.
    std::vector<std::string_view> types;
    for (std::string_view rest = type.substr(1, type.size() - 2); !rest.empty();) {
        types.push_back(rest.substr(0, com::type_length(rest)));
        rest.remove_prefix(types.back().size());
    }
    return types;
}

HRESULT structure_to_bus(const part& given, std::string_view type, nesting at, value& result) {
    const std::vector<std::string_view> types = types_in(type);
    // A structure comes as an array of one dimension with exactly one item per member.
    if (!given.is_last() || given.count() != types.size()) return DISP_E_TYPEMISMATCH;
    result.type = type;
    auto& inside = result.held.emplace<std::vector<value>>(types.size());
    for (std::uint32_t i = 0; i < types.size(); ++i)
        if (const HRESULT converted = convert(given.item(i), types[i], at.inner(), inside[i]);
            FAILED(converted))
            return converted;
    return S_OK;
}

// ---- dictionaries

HRESULT add_entry(const VARIANT& key, const VARIANT& item, std::string_view own, nesting at, value& result) {
    // The result already has its type here, such as "a{sv}", which leaves "{sv}" for the entry.
    // The types below point into it, so it must not change until the entry is done.
    const std::string_view entry = std::string_view(result.type).substr(1);
    const std::vector<std::string_view> types = types_in(entry);
    value added{std::string(entry), std::vector<value>(2)};
    auto& both = std::get<std::vector<value>>(added.held);
    HRESULT converted = convert(key, types[0], at.inner(), both[0]);
    // An item that brings its own type keeps it inside the variant. to_any would choose by the
    // VARIANT alone, and send a 16-bit "n" as "i".
    if (SUCCEEDED(converted) && types[1] == "v" && !own.empty()) {
        both[1].type = "v";
        converted = convert(item, own, at.inner(), both[1].held.emplace<std::vector<value>>(1)[0]);
    } else if (SUCCEEDED(converted)) {
        converted = convert(item, types[1], at.inner(), both[1]);
    }
    std::get<std::vector<value>>(result.held).push_back(std::move(added));
    return converted;
}

// The value is a dictionary object, or an array with names and items in turn.
HRESULT dictionary_to_bus(const VARIANT& given, std::string_view type, nesting at, value& result) {
    // Must come first, as add_entry reads the type from the result and appends to its vector.
    result = {std::string(type), std::vector<value>()};
    if (const auto held = dictionary_in(given)) {
        for (const dictionary_entry& each : held->entries())
            if (const HRESULT added = add_entry(each.key, each.item, each.type, at, result); FAILED(added))
                return added;
        return S_OK;
    }
    if (!(given.vt & VT_ARRAY) || !given.parray || given.parray->cDims != 1) return DISP_E_TYPEMISMATCH;
    const part pairs{*given.parray, 0, 0, 1};
    // Names and items take turns, so "a", 1, "b", 2 makes two entries, and an odd count leaves a
    // name without its item. Names that occur twice are both sent.
    if (pairs.count() % 2 != 0) return DISP_E_TYPEMISMATCH;
    for (std::uint32_t i = 0; i < pairs.count(); i += 2)
        if (const HRESULT added = add_entry(pairs.item(i), pairs.item(i + 1), "", at, result); FAILED(added))
            return added;
    return S_OK;
}

HRESULT to_any(const VARIANT& given, nesting at, value& result) {
    // A null that is declared as a blob becomes an empty array of bytes, also among other values.
    const std::string type = is_nothing(given) && at.declared == u"blob" ? "ay" : own_type(given);
    // A variant on the bus must contain something, so nulls and missing values can't be sent in
    // one.
    if (type.empty() || type.size() > longest_type) return DISP_E_TYPEMISMATCH;
    result.type = "v";
    return convert(given, type, at.inner(), result.held.emplace<std::vector<value>>(1)[0]);
}

HRESULT convert(const VARIANT& given, std::string_view type, nesting at, value& result) {
    constexpr int deepest = 32;
    // Also ends the recursion for a dictionary that holds itself.
    if (at.depth > deepest) return DISP_E_TYPEMISMATCH;
    // The nesting is a copy, so a declaration found here applies to this value and what is inside
    // it, but not to its neighbours.
    if (const std::u16string_view own = com::declared_type(given); !own.empty()) at.declared = own;
    // Must come before the test for nulls: in a variant, to_any decides whether a null becomes an
    // empty blob or an error.
    if (type == "v") return to_any(given, at, result);
    // A null becomes an empty array or dictionary. Structures have no empty form, so for them a
    // null fails below.
    if (is_nothing(given) && type[0] == 'a') {
        result = {std::string(type), std::vector<value>()};
        return S_OK;
    }
    if (type.starts_with("a{")) return dictionary_to_bus(given, type, at, result);
    if (type[0] == 'a' || type[0] == '(') {
        if (!(given.vt & VT_ARRAY) || !given.parray) return DISP_E_TYPEMISMATCH;
        const part whole{*given.parray, 0, 0, 1};
        return type[0] == 'a' ? array_to_bus(whole, type, at, result)
                              : structure_to_bus(whole, type, at, result);
    }
    result.type = type;
    // An object that has a path is sent as that path. Others are kept as references, if they have
    // members to call, until they are given a path. A null object goes on to to_text and becomes
    // "/".
    if (is_object(given) && given.punkVal && type == "o") {
        if (const auto path = path_of(*given.punkVal))
            result.held = *path;
        else if (!has_members(*given.punkVal))
            return DISP_E_TYPEMISMATCH;
        else
            result.held = com::reference(given.punkVal);
        return S_OK;
    }
    if (const auto known = number_type(type))
        return to_number(*known, given, result.held.emplace<std::uint64_t>());
    // File descriptors can't be made from a VARIANT. What remains is text, an object path or a
    // signature.
    return type == "h" ? DISP_E_TYPEMISMATCH
                       : to_text(type[0], given, at.declared, result.held.emplace<std::string>());
}

}  // namespace

std::string text_for_bus(std::u16string_view text) {
    const auto is_refused = [](char32_t letter) {
        // The mask drops the plane and the lowest bit, so 0x1FFFF gives 0xFFFE and is refused like
        // 0xFFFF.
        return (letter & 0xFFFE) == 0xFFFE || (letter >= 0xFDD0 && letter <= 0xFDEF);
    };
    // The last two code points of each plane are refused; in UTF-16 their second units are DFFE and DFFF.
    const auto may_be_refused = [](char16_t unit) { return unit >= 0xFDD0 || (unit & 0xFFFE) == 0xDFFE; };
    // This quick test may catch too much, but misses nothing: U+FE0F takes the slow way below and
    // comes out unchanged.
    if (std::ranges::none_of(text, may_be_refused)) return win::to_utf8(text);
    std::u32string letters = win::characters(text);
    std::ranges::replace_if(letters, is_refused, U'\xFFFD');
    return win::to_utf8(win::units(letters));
}

HRESULT to_bus(const VARIANT& given, std::string_view type, value& result, std::u16string_view declared) {
    return convert(com::value_in(given), type, {0, declared}, result);
}

int append(sd_bus_message* message, const value& added) {
    const char letter = added.type[0];
    // sd-bus reads only as many bytes from this address as the type has.
    if (const auto* const bits = std::get_if<std::uint64_t>(&added.held))
        return sd_bus_message_append_basic(message, letter, bits);
    // The bytes of a number array may contain zeros, so they go with their size; the second letter
    // of the type names the items.
    if (const auto* const text = std::get_if<std::string>(&added.held))
        return letter == 'a' ? sd_bus_message_append_array(message, added.type[1], text->data(), text->size())
                             : sd_bus_message_append_basic(message, letter, text->c_str());
    // Throws if an object is still held as a reference.
    const auto& inside = std::get<std::vector<value>>(added.held);
    std::string contents = added.type.substr(1);
    char kind = letter;
    // The signature of a variant's content isn't in its own type "v", so it comes from the one
    // value inside.
    if (letter == 'v') contents = inside[0].type;
    if (letter == '(' || letter == '{') {
        // sd-bus wants the contents without brackets, and its own letters for the kind: "{sv}" is
        // opened as a dictionary entry with "sv".
        contents.pop_back();
        kind = letter == '(' ? SD_BUS_TYPE_STRUCT : SD_BUS_TYPE_DICT_ENTRY;
    }
    int result = sd_bus_message_open_container(message, kind, contents.c_str());
    for (const value& each : inside)
        if (result >= 0) result = append(message, each);
    // After an error the container stays open, so the caller must give up the message.
    return result < 0 ? result : sd_bus_message_close_container(message);
}

}  // namespace combus
