#include <algorithm>
#include <filesystem>

#include "shr/mail/gmime.h"
#include "shr/mail/message.h"
#include "shr/mail/parts.h"
#include "shr/textview.h"
#include "win/allowance.h"
#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

// Limits far above those of ordinary messages. Parts that are nested deeper are left out, and a message with
// more files is refused, since reading them could take any amount of time.
constexpr int deepest = 50;
constexpr std::size_t most_files = 1000;

// No file system takes longer names. The extension stays, since it tells the type of the file.
std::string shortened(std::string_view name) {
    constexpr std::size_t longest = 200, longest_ending = 20;
    if (name.size() <= longest) return std::string(name);
    const std::size_t point = std::min(name.rfind('.'), name.size());
    const std::string_view ending = name.size() - point > longest_ending ? "" : name.substr(point);
    std::size_t length = longest - ending.size();
    while (length && (name[length] & 0xC0) == 0x80) --length;  // cuts at whole characters
    return std::string(name.substr(0, length)).append(ending);
}

// Removes the folders from a name, since the sender could have named any place on this machine.
std::u16string safe_name(std::u16string_view wanted) {
    std::u16string name(wanted.substr(wanted.find_last_of(u"/\\") + 1));
    std::erase_if(name, [](char16_t unit) { return unit < u' ' || unit == 0x7F; });
    const std::string bytes = win::to_utf8(name);
    const bool is_folder = bytes.find_first_not_of(". ") == bytes.npos;
    return is_folder ? u"attachment" : win::from_utf8(shortened(bytes));
}

std::u16string text_of(const char* utf8) { return utf8 ? win::from_utf8(utf8) : std::u16string(); }

// Removes each CR, and the end of the last line.
std::u16string plain_lines(std::u16string text) {
    std::erase(text, u'\r');
    if (text.ends_with(u'\n')) text.pop_back();
    return text;
}

bool has_type(GMimeObject* each, const char* kind, const char* subtype) {
    GMimeContentType* type = GMIME(g_mime_object_get_content_type)(each);
    return GMIME(g_mime_content_type_is_type)(type, kind, subtype);
}

// Whether programs read the text, such as an invitation or the headers of a returned message.
bool is_for_programs(GMimeObject* text) {
    return has_type(text, "text", "calendar") || has_type(text, "text", "x-vcard") ||
           has_type(text, "text", "vcard") || has_type(text, "text", "rfc822-headers");
}

bool is_file(GMimeObject* each) {
    const char* disposition = GMIME(g_mime_object_get_disposition)(each);
    return !AS_GMIME(GMimeTextPart, g_mime_text_part, each) || is_for_programs(each) ||
           (disposition && GMIME(g_ascii_strcasecmp)(disposition, "attachment") == 0) ||
           GMIME(g_mime_part_get_filename)(reinterpret_cast<GMimePart*>(each));
}

void add_addresses(InternetAddressList* list, recipient_class kind, std::vector<recipient>& found) {
    const int count = list ? GMIME(internet_address_list_length)(list) : 0;
    for (int i = 0; i < count; ++i) {
        InternetAddress* each = GMIME(internet_address_list_get_address)(list, i);
        if (auto* group = AS_GMIME(InternetAddressGroup, internet_address_group, each)) {
            add_addresses(GMIME(internet_address_group_get_members)(group), kind, found);
        } else if (auto* mailbox = AS_GMIME(InternetAddressMailbox, internet_address_mailbox, each)) {
            const std::u16string name = text_of(GMIME(internet_address_get_name)(each));
            std::u16string address = text_of(GMIME(internet_address_mailbox_get_addr)(mailbox));
            if (address == win::from_utf8(no_address)) address.clear();
            found.push_back({kind, name.empty() ? address : name, address});
        }
    }
}

std::u16string name_of(GMimeObject* file) {
    if (auto* plain = AS_GMIME(GMimePart, g_mime_part, file))
        if (const char* name = GMIME(g_mime_part_get_filename)(plain)) return safe_name(text_of(name));
    if (has_type(file, "text", "calendar")) return u"invitation.ics";
    return AS_GMIME(GMimeMessagePart, g_mime_message_part, file) ? u"message.eml" : u"attachment";
}

}  // namespace

// A text, and how much it is worth among the alternative forms of one part.
struct parts::reading {
    std::u16string text;
    enum value : std::uint8_t { nothing, other, html, plain } worth = nothing;
};

parts::reading parts::add(GMimeObject* each, int depth) {
    auto* group = AS_GMIME(GMimeMultipart, g_mime_multipart, each);
    if (!group) {
        if (!is_file(each)) return read_text(each);
        files.push_back(each);
        return {};
    }
    reading all;
    if (depth == deepest) return all;
    const bool are_forms = has_type(each, "multipart", "alternative");
    const int count = GMIME(g_mime_multipart_get_count)(group);
    for (int i = 0; i < count; ++i) {
        reading one = add(GMIME(g_mime_multipart_get_part)(group, i), depth + 1);
        if (are_forms) {
            if (one.worth > all.worth) all = std::move(one);
            continue;
        }
        if (!all.text.empty() && !one.text.empty()) all.text += u'\n';
        all.text += one.text;
        all.worth = std::max(all.worth, one.worth);
    }
    return all;
}

