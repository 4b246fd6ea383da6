// The user's address book: a folder of vCard files, one contact in each, as other desktop programs keep it.
//
// Cards in its subfolders count, too. A new card goes into the first subfolder, if there is one. The folder
// is read at each call, since other programs write there as well.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "shr/mail.h"

namespace shr::mail {

class address_book {
  public:
    // Takes the folder that the profile names, or ~/.contacts.
    explicit address_book(const profile& whose);

    // Returns all contacts, sorted by name: one entry for each address, the preferred address first.
    std::vector<recipient> all() const;
    // Writes name and address into the recipient's card, which is found by `who.contact` or, without that, by
    // the former address. The rest of the card stays. Makes a missing card, and sets `who.contact`.
    [[nodiscard]] bool save(recipient& who, std::u16string_view former_address) const;

  private:
    struct card_file;
    std::vector<card_file> cards() const;
    std::vector<std::string> folders() const;

    std::string folder_;
};

// Whether each word of the text begins a word of the name or the address.
bool fits(const recipient& who, std::u16string_view text);
// Returns the recipients with this whole name or address, in any case: one entry for each contact.
std::vector<recipient> known_as(std::u16string_view text, std::span<const recipient> all);
// Returns what known_as() does or, when that is nothing, the recipients that the text `fits`.
std::vector<recipient> named_by(std::u16string_view text, std::span<const recipient> all);

}  // namespace shr::mail
