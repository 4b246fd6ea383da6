/*
 * Expands what a class declares into a flat list of prototypes, whose order later decides the
 * numbers of new slots. A visitor goes through the members in the order of the text; functions,
 * events, attributes and reserved slots each add prototypes, while other facts add none. Functions
 * with a choice of argument types become several prototypes, and attributes go through
 * functions_of first. The comparison in prototype::matches then decides which of them share a slot
 * with an inherited one.
 */
#include "members.h"

#include <algorithm>

namespace classes {

namespace {

const type_choice type_long_value{u"long"};

// Serves one class and one run: the counters for arrays and reserved slots begin at zero, and run
// moves the result out.
class member_expansion {
  public:
    member_expansion(declarations& all, const class_declaration& declared) : all_(all), declared_(declared) {}

    std::vector<prototype> run() {
        for (const member& each : declared_.members) {
            // The add functions below take the source line from here, so it must be set before the
            // visit.
            where_ = &each.where;
            std::visit([this](const auto& fact) { add(fact); }, each.fact);
        }
        return std::move(made_);
    }

  private:
    // The reference holds only until the next prototype is added, since the vector may move its
    // elements.
    prototype& add(const std::u16string& name, signature shape, const std::string& exported) {
        made_.push_back({*where_, name, false, false, {}, std::move(shape), exported, {}});
        return made_.back();
    }

    // Takes the facts that need no slot, such as fields; the overloads below win for their own
    // types.
    template <typename Other>
    void add(const Other&) {}

    void add(const function& fact) {
        for (signature& shape : variants(fact.shape))
            add(fact.name, std::move(shape), fact.exported).only_computes = fact.only_computes;
    }

    // An event without a shape of its own returns long and takes its arguments from the system
    // event of its token. A shape in the class text replaces both. An unknown token is reported
    // and the event gets no prototype.
    void add(const event& fact) {
        signature shape = fact.shape.value_or(signature{{}, type_long_value});
        std::optional<std::uint16_t> token;
        if (!fact.token.empty()) {
            auto known = std::find_if(all_.events.begin(), all_.events.end(),
                                      [&](const system_event& each) { return each.name == fact.token; });
            if (known == all_.events.end()) {
                all_.mistakes.push_back(where_->with("there is no such system event"));
                return;
            }
            token = known->token;
            if (!fact.shape) shape.arguments = known->arguments;
        }
        prototype& made = add(fact.name, std::move(shape), fact.exported);
        made.is_event = true;
        made.token = token;
        made.slot = fact.slot;
    }

    void add(const attribute& fact) {
        for (attribute_function& each : functions_of(fact, arrays_)) {
            // Compares the exported name too, so only a function that is really the same one is
            // left out.
            bool is_there = std::any_of(made_.begin(), made_.end(), [&](const prototype& other) {
                return other.name == each.name && other.exported == each.exported;
            });
            // All arrays of a class share their lower bound.
            if (each.name.empty() || is_there) continue;
            for (signature& shape : variants(each.shape)) add(each.name, std::move(shape), each.exported);
        }
        // Counted after the functions are made, so the first array sees 0 arrays before it.
        arrays_ += fact.type.is_array;
    }

    void add(const reserved_slots& fact) {
        for (unsigned i = 0; i < fact.count; ++i) {
            // The number runs on through the class: reservations of 2 and then 1 slots end in 1, 2
            // and 3. With the class name in front, they do not match reserved slots of an ancestor
            // with another name.
            std::string number = std::to_string(++reserved_);
            add(u"reserved_" + declared_.name + std::u16string(number.begin(), number.end()), {}, {})
                .is_hidden = true;
        }
    }

    declarations& all_;
    const class_declaration& declared_;
    const source_line* where_ = nullptr;
    std::vector<prototype> made_;
    unsigned arrays_ = 0, reserved_ = 0;
};

}  // namespace

// Events match by name alone. Functions also need the same number of arguments, with equal types
// and array marks. Of the passing modes only pass_variable makes a difference, and the return type
// is not compared.
bool prototype::matches(const prototype& other) const {
    if (is_event != other.is_event || name != other.name) return false;
    auto same = [](const argument& a, const argument& b) {
        return a.types[0].name == b.types[0].name && a.types[0].is_array == b.types[0].is_array &&
               (a.mode == pass_variable) == (b.mode == pass_variable);
    };
    return is_event || std::equal(shape.arguments.begin(), shape.arguments.end(),
                                  other.shape.arguments.begin(), other.shape.arguments.end(), same);
}

std::array<attribute_function, 5> functions_of(const attribute& declared, unsigned arrays_before) {
    const argument value{pass_value, {declared.type}, u"value"};
    const argument dimension{pass_value, {type_long_value}, u"dimension", true};
    const argument count{pass_value, {{u"uint"}}, u"count"};
    const argument subscripts{pass_value, {{u"long", true}}, u"subscripts"};
    std::u16string upper = u"getindirectarray";
    // The second array has one before it and gets the digit 2, the third gets 3. One character is
    // added, so this gives digits up to the ninth array.
    if (arrays_before > 0) upper += static_cast<char16_t>(u'1' + arrays_before);
    std::array<attribute_function, 5> all{{
        {u"set_" + declared.name, declared.set, {{value}, {u"int"}}},
        {u"get_" + declared.name, declared.get, {{}, declared.type}},
        {u"get1dlowerbound", declared.low, {{dimension}, type_long_value}},
        {upper + u"upperbound", declared.count, {{dimension}, type_long_value}},
        {u"item_" + declared.name, declared.item, {{count, subscripts}, {declared.type.name}}},
    }};
    // An entry without a native function keeps its place in the array, but its empty name tells
    // callers to skip it.
    for (attribute_function& each : all)
        if (each.exported.empty()) each.name.clear();
    return all;
}

std::vector<prototype> prototypes_of(declarations& all, const class_declaration& declared) {
    return member_expansion(all, declared).run();
}

}  // namespace classes
