#include "shr/schemawork.h"

#include <libxml/tree.h>

#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

namespace shr::xml {

namespace {

std::string without_prefix(std::string_view name) { return std::string(name.substr(name.rfind(':') + 1)); }

std::string name_of(const xmlNode* element) { return reinterpret_cast<const char*>(element->name); }
// Returns an empty text when there is none.
std::string attribute(const xmlNode* of, std::string_view name) {
    for (const xmlAttr* each = of->properties; each; each = each->next)
        if (name == reinterpret_cast<const char*>(each->name) && each->children && each->children->content)
            return reinterpret_cast<const char*>(each->children->content);
    return {};
}

// Recursion is safe, since the parser has limited the depth.
void for_each_child(const xmlNode* of, const auto& visit) {
    for (const xmlNode* each = of->children; each; each = each->next)
        if (each->type == XML_ELEMENT_NODE) visit(each);
}

// The number of parts of an automaton, and how many are optional.
struct counted {
    static constexpr std::int64_t most = 1'000'000;  // any more would take too long as well
    std::int64_t parts = 0, optional = 0;

    counted& operator+=(const counted& other) {
        parts = std::min(parts + other.parts, most);
        optional = std::min(optional + other.optional, most);
        return *this;
    }
};

// Counts the parts of all types. Types, groups and elements may refer to others, which refer to others in
// turn, so that a few lines make millions.
class grammar {
  public:
    explicit grammar(const xmlNode* schema) {
        for_each_child(schema, [this](const xmlNode* each) { read(each, true, nowhere); });
    }

    // A measured formula: an automaton has a step from each part to all that may follow, and compares these.
    std::int64_t work() {
        constexpr std::int64_t for_member = 80;
        std::int64_t sum = patterns_;
        for (std::size_t i = 0; i < all_.size() && sum < INT64_MAX / 2; ++i) {
            const auto [parts, optional] = count(i, 0);
            sum += all_[i].is_union ? parts * for_member : parts * parts * (10 + optional) / 5;
        }
        return sum;
    }

  private:
    struct definition {
        bool is_union = false;
        counted own = {};
        std::vector<std::string> others = {};  // names of the definitions that this one refers to
        enum { unknown, asked, known } state = unknown;
        counted all = {};
    };
    static constexpr std::size_t nowhere = SIZE_MAX;

    std::size_t place_of(const std::string& name) {
        const auto [found, is_new] = places_.try_emplace(name, all_.size());
        if (is_new) all_.emplace_back();
        return found->second;
    }

    // Reads an element and what it contains, which belong to the definition with the index `within`.
    void read(const xmlNode* from, bool is_outermost, std::size_t within) {
        const std::string kind = name_of(from), name = attribute(from, "name"),
                          other = attribute(from, "ref");
        if (kind == "pattern") patterns_ += work_of_pattern(attribute(from, "value"));
        if (kind == "complexType" || (kind == "group" && !name.empty())) {
            within = name.empty() ? all_.size() : place_of(kind + name);
            if (name.empty()) all_.emplace_back();
        } else if (kind == "simpleType" && !name.empty()) {
            within = place_of(kind + name);
        } else if (kind == "element" && is_outermost) {
            if (const std::string head = without_prefix(attribute(from, "substitutionGroup"));
                !head.empty()) {
                definition& first = all_[place_of("element" + head)];
                first.own += {1, 0};
                first.others.push_back("element" + name);
            }
        } else if (within != nowhere) {
            definition& in = all_[within];
            const bool is_part = kind == "element" || kind == "any" || kind == "group";
            in.own += {is_part, attribute(from, "minOccurs") == "0"};
            if (is_part && !other.empty()) in.others.push_back(kind + without_prefix(other));
            if (kind == "union") add_members(in, attribute(from, "memberTypes"));
        }
        for_each_child(from, [&](const xmlNode* each) { read(each, false, within); });
    }

    static void add_members(definition& to, const std::string& types) {
        to.is_union = true;
        for (std::size_t begin = 0; begin < types.size();) {
            const std::size_t end = std::min(types.find(' ', begin), types.size());
            if (end > begin)
                to.others.push_back("simpleType" + without_prefix(types.substr(begin, end - begin)));
            begin = end + 1;
        }
        to.own += {1, 0};
    }

    // Grows with the cube of the optional parts.
    static std::int64_t work_of_pattern(std::string_view text) {
        constexpr std::int64_t most = 100'000;
        const auto may_be_missing = [](char each) { return each == '?' || each == '*' || each == '{'; };
        const std::int64_t optional =
            std::min<std::int64_t>(std::ranges::count_if(text, may_be_missing), most);
        return optional * optional * optional / 8;
    }

