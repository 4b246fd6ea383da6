/*
 * Wraps the entries of a bus dictionary in a dispatch object whose content never changes once it
 * is made. GetIDsOfNames turns a name into an entry's position and the position into an ID; Invoke
 * takes the position back out of the ID, or looks up the key that Item was given. Both lookups
 * share the name tables that place_of builds once. The type description is made apart from them,
 * when the fixed members or a caller need it.
 */
#include "combus/dictionary.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "com/array.h"
#include "com/description.h"
#include "combus/types.h"
#include "shr/textview.h"

namespace combus {

namespace {

using com::variant;

// Entry i has the ID first_name + i: with first_name at 3, the entry at position 2 has 5. A new
// fixed member must come before first_name, or its ID would also be that of an entry.
enum : DISPID { item_of = DISPID_VALUE, keys = 1, count, first_name };

// Keys are compared as texts, so the number 5 and the text 5 find the same entry. A key that can't
// be converted counts as the empty text.
std::u16string text_of(const VARIANT& key) {
    variant text;
    return SUCCEEDED(VariantChangeType(&text, &key, 0, VT_BSTR)) ? std::u16string(com::view(text.bstrVal))
                                                                 : std::u16string();
}

class held_dictionary : public com::described_object<dictionary> {
  public:
    held_dictionary(std::string type, std::vector<dictionary_entry> entries)
        : type_(std::move(type)), entries_(std::move(entries)) {}

    const std::string& type() const override { return type_; }
    const std::vector<dictionary_entry>& entries() const override { return entries_; }

    HRESULT GetIDsOfNames(const IID& reserved, const char16_t* const* names, std::uint32_t number,
                          LCID locale, DISPID* ids) override {
        // With several names the others are those of arguments, so the base class gets the whole
        // request. It also gets Item, Keys and Count: an entry with such a name is read through
        // Item(name).
        const std::u16string_view name = number == 1 ? names[0] : u"";
        const bool is_of_all = name.empty() || std::ranges::any_of(std::array{u"Item", u"Keys", u"Count"},
                                                                   [&](const char16_t* each) {
                                                                       return shr::same_name(each, name);
                                                                   });
        if (const auto found = is_of_all ? std::nullopt : place_of(name)) {
            ids[0] = first_name + static_cast<DISPID>(*found);
            return S_OK;
        }
        return described_object::GetIDsOfNames(reserved, names, number, locale, ids);
    }
    HRESULT Invoke(DISPID member, const IID&, LCID, std::uint16_t flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO*, std::uint32_t*) override {
        // Reads an entry straight from its ID, without making the description. The test against
        // the size keeps an ID that was never given out from reaching past the entries.
        const bool is_item = member >= first_name && flags & DISPATCH_PROPERTYGET && !arguments->cArgs &&
                             static_cast<std::size_t>(member - first_name) < entries_.size();
        if (is_item) {
            variant answer = entries_[static_cast<std::size_t>(member - first_name)].item;
            if (result) *result = answer.release();
            return S_OK;
        }
        const com::member* const told = described()->choose(member, flags, arguments->cArgs);
        if (!told) return DISP_E_MEMBERNOTFOUND;
        // Item needs its one key, and the other members take no argument. This makes rgvarg[0]
        // valid below.
        if (arguments->cArgs != told->parameters.size()) return DISP_E_BADPARAMCOUNT;
        variant answer;
        if (told->id == item_of)
            answer = find(com::value_in(arguments->rgvarg[0]));
        else if (told->id == keys)
            answer = all_keys();
        else if (told->id == count)
            answer = static_cast<std::int32_t>(entries_.size());
        else
            answer = entries_[static_cast<std::size_t>(told->id - first_name)].item;
        if (result) *result = answer.release();
        return S_OK;
    }

  private:
    std::shared_ptr<const com::type_description> make_description() const;
    // Made at the first use, since most dictionaries are never asked for their names.
    std::shared_ptr<const com::type_description> described() override {
        std::call_once(is_described_, [this] { described_ = make_description(); });
        return described_;
    }
    std::optional<std::size_t> place_of(std::u16string_view name);
    variant find(const VARIANT& key);
    variant all_keys() const;

    const std::string type_;
    // IDs that were given out and the name tables hold positions in this list, so its order must
    // stay as it is.
    const std::vector<dictionary_entry> entries_;
    std::once_flag is_described_;
    std::shared_ptr<const com::type_description> described_;
    std::once_flag has_places_;
    // The first entry of each name, and of each without regard to case.
    std::unordered_map<std::u16string, std::size_t> places_, folded_places_;
};

std::shared_ptr<const com::type_description> held_dictionary::make_description() const {
    auto type = std::make_shared<com::type_description>();
    type->name = u"Dictionary";
    const std::uint32_t both = INVOKE_FUNC | INVOKE_PROPERTYGET;
    type->members = {
        {.id = item_of, .name = u"Item", .kinds = both, .type = VT_VARIANT, .parameters = {{u"name"}}},
        {.id = keys, .name = u"Keys", .kinds = both, .type = VT_ARRAY | VT_VARIANT},
        {.id = count, .name = u"Count", .kinds = both, .type = VT_I4}};
    DISPID next = first_name;
    for (const dictionary_entry& each : entries_)
        type->members.push_back({.id = next++,
                                 .name = text_of(each.key),
                                 .kinds = INVOKE_PROPERTYGET,
                                 .type = static_cast<VARTYPE>(each.item.vt)});
    return type;
}

// Finds an entry by its exact name, else without regard to case.
std::optional<std::size_t> held_dictionary::place_of(std::u16string_view name) {
    // emplace keeps the first of several equal names. With the keys Title and title, place_of
    // gives 0 for Title, 1 for title, and 0 for TITLE, which only the folded table knows. Later
    // calls just read the tables, so they need no lock.
    std::call_once(has_places_, [this] {
        for (std::size_t i = 0; i < entries_.size(); ++i) {
            const std::u16string known = text_of(entries_[i].key);
            places_.emplace(known, i);
            folded_places_.emplace(shr::folded(known), i);
        }
    });
    if (const auto found = places_.find(std::u16string(name)); found != places_.end()) return found->second;
    const auto found = folded_places_.find(shr::folded(name));
    return found == folded_places_.end() ? std::nullopt : std::optional(found->second);
}

variant held_dictionary::find(const VARIANT& key) {
    const auto found = place_of(text_of(key));
    // An unknown key gives null, not an error.
    return found ? entries_[*found].item : variant::null();
}

variant held_dictionary::all_keys() const {
    // In a type such as a{sv} the key's type is the one character after the brace, here s: the bus
    // allows only basic types as keys.
    const std::string key_type = type_.substr(2, 1);
    const bool are_texts = type_of_items(key_type) == VT_BSTR;
    // The array's subscripts begin at 1. Keys that are not texts are kept in variants.
    com::owned_array result(SafeArrayCreateVector(are_texts ? VT_BSTR : VT_VARIANT, 1,
                                                  static_cast<std::uint32_t>(entries_.size())));
    if (!result) return {};
    for (std::size_t i = 0; i < entries_.size(); ++i) com::put_item(*result, i, entries_[i].key);
    return variant::taken(result.release());
}

}  // namespace

variant dictionary_of(std::string type, std::vector<dictionary_entry> entries) {
    const com::reference<IDispatch> made = com::make<held_dictionary>(std::move(type), std::move(entries));
    return variant(made.get());
}

}  // namespace combus
