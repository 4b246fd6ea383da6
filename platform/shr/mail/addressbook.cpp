/*
 * Keeps people as vCard files in a folder and its direct subfolders, and finds them by typed text.
 * Nothing is cached: listing and saving both read the folders anew. The list has one entry for
 * each address of a card, and the card's id in `contact` ties these entries together: saving finds
 * the card by it, and searching returns one entry for each. The searches read no files but work on
 * a list that the caller passes in.
 */
#include "shr/addressbook.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <unordered_set>

#include "shr/mail/vcard.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "win/com.h"
#include "win/file.h"
#include "win/path.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

// The last word is always the one being built, so blanks and commas in a row start no second one:
// "Berg, Anna" gives two words. Text without any word gives an empty list.
std::vector<std::u16string> words_of(std::u16string_view text) {
    std::vector<std::u16string> words(1);
    for (const char16_t unit : folded(text))
        if (!is_blank(unit) && unit != u',')
            words.back() += unit;
        else if (!words.back().empty())
            words.emplace_back();
    if (words.back().empty()) words.pop_back();
    return words;
}

// Returns an id for a new card, which also names its file.
std::string new_id() {
    // 8 + 4 + 4 digits fill the first 16 places, and the 8 bytes of Data4 two each from there on;
    // 33 leaves room for the final zero. The result is empty on failure, which save() checks.
    GUID number{};
    if (CoCreateGuid(&number) != 0) return {};
    char text[33];
    std::snprintf(text, sizeof text, "%08x%04x%04x", number.Data1, number.Data2, number.Data3);
    for (int i = 0; i < 8; ++i) std::snprintf(text + 16 + 2 * i, 3, "%02x", number.Data4[i]);
    return text;
}

}  // namespace

struct address_book::card_file {
    std::string path, id;
    vcard card;
};

address_book::address_book(const profile& whose)
    : folder_(win::native_path(whose.contacts.empty() ? u"~/.contacts" : whose.contacts)) {
    const char* const home = std::getenv("HOME");
    // Only the tilde is replaced, so "~/.contacts" becomes "/home/anna/.contacts". Without HOME
    // the path stays as it is.
    if (home && folder_.starts_with("~/")) folder_.replace(0, 1, home);
}

std::vector<std::string> address_book::folders() const {
    std::vector<std::string> found;
    for (const std::string& name : win::names_in(folder_).value_or(std::vector<std::string>()))
        if (!name.starts_with('.') && !name.ends_with(".vcf") &&
            win::is_directory(win::from_utf8(folder_ + "/" + name)))
            found.push_back(folder_ + "/" + name);
    // The order of names_in isn't relied on: save() puts new cards into the first folder, which
    // must be the same one each time.
    std::ranges::sort(found);
    return found;
}

std::vector<address_book::card_file> address_book::cards() const {
    std::vector<std::string> all = folders();
    all.push_back(folder_);
    std::vector<card_file> found;
    for (const std::string& folder : all)
        for (const std::string& name : win::names_in(folder).value_or(std::vector<std::string>())) {
            const std::u16string path = win::from_utf8(folder + "/" + name);
            if (name.starts_with('.') || !name.ends_with(".vcf")) continue;
            // A file that can't be read counts as an empty one, and whatever gives no card is
            // passed over, so one bad file doesn't hide the others.
            vcard card(win::read_plain_file(path).value_or(""));
            if (!card) continue;
            const std::string id = win::to_utf8(card.text("UID"));
            // A card without a UID goes by its file name, so that save() can still find it by
            // `contact`.
            found.push_back({folder + "/" + name, id.empty() ? name : id, std::move(card)});
        }
    return found;
}

std::vector<recipient> address_book::all() const {
    std::vector<recipient> found;
    for (const card_file& each : cards()) {
        const std::u16string name = each.card.text("FN");
        for (const std::u16string& address : each.card.addresses())
            found.push_back({recipient_class::to, name.empty() ? address : name, address, each.id});
    }
    // Stable, so entries of the same name, such as several addresses of one card, keep the order
    // in which they were read.
    std::ranges::stable_sort(found, [](const recipient& a, const recipient& b) {
        return shr_text_compare_no_case(a.name.c_str(), b.name.c_str()) < 0;
    });
    return found;
}

bool address_book::save(recipient& who, std::u16string_view former_address) const {
    std::vector<card_file> known = cards();
    // An id decides alone; the former address counts only when there is none, and must then match
    // exactly. If neither leads to a card, a new one is made, even when an id was given.
    const auto found = std::ranges::find_if(known, [&](const card_file& each) {
        if (!who.contact.empty()) return each.id == who.contact;
        const std::vector<std::u16string> its = each.card.addresses();
        return std::ranges::find(its, former_address) != its.end();
    });
    if (found != known.end()) {
        who.contact = found->id;
        found->card.set_name(who.name);
        found->card.change_address(former_address, who.address);
        return win::save_file(win::from_utf8(found->path), found->card.bytes());
    }
    const std::string id = new_id();
    // A folder that exists already is no error here. It must stand before folders() looks for
    // subfolders in it.
    std::error_code error;
    std::filesystem::create_directories(folder_, error);
    if (id.empty() || error) return false;
    vcard card(id, who.name);
    card.change_address({}, who.address);
    const std::vector<std::string> subfolders = folders();
    const std::string& folder = subfolders.empty() ? folder_ : subfolders.front();
    // The ending makes cards() find the file again. The caller gets the new id only once the file
    // is written.
    if (!win::save_file(win::from_utf8(folder + "/" + id + ".vcf"), card.bytes())) return false;
    who.contact = id;
    return true;
}

bool fits(const recipient& who, std::u16string_view text) {
    std::vector<std::u16string> known = words_of(who.name);
    known.push_back(folded(who.address));
    return std::ranges::all_of(words_of(text), [&](const std::u16string& word) {
        return std::ranges::any_of(known, [&](const std::u16string& each) { return each.starts_with(word); });
    });
}

namespace {

template <typename Test>
std::vector<recipient> people(std::span<const recipient> all, const Test& is_meant) {
    std::vector<recipient> found;
    std::unordered_set<std::string_view> contacts;
    // The test comes before the insertion, so a card whose first address doesn't fit can still be
    // found by its second. The set's views point into `all`, which outlives them.
    for (const recipient& each : all)
        if (is_meant(each) && contacts.insert(each.contact).second) found.push_back(each);
    return found;
}

}  // namespace

std::vector<recipient> known_as(std::u16string_view text, std::span<const recipient> all) {
    return people(all, [sought = trimmed(text)](const recipient& each) {
        return !sought.empty() && (same_name(each.name, sought) || same_name(each.address, sought));
    });
}

// Whole names and addresses go first: "Anna Berg" means just her, though it would also fit Anna
// Berger. Beginnings of words count only when nothing matches as a whole, and blank text finds
// nobody.
std::vector<recipient> named_by(std::u16string_view text, std::span<const recipient> all) {
    std::vector<recipient> found = known_as(text, all);
    if (!found.empty() || trimmed(text).empty()) return found;
    return people(all, [&](const recipient& each) { return fits(each, text); });
}

}  // namespace shr::mail
