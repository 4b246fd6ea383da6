/*
 * Exercises the mail library from its text formats up to whole sessions. The first tests need no
 * server: they hand bytes to read, or give a message to write_message and its bytes back to read,
 * so that one direction checks the other. The MailSessions tests log on to a mail_server that the
 * suite shares, and look into its box with Python snippets. Where a test needs refusals, silence
 * or lost connections, odd_server plays a scripted server for a single client. A session must end
 * before the odd_server it talks to, whose destructor waits until the client has been served.
 */
#include "shr/mail.h"

#include <algorithm>
#include <cstdlib>

#include "mailserver.h"
#include "patience.h"
#include "shr/mail/imapanswer.h"
#include "shr/mail/message.h"
#include "win/utf8.h"

namespace {

using namespace shr::mail;
using namespace std::string_literals;

// The file begins with a UTF-8 byte order mark, which must not hide the first section. Section
// names ignore case, so [WORK] repeats [work] and two profiles remain. An empty name finds the
// first profile, and a profile without a user takes its address as the user.
TEST(MailProfiles, AreSectionsInTheirOrder) {
    const temporary_folder folder;
    const std::string path = (folder.path() / "mail.ini").string();
    write_file(
        path,
        "\xEF\xBB\xBF[work]\naddress = anna@example.org\nimap=imaps://mail:993\n[Home]\nuser=a b\n[WORK]\n");
    setenv("ORVANT_MAIL", path.c_str(), 1);
    EXPECT_EQ(profiles().size(), 2U);
    EXPECT_EQ(find_profile(u"")->imap, u"imaps://mail:993");
    EXPECT_EQ(find_profile(u"")->user, u"anna@example.org");
    EXPECT_EQ(find_profile(u"home")->user, u"a b");
    EXPECT_FALSE(find_profile(u"else"));
    // The variable belongs to the process, so it is removed before other tests look for profiles.
    unsetenv("ORVANT_MAIL");
}

// Attachments are written below the given folder, and the returned message holds only their paths.
// The caller therefore keeps files alive for as long as it opens them.
message read(std::string_view bytes, file_folder& files, part wanted = part::everything) {
    message found;
    EXPECT_EQ(read_message(bytes, wanted, files, found), status::success);
    return found;
}

TEST(MailMessages, HaveTheTextThatPeopleRead) {
    // Each row is the rest of a letter after its subject line, with the text expected from it. A
    // row that begins with a line end has no content type. Bytes 0x93 and 0x80 show that
    // iso-8859-1 is read as windows-1252, and a lone 0xE4 that text which isn't valid UTF-8 falls
    // back to a single-byte set. Of two alternatives the plain one wins, unless it is blank. An
    // unclosed multipart still gives its text.
    const std::pair<std::string, std::u16string_view> cases[] = {
        {"\r\nplain\r\nlines\r\n", u"plain\nlines"},
        {"Content-Type: text/plain; charset=iso-8859-1\n\n\xE4", u"ä"},
        {"Content-Type: text/plain; charset=no-such-set\n\n\xC3\xA4", u"ä"},
        {"Content-Type: text/plain; charset=iso-8859-1\n\n\x93\xE4\x94 \x80", u"“ä” €"},
        {"Content-Type: text/plain; charset=us-ascii\n\n\xE4", u"ä"},
        {"\n\xE4", u"ä"},
        {"\n\xC3\xA4", u"ä"},
        {"Content-Type: text/html\n\n<meta charset='koi8-r'>\xD0", u"п"},
        {"Content-Type: text/html\n\n<head><title>t</title></head><p>a  "
         "<b>b</b></p><script>x</script>c<br>d&amp;",
         u"a b\nc\nd&"},
        {"Content-Type: "
         "text/html\n\na<div>b<div><br></div><div>c</div></div><table><tr><td>Sum</td><td>5</td>"
         "</tr></table><pre>x\n  y</pre>",
         u"a\nb\n\nc\nSum 5\nx\n  y"},
        {"Content-Type: multipart/alternative; boundary=x\n\n--x\nContent-Type: "
         "text/html\n\n<p>h</p>\n--x\n\np\n--x--",
         u"p"},
        {"Content-Type: multipart/alternative; boundary=x\n\n--x\n\n \n--x\nContent-Type: "
         "text/html\n\n<p>h</p>\n--x--",
         u"h"},
        {"Content-Type: multipart/mixed; boundary=x\n\n--x\nContent-Type: text/html\n\n<p>h</p>\n--x\n\n"
         "from a list\n--x--",
         u"h\nfrom a list"},
        {"Content-Type: multipart/mixed; boundary=x\n\n--x\n\nnever ends", u"never ends"},
        {"Content-Type: text/html\n\n" +
             [] {
                 std::string deep;
                 // The depth would exhaust the stack of a reader that calls itself once for each
                 // element.
                 for (int i = 0; i < 100000; ++i) deep += "<div>";
                 return deep;
             }() +
             "x",
         u""},
    };
    file_folder files;
    for (const auto& [bytes, text] : cases) {
        const message found = read("Subject: =?utf-8?Q?=C3=A4?=\n" + bytes, files);
        EXPECT_EQ(found.subject, u"ä");
        // An empty expectation accepts any text: for the 100,000 nested elements it only matters
        // that reading succeeds and returns.
        EXPECT_TRUE(text.empty() || found.text == text) << win::to_utf8(found.text);
        EXPECT_TRUE(found.files.empty()) << bytes;
    }
}

TEST(MailMessages, MayHaveNoHead) {
    file_folder files;
    // Without a line that looks like a header, the whole input is the body, and its last line end
    // is dropped.
    EXPECT_EQ(read("", files).text, u"");
    EXPECT_EQ(read("only\ntext\n", files).text, u"only\ntext");
    // The separator line of an mbox file may stand before the headers and must not end the head.
    EXPECT_EQ(read("From b@x.org Tue Dec 29 04:05:00 2026\nSubject: s\n\ntext\n", files).subject, u"s");
}

TEST(MailMessages, KeepTheirFilesInOneFolder) {
    const std::string long_name(300, 'n');
    std::string bytes = "Content-Type: multipart/mixed; boundary=x\n\n--x\n\ntext\n";
    // Names in a letter come from its sender, so only their last component may be used. In the
    // letter the fourth name is a\\b.txt, where the quoted string escapes one backslash with
    // another; it means a\b.txt and becomes b.txt. The name \"..\" leaves nothing usable and
    // becomes \"attachment\".
    for (const std::string& name : {"../../x"s, "x"s, ".."s, "a\\\\b.txt"s, long_name + ".txt"})
        bytes += "--x\nContent-Disposition: attachment; filename=\"" + name + "\"\n\n" + name + "\n";
    bytes += "--x\nContent-Type: text/calendar\n\nBEGIN:VCALENDAR\n";
    std::filesystem::path folder;
    {
        // The inner scope ends the life of files before the last check, which expects the folder
        // to be gone from the disk with it.
        file_folder files;
        const message found = read(bytes + "--x--\n", files);
        ASSERT_EQ(found.files.size(), 6U);
        // A path has the form folder/1/x, so the common folder is two levels up. The numbered
        // level keeps the two files named x apart.
        folder = std::filesystem::path(found.files[0].path).parent_path().parent_path();
        // The long name is cut to 196 characters before its ending, 200 with \".txt\", so that the
        // ending survives. The calendar part has no name and gets one from its type.
        const std::string names[] = {
            "x", "x", "attachment", "b.txt", long_name.substr(0, 196) + ".txt", "invitation.ics"};
        for (int i = 0; i < 6; ++i)
            EXPECT_EQ(std::filesystem::path(found.files[i].path), folder / std::to_string(i + 1) / names[i]);
        EXPECT_EQ(found.files[0].name, u"x") << "scripts save them by this name";
        // The line end before a boundary belongs to the boundary, so the file holds \"x\" without
        // it.
        EXPECT_EQ(read_file(found.files[1].path), "x");
        // These bytes lack the closing boundary, and reading succeeds all the same.
        EXPECT_EQ(read(bytes, files, part::without_files).files.size(), 0U);
        // In this mode the text arrives as the first file, before the attachments, and the text
        // field stays empty.
        const message apart = read(bytes, files, part::text_as_file);
        EXPECT_EQ(apart.text, u"");
        EXPECT_EQ(read_file(apart.files.at(0).path), "text");
    }
    EXPECT_FALSE(std::filesystem::exists(folder));
}

TEST(MailMessages, NestedThousandfoldDoNoHarm) {
    std::string bytes;
    for (int i = 0; i < 5000; ++i) {
        const std::string name = std::to_string(i);
        // Each part opens a multipart inside the one before it, 5000 levels deep, and none is
        // closed. Only the status is checked, within read.
        bytes += "Content-Type: multipart/mixed; boundary=b" + name + "\n\n--b" + name + "\n";
    }
    file_folder files;
    read(bytes, files);
}

// The endless lists of recipients stand in the letter itself, or in one that is attached to it.
TEST(MailMessages, WithEndlessListsHaveNoRecipients) {
    // The first list goes on in a folded line, where each \"g:\" would open another group inside
    // the last. The second is flat but has 500,000 entries.
    std::string deep = "TO: g:\n ", names = "To: ";
    for (int i = 0; i < 100000; ++i) deep += "g:";
    for (int i = 0; i < 500000; ++i) names += "a,";
    const std::string inner = "Content-Type: message/rfc822\n\n" + deep + "\n\ninner";
    file_folder files;
    for (const std::string& rest : {deep + "\n\ntext", names + "\n\ntext", inner}) {
        const message found = read("Subject: s\n" + rest, files);
        EXPECT_EQ(found.subject, u"s");
        // Such a list is given up whole instead of being cut short, while the subject and the text
        // are still read.
        EXPECT_TRUE(found.recipients.empty());
        // The third letter is of type message/rfc822, so the letter inside it may come as a single
        // file and not as text.
        EXPECT_TRUE(found.text == u"text" || found.files.size() == 1);
    }
}

TEST(MailMessages, KeepRecipientsWithoutAddress) {
    message draft;
    // When saving, a draft may have recipients who are only names. The comma in the second one
    // must be quoted, or it would read back as two recipients. The originator has neither name nor
    // address and is not written, so four entries become three.
    draft.recipients = {{recipient_class::to, u"nobody yet", u""},
                        {recipient_class::to, u"Ek, Dora", u""},
                        {recipient_class::copy, u"Дора", u""},
                        {recipient_class::originator, u"", u""}};
    std::string bytes;
    ASSERT_EQ(write_message(draft, purpose::saving, {}, {}, bytes), status::success);
    file_folder files;
    const message found = read(bytes, files);
    ASSERT_EQ(found.recipients.size(), 3U) << bytes;
    for (std::size_t i = 0; i < 3; ++i) {
        EXPECT_EQ(found.recipients[i].name, draft.recipients[i].name);
        EXPECT_EQ(found.recipients[i].address, u"");
    }
}

// A letter with a text and two files is read, perhaps only in part, then changed and saved.
TEST(MailMessages, KeepWhatWasNotRead) {
    using enum part;
    const std::string letter =
        "Content-Type: multipart/mixed; boundary=x\r\n\r\n--x\r\n\r\ntext\r\n"
        "--x\r\nContent-Disposition: attachment; filename=a\r\n\r\n1\r\n"
        "--x\r\nContent-Disposition: attachment; filename=b\r\n\r\n2\r\n--x--\r\n";
    enum change { nothing, no_text, one_file, no_files };
    // One row tells which parts the session has read, which part the changed message came from,
    // what was changed, and the text and joined file names that the saved letter must have.
    struct row {
        std::set<part> readings;  // the session's readings; empty after a new logon
        part last;
        change how;
        std::u16string_view text, names;
    };
    // What was not read must not be taken for removed: an envelope has no text and no files, yet
    // saving it keeps both. A removal counts only if the session knows of the reading, so with
    // empty readings one_file still leaves \"ab\". In the last row the text itself is the first
    // file, so erasing that file removes the text and keeps both attachments.
    const row rows[]{{{envelope}, envelope, nothing, u"text", u"ab"},
                     {{envelope, everything}, envelope, nothing, u"text", u"ab"},
                     {{}, envelope, nothing, u"text", u"ab"},
                     {{envelope, everything}, everything, one_file, u"text", u"b"},
                     {{envelope, everything}, everything, no_files, u"text", u""},
                     {{everything}, everything, no_text, u"", u"ab"},
                     {{}, everything, one_file, u"text", u"ab"},
                     {{without_files, everything}, without_files, nothing, u"text", u"ab"},
                     {{text_as_file}, text_as_file, nothing, u"text", u"ab"},
                     {{text_as_file, envelope}, text_as_file, one_file, u"", u"ab"}};
    for (const row& row : rows) {
        file_folder files;
        message changed = read(letter, files, row.last);
        if (row.how == no_text) changed.text.clear();
        if (row.how == one_file) changed.files.erase(changed.files.begin());
        if (row.how == no_files) changed.files.clear();
        std::string bytes;
        // The old letter goes along with the readings, because the changed message alone can't
        // show whether an empty field was cleared or never filled.
        ASSERT_EQ(write_message(changed, purpose::saving, {}, {letter, row.readings}, bytes),
                  status::success);
        const message saved = read(bytes, files);
        std::u16string names;
        for (const attachment& each : saved.files) names += each.name;
        // The pointer difference is the index of the row, which names the failing case.
        EXPECT_EQ(saved.text, row.text) << &row - rows;
        EXPECT_EQ(names, row.names) << &row - rows;
    }
}

// The fields may come from outside, so a line end in them must not begin another header.
TEST(MailMessages, HoldNoHeadersThatWereNotMeant) {
    message sent;
    sent.subject = u"a\r\nBcc: x@example.org";
    sent.recipients = {{recipient_class::to, u"b\nX-Evil: 1", u"b@example.org"}};
    std::string bytes;
    ASSERT_EQ(write_message(sent, purpose::sending, {{}, u"a@example.org"}, {}, bytes), status::success);
    // The words may remain within the subject or the name. They would make a header only at the
    // start of a line, so the search includes the line end.
    EXPECT_EQ(bytes.find("\nBcc"), bytes.npos) << bytes;
    EXPECT_EQ(bytes.find("\nX-Evil"), bytes.npos) << bytes;
}

TEST(MailMessages, HaveNoLinesThatServersRefuse) {
    // Both texts are one line of 5000 characters, which the writer has to break in an encoding
    // that the reader can undo; the second also needs two bytes for each character in UTF-8.
    for (const std::u16string& text : {std::u16string(5000, u'a'), std::u16string(5000, u'ä')}) {
        message sent;
        sent.text = text;
        std::string bytes;
        ASSERT_EQ(write_message(sent, purpose::sending, {{}, u"a@example.org"}, {}, bytes), status::success);
        for (std::size_t begin = 0, end; begin < bytes.size(); begin = end + 1) {
            // If the last line has no line end, find gives npos, and the minimum with the size
            // ends the line there.
            end = std::min(bytes.find('\n', begin), bytes.size());
            // Internet mail allows 998 characters in a line without its line end. A carriage
            // return is counted here, so the check is slightly stricter.
            ASSERT_LE(end - begin, 998U);
        }
        file_folder files;
        EXPECT_EQ(read(bytes, files).text, text);
    }
}

TEST(MailAnswers, AreReadWithTheirLiterals) {
    answer_reader reader;
    // The literal announces 6 bytes, but only 4 of them come with this piece: a, the parenthesis,
    // CR and LF. Neither the parenthesis nor the line end may finish the answer, so next has
    // nothing to give until the rest arrives.
    reader.add(
        "* 3 FETCH (UID 7 FLAGS (\\Seen \\Answered) INTERNALDATE \" 7-Jul-1996 02:44:25 -0700\" BODY[] "
        "{6}\r\na)\r\n");
    EXPECT_FALSE(reader.next());
    reader.add("b\")\r\nQ1 OK [APPENDUID 5 9] done\r\n");
    const auto found = read_fetch(reader.next().value());
    ASSERT_TRUE(found);
    EXPECT_EQ(found->uid, 7U);
    // Flags are compared whole and without regard to case: \"\\Se\" is only the beginning of one
    // and does not match.
    EXPECT_TRUE(found->has("\\seen") && !found->has("\\Se"));
    EXPECT_EQ(found->bytes, "a)\r\nb\"");
    EXPECT_FALSE(read_fetch("* 3 FETCH (UID 7 BODY[] NIL)")->bytes);
    // 02:44:25 at -0700 is 09:44:25 in UTC. The day has one digit and is padded with a space.
    EXPECT_EQ(moment_of(found->date), 836732665);
    EXPECT_EQ(code_values(reader.next().value(), "APPENDUID"), (std::vector<std::uint32_t>{5, 9}));
}

// All tests of the suite share one server, which starts before the first test and ends after the
// last. The destructor empties the box after each test, so a test may count on the exact number of
// letters it has put there.
class MailSessions : public testing::Test {
  protected:
    static void SetUpTestSuite() { server = new mail_server; }
    static void TearDownTestSuite() { delete server; }
    ~MailSessions() override { server->python("dir.clear()"); }

