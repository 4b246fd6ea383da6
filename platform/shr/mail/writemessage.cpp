/*
 * Writes the bytes of a MIME message from a message record, either as a new message or as a
 * changed copy of former bytes. write_message reads the attached files first, then creates or
 * parses the GMime message and hands it through the set_ functions, which edit it in place. In a
 * former message, people, subject, type, conversation and body are compared with what it holds,
 * and equal ones aren't written again. complete must run before the body is compared and replaced,
 * since it takes missing text and files from the former body. `bytes` is assigned only on success.
 */
#include <algorithm>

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

// A line end in a header would begin another one.
std::string one_line(std::u16string_view text) {
    std::string line = win::to_utf8(trimmed(text));
    // Bytes of UTF-8 sequences are 0x80 or more. As signed chars they would be negative and count
    // as control characters, hence the cast. "a\r\nb" becomes "a", two spaces and "b".
    for (char& each : line)
        if (static_cast<unsigned char>(each) < ' ' || each == 0x7F) each = ' ';
    return line;
}

// An empty value removes the header, which the callers use to clear one.
void set_header(GMimeMessage* whole, const char* name, const std::string& value) {
    if (value.empty())
        GMIME(g_mime_object_remove_header)(as_object(whole), name);
    else
        GMIME(g_mime_object_set_header)(as_object(whole), name, value.c_str(), "utf-8");
}

// The enumerators index this table, so their values must follow its order. The views end in a 0,
// since set_recipients passes their data() as a C string.
constexpr std::string_view header_name(recipient_class kind) {
    constexpr std::string_view names[] = {"From", "To", "Cc", "Bcc"};
    return names[static_cast<std::size_t>(kind)];
}

using recipients = std::vector<recipient>;

bool same_people(const recipients& some, const recipients& others) {
    return std::equal(some.begin(), some.end(), others.begin(), others.end(),
                      [](const recipient& a, const recipient& b) {
                          return a.name == b.name && address_of(a) == address_of(b);
                      });
}

void set_recipients(GMimeMessage* whole, recipient_class kind, const recipients& wanted) {
    if (same_people(recipients_of(whole, kind), wanted)) return;
    // g_mime_message_add_mailbox adds to the addresses already there, so the old header has to go
    // first.
    set_header(whole, header_name(kind).data(), "");
    for (const recipient& each : wanted) {
        if (each.name.empty() && each.address.empty()) continue;
        std::string address = address_of(each), name = each.name == each.address ? "" : one_line(each.name);
        // Text that is no address is kept as a name: an empty name with the address "Bob" gives a
        // mailbox named "Bob" at no_address.
        if (address.empty()) {
            address = no_address;
            if (name.empty()) name = one_line(each.address);
        }
        GMIME(g_mime_message_add_mailbox)(whole, address_type(kind), name.c_str(), address.c_str());
    }
}

recipients of_class(const message& wanted, recipient_class kind) {
    recipients found;
    std::copy_if(wanted.recipients.begin(), wanted.recipients.end(), std::back_inserter(found),
                 [&](const recipient& each) { return each.kind == kind; });
    return found;
}

void set_people(GMimeMessage* whole, const message& wanted, purpose why, const profile& from) {
    const recipient sender{recipient_class::originator, from.name, from.address};
    recipients originators = of_class(wanted, recipient_class::originator);
    // On sending, the profile replaces the originators of the record. On saving, a record without
    // originators leaves the From header alone.
    if (why == purpose::sending) originators = {sender};
    if (!originators.empty()) set_recipients(whole, recipient_class::originator, originators);
    set_recipients(whole, recipient_class::to, of_class(wanted, recipient_class::to));
    set_recipients(whole, recipient_class::copy, of_class(wanted, recipient_class::copy));
    if (why == purpose::saving)
        set_recipients(whole, recipient_class::blind_copy, of_class(wanted, recipient_class::blind_copy));
    // True in the two cases that need a change: a receipt is wanted but the header is missing, or
    // none is wanted but there is one. A wanted header that already stands there keeps its value.
    if (wanted.wants_receipt == header_of(whole, receipt_header).empty())
        set_header(whole, receipt_header, wanted.wants_receipt ? "<" + address_of(sender) + ">" : "");
}

// Leaves out an id that no header can hold.
void set_conversation(GMimeMessage* whole, const std::u16string& wanted) {
    if (wanted == conversation_of(whole)) return;
    const bool can_be_held = std::all_of(wanted.begin(), wanted.end(), [](char16_t unit) {
        return unit > u' ' && unit < 0x7F && unit != u'<' && unit != u'>';
    });
    // An id with a space, an angle bracket, a control character or anything beyond ASCII gives "",
    // by which set_header removes both headers.
    const std::string id = wanted.empty() || !can_be_held ? "" : "<" + win::to_utf8(wanted) + ">";
    set_header(whole, "In-Reply-To", id);
    set_header(whole, "References", id);
}

