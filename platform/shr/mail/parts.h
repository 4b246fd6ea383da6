// What a parsed message consists of. It must stay as long as this.
#pragma once

#include <string>
#include <vector>

#include "shr/mail.h"
#include "shr/mail/gmime.h"

namespace shr::mail {

struct attached_bytes {
    std::u16string name;
    std::string bytes;
    bool operator==(const attached_bytes&) const = default;
};

struct parts {
    explicit parts(GMimeMessage* whole);

    attached_bytes file(std::size_t index) const;

    // All that stands in the message itself. Of several forms of one text that is the plain one, else that of
    // the HTML.
    std::u16string text;
    std::vector<GMimeObject*> files;

  private:
    struct reading;
    reading add(GMimeObject* each, int depth);
    static reading read_text(GMimeObject* each);
};

// In any character set that mail comes in, whatever it says of that.
std::string utf8_of(GMimeTextPart* part, bool is_html);

// Of a text that is read as a file.
inline constexpr char16_t text_file[] = u"message.txt";

// In a draft, whose recipients may still lack an address: what has none at all is not read again.
inline constexpr char no_address[] = "\"\"";

GMimeAddressType address_type(recipient_class kind);
std::vector<recipient> recipients_of(GMimeMessage* whole, recipient_class kind);
std::u16string header_of(GMimeMessage* whole, const char* name);
std::u16string conversation_of(GMimeMessage* whole);

}  // namespace shr::mail