    static profile own() {
        const auto at = [](const char* scheme, int port) {
            return win::from_utf8(scheme + "://127.0.0.1:"s + std::to_string(port));
        };
        return {u"",    u"anna@example.org", u"Änna", at("imap", server->imap), at("smtp", server->smtp),
                u"anna"};
    }
    // Returns null if the logon fails, after recording the failure with the server's log, so a
    // caller checks the pointer before using it.
    static std::unique_ptr<session> log_on() {
        std::unique_ptr<session> made;
        EXPECT_EQ(session::log_on(own(), u"secret", made, 10), status::success) << server->read_log();
        return made;
    }

    static inline mail_server* server;
};

TEST_F(MailSessions, SendWhatOthersRead) {
    const auto session = log_on();
    ASSERT_TRUE(session);
    const temporary_folder folder;
    // The content tries what transport could damage: a bare line feed, a line with only a dot, a
    // zero byte and a byte that is not UTF-8. The s suffix keeps the zero byte, at which a plain
    // literal would end.
    const std::string path = (folder.path() / "one.txt").string(), bytes = "a\nb\r\n.\r\n\0\xFF"s;
    write_file(path, bytes);
    message sent;
    sent.subject = u"Grüße, привет, 你好";
    // A lone dot would end the letter in SMTP, a line that begins with \"From \" is special in
    // mbox files, and 2000 times ä is longer than a line may be.
    sent.text = u"первая\n.\nFrom here\n" + std::u16string(2000, u'ä');
    // The \"SMTP:\" before an address is taken off, and the name with a comma has to be quoted in
    // the header.
    sent.recipients = {{recipient_class::to, u"Bért, B.", u"SMTP:bert@example.org"},
                       {recipient_class::copy, u"", u"carl@example.org"},
                       {recipient_class::blind_copy, u"Dora", u"dora@example.org"}};
    // The second file gives no name of its own, so it is sent under the name in its path, one.txt.
    sent.files = {{win::from_utf8(path), u"données.txt"}, {win::from_utf8(path), u""}};
    ASSERT_EQ(session->send(sent), status::success) << server->read_log();
    // The header fields show no Bcc, while x-rcptto lists all three addresses: the blind copy is
    // delivered but not revealed to the others.
    EXPECT_EQ(
        server->python(
            "m = box[0]\nprint(m['subject'], m['from'], m['to'], m['cc'], m['bcc'], m['x-rcptto'], sep='|')\n"
            "body, *files = m.iter_parts()\nprint(body.get_content().replace('ä' * 2000, '...'), end='')\n"
            "for f in files: print(f.get_filename(), f.get_payload(decode=True))"),
        "Grüße, привет, 你好|Änna <anna@example.org>|\"Bért, B.\" <bert@example.org>|carl@example.org|None|"
        "bert@example.org, carl@example.org, dora@example.org\nпервая\n.\nFrom here\n...\n"
        "données.txt b'a\\nb\\r\\n.\\r\\n\\x00\\xff'\none.txt b'a\\nb\\r\\n.\\r\\n\\x00\\xff'\n");

    std::vector<std::u16string> ids;
    ASSERT_EQ(session->list(u"", true, ids), status::success);
    message found;
    ASSERT_EQ(session->read(ids.at(0), part::everything, false, found), status::success);
    EXPECT_EQ(found.text, sent.text);
    EXPECT_EQ(found.originator.name, u"Änna");
    EXPECT_EQ(found.date.size(), 16U);
    EXPECT_EQ(read_file(found.files.at(0).path), bytes);

    // One recipient who is refused makes the whole sending fail, though the three others are
    // valid.
    sent.recipients.push_back({recipient_class::to, u"", u"stranger@example.org"});
    EXPECT_EQ(session->send(sent), status::unknown_recipient);
    sent.recipients.back().address = u"no address";
    EXPECT_EQ(session->send(sent), status::unknown_recipient);
    // The bad recipient is removed first, so that the missing file is the only reason left for a
    // failure.
    sent.recipients.pop_back();
    sent.files[0].path += u"x";
    EXPECT_EQ(session->send(sent), status::attachment_not_found);
    // Only the first letter has arrived; none of the failed attempts delivered anything, not even
    // to the valid recipients.
    EXPECT_EQ(server->python("print(len(box))"), "1\n");
}

TEST_F(MailSessions, ReadSaveAndRemoveOneMessageAlone) {
    // Each letter has a header that the library has no field for and an HTML alternative, to show
    // later what saving keeps and what it replaces.
    server->python(
        "for name in ('one', 'two', 'three'):\n"
        "    m = EmailMessage()\n    m['Subject'] = name\n    m['X-Own'] = 'kept'\n    m['To'] = 'Bert "
        "<b@example.org>'\n"
        "    m.set_content('text of ' + name)\n    m.add_alternative('<p>html</p>', subtype='html')\n"
        "    add(m)");
    const auto session = log_on();
    ASSERT_TRUE(session);
    std::vector<std::u16string> ids;
    ASSERT_EQ(session->list(u"", false, ids), status::success);
    ASSERT_EQ(ids.size(), 3U);
    std::vector<message> all(3);
    // Only the reading with i == 1 asks to mark its letter as seen, which is why two of three are
    // still unread below.
    for (int i = 0; i < 3; ++i)
        ASSERT_EQ(session->read(ids[i], part::everything, i == 1, all[i]), status::success)
            << server->read_log();
    // The order of the list is not assumed. The index is looked up by subject, because all and ids
    // run in parallel; a missing letter would give 3, which the next check stops.
    const auto two = static_cast<std::size_t>(
        std::find_if(all.begin(), all.end(), [](const message& each) { return each.subject == u"two"; }) -
        all.begin());
    ASSERT_LT(two, 3U);
    EXPECT_EQ(all[two].text, u"text of two");
    EXPECT_EQ(all[two].originator.address, u"");
    std::vector<std::u16string> unread;
    EXPECT_EQ(session->list(u"", true, unread), status::success);
    EXPECT_EQ(unread.size(), 2U);

    message changed;
    ASSERT_EQ(session->read(ids[two], part::envelope, false, changed), status::success);
    EXPECT_EQ(changed.text, u"");
    message again;
    // A full reading comes between the envelope and its saving. The session now knows the text,
    // but changed still comes from the envelope, so its empty text must not erase the stored one.
    ASSERT_EQ(session->read(ids[two], part::everything, false, again), status::success);
    changed.subject = u"zwei";
    ASSERT_EQ(session->save(ids[two], changed), status::success) << server->read_log();
    // IMAP can't alter a stored letter, so saving replaces it. The old id must lead to the
    // replacement nevertheless, and the date must stay the same.
    ASSERT_EQ(session->read(ids[two], part::everything, false, again), status::success);
    EXPECT_EQ(again.subject, u"zwei");
    EXPECT_EQ(again.date, all[two].date);
    EXPECT_EQ(again.text, u"text of two");
    // A new text replaces both alternatives, since the old HTML would contradict it. The letter
    // becomes text/plain but keeps its X-Own header.
    changed.text = u"new text";
    ASSERT_EQ(session->save(ids[two], changed), status::success);
    const std::string show =
        "print(sorted((m['subject'], m['x-own'], m['to'], m.get_content_type(), "
        "m.get_body(('plain',)).get_content().strip()) for m in box))";
    EXPECT_EQ(server->python(show),
              "[('one', 'kept', 'Bert <b@example.org>', 'multipart/alternative', 'text of one'), "
              "('three', 'kept', 'Bert <b@example.org>', 'multipart/alternative', 'text of three'), "
              "('zwei', 'kept', 'Bert <b@example.org>', 'text/plain', 'new text')]\n");
    EXPECT_EQ(session->remove(ids[two]), status::success);
    // The id is spent after the first removal, so a second one fails, as does a removal by a
    // made-up id.
    EXPECT_EQ(session->remove(ids[two]), status::failure);
    EXPECT_EQ(session->remove(u"1.1"), status::failure);
    EXPECT_EQ(server->python("print(sorted(m['subject'] for m in box))"), "['one', 'three']\n");

    changed.type = u"orders";
    session::rest(0);
    // An empty id adds a new letter instead of replacing one.
    ASSERT_EQ(session->save(u"", changed), status::success);
    ASSERT_EQ(session->list(u"orders", false, ids), status::success);
    EXPECT_EQ(ids.size(), 1U);
    // A list without a match has a status of its own, so a caller can tell it from a failure.
    EXPECT_EQ(session->list(u"others", false, ids), status::no_messages);

    // Reading the second envelope has fetched the third one, too. After the removal it must not be used.
    ASSERT_EQ(session->list(u"", false, ids), status::success);
    // The empty type matches letters of every type: one, three and the letter saved as \"orders\".
    ASSERT_EQ(ids.size(), 3U);
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(session->read(ids[i], part::envelope, false, changed), status::success);
    EXPECT_EQ(changed.subject, u"three");
    EXPECT_EQ(session->remove(ids[2]), status::success);
    EXPECT_EQ(session->read(ids[2], part::envelope, false, changed), status::failure);
}

// The type is compared whole, without regard to case.
TEST_F(MailSessions, FindLettersOfOneType) {
    const auto session = log_on();
    message letter;
    // \"reorder\" contains \"order\", so a search for parts of a type would find two letters
    // instead of one. \"Größe\" needs case rules beyond ASCII.
    for (const char16_t* type : {u"order", u"reorder", u"Größe", u""}) {
        letter.type = letter.subject = type;
        ASSERT_EQ(session->save(u"", letter), status::success);
    }
    std::vector<std::u16string> ids;
    for (const char16_t* type : {u"Order", u"GRÖßE"}) {
        EXPECT_EQ(session->list(type, false, ids), status::success);
        EXPECT_EQ(ids.size(), 1U);
    }
    EXPECT_EQ(session->list(u"rde", false, ids), status::no_messages);
    EXPECT_EQ(session->list(u"Größ", false, ids), status::no_messages);
}

TEST_F(MailSessions, CheckCertificates) {
    profile wanted = own();
    wanted.imap = win::from_utf8("imaps://127.0.0.1:" + std::to_string(server->imaps));
    std::unique_ptr<session> made;
    // Nobody has vouched for the test server's certificate yet, so the logon has to fail.
    EXPECT_EQ(session::log_on(wanted, u"secret", made, 10), status::failure);
    // OpenSSL takes its trusted certificates from this file, which makes the same logon succeed.
    setenv("SSL_CERT_FILE", server->certificate().c_str(), 1);
    EXPECT_EQ(session::log_on(wanted, u"secret", made, 10), status::success) << server->read_log();
    wanted.imap = win::from_utf8("imaps://localhost:" + std::to_string(server->imaps));
    made.reset();
    EXPECT_EQ(session::log_on(wanted, u"secret", made, 10), status::failure);  // it is for 127.0.0.1
    // Later tests must not inherit the trust in this certificate.
    unsetenv("SSL_CERT_FILE");
}

// Accepts one client and answers each line; without an answer it closes the connection. An answer that ends
// with "again" is repeated until the client leaves.
class odd_server {
  public:
    using answers = std::function<std::optional<std::string>(const std::string& line)>;
    odd_server(const std::string& greeting, const answers& answer) {
        // Port 0 lets the system choose a free one, and getsockname then tells which. The socket
        // listens before the thread starts, so a client can connect even before accept is called.
        sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        auto* plain = reinterpret_cast<sockaddr*>(&address);
        EXPECT_TRUE(!bind(socket_, plain, size) && !listen(socket_, 4) &&
                    !getsockname(socket_, plain, &size));
        place = win::from_utf8("127.0.0.1:" + std::to_string(ntohs(address.sin_port)));
        thread_ = std::thread([this, greeting, answer] {
            const int client = accept(socket_, nullptr, nullptr);
            say(client, greeting);
            std::string line;
            for (char byte; ::read(client, &byte, 1) == 1;) {
                line += byte;
                if (byte != '\n') continue;
                // No value closes the connection, while an empty string keeps it open and says
                // nothing, so a test can tell a lost server from a silent one.
                const auto answered = answer(line);
                if (!answered) break;
                // Repeating stops when say fails, which happens once the client has closed its
                // side.
                while (say(client, *answered) && answered->ends_with("again\r\n"))
                    std::this_thread::sleep_for(std::chrono::milliseconds(100));
                line.clear();
            }
            close(client);
        });
    }
    ~odd_server() {
        // The thread uses this object, so it has to end first. It waits in accept for a client and
        // then serves it until one side closes; a test therefore connects to every server it
        // makes, and declares its session after the server so that the session goes first.
        thread_.join();
        close(socket_);
    }