void set_identity(GMimeMessage* whole, const profile& from) {
    const std::unique_ptr<GDateTime, void (*)(GDateTime*)> now(GMIME(g_date_time_new_now_local)(),
                                                               GMIME(g_date_time_unref));
    GMIME(g_mime_message_set_date)(whole, now.get());
    const std::string address = one_line(from.address);
    const std::size_t at = address.find('@');
    const std::string domain = at == address.npos ? "localhost" : address.substr(at + 1);
    const owned_text id(GMIME(g_mime_utils_generate_message_id)(domain.c_str()));
    GMIME(g_mime_message_set_message_id)(whole, id.get());
}

// Returns the media type for a file name, but no message type, whose rules the file need not keep.
std::string media_type(const std::string& name) {
    const owned_text guessed(GMIME(g_content_type_guess)(name.c_str(), nullptr, 0, nullptr));
    const owned_text type(guessed ? GMIME(g_content_type_get_mime_type)(guessed.get()) : nullptr);
    const std::string found = type ? type.get() : "";
    // A name like "letter.eml", guessed as message/rfc822, thus becomes application/octet-stream.
    // What is returned has a slash in either case, and make_file splits the type there.
    const bool is_usual =
        found.find('/') != found.npos && !found.starts_with("message/") && !found.starts_with("multipart/");
    return is_usual ? found : "application/octet-stream";
}

object<GMimeObject> make_file(const attached_bytes& file) {
    const std::string name = one_line(file.name), type = media_type(name);
    const std::size_t slash = type.find('/');
    object<GMimePart> made(
        GMIME(g_mime_part_new_with_type)(type.substr(0, slash).c_str(), type.substr(slash + 1).c_str()));
    const object<GMimeStream> stream(
        GMIME(g_mime_stream_mem_new_with_buffer)(file.bytes.data(), file.bytes.size()));
    const object<GMimeDataWrapper> content(
        GMIME(g_mime_data_wrapper_new_with_stream)(stream.get(), GMIME_CONTENT_ENCODING_DEFAULT));
    GMIME(g_mime_part_set_content)(made.get(), content.get());
    GMIME(g_mime_part_set_content_encoding)(made.get(), GMIME_CONTENT_ENCODING_BASE64);
    GMIME(g_mime_object_set_disposition)(as_object(made.get()), "attachment");
    GMIME(g_mime_part_set_filename)(made.get(), name.c_str());
    // release() hands over the only reference held here, so the new owner takes it without adding
    // another.
    return object<GMimeObject>(as_object(made.release()));
}

object<GMimeObject> make_text(std::u16string_view text) {
    object<GMimeTextPart> made(GMIME(g_mime_text_part_new_with_subtype)("plain"));
    GMIME(g_mime_text_part_set_charset)(made.get(), "utf-8");
    std::string bytes = win::to_utf8(text);
    // Only "\n" stays as a line end: "a\r\nb" is stored as "a\nb\n". Zeros have to go because the
    // text is passed as a C string, which would end at the first.
    std::erase(bytes, '\r');
    std::erase(bytes, '\0');
    GMIME(g_mime_text_part_set_text)(made.get(), (bytes + "\n").c_str());
    // With its encoding given, the library would leave ASCII as it is, but servers refuse very long lines.
    GMIME(g_mime_part_set_content_encoding)
    (reinterpret_cast<GMimePart*>(made.get()), GMIME_CONTENT_ENCODING_DEFAULT);
    GMIME(g_mime_object_encode)(as_object(made.get()), GMIME_ENCODING_CONSTRAINT_7BIT);
    return object<GMimeObject>(as_object(made.release()));
}

struct body_parts {
    std::u16string text;
    std::vector<attached_bytes> files;
};

// Fills in what the script's record lacks because it was never read. A script that has read the subject alone
// and changes it doesn't mean to empty the message: only parts that readings had returned can be removed.
void complete(body_parts& body, GMimeMessage* former, std::set<part> readings) {
    const parts before(former);
    // A reading as text_as_file had returned the text as the first file. If the record still has
    // it there, it becomes the text again, and this reading alone decides what may be removed.
    const bool has_text_file = readings.contains(part::text_as_file) && body.text.empty() &&
                               !body.files.empty() && body.files.front().name == text_file;
    if (has_text_file) {
        readings = {part::text_as_file};
        body.text = win::from_utf8(body.files.front().bytes);
        body.files.erase(body.files.begin());
    }
    // Content in the record outweighs a reading that couldn't have returned it. If only the
    // envelope was read and the record is empty, both flags below are false, and the former text
    // and files come back.
    if (!body.text.empty() || !body.files.empty()) readings.erase(part::envelope);
    if (!body.files.empty()) readings.erase(part::without_files);
    const bool had_text = !readings.empty() && !readings.contains(part::envelope),
               had_files = had_text && !readings.contains(part::without_files);
    if (body.text.empty() && !had_text) body.text = before.text;
    // The script has seen the files, so those missing from its record are meant to be removed.
    if (had_files) return;
    std::vector<attached_bytes> all;
    for (std::size_t i = 0; i < before.files.size(); ++i) all.push_back(before.file(i));
    // The former files stay in front, and equal ones aren't added twice: former a, b with b, c in
    // the record gives a, b, c.
    for (attached_bytes& each : body.files)
        if (std::ranges::find(all, each) == all.end()) all.push_back(std::move(each));
    body.files = std::move(all);
}

