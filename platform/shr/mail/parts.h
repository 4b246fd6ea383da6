// The parts of a parsed message. The message must outlive them.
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

    // All text in the message itself. Of alternative forms the plain text counts, else that of the HTML.
    std::u16string text;
    std::vector<GMimeObject*> files;

  private:
    struct reading;
    reading add(GMimeObject* each, int depth);
    static reading read_text(GMimeObject* each);
};

// Converts a text from any character set that mail comes in, even when it names a wrong one.
std::string utf8_of(GMimeTextPart* part, bool is_html);

// The file name for a text that is read as a file.
inline constexpr char16_t text_file[] = u"message.txt";

// Stands for the missing address of a recipient in a draft, who would otherwise be lost on reading.
inline constexpr char no_address[] = "\"\"";

GMimeAddressType address_type(recipient_class kind);
std::vector<recipient> recipients_of(GMimeMessage* whole, recipient_class kind);
std::u16string header_of(GMimeMessage* whole, const char* name);
std::u16string conversation_of(GMimeMessage* whole);

}  // namespace shr::mail