    // Returns what an IMAP server answers to most commands.
    static std::string done(const std::string& line, const std::string& how = "OK done") {
        // The tag runs up to the first space: a line \"Q1 LOGIN ...\" is answered with \"Q1 OK
        // done\" after the untagged line.
        return "* OK [UIDVALIDITY 1] x\r\n" + line.substr(0, line.find(' ')) + " " + how + "\r\n";
    }

    std::u16string place;

  private:
    static bool say(int client, const std::string& text) {
        // MSG_NOSIGNAL makes a send to a closed connection return an error instead of ending the
        // process with SIGPIPE. An empty text sends 0 bytes and counts as said.
        return send(client, text.data(), text.size(), MSG_NOSIGNAL) >= 0;
    }

    int socket_ = socket(AF_INET, SOCK_STREAM, 0);
    std::thread thread_;
};

TEST_F(MailSessions, NeverTakeALostConnectionForAnEmptyBox) {
    using said = std::optional<std::string>;
    // The server closes the connection, stays silent, or goes on sending untagged lines without
    // ever finishing the command.
    for (const said& answer : {said(), said(""), said("* OK again\r\n")}) {
        const odd_server failing("* OK here\r\n", [&](const std::string& line) {
            // Only the search gets the odd answer. All else is confirmed, so that the logon
            // succeeds and the failure belongs to the list.
            return line.find("SEARCH") == line.npos ? said(odd_server::done(line)) : answer;
        });
        profile wanted = own();
        wanted.imap = u"imap://" + failing.place;
        std::unique_ptr<session> made;
        ASSERT_EQ(session::log_on(wanted, u"secret", made, 3), status::success);
        std::vector<std::u16string> ids;
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(made->list(u"", false, ids), status::failure);
        // The endless lines of the third case show that a server which keeps talking can't hold
        // the caller for ever.
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(60));
    }
}