    counted count(std::size_t place, int depth) {
        constexpr int deepest = 500;
        definition& its = all_[place];
        if (its.state == definition::known) return its.all;
        if (its.state == definition::asked) return {};  // the definition refers to itself
        if (depth > deepest) return {counted::most, counted::most};
        its.state = definition::asked;
        its.all = its.own;
        for (const std::string& each : its.others)
            if (const auto found = places_.find(each); found != places_.end())
                its.all += count(found->second, depth + 1);
        its.state = definition::known;
        return its.all;
    }

    std::vector<definition> all_;
    std::unordered_map<std::string, std::size_t> places_;
    std::int64_t patterns_ = 0;
};

}  // namespace

std::int64_t work_of_schema(const xmlNode* schema) { return grammar(schema).work(); }

namespace {

// An `xs:unique`, `xs:key` or `xs:keyref`. Names have no prefixes.
struct key_rule {
    std::string within;  // the element that the rule belongs to
    std::string name, refers_to;
    std::vector<std::string> items;  // the elements that have the keys; "*" for any
    bool is_gathered = false;        // an element further out refers to the keys of all such elements
    std::int64_t all = 0;
    std::vector<std::int64_t> here = {};  // counts of keys, in each open element of this kind
};

// The last names of paths such as "p:order/p:item | .//note".
std::vector<std::string> last_names(std::string_view paths) {
    std::vector<std::string> names;
    for (std::size_t begin = 0; begin <= paths.size();) {
        const std::size_t end = std::min(paths.find('|', begin), paths.size());
        std::string_view path = paths.substr(begin, end - begin);
        path = path.substr(0, path.find_last_not_of(" \t\r\n") + 1);
        names.push_back(without_prefix(path.substr(path.find_last_of("/ \t\r\n") + 1)));
        begin = end + 1;
    }
    return names;
}

void add_key_rules(std::vector<key_rule>& rules, const xmlNode* from) {
    const std::string within = name_of(from) == "element" ? attribute(from, "name") : "";
    for_each_child(from, [&](const xmlNode* each) {
        const std::string kind = name_of(each);
        if (kind == "unique" || kind == "key" || kind == "keyref")
            rules.push_back({within, attribute(each, "name"), without_prefix(attribute(each, "refer")), {}});
        if (kind == "selector" && !rules.empty()) rules.back().items = last_names(attribute(each, "xpath"));
        add_key_rules(rules, each);
    });
}

std::vector<key_rule> key_rules(const xmlNode* schema) {
    std::vector<key_rule> rules;
    add_key_rules(rules, schema);
    for (const key_rule& reference : rules)
        for (key_rule& each : rules)
            each.is_gathered |= !reference.refers_to.empty() && reference.refers_to == each.name &&
                                reference.within != each.within;
    return rules;
}

class key_counter {
  public:
    key_counter(std::vector<key_rule>& rules, std::int64_t most, bool compares_all)
        : most_(most), compares_all_(compares_all) {
        for (key_rule& each : rules) {
            within_.emplace(each.within, &each);
            for (const std::string& name : each.items) items_.emplace(name, &each);
        }
    }

    // Recursion is safe, since the parser has limited the depth.
    void count(const xmlNode* element) {
        const std::string name = reinterpret_cast<const char*>(element->name);
        add(name);
        add("*");
        const auto [begin, end] = within_.equal_range(name);
        for (auto each = begin; each != end; ++each) each->second->here.push_back(0);
        for (const xmlNode* child = element->children; child && work_ <= most_; child = child->next)
            if (child->type == XML_ELEMENT_NODE) count(child);
        for (auto each = begin; each != end; ++each) {
            work_ += square(each->second->here.back());
            each->second->here.pop_back();
        }
    }
    std::int64_t work() const { return work_; }

  private:
    static std::int64_t square(std::int64_t number) { return number * number; }

    void add(const std::string& name) {
        const auto [begin, end] = items_.equal_range(name);
        for (auto each = begin; each != end; ++each) {
            key_rule& rule = *each->second;
            if (rule.is_gathered) work_ += 2 * rule.all++;
            for (std::int64_t& keys : rule.here) keys += compares_all_, ++work_;
        }
    }

    std::unordered_multimap<std::string, key_rule*> within_, items_;
    std::int64_t most_, work_ = 0;
    bool compares_all_;
};

}  // namespace

std::int64_t work_of_keys(const xmlNode* schema, const xmlNode* root, std::int64_t most, bool compares_all) {
    std::vector<key_rule> rules = key_rules(schema);
    if (rules.empty() || !root) return 0;
    key_counter counter(rules, most, compares_all);
    counter.count(root);
    return counter.work();
}

}  // namespace shr::xml
