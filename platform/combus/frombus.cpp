// Arrays of numbers are copied in one piece; other items are counted before memory is taken for them. Arrays
// in arrays become one with several dimensions, the outer array's first, where their lengths agree.
#include "combus/frombus.h"

#include <cstring>
#include <optional>
#include <string_view>

#include "com/array.h"
#include "combus/dictionary.h"
#include "combus/types.h"
#include "win/utf8.h"

namespace combus {

namespace {

using com::variant;

// Reads by recursion: read looks at the next type and picks a method, which calls read again for
// what is inside. The position lies in the message itself, so a failure is final: it passes up
// through all levels and may leave the message inside a container. The reader keeps a reference to
// make_object, which must outlive it.
class reader {
  public:
    reader(sd_bus_message* message, const object_maker& make_object)
        : message_(message), make_object_(make_object) {}

    // Reads the next value. Nothing at the end of the message, and when it is damaged.
    std::optional<variant> read();
    // Tells of the end of the current container, not of the message. An error counts as not at the
    // end, so the read that follows meets it.
    bool is_at_end() const { return sd_bus_message_at_end(message_, false) > 0; }

  private:
    std::optional<variant> read_basic(char type);
    std::optional<variant> read_numbers(char type);
    std::optional<variant> read_array(const std::string& items);
    std::optional<variant> read_structure();
    std::optional<variant> read_dictionary(const std::string& entry);
    std::optional<variant> read_inside(char kind, const std::string& contents,
                                       std::optional<variant> (reader::*read)(const std::string&));
    std::optional<variant> read_variant(const std::string&) { return read(); }
    std::optional<variant> read_items(const std::string& items);
    std::optional<std::uint32_t> count_items(const std::string& items);

    // Variants, structures, dictionaries and arrays that are read item by item take a level each:
    // 32 inside one another are read, a 33rd fails. This bounds the recursion, whose depth the
    // sender chooses.
    static constexpr int deepest = 32;

