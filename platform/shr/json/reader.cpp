// Makes items directly from the events of the parser. The children of an item are gathered until it ends, and
// then stored in one run.
#include <algorithm>
#include <charconv>
#include <nlohmann/json.hpp>

#include "shr/json.h"
#include "shr/largepages.h"
#include "win/error.h"
#include "win/file.h"

namespace shr::json {

// Receives the events of nlohmann's SAX parser, where a result of false stops the parsing. Items
// are made in the order of the text, so a container is made before its children, but its run of
// children is stored when it ends.
class document::reader {
  public:
    using parser = nlohmann::json;

    reader(document& into, std::string_view text) : into_(into), text_(text) {}

    bool null() { return add(kind::null, {}); }
    // The length of the content carries the value: the writer takes an empty content for false.
    bool boolean(bool is_true) { return add(kind::boolean, is_true ? "1" : ""); }
    bool number_integer(parser::number_integer_t number) { return add_whole(number); }
    bool number_unsigned(parser::number_unsigned_t number) { return add_whole(number); }
    // The converted number is ignored and its digits are kept, so that long numbers aren't
    // rounded.
    bool number_float(parser::number_float_t, std::string digits) {
        // The parser writes the decimal point of the locale.
        if (const std::size_t point = digits.find_first_not_of("0123456789+-eE"); point != digits.npos)
            digits[point] = '.';
        return add(kind::number, digits);
    }
    bool string(std::string& text) { return add(kind::string, text); }
    bool binary(parser::binary_t&) { return false; }
    bool key(std::string& text) {
        // The key comes in an event before its item and waits here until add takes it.
        key_ = into_.keep(text);
        return true;
    }
    bool start_object(std::size_t) { return open(kind::object); }
    bool start_array(std::size_t) { return open(kind::array); }
    bool end_object() { return close(); }
    bool end_array() { return close(); }
    bool parse_error(std::size_t end, const std::string&, const nlohmann::detail::exception& mistake) {
        error_ = describe(end, mistake.what());
        return false;
    }

    // Returns an empty text after success.
    std::string take_error(bool succeeded) {
        // A failure without a text comes from an event that returned false itself, as add does
        // when no further item can be made.
        return succeeded || !error_.empty() ? std::move(error_) : "too many items";
    }

  private:
    struct level {
        place container;
        // An index rather than an iterator, since members_ grows while the level is open.
        std::size_t first;  // its first child in members_
    };

    template <typename Number>
    bool add_whole(Number number) {
        // The longest 64-bit numbers have 20 characters, sign included, so to_chars can't run out
        // of room.
        char digits[24];
        return add(kind::number, {digits, std::to_chars(digits, std::end(digits), number).ptr});
    }

    bool add(json::kind kind, std::string_view content) {
        const std::optional<place> made = into_.make(kind, content);
        if (!made) return false;
        // The exchange empties key_, so that the elements of an array don't inherit the key of the
        // array.
        into_.nodes_[*made].key = std::exchange(key_, {});
        // The outermost item has no container that could list it.
        if (!levels_.empty()) members_.push_back(*made);
        return true;
    }

    bool open(json::kind kind) {
        if (!add(kind, {})) return false;
        // add has just appended the container, so it is the last node. It is already listed in the
        // level around it, and its own children start behind it.
        levels_.push_back({static_cast<place>(into_.nodes_.size() - 1), members_.size()});
        return true;
    }

    // The children of the innermost level are the tail of members_. For [1,[2,3],4] the inner end
    // finds 1, the inner array, 2 and 3, and stores the last two at 0. Then 4 is added, and the
    // outer end stores its three children at 2.
    bool close() {
        const auto first = members_.begin() + static_cast<std::ptrdiff_t>(levels_.back().first);
        node& container = into_.nodes_[levels_.back().container];
        container.room = static_cast<std::uint32_t>(members_.end() - first);
        // The start must be read before the insertion makes children_ longer.
        container.content = {static_cast<std::uint32_t>(into_.children_.size()), container.room};
        into_.children_.insert(into_.children_.end(), first, members_.end());
        // The ranks let replace find a child without searching the whole run.
        for (auto each = first; each != members_.end(); ++each)
            into_.nodes_[*each].rank = static_cast<std::uint32_t>(each - first);
        members_.erase(first, members_.end());
        levels_.pop_back();
        return true;
    }

