// The people whom mail goes to: a folder of vCards, one in each file, as other programs of the desktop keep
// it.
//
// Cards in its subfolders count, too; a new one goes into the first of these, if there is one. The folder is
// read at each call, since others write there as well.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "shr/mail.h"

namespace shr::mail {

class address_book {
  public:
    // The one that the profile names, else ~/.contacts.
    explicit address_book(const profile& whose);

    // By name. Who has several addresses is there with each, the preferred one first.
    std::vector<recipient> all() const;
    // Puts name and address into the card of that contact, in place of the former address, by which a person
    // without a contact is known. Whatever else stands there stays. Whom the book doesn't know gets a new
    // card. The recipient has its id then.
    [[nodiscard]] bool save(recipient& who, std::u16string_view former_address) const;

  private:
    struct card_file;
    std::vector<card_file> cards() const;
    std::vector<std::string> folders() const;

    std::string folder_;
};

// Whether each word of the text begins a word of the name or the address.
bool fits(const recipient& who, std::u16string_view text);
// Those with exactly this name or address. One person is there once.
std::vector<recipient> known_as(std::u16string_view text, std::span<const recipient> all);
// The same, or else those whose beginnings the text names.
std::vector<recipient> named_by(std::u16string_view text, std::span<const recipient> all);

}  // namespace shr::mail
