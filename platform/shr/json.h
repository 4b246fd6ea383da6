// JSON: documents that are read, walked, built, changed and written.
//
// A document is one tree of items in flat tables, so that hundreds of thousands are read, found and written
// in a moment, however deep they lie. An item is named by a number that counts on when the document is read
// or begun anew: an old number is then refused, never taken for another item. Of equal keys in a text the
// last one counts. A document belongs to one thread at a time.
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

// The numbers are those that scripts know.
enum class kind : std::uint8_t { null, string, number, boolean, object, array };

using item = std::int32_t;
inline constexpr item no_item = -1;

// What an item can be made of.
struct empty_object {};
struct empty_array {};
struct json_text {  // one whole value
    std::u16string_view text;
};
using value = std::variant<std::nullptr_t, std::u16string_view, double, std::int64_t, bool, empty_object,
                           empty_array, json_text>;

enum class matching : std::uint8_t { exact, ignore_case };  // an equal key goes first

class document {
  public:
    document() = default;
    document(const document&) = delete;
    document& operator=(const document&) = delete;

    // What was there goes. The answer is empty, or tells what is wrong and where; then the document is empty.
    [[nodiscard]] std::u16string read(std::u16string_view text);
    // In UTF-8 or UTF-16, with a mark or without.
    [[nodiscard]] std::u16string read_bytes(std::string_view bytes);
    [[nodiscard]] std::u16string read_file(std::u16string_view path);
    // What was there goes. Gives the new root.
    item begin(const value& root);

    item root() const { return nodes_.empty() ? no_item : first_; }
    std::optional<json::kind> kind_of(item which) const;
    std::int32_t count(item which) const;               // of what lies in it; -1 for what is no item
    item child(item parent, std::int64_t place) const;  // from 0
    item find(item object, std::u16string_view key, matching how = matching::exact) const;
    std::u16string key(item which) const;  // empty for what has none

    // Texts end at a character 0 elsewhere, so U+FFFD stands for it in keys and strings that are given out.
    // Nothing when the item is of another kind, or none.
    std::optional<std::u16string> string(item which) const;
    std::optional<bool> boolean(item which) const;
    std::optional<double> number(item which) const;
    std::optional<std::int64_t> integer(item which) const;  // nor when it has a fraction or more than 64 bits
    std::optional<std::string> digits(item which) const;    // the number as it was written

    // These give the new item, or no_item when the parent is of another kind, or the value can't be had in
    // JSON, as infinity. A member takes the place of the one that has the key, which is no item any more.
    item add(item array, const value& given);
    item insert(item array, std::int64_t place, const value& given);  // before the one that is there
    item set(item object, std::u16string_view key, const value& given, matching how = matching::exact);
    // False when there is no such key, or place.
    bool remove(item object, std::u16string_view key, matching how = matching::exact);
    bool remove(item array, std::int64_t place);
    // Gives back the room of what was replaced and removed, once it is worth the time. All items get new
    // numbers then.
    void tidy();

    // The JSON text of an item and all that lies in it, without blanks; empty for what is no item.
    std::u16string text(item which) const;
    // Without a mark. In ANSI, whatever is not ASCII is escaped.
    std::string bytes(item which, encoding how = encoding::utf8) const;
    // The file is whole or stays as it was. UTF-16 gets a mark.
    [[nodiscard]] bool save(item which, std::u16string_view path, encoding how = encoding::utf8) const;

  private:
    class reader;
    class writer;

    using place = std::uint32_t;  // in nodes_
    struct piece {
        std::uint32_t start = 0, length = 0;
    };
    struct node {
        piece key;      // in texts_
        piece content;  // in texts_ the string or digits, in children_ what lies in it; length 1: true
        std::uint32_t room = 0;  // in children_
        std::uint32_t rank = 0;  // of a member in its object; it may lie before, when others were removed
        json::kind kind = kind::null;
        bool is_gone = false;
        mutable std::uint16_t searches = 0;
    };
    // Members in the order of their keys: first without regard to case, then exactly, then as they were made.
    // So an object may have many members with one key, and finding one of them costs no more.
    struct alike {
        std::string_view key;
    };
    struct exact {
        std::string_view key;
    };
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
    // UTF-8. Appends the items without a parent; when it fails, nothing has been appended.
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
