// Items and their contents. Strings, keys and digits lie in one text, one after the other. The children of an
// item are a run of indexes, which moves to the end of children_ when it outgrows its room.
#include <algorithm>
#include <charconv>
#include <cmath>

#include "shr/json.h"
#include "shr/number.h"

namespace shr::json {

namespace {

// With these limits neither indexes nor the room of growing runs pass 32 bits.
constexpr std::size_t most_items = std::size_t{1} << 29;
constexpr std::size_t most_text = UINT32_MAX;
constexpr std::size_t least_waste = 1 << 16;

constexpr double end_of_integers = 9223372036854775808.0;
bool is_integer(double number) {
    return number >= -end_of_integers && number < end_of_integers && number == std::floor(number);
}

std::string written(std::int64_t number) { return std::to_string(number); }

// Returns an empty text for a number that JSON can't hold.
std::string written(double number) {
    if (!std::isfinite(number)) return {};
    if (is_integer(number)) return written(static_cast<std::int64_t>(number));
    char16_t text[shr_number_text_size];
    const std::uint32_t length =
        shr_format_double(text, shr_number_text_size, nullptr, number, shr_format_value);
    return {text, text + length};
}

// Returns nothing when the text is too long.
std::optional<std::string> to_utf8(std::u16string_view text) {
    std::string bytes;
    return encode(encoding::utf8, text, bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

std::u16string whole_text(std::string_view bytes) {
    std::u16string text = decode(encoding::utf8, bytes);
    std::ranges::replace(text, u'\0', u'\uFFFD');
    return text;
}

}  // namespace

void document::clear() {
    // Items are numbered from 0 again only when the numbers run out.
    const std::int64_t next = std::int64_t{first_} + static_cast<std::int64_t>(nodes_.size());
    first_ = next > INT32_MAX - std::int64_t{most_items} ? 0 : static_cast<item>(next);
    nodes_.clear();
    children_.clear();
    texts_.clear();
    indexes_.clear();
    tidy_size_ = 0;
    has_waste_ = false;
}

item document::begin(const value& root) {
    clear();
    return make(root) ? first_ : no_item;
}

void document::tidy() {
    if (!has_waste_ || size() < 2 * tidy_size_ + least_waste) return;
    const std::string live = bytes(root());
    clear();
    (void)append(live);  // written just now, so it can be read
    tidy_size_ = size();
}

const document::node* document::at(item which) const {
    const std::int64_t place = std::int64_t{which} - first_;
    if (place < 0 || place >= static_cast<std::int64_t>(nodes_.size())) return nullptr;
    const node& found = nodes_[static_cast<std::size_t>(place)];
    return found.is_gone ? nullptr : &found;
}

const document::node* document::at(item which, json::kind wanted) const {
    const node* found = at(which);
    return found && found->kind == wanted ? found : nullptr;
}

std::optional<kind> document::kind_of(item which) const {
    const node* found = at(which);
    return found ? std::optional(found->kind) : std::nullopt;
}

std::int32_t document::count(item which) const {
    const node* found = at(which);
    if (!found) return -1;
    return found->kind >= kind::object ? static_cast<std::int32_t>(found->content.length) : 0;
}

item document::child(item parent, std::int64_t place) const {
    if (place < 0 || place >= count(parent)) return no_item;
    return first_ + static_cast<item>(members(*at(parent))[static_cast<std::size_t>(place)]);
}

std::u16string document::key(item which) const {
    const node* found = at(which);
    return found ? whole_text(text_of(found->key)) : std::u16string();
}

std::optional<std::u16string> document::string(item which) const {
    const node* found = at(which, kind::string);
    return found ? std::optional(whole_text(text_of(found->content))) : std::nullopt;
}

std::optional<bool> document::boolean(item which) const {
    const node* found = at(which, kind::boolean);
    return found ? std::optional(found->content.length != 0) : std::nullopt;
}

std::optional<std::string> document::digits(item which) const {
    const node* found = at(which, kind::number);
    return found ? std::optional(std::string(text_of(found->content))) : std::nullopt;
}

std::optional<double> document::number(item which) const {
    const node* found = at(which, kind::number);
    if (!found) return std::nullopt;
    const std::string_view text = text_of(found->content);
    double read = 0;  // stays when the number is too small for a double
    std::from_chars(text.data(), text.data() + text.size(), read);
    return read;
}

std::optional<std::int64_t> document::integer(item which) const {
    const node* found = at(which, kind::number);
    if (!found) return std::nullopt;
    const std::string_view text = text_of(found->content);
    std::int64_t read = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), read);
    if (error == std::errc() && end == text.data() + text.size()) return read;
    const double rounded = *number(which);
    return is_integer(rounded) ? std::optional(static_cast<std::int64_t>(rounded)) : std::nullopt;
}

document::piece document::keep(std::string_view text) {
    const piece kept{static_cast<std::uint32_t>(texts_.size()), static_cast<std::uint32_t>(text.size())};
    texts_.append(text);
    return kept;
}

std::optional<document::place> document::make(json::kind kind, std::string_view content) {
    if (nodes_.size() >= most_items || content.size() > most_text - texts_.size()) return std::nullopt;
    nodes_.push_back({.content = content.empty() ? piece() : keep(content), .kind = kind});
    return static_cast<place>(nodes_.size() - 1);
}

std::optional<document::place> document::make(const value& given) {
    struct maker {
        document& into;
        std::optional<place> operator()(std::nullptr_t) { return into.make(kind::null, {}); }
        std::optional<place> operator()(std::u16string_view text) {
            const std::optional<std::string> bytes = to_utf8(text);
            return bytes ? into.make(kind::string, *bytes) : std::nullopt;
        }
        std::optional<place> operator()(std::int64_t number) {
            return into.make(kind::number, written(number));
        }
        std::optional<place> operator()(double number) {
            const std::string digits = written(number);
            return digits.empty() ? std::nullopt : into.make(kind::number, digits);
        }
        std::optional<place> operator()(bool is_true) { return into.make(kind::boolean, is_true ? "1" : ""); }
        std::optional<place> operator()(empty_object) { return into.make(kind::object, {}); }
        std::optional<place> operator()(empty_array) { return into.make(kind::array, {}); }
        std::optional<place> operator()(json_text given) {
            const auto next = static_cast<place>(into.nodes_.size());
            const std::optional<std::string> bytes = to_utf8(given.text);
            return bytes && into.append(*bytes).empty() ? std::optional(next) : std::nullopt;
        }
    };
    return std::visit(maker{*this}, given);
}

void document::attach(place parent, place child) {
    piece& run = nodes_[parent].content;
    std::uint32_t& room = nodes_[parent].room;
    if (run.length == room) {
        constexpr std::uint32_t first_room = 4;
        const std::size_t end = children_.size();
        const bool is_last = run.start + std::size_t{room} == end;
        const std::uint32_t wanted = std::max(first_room, room * 2);
        children_.resize(end + wanted - (is_last ? room : 0));
        if (!is_last) {
            std::copy_n(children_.begin() + run.start, run.length, children_.begin() + std::ptrdiff_t(end));
            run.start = static_cast<std::uint32_t>(end);
        }
        room = wanted;
    }
    nodes_[child].rank = run.length;
    children_[run.start + run.length++] = child;
    if (const auto index = indexes_.find(parent); index != indexes_.end()) index->second.insert(child);
}

item document::add(item array, const value& given) {
    if (!at(array, kind::array)) return no_item;
    const std::optional<place> made = make(given);
    if (!made) return no_item;
    attach(static_cast<place>(array - first_), *made);
    return first_ + static_cast<item>(*made);
}

item document::insert(item array, std::int64_t place, const value& given) {
    if (place < 0 || place > count(array)) return no_item;
    const item added = add(array, given);
    if (added == no_item) return no_item;
    const piece& run = at(array)->content;
    const auto first = children_.begin() + run.start;
    std::rotate(first + place, first + run.length - 1, first + run.length);
    return added;
}

bool document::remove(item array, std::int64_t place) {
    if (!at(array, kind::array) || place < 0 || place >= count(array)) return false;
    piece& run = nodes_[static_cast<std::size_t>(array - first_)].content;
    const auto hole = children_.begin() + run.start + place;
    nodes_[*hole].is_gone = has_waste_ = true;
    std::move(hole + 1, children_.begin() + run.start + run.length, hole);
    --run.length;
    return true;
}

item document::set(item object, std::u16string_view key, const value& given, matching how) {
    const std::optional<std::string> name = to_utf8(key);
    if (!name || !at(object, kind::object)) return no_item;
    const std::optional<place> made = make(given);
    if (!made || name->size() > most_text - texts_.size()) return no_item;
    const auto parent = static_cast<place>(object - first_);
    const std::optional<place> former = find_member(parent, *name, how);
    nodes_[*made].key = former ? nodes_[*former].key : keep(*name);
    if (former)
        replace(parent, *former, *made);
    else
        attach(parent, *made);
    return first_ + static_cast<item>(*made);
}

}  // namespace shr::json
