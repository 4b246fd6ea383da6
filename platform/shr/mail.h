// Mail: messages of an IMAP inbox, sending by SMTP, and the profiles that say where both are.
//
// libcurl speaks to the servers and GMime reads and writes the messages; both are loaded at first use.
// Connections are encrypted, and certificates checked against the system's authorities or those in the file
// that SSL_CERT_FILE names; only a server on this machine may do without.
//
// Everything here waits for its server. A session belongs to one thread at a time. Passwords are held in
// memory until the session ends, and written nowhere.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace shr::mail {

// The numbers are those of Simple MAPI.
enum class status : std::uint32_t {
    success = 0,
    given_up = 1,  // by the user
    failure = 2,   // any other failure
    logon_refused = 3,
    too_many_sessions = 8,
    too_many_files = 9,
    too_many_recipients = 10,
    attachment_not_found = 11,  // or the attachment can't be read
    unknown_recipient = 14,
    no_messages = 16  // none, or no more
};

// A section of ~/.config/orvant/mail.ini, or of the file that the environment variable ORVANT_MAIL names.
//
//     [work]
//     address = anna@example.org
//     name = Anna Berg
//     imap = imaps://mail.example.org:993
//     smtp = smtps://mail.example.org:465
//     user = anna
//     contacts = ~/.contacts
//
// With `imap:` and `smtp:` the connection is encrypted once it stands. Without a user the address is the
// user; without `imap` the profile can only send, without `smtp` only read.
struct profile {
    std::u16string title;  // the name of the section
    std::u16string address, name, imap, smtp, user;
    std::u16string contacts;  // as it stands in the file, or empty
};
// Returns all profiles, in the order of the file.
std::vector<profile> profiles();
// Finds a profile by its title, without regard to case. The empty title finds the first one.
std::optional<profile> find_profile(std::u16string_view title);

enum class recipient_class : std::uint32_t { originator, to, copy, blind_copy };
struct recipient {
    recipient_class kind = recipient_class::to;
    std::u16string name, address;  // in a message that is read, a missing name is the address
    std::string contact = {};      // the id of a card in the address book; empty for others
};

struct attachment {
    std::u16string path;  // of a file of this machine
    std::u16string name;  // that recipients see; empty: that of the file
};

struct message {
    std::u16string subject;
    std::u16string text;  // lines end with LF
    std::u16string type;  // set by programs for messages to each other; else empty
    std::u16string date;  // yyyy/mm/dd hh:mm, local
    // The same for all answers to one message. A message that is sent with it becomes an answer.
    std::u16string conversation;
    bool is_unread = false, wants_receipt = false, is_sent = false;
    // Empty in drafts, which have no originator.
    recipient originator{recipient_class::originator, {}, {}};
    // A message that is read has no originator among them. An originator that a program puts here becomes
    // that of the message when it is saved; sending ignores it, since the profile is always the originator.
    std::vector<recipient> recipients;
    std::vector<attachment> files;
};

enum class part : std::uint8_t {
    everything,
    envelope,       // neither text nor files
    without_files,  // only the text
    text_as_file    // the text is the first of the files, and `text` is empty
};

class session {
  public:
    // Connects to the inbox; without one, the session can only send. A server that is silent for so many
    // seconds has failed, or ten times as many when it has just received a whole message.
    static status log_on(const profile& wanted, std::u16string_view password, std::unique_ptr<session>& made,
                         std::uint32_t seconds = 60);
    // Logs off, and removes the files of messages that were read.
    ~session();
    session(const session&) = delete;
    session& operator=(const session&) = delete;

    const mail::profile& profile() const;

    // Lists the ids of all messages of a type, oldest first; the empty type stands for all messages. Returns
    // no_messages when there is none, so that an empty box differs from a broken connection.
    status list(std::u16string_view type, bool only_unread, std::vector<std::u16string>& ids);
    // Attachments become files in a folder of this session. Their names lose every folder.
    status read(std::u16string_view id, part wanted, bool marks_as_read, message& found);
    // Replaces the message of that id, which then leads to the new one until the session ends. Date, marks,
    // other headers and an unchanged body stay. A text or files that `changed` lacks are removed only when
    // every reading in this session has returned them. An empty id saves a new message. On failure nothing is
    // lost.
    status save(std::u16string_view id, const message& changed);
    status remove(std::u16string_view id);
    // Sends to all recipients or to none. The name of a recipient without an address must fit exactly one
    // entry of the address book. Blind copies stand in no header.
    status send(const message& wanted);

    // Closes connections of this process that were unused for so many seconds. Later calls open them again.
    static void rest(std::uint32_t seconds);

  private:
    struct inside;
    explicit session(std::unique_ptr<inside> made);

    std::unique_ptr<inside> inside_;
};

// Lets the desktop's mail program show a message, which the user can change, send or drop. Success means that
// the program was started. `wait` runs the message loop until that is known.
using waiting = std::function<void(bool (*is_over)(void*), void*)>;
status compose(const message& draft, const waiting& wait);

}  // namespace shr::mail
