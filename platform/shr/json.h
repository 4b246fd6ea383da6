// JSON documents, which are read, searched, built, changed and written.
//
// A document is one tree of items in flat tables, so that hundreds of thousands are read, found and written
// in a moment, however deep they lie. Items have numbers, which go on when the document is read or begun
// anew: an old number is then refused, and never means another item. Of equal keys in a text the last one
// counts. A document belongs to one thread at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "shr/textfile.h"

namespace shr::json {

// Scripts use these numbers.
enum class kind : std::uint8_t { null, string, number, boolean, object, array };

using item = std::int32_t;
inline constexpr item no_item = -1;

// What an item can be made of.
struct empty_object {};
struct empty_array {};
struct json_text {  // the JSON text of one value
    std::u16string_view text;
};
using value = std::variant<std::nullptr_t, std::u16string_view, double, std::int64_t, bool, empty_object,
                           empty_array, json_text>;

enum class matching : std::uint8_t { exact, ignore_case };  // ignore_case prefers an equal key

class document {
  public:
    document() = default;
    document(const document&) = delete;
    document& operator=(const document&) = delete;

    // Replaces the document. Returns an empty text, or what is wrong and where; then the document is empty.
    [[nodiscard]] std::u16string read(std::u16string_view text);
    // Reads UTF-8 or UTF-16, with a byte-order mark or without.
    [[nodiscard]] std::u16string read_bytes(std::string_view bytes);
    [[nodiscard]] std::u16string read_file(std::u16string_view path);
    // Replaces the document. Returns the new root, or no_item when JSON can't hold the value.
    item begin(const value& root);

    item root() const { return nodes_.empty() ? no_item : first_; }
    std::optional<json::kind> kind_of(item which) const;
    std::int32_t count(item which) const;               // number of items in it; -1 when `which` is no item
    item child(item parent, std::int64_t place) const;  // `place` counts from 0
    item find(item object, std::u16string_view key, matching how = matching::exact) const;
    std::u16string key(item which) const;  // empty without a key

    // These return nothing when the item is of another kind, or no item. In keys and strings U+FFFD stands
    // for a character 0, at which texts end elsewhere.
    std::optional<std::u16string> string(item which) const;
    std::optional<bool> boolean(item which) const;
    std::optional<double> number(item which) const;
    std::optional<std::int64_t> integer(item which) const;  // nothing with a fraction or more than 64 bits
    std::optional<std::string> digits(item which) const;    // the number as it was written

    // These return the new item, or no_item when the parent is of another kind, there is no such place, or
    // JSON can't hold the value, as with infinity. A member replaces the one that has its key, which is no
    // item any more.
    item add(item array, const value& given);
    item insert(item array, std::int64_t place, const value& given);  // before the item at `place`
    item set(item object, std::u16string_view key, const value& given, matching how = matching::exact);
    // These return false when there is no such key or place.
    bool remove(item object, std::u16string_view key, matching how = matching::exact);
    bool remove(item array, std::int64_t place);
    // Frees the memory of replaced and removed items, once that is worth the time, and renumbers all items.
    void tidy();

    // Returns the JSON text of an item with all that lies in it, without blanks; empty when it is no item.
    std::u16string text(item which) const;
    // Returns the text without a byte-order mark. In ANSI, whatever is not ASCII is escaped.
    std::string bytes(item which, encoding how = encoding::utf8) const;
    // Replaces the file as a whole, or leaves it as it was. UTF-16 gets a byte-order mark.
    [[nodiscard]] bool save(item which, std::u16string_view path, encoding how = encoding::utf8) const;

  private:
    class reader;
    class writer;

    using place = std::uint32_t;  // index in nodes_
    struct piece {
        std::uint32_t start = 0, length = 0;
    };
    struct node {
        piece key;      // in texts_
        piece content;  // in texts_ the string or digits, in children_ the items in it; length 1: true
        std::uint32_t room = 0;  // reserved in children_
        std::uint32_t rank = 0;  // the highest index that the item may have in its object
        json::kind kind = kind::null;
        bool is_gone = false;
        mutable std::uint16_t searches = 0;
    };
    // Keys to look for in a key_index: in any case of letters, or exactly as written.
    struct alike {
        std::string_view key;
    };
    struct exact {
        std::string_view key;
    };
    // Sorts members by their keys, first without regard to case, then exactly, then by age. So a member is
    // found as fast in an object that has many with one key.
    struct key_order {
        using is_transparent = void;
        const document* owner;
        bool operator()(place left, place right) const;
        bool operator()(place left, alike right) const;
        bool operator()(alike left, place right) const;
        bool operator()(place left, exact right) const;
        bool operator()(exact left, place right) const;
    };
    using key_index = std::set<place, key_order>;

    const node* at(item which) const;
    const node* at(item which, json::kind wanted) const;
    std::string_view text_of(const piece& which) const { return {texts_.data() + which.start, which.length}; }
    std::span<const place> members(const node& parent) const {
        return {children_.data() + parent.content.start, parent.content.length};
    }
    std::size_t size() const { return texts_.size() + nodes_.size() * sizeof(node); }

    void clear();
    // Reads UTF-8 and appends its items, of which the outermost has no parent yet. When it fails, nothing has
    // been appended.
    std::u16string append(std::string_view text);
    piece keep(std::string_view text);
    std::optional<place> make(const value& given);
    std::optional<place> make(json::kind kind, std::string_view content);
    void attach(place parent, place child);

    const key_index* index_of(place parent) const;
    std::vector<place> equal_members(place parent, std::string_view key) const;
    std::optional<place> find_member(place parent, std::string_view key, matching how) const;
    void forget(place parent, place member);
    void replace(place parent, place former, place next);

    std::vector<node> nodes_;  // the root first
    std::vector<place> children_;
    std::string texts_;  // UTF-8
    mutable std::map<place, key_index> indexes_;
    item first_ = 0;  // the number of the root
    std::size_t tidy_size_ = 0;
    bool has_waste_ = false;
};

// Appends the string with its quotes, for code that writes a text piece by piece.
void append_quoted(std::u16string& text, std::u16string_view string);

}  // namespace shr::json
