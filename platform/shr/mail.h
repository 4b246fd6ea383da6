// Mail: messages of an IMAP inbox, sending by SMTP, and the profiles that say where both are.
//
// libcurl speaks to the servers and GMime reads and writes the messages; both are loaded by the first who
// needs them. Connections are encrypted, and certificates checked against the system's authorities or those
// in the file that SSL_CERT_FILE names; only a server on this machine may do without.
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
    failure = 2,   // all that has no number of its own
    logon_refused = 3,
    too_many_sessions = 8,
    too_many_files = 9,
    too_many_recipients = 10,
    attachment_not_found = 11,  // or it can't be read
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
    std::u16string title;  // the section
    std::u16string address, name, imap, smtp, user;
    std::u16string contacts;  // as it stands there, or empty
};
// In the order of the file.
std::vector<profile> profiles();
// Without regard to case; the empty title is that of the first one.
std::optional<profile> find_profile(std::u16string_view title);

enum class recipient_class : std::uint32_t { originator, to, copy, blind_copy };
struct recipient {
    recipient_class kind = recipient_class::to;
    std::u16string name, address;  // both are the address where a message that is read has no name
    std::string contact = {};      // the id of a card in the address book; empty for others
};

struct attachment {
    std::u16string path;  // of a file of this machine
    std::u16string name;  // that others see; empty: that of the file
};

struct message {
    std::u16string subject;
    std::u16string text;  // lines end with LF
    std::u16string type;  // that programs give to messages for each other; empty for those of people
    std::u16string date;  // yyyy/mm/dd hh:mm, local
    // The same for all answers to one message. Sent with it, a message becomes an answer.
    std::u16string conversation;
    bool is_unread = false, wants_receipt = false, is_sent = false;
    // Drafts have no originator: then it is empty.
    recipient originator{recipient_class::originator, {}, {}};
    // A message that is read has no originator among them. One that is saved or sent may: saving makes it the
    // originator, sending leaves it out, since that is always the profile's.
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
    // Connects to the inbox; a profile without one only remembers the password. A server that says nothing
    // for so many seconds has failed; one that has just got a whole letter has ten times as long.
    static status log_on(const profile& wanted, std::u16string_view password, std::unique_ptr<session>& made,
                         std::uint32_t seconds = 60);
    // Logs off, and removes the files of messages that were read.
    ~session();
    session(const session&) = delete;
    session& operator=(const session&) = delete;

    const mail::profile& profile() const;

    // The ids of all messages of a type, oldest first; the empty type stands for all messages. no_messages
    // when there is none, so that an empty box differs from a broken connection.
    status list(std::u16string_view type, bool only_unread, std::vector<std::u16string>& ids);
    // Attachments become files in a folder of this session. Their names lose every folder.
    status read(std::u16string_view id, part wanted, bool marks_as_read, message& found);
    // In place of the message of that id, which then leads to the new one until the session ends; date,
    // marks, other headers and an unchanged body stay, and so does what the record lacks, unless every
    // reading in this session that can have given it had that. Without an id it is a new message. Nothing is
    // lost on failure.
    status save(std::u16string_view id, const message& changed);
    status remove(std::u16string_view id);
    // Sends to all recipients or to none. The name of a recipient without an address must fit exactly one
    // entry of the address book. Blind copies stand in no header.
    status send(const message& wanted);

    // Closes the connections of this process that nobody has used for so many seconds. They come again with
    // the next call that needs them.
    static void rest(std::uint32_t seconds);

  private:
    struct inside;
    explicit session(std::unique_ptr<inside> made);

    std::unique_ptr<inside> inside_;
};

// Lets the mail program of the desktop show a message, which its user changes, sends or drops. Success means
// that the program was started. Until that is known, `wait` runs whatever goes on meanwhile.
using waiting = std::function<void(bool (*is_over)(void*), void*)>;
status compose(const message& draft, const waiting& wait);

}  // namespace shr::mail