    sd_bus_message* const message_;
    const object_maker& make_object_;
    int depth_ = 0;
};

std::optional<variant> reader::read() {
    char type;
    const char* contents;
    if (sd_bus_message_peek_type(message_, &type, &contents) <= 0) return std::nullopt;
    // Basic types have no contents. For an array this is the type of its items: a{sv} gives {sv},
    // and aai gives ai.
    const std::string inside = contents ? contents : "";
    switch (type) {
        case SD_BUS_TYPE_VARIANT: return read_inside(type, inside, &reader::read_variant);
        case SD_BUS_TYPE_STRUCT: return read_inside(type, inside, &reader::read_items);
        case SD_BUS_TYPE_ARRAY:
            if (inside[0] == '{') return read_inside(type, inside, &reader::read_dictionary);
            return is_in_one_piece(inside) ? read_numbers(inside[0])
                                           : read_inside(type, inside, &reader::read_array);
        default: return read_basic(type);
    }
}

std::optional<variant> reader::read_inside(char kind, const std::string& contents,
                                           std::optional<variant> (reader::*read)(const std::string&)) {
    if (depth_ == deepest || sd_bus_message_enter_container(message_, kind, contents.c_str()) <= 0)
        return std::nullopt;
    ++depth_;
    std::optional<variant> result = (this->*read)(contents);
    --depth_;
    // Leaving fails while items are unread, so a value that was read in part is not taken for a
    // whole one.
    if (sd_bus_message_exit_container(message_) < 0) return std::nullopt;
    return result;
}

std::optional<variant> reader::read_basic(char type) {
    if (const auto known = number_type({&type, 1})) {
        VARIANT result{};
        // The union's members begin at the same place, so sd-bus can write a number of any width
        // there. A Boolean arrives as an int of 4 bytes, hence lVal below: 1 becomes VARIANT_TRUE,
        // which is -1.
        if (sd_bus_message_read_basic(message_, type, &result.llVal) <= 0) return std::nullopt;
        result.vt = known->type;
        if (type == SD_BUS_TYPE_BOOLEAN) result.boolVal = result.lVal ? VARIANT_TRUE : VARIANT_FALSE;
        return variant::taken(result);
    }
    if (type == SD_BUS_TYPE_UNIX_FD)  // a file descriptor, which automation has no type for
        return sd_bus_message_skip(message_, "h") > 0 ? std::optional(variant::null()) : std::nullopt;
    const char* text;
    if (sd_bus_message_read_basic(message_, type, &text) <= 0) return std::nullopt;
    if (type == SD_BUS_TYPE_OBJECT_PATH) return make_object_(text);
    return variant(std::u16string_view(win::from_utf8(text)));
}

std::optional<variant> reader::read_numbers(char type) {
    const void* data;
    std::size_t size;
    if (sd_bus_message_read_array(message_, type, &data, &size) < 0) return std::nullopt;
    if (type == SD_BUS_TYPE_BYTE) {
        com::owned_array bytes = com::array_of_bytes({static_cast<const std::byte*>(data), size});
        return bytes ? std::optional(variant::taken(bytes.release())) : std::nullopt;
    }
    // The caller must have checked the type with is_in_one_piece, since a type that number_type
    // doesn't know has nothing to read here. The size is in bytes: 12 bytes of 4-byte numbers make
    // 3 items.
    const number known = *number_type({&type, 1});
    if (size % known.size != 0) return std::nullopt;
    const auto count = static_cast<std::uint32_t>(size / known.size);
    com::owned_array result(SafeArrayCreateVector(known.type, 1, count));
    if (!result) return std::nullopt;
    // An empty array may come without data, and memcpy must not get a null pointer.
    if (size > 0) std::memcpy(result->pvData, data, size);
    return variant::taken(result.release());
}

std::optional<std::uint32_t> reader::count_items(const std::string& items) {
    // Skips through the items and then goes back to the container's start, so this must run before
    // an item is read.
    std::uint32_t count = 0;
    while (!is_at_end()) {
        if (sd_bus_message_skip(message_, items.c_str()) <= 0) return std::nullopt;
        ++count;
    }
    return sd_bus_message_rewind(message_, false) < 0 ? std::nullopt : std::optional(count);
}

std::optional<variant> reader::read_array(const std::string& items) {
    const auto count = count_items(items);
    if (!count) return std::nullopt;
    com::owned_array result(SafeArrayCreateVector(type_of_items(items), 1, *count));
    if (!result) return std::nullopt;
    for (std::uint32_t i = 0; i < *count; ++i) {
        std::optional<variant> item = read();
        if (!item) return std::nullopt;
        com::put_item(*result, i, std::move(*item));
    }
    // The items are arrays themselves: for aai, three arrays of two numbers become one array of 3
    // by 2.
    if (is_inner_array(items)) result = with_dimensions(std::move(result), items);
    return result ? std::optional(variant::taken(result.release())) : std::nullopt;
}

// Reads a structure, which becomes an array of variants.
std::optional<variant> reader::read_items(const std::string&) {
    std::vector<variant> items;
    while (!is_at_end()) {
        std::optional<variant> item = read();
        if (!item) return std::nullopt;
        items.push_back(std::move(*item));
    }
    com::owned_array result(SafeArrayCreateVector(VT_VARIANT, 1, static_cast<std::uint32_t>(items.size())));
    if (!result) return std::nullopt;
    for (std::uint32_t i = 0; i < items.size(); ++i) com::put_item(*result, i, std::move(items[i]));
    return variant::taken(result.release());
}

std::optional<variant> reader::read_dictionary(const std::string& entry) {
    // For {sv} this is sv. A key's type is one character, so the item's type is all that follows
    // it.
    const std::string inside = entry.substr(1, entry.size() - 2);
    std::vector<dictionary_entry> entries;
    while (!is_at_end()) {
        if (sd_bus_message_enter_container(message_, SD_BUS_TYPE_DICT_ENTRY, inside.c_str()) <= 0)
            return std::nullopt;
        std::optional<variant> key = read();
        char type;
        const char* contents;
        if (!key || sd_bus_message_peek_type(message_, &type, &contents) <= 0) return std::nullopt;
        // Taken before the item is read, since read moves past the variant and its type. With {sv}
        // and a text inside, the own type is s; with {su} it is u.
        std::string own_type = type == SD_BUS_TYPE_VARIANT ? contents : inside.substr(1);
        std::optional<variant> item = read();
        if (!item || sd_bus_message_exit_container(message_) < 0) return std::nullopt;
        entries.push_back({std::move(*key), std::move(*item), std::move(own_type)});
    }
    // The dictionary's all_keys finds the key's type by its position in this text, so the leading
    // a has to be there.
    return dictionary_of("a" + entry, std::move(entries));
}

}  // namespace

bool read_all(sd_bus_message* message, const object_maker& make_object, std::vector<variant>& values) {
    reader from(message, make_object);
    // Here the end is that of the whole message. Values are added behind those already in the
    // list, and after a failure the ones read so far remain there.
    while (sd_bus_message_at_end(message, true) == 0) {
        std::optional<variant> next = from.read();
        if (!next) return false;
        values.push_back(std::move(*next));
    }
    return true;
}

}  // namespace combus
