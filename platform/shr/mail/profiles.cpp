#include <algorithm>
#include <cstdio>

#include "shr/mail.h"
#include "shr/plainread.h"
#include "shr/profile.h"
#include "shr/textview.h"
#include "win/path.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

std::vector<std::u16string> sections(std::string_view bytes) {
    std::vector<std::u16string> found;
    while (!bytes.empty()) {
        const std::size_t length = line_length(encoding::utf8, bytes);
        const std::u16string text = decode(encoding::utf8, bytes.substr(0, length));
        const std::u16string_view line = trimmed(text);
        if (const std::size_t close = line.find(u']'); line.starts_with(u'[') && close != line.npos)
            found.emplace_back(trimmed(line.substr(1, close - 1)));
        bytes.remove_prefix(length + line_end_size(encoding::utf8, bytes.substr(length)));
    }
    return found;
}

std::string settings_file() { return win::user_file("ORVANT_MAIL", "mail.ini"); }

}  // namespace

std::vector<profile> profiles() {
    std::string bytes = read_settings(settings_file());
    if (const auto mark = byte_order_mark(encoding::utf8); bytes.starts_with(mark))
        bytes.erase(0, mark.size());
    const settings all(std::move(bytes));
    std::vector<profile> found;
    for (const std::u16string& title : sections(all.bytes())) {
        const auto is_it = [&](const profile& each) { return same_name(each.title, title); };
        if (title.empty() || std::any_of(found.begin(), found.end(), is_it)) continue;
        const auto get = [&](std::u16string_view key) { return all.find(title, key).value_or(u""); };
        profile& made = found.emplace_back();
        made = {title,        get(u"address"), get(u"name"),    get(u"imap"),
                get(u"smtp"), get(u"user"),    get(u"contacts")};
        if (made.user.empty()) made.user = made.address;
    }
    return found;
}

std::optional<profile> find_profile(std::u16string_view title) {
    for (profile& each : profiles())
        if (trimmed(title).empty() || same_name(each.title, trimmed(title))) return std::move(each);
    std::fprintf(stderr, "%s has no mail profile %s\n", settings_file().c_str(), win::to_utf8(title).c_str());
    return std::nullopt;
}

}  // namespace shr::mail
