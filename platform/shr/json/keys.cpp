// Finds members by their keys, by looking at one after the other. An object with many members that is
// searched often gets an index, which is kept from then on: a tree, since attackers can make a hash table
// slow.
#include <algorithm>

#include "shr/json.h"
#include "shr/text.h"

namespace shr::json {

namespace {

// Objects with up to 32 members are scanned however often they are searched.
constexpr std::uint32_t few_members = 32;
constexpr std::uint16_t few_searches = 16;

// Returns the next character of valid UTF-8 in the form that stands for all its cases.
char32_t next_folded(const char*& at) {
    const auto lead = static_cast<unsigned char>(*at++);
    if (lead < 0x80) return shr_fold_case(lead);
    // The lead byte tells how many bytes follow, and that count also narrows the mask for its own
    // bits. C3 A9 has one more byte: C3 & 1F gives 3, and 3 << 6 | 29 gives E9.
    int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    char32_t character = lead & (0x3Fu >> more);
    for (; more; --more) character = character << 6 | (static_cast<unsigned char>(*at++) & 0x3Fu);
    // The folding takes one 16-bit unit, so characters above FFFF are returned unfolded.
    return character > 0xFFFF ? character : shr_fold_case(static_cast<char16_t>(character));
}

// Returns a number below 0, 0 or above 0, without regard to case.
int compare(std::string_view left, std::string_view right) {
    const char *a = left.data(), *b = right.data();
    const char *const a_end = a + left.size(), *const b_end = b + right.size();
    while (a != a_end && b != b_end)
        if (const char32_t x = next_folded(a), y = next_folded(b); x != y) return x < y ? -1 : 1;
    // After equal characters the shorter key comes first: "ab" against "abc" gives 0 - 1 = -1.
    return (a != a_end) - (b != b_end);
}

// Case decides only between keys that are otherwise alike. So the spellings of a key lie side by
// side in an index, as in "Name", "name", "names", and it can be asked for one spelling or for the
// group.
int compare_exactly(std::string_view left, std::string_view right) {
    const int order = compare(left, right);
    return order ? order : left.compare(right);
}

}  // namespace

// Equal keys are ordered by place, so duplicates stay distinct in the index and the one made last
// ends its group.
bool document::key_order::operator()(place left, place right) const {
    const std::string_view a = owner->text_of(owner->nodes_[left].key),
                           b = owner->text_of(owner->nodes_[right].key);
    const int order = compare_exactly(a, b);
    return order ? order < 0 : left < right;
}
// Leaves out spelling and place, so that a search with alike finds the whole group. This agrees
// with the full order because that one compares without case first.
bool document::key_order::operator()(place left, alike right) const {
    return compare(owner->text_of(owner->nodes_[left].key), right.key) < 0;
}
bool document::key_order::operator()(alike left, place right) const {
    return compare(left.key, owner->text_of(owner->nodes_[right].key)) < 0;
}
bool document::key_order::operator()(place left, exact right) const {
    return compare_exactly(owner->text_of(owner->nodes_[left].key), right.key) < 0;
}
bool document::key_order::operator()(exact left, place right) const {
    return compare_exactly(left.key, owner->text_of(owner->nodes_[right].key)) < 0;
}

// Returns null when the caller has to scan the members itself.
const document::key_index* document::index_of(place parent) const {
    const node& object = nodes_[parent];
    // This test comes first, so an object that shrinks to 32 members is scanned again, while
    // forget and replace still keep its index current.
    if (object.content.length <= few_members) return nullptr;
    if (const auto found = indexes_.find(parent); found != indexes_.end()) return &found->second;
    // The first 15 searches are just counted, and the 16th builds the index.
    if (++object.searches < few_searches) return nullptr;
    const std::span<const place> all = members(object);
    return &indexes_.try_emplace(parent, all.begin(), all.end(), key_order{this}).first->second;
}

// The places are copied, so remove can change the index while it goes through them.
std::vector<document::place> document::equal_members(place parent, std::string_view key) const {
    std::vector<place> found;
    if (const key_index* index = index_of(parent)) {
        const auto [first, last] = index->equal_range(exact{key});
        found.assign(first, last);
    } else {
        std::ranges::copy_if(members(nodes_[parent]), std::back_inserter(found),
                             [&](place each) { return text_of(nodes_[each].key) == key; });
    }
    return found;
}

// Of several members with this key, the one that was made last counts.
std::optional<document::place> document::find_member(place parent, std::string_view key, matching how) const {
    std::optional<place> equal, similar;
    if (const key_index* index = index_of(parent)) {
        // The entry before the upper bound is the last one that isn't above the key. It may belong
        // to a smaller key, hence the comparison.
        if (const auto after = index->upper_bound(exact{key}); after != index->begin())
            if (const place last = *std::prev(after); text_of(nodes_[last].key) == key) return last;
        if (how == matching::exact) return {};
        const auto [first, last] = index->equal_range(alike{key});
        // The group is sorted by spelling before place, so its newest member can stand anywhere in
        // it.
        return first == last ? std::optional<place>() : *std::max_element(first, last);
    }
    // An empty optional is less than one with a value, so max takes the first match and then the
    // highest place.
    for (const place each : members(nodes_[parent])) {
        const std::string_view other = text_of(nodes_[each].key);
        if (other == key)
            equal = std::max(equal, std::optional(each));
        else if (how == matching::ignore_case && !equal && compare(other, key) == 0)
            similar = std::max(similar, std::optional(each));
    }
    return equal ? equal : similar;
}

item document::find(item object, std::u16string_view key, matching how) const {
    std::string name;
    if (!at(object, kind::object) || !encode(encoding::utf8, key, name)) return no_item;
    const std::optional<place> found = find_member(static_cast<place>(object - first_), name, how);
    return found ? first_ + static_cast<item>(*found) : no_item;
}

void document::forget(place parent, place member) {
    // The key of the member must still be intact here, since the index finds the member to erase
    // by comparing keys.
    nodes_[member].is_gone = has_waste_ = true;
    indexes_.erase(member);
    if (const auto index = indexes_.find(parent); index != indexes_.end()) index->second.erase(member);
}

// The key of next must be set before the call, as the index sorts it by that key.
void document::replace(place parent, place former, place next) {
    forget(parent, former);
    const piece& run = nodes_[parent].content;
    // remove moves later children down without renewing their ranks, so a rank may be too high.
    // The search therefore walks down from it, and former must be among the children.
    std::uint32_t rank = std::min(nodes_[former].rank, run.length - 1);
    while (children_[run.start + rank] != former) --rank;
    children_[run.start + rank] = next;
    nodes_[next].rank = rank;
    if (const auto index = indexes_.find(parent); index != indexes_.end()) index->second.insert(next);
}

bool document::remove(item object, std::u16string_view key, matching how) {
    const item found = find(object, key, how);
    if (found == no_item) return false;
    const auto parent = static_cast<place>(object - first_);
    const std::string_view name = text_of(at(found)->key);
    // Older duplicates are collected too, since otherwise the next search would find one of them.
    const std::vector<place> equal = equal_members(parent, name);
    for (const place each : equal) forget(parent, each);

    piece& run = nodes_[parent].content;
    const auto first = children_.begin() + run.start, last = first + run.length;
    const auto hole = std::find(first, last, std::ranges::min(equal));
    // A single gap is closed by moving the rest down by one. With duplicates, remove_if goes by
    // the marks that forget has set, so forget must run before.
    const auto end = equal.size() == 1
                         ? std::move(hole + 1, last, hole)
                         : std::remove_if(hole, last, [this](place each) { return nodes_[each].is_gone; });
    run.length = static_cast<std::uint32_t>(end - first);
    return true;
}

}  // namespace shr::json