TEST_F(MailSessions, TellRefusalsApart) {
    // The code in brackets decides, not the NO alone: an unknown reason is a plain failure and
    // must not be reported as a wrong password.
    const std::pair<const char*, status> logons[] = {
        {"NO [AUTHENTICATIONFAILED] no", status::logon_refused},
        {"NO [LIMIT] too many connections", status::too_many_sessions},
        {"NO [UNAVAILABLE] later", status::failure}};
    for (const auto& [said, expected] : logons) {
        const odd_server refusing("* OK here\r\n", [said = said](const std::string& line) {
            return odd_server::done(line, line.find("LOGIN") == line.npos ? "OK done" : said);
        });
        profile wanted = own();
        wanted.imap = u"imap://" + refusing.place;
        std::unique_ptr<session> made;
        EXPECT_EQ(session::log_on(wanted, u"secret", made, 10), expected) << said;
    }
    // The first digit isn't enough to tell these apart: 550 and 552 are both permanent and 452 and
    // 451 both temporary, yet each pair gives two different results.
    const std::pair<const char*, status> recipients[] = {
        {"550 5.1.1 nobody of that name", status::unknown_recipient},
        {"452 4.5.3 too many recipients", status::too_many_recipients},
        {"552 5.2.2 mailbox full", status::failure},
        {"451 4.7.1 later", status::failure}};
    for (const auto& [said, expected] : recipients) {
        const odd_server refusing("220 here\r\n", [said = said](const std::string& line) {
            // The s suffix makes both branches a std::string, to which the line end can be added.
            // Only the recipient is refused.
            return (line.starts_with("RCPT") ? said : "250 done"s) + "\r\n";
        });
        // With an empty IMAP address the logon succeeds without such a server, and the session is
        // used only for sending.
        const profile wanted{u"", u"anna@example.org", u"", u"", u"smtp://" + refusing.place, u"anna"};
        std::unique_ptr<session> made;
        ASSERT_EQ(session::log_on(wanted, u"secret", made, 10), status::success);
        message sent;
        sent.recipients = {{recipient_class::to, u"", u"bert@example.org"}};
        EXPECT_EQ(made->send(sent), expected) << said;
    }
}

