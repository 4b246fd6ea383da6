/*
 * Gives the fields and slots of the system classes their final numbers and checks those that the
 * class texts state. Ids and names are checked first, which also builds the index by name that
 * finds ancestors. Then each class is numbered after its ancestor, starting from a copy of the
 * ancestor's slots and its field count. Mistakes are collected and the work goes on, so one run
 * can report many. The results point into the declarations, which must outlive them and stay in
 * place.
 */
#include "numbers.h"

#include <algorithm>
#include <set>

#include "shr/textview.h"

namespace classes {

namespace {

class numbering {
  public:
    explicit numbering(declarations& all) : all_(all) {}

    std::vector<std::unique_ptr<numbered_class>> run() {
        check_types();
        check_items();
        for (class_declaration& each : all_.classes) number(each);
        return std::move(done_);
    }

  private:
    void report(const source_line& where, const std::string& message) {
        all_.mistakes.push_back(where.with(message));
    }

    // Enumerations and classes share one range of ids and one set of names. Of two classes with
    // the same name, the index keeps the first, so descendants are attached to that one.
    void check_types() {
        std::set<std::uint16_t> ids;
        std::set<std::u16string> names;
        auto check = [&](const auto& type) {
            if (!type.id || *type.id < 0x4000 || *type.id >= 0x8000)
                report(type.where, "an id from 16384 to 32767 expected");
            else if (!ids.insert(*type.id).second)
                report(type.where, "another type has this id");
            if (!names.insert(type.name).second) report(type.where, "another type has this name");
        };
        for (const enumeration& each : all_.enumerations) check(each);
        for (class_declaration& each : all_.classes) {
            check(each);
            by_name_.emplace(each.name, &each);
        }
    }

    // Item names must differ across all enumerations, not just within one.
    void check_items() {
        std::set<std::u16string> names;
        for (const enumeration& each : all_.enumerations)
            for (const enumeration::item& item : each.items)
                if (!names.insert(item.name).second)
                    report(each.where,
                           "another item is called " + std::string(item.name.begin(), item.name.end()));
    }

    // Numbers a class once, going up to its ancestor first, and returns the known result on later
    // calls. The null entry marks a class still in work; meeting it again means a circle. If A
    // descends from B and B from A, the inner call for A reports this and returns null, B is
    // finished without an ancestor, and A is built on B.
    const numbered_class* number(class_declaration& declared) {
        auto [place, is_new] = known_.emplace(&declared, nullptr);
        if (!is_new) {
            if (!place->second) report(declared.where, "the class descends from itself");
            return place->second;
        }
        auto made = std::make_unique<numbered_class>();
        made->declared = &declared;
        made->ancestor = find_ancestor(declared);
        if (made->ancestor) {
            made->field_count = made->ancestor->field_count;
            made->slots = made->ancestor->slots;
        }
        number_fields(*made);
        number_prototypes(*made);
        // The ancestor was added during the recursion, so it stands before this class. Moving the
        // pointer leaves the class at its address, which descendants keep.
        done_.push_back(std::move(made));
        // Looks the entry up again, because the recursion may have added classes and made `place`
        // invalid.
        return known_[&declared] = done_.back().get();
    }

    const numbered_class* find_ancestor(const class_declaration& declared) {
        if (declared.ancestor.empty()) return nullptr;
        auto found = by_name_.find(declared.ancestor);
        if (found != by_name_.end()) return number(*found->second);
        report(declared.where, "there is no such ancestor");
        return nullptr;
    }

    // Searches the given class and then its ancestors, hidden fields included; null as the start
    // finds nothing.
    static const field* find_field(const numbered_class* of, const std::u16string& name) {
        for (; of; of = of->ancestor)
            for (const member& each : of->declared->members)
                if (auto* other = std::get_if<field>(&each.fact); other && other->name == name) return other;
        return nullptr;
    }

    // Builds the member list anew, since hidden fields have to be put in between. With 5 fields so
    // far and a stated number of 7, hidden fields 5 and 6 are added and the field gets 7. A stated
    // number of 3 would be reported, and the field gets 5 all the same.
    void number_fields(numbered_class& made) {
        std::vector<member> members;
        std::set<std::u16string> names;
        for (member& each : made.declared->members) {
            if (auto* one = std::get_if<field>(&each.fact)) {
                if (!names.insert(one->name).second || find_field(made.ancestor, one->name))
                    report(each.where, "the class has this field already");
                // A field without a stated number compares as less than any count, so it adds no
                // hidden fields.
                while (one->number > made.field_count)
                    members.push_back(hidden_field(each.where, made.field_count++));
                if (one->number && one->number != made.field_count)
                    report(each.where, "the field would have number " + std::to_string(made.field_count));
                one->number = made.field_count++;
            } else if (auto* again = std::get_if<initial_value>(&each.fact)) {
                // A new initial value for an inherited field takes its type from the declaration
                // in the ancestor.
                if (const field* inherited = find_field(made.ancestor, again->field))
                    again->type = inherited->type;
            }
            members.push_back(std::move(each));
        }
        made.declared->members = std::move(members);
    }

    static member hidden_field(const source_line& where, std::uint16_t number) {
        return {where, field{number, u"reserved" + shr::digits(number), {u"int"}, {}, true}};
    }

    // Gives each prototype the slot of a matching one, or a new slot at the end.
    void number_prototypes(numbered_class& made) {
        // The list is complete before pointers to its elements go into `slots`; adding to it later
        // could leave them dangling.
        made.prototypes = prototypes_of(all_, *made.declared);
        // One name can have several slots, one for each form of a function, so a name may lead to
        // more than one.
        std::unordered_multimap<std::u16string, std::size_t> named;
        for (std::size_t slot = 0; slot < made.slots.size(); ++slot)
            named.emplace(made.slots[slot]->name, slot);
        for (prototype& each : made.prototypes) {
            auto [first, last] = named.equal_range(each.name);
            auto same = std::find_if(
                first, last, [&](const auto& other) { return each.matches(*made.slots[other.second]); });
            std::size_t slot = same == last ? made.slots.size() : same->second;
            if (same == last) {
                // Only holds the place; the prototype is entered at the end of this round, before
                // the next search reads the slot.
                made.slots.push_back(nullptr);
                named.emplace(each.name, slot);
            } else if (slot >= inherited_slots(made)) {
                // A match behind the inherited slots can only have been added by this class
                // itself.
                report(each.where, "the class has the same function already");
            }
            // A number in the class text is a check and does not move the member: the computed
            // slot is used in either case.
            if (each.slot && each.slot != slot)
                report(each.where, "the slot would be " + std::to_string(slot));
            each.slot = static_cast<std::uint16_t>(slot);
            // An override replaces the inherited entry in this class's copy; the ancestor's own
            // table stays unchanged.
            made.slots[slot] = &each;
        }
    }

    static std::size_t inherited_slots(const numbered_class& of) {
        return of.ancestor ? of.ancestor->slots.size() : 0;
    }

    declarations& all_;
    std::unordered_map<std::u16string, class_declaration*> by_name_;
    // Null while a class is in work, its result afterwards.
    std::unordered_map<const class_declaration*, const numbered_class*> known_;
    std::vector<std::unique_ptr<numbered_class>> done_;
};

}  // namespace

std::vector<std::unique_ptr<numbered_class>> number_classes(declarations& all) {
    return numbering(all).run();
}

}  // namespace classes
