// The dialogs for mail: logging on, and the address book. `gui/dialogs.h` tells what all dialogs do.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "gui/window.h"
#include "shr/addressbook.h"
#include "shr/mail.h"

namespace gui {

struct mail_logon {
    std::u16string profile;  // the profile's title
    std::u16string password;
};
// The dialog begins with the profile of `refused`, a logon that has failed, and tells the user so.
std::optional<mail_logon> ask_for_mail_logon(HWND owner, std::span<const shr::mail::profile> profiles,
                                             const std::optional<mail_logon>& refused);

// An address book to choose from. Where it may be changed, the dialogs can also make and change its cards.
struct shown_address_book {
    const shr::mail::address_book& book;
    bool may_change = true;
};
void show_address_book(HWND owner, const shown_address_book& shown);
// Lets the user choose one person. At first the list shows those whom `text` fits.
std::optional<shr::mail::recipient> choose_person(HWND owner, const shown_address_book& shown,
                                                  std::u16string_view text);
// Changes the recipients of a message. False when the user declines.
[[nodiscard]] bool choose_recipients(HWND owner, const shown_address_book& shown,
                                     std::vector<shr::mail::recipient>& recipients);
// Shows name and address of a person, who gets a card when there was none. False when the user declines.
[[nodiscard]] bool show_person(HWND owner, const shown_address_book& shown, shr::mail::recipient& who);

}  // namespace gui