// The server may take long to check the letter, but the session doesn't wait for its answer to QUIT.
TEST_F(MailSessions, LetAServerLookThroughTheLetter) {
    // Once DATA has been seen, lines belong to the letter and get no answer until the lone dot.
    // The flag is never reset, so QUIT afterwards is met with silence, too.
    const odd_server slow("220 here\r\n", [has_data = false](const std::string& line) mutable {
        if (line.starts_with("DATA")) return has_data = true, "354 go\r\n";
        if (!has_data) return "250 done\r\n";
        if (line != ".\r\n") return "";
        // 4.5 seconds are more than the limit of 3 given at the logon, so the wait for the verdict
        // on a letter must be longer than that limit.
        std::this_thread::sleep_for(std::chrono::milliseconds(4500));
        return "250 taken\r\n";
    });
    const profile wanted{u"", u"anna@example.org", u"", u"", u"smtp://" + slow.place, u"anna"};
    std::unique_ptr<session> made;
    ASSERT_EQ(session::log_on(wanted, u"secret", made, 3), status::success);
    message sent;
    sent.recipients = {{recipient_class::to, u"", u"bert@example.org"}};
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(made->send(sent), status::success);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(25));
}

TEST_F(MailSessions, SayGoodbyeToNobodyWhoIsSilent) {
    // Only the greeting and EHLO are answered; the next command waits in vain.
    const odd_server hanging("220 here\r\n", [](const std::string& line) {
        return line.starts_with("EHLO") ? "250 done\r\n" : "";
    });
    const profile wanted{u"", u"anna@example.org", u"", u"", u"smtp://" + hanging.place, u"anna"};
    std::unique_ptr<session> made;
    constexpr int limit = 5;
    ASSERT_EQ(session::log_on(wanted, u"secret", made, limit), status::success);
    message sent;
    sent.recipients = {{recipient_class::to, u"", u"bert@example.org"}};
    tests::patience patience;
    EXPECT_EQ(made->send(sent), status::failure);
    // One wait lasts up to 5 seconds. Another one for the answer to a goodbye would bring the
    // total to 10, which is the bound here.
    EXPECT_FALSE(patience.has_ended(std::chrono::seconds(2 * limit)));
}

TEST_F(MailSessions, FailInTime) {
    std::unique_ptr<session> made;
    EXPECT_EQ(session::log_on(own(), u"wrong", made, 10), status::logon_refused);
    profile wanted = own();
    // Nothing is expected to listen on port 1, so the connection is refused at once, whereas the
    // silent socket below has to run into the time limit.
    wanted.imap = u"imap://127.0.0.1:1";
    EXPECT_EQ(session::log_on(wanted, u"secret", made, 10), status::failure);
    wanted.imap = u"http://127.0.0.1";
    EXPECT_EQ(session::log_on(wanted, u"secret", made, 10), status::failure);
    // This socket listens but never accepts. The system still completes the connection, so the
    // client gets through and then waits for a greeting that doesn't come.
    const int silent = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(silent, reinterpret_cast<sockaddr*>(&address), size) | listen(silent, 4), 0);
    getsockname(silent, reinterpret_cast<sockaddr*>(&address), &size);
    wanted.imap = win::from_utf8("imap://127.0.0.1:" + std::to_string(ntohs(address.sin_port)));
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(session::log_on(wanted, u"secret", made, 1), status::failure);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(60));
    close(silent);
    // None of the failed logons may leave a session behind.
    EXPECT_FALSE(made);
}

}  // namespace