bool has_body(GMimeMessage* whole, const body_parts& wanted) {
    const parts now(whole);
    // Equal counts are checked first, so that the index below is valid in both lists.
    if (now.text != wanted.text || now.files.size() != wanted.files.size()) return false;
    for (std::size_t i = 0; i < wanted.files.size(); ++i)
        if (now.file(i) != wanted.files[i]) return false;
    return true;
}

// Replaces the whole body by plain text and files, so other parts of the former one, such as an
// HTML version, are lost. write_message therefore calls it for a former message only when has_body
// finds a difference.
void set_body(GMimeMessage* whole, const body_parts& wanted) {
    const object<GMimeObject> text = make_text(wanted.text);
    if (wanted.files.empty()) return GMIME(g_mime_message_set_mime_part)(whole, text.get());
    const object<GMimeMultipart> all(GMIME(g_mime_multipart_new_with_subtype)("mixed"));
    GMIME(g_mime_multipart_add)(all.get(), text.get());
    for (const attached_bytes& each : wanted.files)
        GMIME(g_mime_multipart_add)(all.get(), make_file(each).get());
    GMIME(g_mime_message_set_mime_part)(whole, as_object(all.get()));
}

bool read_files(const std::vector<attachment>& wanted, std::vector<attached_bytes>& files) {
    for (const attachment& each : wanted) {
        std::optional<std::string> bytes = win::read_plain_file(each.path);
        if (!bytes) return false;
        // Only the last part of a name or path is kept: "C:\docs\a.txt" gives "a.txt". Without a
        // separator, npos + 1 wraps to 0 and the whole name stays.
        const std::u16string& name = each.name.empty() ? each.path : each.name;
        files.push_back({name.substr(name.find_last_of(u"/\\") + 1), std::move(*bytes)});
    }
    return true;
}

}  // namespace

std::string address_of(const recipient& who) {
    std::u16string_view address = trimmed(who.address.empty() ? who.name : who.address);
    if (constexpr std::u16string_view kind = u"SMTP:"; same_name(address.substr(0, kind.size()), kind))
        address.remove_prefix(kind.size());
    const std::size_t at = address.find(u'@');
    const bool is_one =
        at != address.npos && at > 0 && at + 1 < address.size() &&
        std::none_of(address.begin(), address.end(), [](char16_t unit) {
            return unit <= u' ' || unit == 0x7F || unit == u'<' || unit == u'>' || unit == u',';
        });
    return is_one ? win::to_utf8(address) : "";
}

status write_message(const message& wanted, purpose why, const profile& from, const former_message& former,
                     std::string& bytes) {
    if (!has_gmime()) return status::failure;
    const win::opened_allowance opened(former.bytes.size());
    body_parts body{wanted.text, {}};
    if (!read_files(wanted.files, body.files)) return status::attachment_not_found;
    const bool is_new = former.bytes.empty();
    const object<GMimeMessage> whole =
        is_new ? object<GMimeMessage>(GMIME(g_mime_message_new)(false)) : parse(former.bytes);
    if (!whole) return status::failure;
    if (is_new) set_identity(whole.get(), from);
    set_people(whole.get(), wanted, why, from);
    const char* subject = GMIME(g_mime_message_get_subject)(whole.get());
    // The decoded subject is compared, so an equal one keeps the encoding it has in the former
    // bytes.
    if (!subject || win::from_utf8(subject) != wanted.subject)
        GMIME(g_mime_message_set_subject)(whole.get(), one_line(wanted.subject).c_str(), "utf-8");
    if (header_of(whole.get(), type_header) != wanted.type)
        set_header(whole.get(), type_header, one_line(wanted.type));
    // An empty conversation means no change here, not removal, unlike an empty type above.
    if (!wanted.conversation.empty()) set_conversation(whole.get(), wanted.conversation);
    if (!is_new) complete(body, whole.get(), former.readings);
    if (is_new || !has_body(whole.get(), body)) set_body(whole.get(), body);
    bytes = bytes_of(as_object(whole.get()));
    return status::success;
}

}  // namespace shr::mail