parts::reading parts::read_text(GMimeObject* each) {
    const bool is_html = has_type(each, "text", "html");
    const std::string bytes = utf8_of(reinterpret_cast<GMimeTextPart*>(each), is_html);
    reading made{is_html ? text_of_html(bytes) : plain_lines(win::from_utf8(bytes))};
    if (!trimmed(made.text).empty())
        made.worth = is_html                           ? reading::html
                     : has_type(each, "text", "plain") ? reading::plain
                                                       : reading::other;
    return made;
}

parts::parts(GMimeMessage* whole) {
    if (GMimeObject* body = GMIME(g_mime_message_get_mime_part)(whole)) text = add(body, 0).text;
}

attached_bytes parts::file(std::size_t index) const {
    GMimeObject* each = files[index];
    if (auto* plain_file = AS_GMIME(GMimePart, g_mime_part, each))
        return {name_of(each), bytes_of(plain_file)};
    auto* message = AS_GMIME(GMimeMessagePart, g_mime_message_part, each);
    GMimeMessage* inner = message ? GMIME(g_mime_message_part_get_message)(message) : nullptr;
    return {name_of(each), inner ? bytes_of(as_object(inner)) : std::string()};
}

std::vector<recipient> recipients_of(GMimeMessage* whole, recipient_class kind) {
    std::vector<recipient> found;
    add_addresses(GMIME(g_mime_message_get_addresses)(whole, address_type(kind)), kind, found);
    return found;
}

GMimeAddressType address_type(recipient_class kind) {
    switch (kind) {
        case recipient_class::originator: return GMIME_ADDRESS_TYPE_FROM;
        case recipient_class::copy: return GMIME_ADDRESS_TYPE_CC;
        case recipient_class::blind_copy: return GMIME_ADDRESS_TYPE_BCC;
        case recipient_class::to: break;
    }
    return GMIME_ADDRESS_TYPE_TO;
}

std::u16string header_of(GMimeMessage* whole, const char* name) {
    return text_of(GMIME(g_mime_object_get_header)(as_object(whole), name));
}

std::u16string conversation_of(GMimeMessage* whole) {
    for (const char* name : {"References", "In-Reply-To", "Message-Id"}) {
        const std::u16string ids = header_of(whole, name);
        const std::size_t start = ids.find(u'<') + 1, end = ids.find(u'>', start);
        if (start && end != ids.npos && end > start) return ids.substr(start, end - start);
    }
    return {};
}

std::optional<std::u16string> file_folder::add(std::u16string_view name, std::string_view bytes) {
    if (!folder_) folder_.emplace();
    const std::string folder = folder_->path() + "/" + std::to_string(++count_);
    std::error_code error;
    if (!*folder_ || !std::filesystem::create_directory(folder, error)) return std::nullopt;
    const std::u16string path = win::from_utf8(folder + "/").append(name);
    return win::create_file(path, bytes) ? std::optional(path) : std::nullopt;
}

namespace {

status add_files(const parts& body, part wanted, file_folder& folder, message& found) {
    const auto add = [&](const std::u16string& name, std::string_view bytes) {
        const auto path = folder.add(name, bytes);
        if (path) found.files.push_back({*path, name});
        return path.has_value();
    };
    if (wanted == part::text_as_file) {
        if (!add(text_file, win::to_utf8(found.text))) return status::failure;
        found.text.clear();
    }
    if (body.files.size() > most_files) return status::too_many_files;
    for (std::size_t i = 0; i < body.files.size(); ++i) {
        const attached_bytes file = body.file(i);
        if (!add(file.name, file.bytes)) return status::failure;
    }
    return status::success;
}

}  // namespace

status read_message(std::string_view bytes, part wanted, file_folder& files, message& found) {
    found = {};
    if (!has_gmime()) return status::failure;
    const win::opened_allowance opened(bytes.size());
    const object<GMimeMessage> whole = parse(bytes);
    if (!whole) return status::failure;
    found.subject = text_of(GMIME(g_mime_message_get_subject)(whole.get()));
    found.type = header_of(whole.get(), type_header);
    found.conversation = conversation_of(whole.get());
    found.wants_receipt = !header_of(whole.get(), receipt_header).empty();
    const auto originators = recipients_of(whole.get(), recipient_class::originator);
    if (!originators.empty()) found.originator = originators.front();
    for (const recipient_class kind :
         {recipient_class::to, recipient_class::copy, recipient_class::blind_copy})
        for (recipient& each : recipients_of(whole.get(), kind)) found.recipients.push_back(std::move(each));
    if (wanted == part::envelope) return status::success;
    const parts body(whole.get());
    found.text = body.text;
    return wanted == part::without_files ? status::success : add_files(body, wanted, files, found);
}

}  // namespace shr::mail
