#include "shr/schemawork.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

#include "shr/xmlreader.h"

namespace shr::xml {

std::int64_t work_of_schema(std::string_view bytes) {
    std::int64_t work = 0, parts = 0, optional = 0;
    int depth = 0, type = 0;  // the depth of the type or group that is being read
    reader from(bytes, type_name::passed_over);
    for (piece each; (each = from.next()) != piece::end && each != piece::mistake;) {
        if (each == piece::element) {
            ++depth;
            const std::string& name = from.name();
            if (depth == 1 && name != "schema") return 0;
            if (!type && (name == "complexType" || name == "group")) type = depth;
            parts += name == "element" || name == "any" || name == "group";
            optional += from.attribute("minOccurs") == "0";
        } else if (each == piece::element_end && depth-- == type) {
            work += optional * optional * optional + 2 * parts * parts;
            type = 0;
            parts = optional = 0;
        }
    }
    return work;
}

namespace {

// An `xs:unique`, `xs:key` or `xs:keyref`. Names have no prefixes.
struct key_rule {
    std::string within;  // the element that it belongs to
    std::string name, refers_to;
    std::vector<std::string> items;  // the elements that have the keys; "*" for any
    bool is_gathered = false;        // an element around refers to the keys of all such elements
    std::int64_t all = 0;
    std::vector<std::int64_t> here = {};  // in each open element of this kind
};

std::string without_prefix(std::string_view name) { return std::string(name.substr(name.rfind(':') + 1)); }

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

std::vector<key_rule> key_rules(std::string_view schema) {
    std::vector<key_rule> rules;
    std::vector<std::string> elements;  // that are open; "" for others than declarations of elements
    reader from(schema, type_name::passed_over);
    for (piece each; (each = from.next()) != piece::end && each != piece::mistake;) {
        if (each == piece::element_end) elements.pop_back();
        if (each != piece::element) continue;
        const std::string& kind = from.name();
        if (kind == "unique" || kind == "key" || kind == "keyref")
            rules.push_back({elements.empty() ? "" : elements.back(),
                             from.attribute("name"),
                             without_prefix(from.attribute("refer")),
                             {}});
        if (kind == "selector" && !rules.empty()) rules.back().items = last_names(from.attribute("xpath"));
        elements.push_back(kind == "element" ? from.attribute("name") : "");
    }
    for (const key_rule& reference : rules)
        for (key_rule& each : rules)
            each.is_gathered |= !reference.refers_to.empty() && reference.refers_to == each.name &&
                                reference.within != each.within;
    return rules;
}

class key_counter {
  public:
    key_counter(std::vector<key_rule>& rules, std::int64_t most) : most_(most) {
        for (key_rule& each : rules) {
            within_.emplace(each.within, &each);
            for (const std::string& name : each.items) items_.emplace(name, &each);
        }
    }

    // The parser has limited their depth.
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
            for (std::int64_t& keys : rule.here) ++keys, ++work_;
        }
    }

    std::unordered_multimap<std::string, key_rule*> within_, items_;
    std::int64_t most_, work_ = 0;
};

}  // namespace

std::int64_t work_of_keys(std::string_view schema, const xmlNode* root, std::int64_t most) {
    std::vector<key_rule> rules = key_rules(schema);
    if (rules.empty() || !root) return 0;
    key_counter counter(rules, most);
    counter.count(root);
    return counter.work();
}

}  // namespace shr::xml