    // Returns a text such as "line 2, column 7: unexpected ']'; expected literal". `end` is the place behind
    // the mistake.
    std::string describe(std::size_t end, std::string_view what) const {
        // Cuts off the name of the exception first and then the parser's own position and context,
        // which end at " - ".
        for (const std::string_view before : {"] ", " - "})
            if (const std::size_t found = what.find(before); found != what.npos)
                what.remove_prefix(found + before.size());
        what = what.substr(0, what.find("; last read: "));
        // Versions of the library word this differently.
        if (text_.empty()) what = "unexpected end of input; expected '[', '{', or a literal";
        const std::string_view passed = text_.substr(0, end ? end - 1 : 0);
        const auto line = std::ranges::count(passed, '\n') + 1;
        // Continuation bytes of UTF-8 are left out, so the column counts characters. Without a
        // line break rfind gives npos, and adding 1 makes that 0, the start of the text.
        const auto column = std::ranges::count_if(passed.substr(passed.rfind('\n') + 1),
                                                  [](char byte) { return (byte & 0xC0) != 0x80; }) +
                            1;
        return "line " + std::to_string(line) + ", column " + std::to_string(column) + ": " +
               std::string(what);
    }

    document& into_;
    std::string_view text_;
    piece key_;
    std::vector<level> levels_;
    std::vector<place> members_;  // children of all open levels
    std::string error_;
};

// Returns an empty text after success. After a failed parse the three lists are cut back to their
// former sizes, so earlier items of the document remain.
std::u16string document::append(std::string_view text) {
    const std::size_t nodes = nodes_.size(), children = children_.size(), texts = texts_.size();
    // What is kept of a text is never longer than the text.
    if (text.size() > UINT32_MAX - texts) return u"too long";
    if (nodes_.empty()) {
        constexpr std::size_t short_item = 12;  // room that isn't needed costs nothing
        // A text of 1,200,000 bytes gets room for 100,000 nodes; if it has more, the vector grows
        // as usual.
        nodes_.reserve(text.size() / short_item);
        texts_.reserve(text.size());
        // This has to follow the reservations, which may move the blocks.
        want_large_pages(nodes_.data(), nodes_.capacity() * sizeof(node));
        want_large_pages(texts_.data(), texts_.capacity());
    }
    reader events(*this, text);
    const bool is_read = nlohmann::json::sax_parse(text.begin(), text.end(), &events);
    std::string error = events.take_error(is_read);
    // The parser takes a zero character for the end of the input, so without this test the text
    // behind it would be dropped silently.
    if (error.empty() && text.find('\0') != text.npos) error = "unexpected character 0";
    if (error.empty()) return {};
    nodes_.resize(nodes);
    children_.resize(children);
    texts_.resize(texts);
    return decode(encoding::utf8, error);
}

// The former content is gone even if the new text can't be read.
std::u16string document::read(std::u16string_view text) {
    clear();
    std::string bytes;
    if (!encode(encoding::utf8, text, bytes)) return u"too long";
    std::u16string error = append(bytes);
    tidy_size_ = size();
    return error;
}

// Without a mark, 7B 00 is read as little-endian UTF-16, 00 7B as big-endian, and a single byte as
// UTF-8.
std::u16string document::read_bytes(std::string_view bytes) {
    // A text begins with an ASCII character, so zeros tell the encoding where no mark does.
    const encoding unmarked = bytes.size() < 2   ? encoding::utf8
                              : bytes[0] == '\0' ? encoding::utf16be
                              : bytes[1] == '\0' ? encoding::utf16le
                                                 : encoding::utf8;
    const encoding found = encoding_by_mark(bytes, unmarked);
    // The mark isn't part of the JSON text and must be gone before parsing.
    if (bytes.starts_with(byte_order_mark(found))) bytes.remove_prefix(byte_order_mark(found).size());
    if (found != encoding::utf8) return read(decode(found, bytes));
    clear();
    std::u16string error = append(bytes);
    tidy_size_ = size();
    return error;
}

std::u16string document::read_file(std::u16string_view path) {
    clear();
    const std::optional<std::string> contents = win::read_file(path);
    // The error code is asked for right after the failed read, before other calls can change it.
    return contents ? read_bytes(*contents) : win::error_text(GetLastError());
}

}  // namespace shr::json
