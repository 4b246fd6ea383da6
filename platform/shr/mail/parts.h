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

    // The plain text, else that of the HTML.
    std::u16string text() const;
    attached_bytes file(std::size_t index) const;

    GMimeTextPart *plain = nullptr, *html = nullptr;
    std::vector<GMimeObject*> files;

  private:
    void add(GMimeObject* each, int depth, bool is_alternative);
};

GMimeAddressType address_type(recipient_class kind);
std::vector<recipient> recipients_of(GMimeMessage* whole, recipient_class kind);
std::u16string header_of(GMimeMessage* whole, const char* name);
std::u16string conversation_of(GMimeMessage* whole);

}  // namespace shr::mail
