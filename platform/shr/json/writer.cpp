// Writes without recursion, since items may lie deeper than the stack allows.
#include <array>

#include "shr/json.h"
#include "win/replacement.h"

namespace shr::json {

namespace {

constexpr std::string_view hex_digits = "0123456789abcdef";

void append_escaped(auto& text, char16_t unit) {
    ((text += '\\') += 'u');
    for (int shift = 12; shift >= 0; shift -= 4) text += hex_digits[unit >> shift & 15];
}

// The character behind the backslash: 'u' before a number, 0 when no escape is needed.
constexpr std::array<char, 256> escapes = [] {
    std::array<char, 256> table{};
    // Must come before the short escapes below, which overwrite some of these entries.
    for (std::size_t control = 0; control < ' '; ++control) table[control] = 'u';
    table['"'] = '"';
    table['\\'] = '\\';
    table['\b'] = 'b';
    table['\f'] = 'f';
    table['\n'] = 'n';
    table['\r'] = 'r';
    table['\t'] = 't';
    return table;
}();

// Copies the stretches between escapes in one go; `written` is the start of what hasn't been
// copied yet. For a"b the quote at 1 copies "a", adds \" and sets `written` to 2, and the end
// copies "b".
template <typename Unit>
void append_string(std::basic_string<Unit>& text, std::basic_string_view<Unit> string) {
    text += '"';
    std::size_t written = 0;
    for (std::size_t at = 0; at < string.size(); ++at) {
        // A plain char may be signed, and bytes from 80 on would then be negative indexes. As they
        // are, they find 0 in the table and pass unchanged, which keeps UTF-8 intact.
        const auto unit = static_cast<std::make_unsigned_t<Unit>>(string[at]);
        const char escape = unit < escapes.size() ? escapes[unit] : '\0';
        if (!escape) continue;
        text.append(string, written, at - written);
        written = at + 1;
        if (escape == 'u')
            append_escaped(text, unit);
        else
            (text += '\\') += escape;
    }
    text.append(string, written, string.npos);
    text += '"';
}

}  // namespace

// Keeps the open containers on a stack of its own, each with the number of its next member. begin
// opens a container, and the loop in write closes it.
class document::writer {
  public:
    writer(const document& from, std::string& text) : from_(from), text_(text) {}

    void write(place top) {
        begin(top);
        while (!levels_.empty()) {
            // These references end with the call of begin below, which may push a level and move
            // the vector. So `next` is advanced before that call.
            auto& [container, next] = levels_.back();
            const std::span<const place> members = from_.members(*container);
            if (next == members.size()) {
                text_ += container->kind == kind::object ? '}' : ']';
                levels_.pop_back();
                continue;
            }
            if (next) text_ += ',';
            const place member = members[next++];
            if (container->kind == kind::object) {
                append_string(text_, from_.text_of(from_.nodes_[member].key));
                text_ += ':';
            }
            begin(member);
        }
    }

  private:
    struct level {
        // Points into the nodes of the document, which must not change while it is written.
        const node* container;
        std::size_t next;
    };

    void begin(place which) {
        const node& given = from_.nodes_[which];
        switch (given.kind) {
            case kind::null: text_ += "null"; break;
            // A boolean is stored as its length: "1" for true and nothing for false.
            case kind::boolean: text_ += given.content.length ? "true" : "false"; break;
            case kind::number: text_ += from_.text_of(given.content); break;
            case kind::string: append_string(text_, from_.text_of(given.content)); break;
            case kind::object:
            case kind::array:
                text_ += given.kind == kind::object ? '{' : '[';
                levels_.push_back({&given, 0});
                break;
        }
    }

    const document& from_;
    std::string& text_;
    std::vector<level> levels_;
};

// Returns an empty text for an item that doesn't exist. The item is written as UTF-8 first and
// then converted if another encoding is wanted.
std::string document::bytes(item which, encoding how) const {
    std::string text;
    if (!at(which)) return text;
    writer(*this, text).write(static_cast<place>(which - first_));
    if (how == encoding::utf8) return text;
    const std::u16string units = decode(encoding::utf8, text);
    text.clear();
    if (how != encoding::ansi) {
        (void)encode(how, units, text);  // UTF-16 has room for all letters
        return text;
    }
    for (const char16_t unit : units)
        if (unit < 0x80)
            text += static_cast<char>(unit);
        else
            append_escaped(text, unit);
    return text;
}

bool document::save(item which, std::u16string_view path, encoding how) const {
    // Asked before anything is written, so a wrong item doesn't replace the file by an empty one.
    if (!at(which)) return false;
    std::string contents = bytes(which, how);
    // UTF-16 files get a mark, which read_bytes removes again; the other encodings are saved
    // without one.
    if (unit_size(how) == 2) contents.insert(0, byte_order_mark(how));
    return win::save_file(path, contents);
}

void append_quoted(std::u16string& text, std::u16string_view string) { append_string(text, string); }

std::u16string document::text(item which) const { return decode(encoding::utf8, bytes(which)); }

}  // namespace shr::json
