#include <chrono>

#include "shr/fileaddress.h"
#include "shr/mail.h"
#include "shr/mail/message.h"
#include "shr/process.h"
#include "win/message.h"
#include "win/path.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

using namespace std::chrono_literals;

// xdg-email may run as long as the mail program. After this time it counts as a success.
constexpr auto time_to_fail = 10s;

std::string lines_for_addresses(std::u16string_view text) {
    std::string lines;
    for (const char each : win::to_utf8(text))
        if (each == '\n')
            lines += "\r\n";
        else if (each != '\r')
            lines += each;
    return lines;
}

// Returns an address for xdg-email. The files are named beside it: mail programs take none from an address,
// since a web page could have written it.
std::string address_for(const message& draft) {
    std::string address = "mailto:", fields;
    const auto add = [&](const char* name, const std::string& value) {
        if (!value.empty())
            fields.append(fields.empty() ? "?" : "&").append(name) += escaped_in_address(value);
    };
    for (const recipient& each : draft.recipients) {
        const std::string its = address_of(each);
        switch (each.kind) {
            case recipient_class::originator: break;
            case recipient_class::to:
                if (!its.empty())
                    address.append(address.ends_with(':') ? "" : ",") += escaped_in_address(its);
                break;
            case recipient_class::copy: add("cc=", its); break;
            case recipient_class::blind_copy: add("bcc=", its); break;
        }
    }
    add("subject=", win::to_utf8(draft.subject));
    add("body=", lines_for_addresses(draft.text));
    return address + fields;
}

struct opening {
    std::future<int> program;
    std::chrono::steady_clock::time_point until = std::chrono::steady_clock::now() + time_to_fail;

    static bool is_over(void* self) {
        const auto& it = *static_cast<const opening*>(self);
        return it.program.wait_for(0s) == std::future_status::ready ||
               std::chrono::steady_clock::now() > it.until;
    }
};

}  // namespace

status compose(const message& draft, const waiting& wait) {
    std::vector<std::string> words{"xdg-email", "--utf8"};
    for (const attachment& each : draft.files) {
        if (!win::is_plain_file(each.path)) return status::attachment_not_found;
        words.insert(words.end(), {"--attach", win::native_path(each.path)});
    }
    words.push_back(address_for(draft));
    opening it{start_program(std::move(words))};
    if (!it.program.valid()) return status::failure;
    // The timer wakes the message loop, which then asks whether the program has ended.
    const std::uintptr_t timer = SetTimer(nullptr, 0, 50, nullptr);
    wait(opening::is_over, &it);
    KillTimer(nullptr, timer);
    const bool has_failed = it.program.wait_for(0s) == std::future_status::ready && it.program.get() != 0;
    return has_failed ? status::failure : status::success;
}

}  // namespace shr::mail
