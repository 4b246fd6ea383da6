// Whatever a card holds, a name and an address that are put there are read back from its bytes.
#include "shr/mail/vcard.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using shr::mail::vcard;
    vcard card({reinterpret_cast<const char*>(data), size});
    if (!card) return 0;
    const std::vector<std::u16string> before = card.addresses();
    card.set_name(u"Änna; Berg, B\\");
    card.change_address(before.empty() ? u"" : before.back(), u"new@example.org");
    const vcard again(card.bytes());
    if (!again || again.text("FN") != u"Änna; Berg, B\\" || again.addresses() != card.addresses())
        std::abort();
    return 0;
}
