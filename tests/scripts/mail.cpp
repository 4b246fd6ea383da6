// Scripts send and read mail, with Dovecot as their server, and Python to check what arrives.
#include "mailserver.h"
#include "script.h"

namespace {

// A mail profile with two contacts. Åsa's card has the form that old telephones write.
class mail_home {
  public:
    explicit mail_home(const mail_server& server) {
        const auto address = [](const char* scheme, int port) {
            return std::string(scheme) + "://127.0.0.1:" + std::to_string(port) + "\n";
        };
        const std::string path = (folder_.path() / "mail.ini").string();
        write_file(path, "[work]\naddress = anna@example.org\nname = Änna\nimap = " +
                             address("imap", server.imap) + "smtp = " + address("smtp", server.smtp) +
                             "contacts = " + folder_.path().string() + "\n");
        write_file(folder_.path() / "dora.vcf",
                   "BEGIN:VCARD\nVERSION:3.0\nUID:card-of-dora\nFN:Dora Ek\nN:Ek;Dora;;;\n"
                   "EMAIL;TYPE=WORK:dora@example.org\nEND:VCARD\n");
        write_file(folder_.path() / "asa.vcf",
                   "BEGIN:VCARD\r\nVERSION:2.1\r\nFN;CHARSET=UTF-8;ENCODING=QUOTED-PRINTABLE:=C3=85sa =\r\n"
                   "L=C3=B6fgren\r\nEMAIL;PREF;INTERNET:asa@example.org\r\nEND:VCARD\r\n");
        setenv("ORVANT_MAIL", path.c_str(), 1);
    }
    ~mail_home() { unsetenv("ORVANT_MAIL"); }

  private:
    const temporary_folder folder_;
};

TEST(Mail, IsSentAndRead) {
    const mail_server server;
    const mail_home home(server);
    const script_program program("services/mail.sru");
    script_run run(program);
    ASSERT_TRUE(run);
    EXPECT_EQ(run.call("log_on"), "");
    EXPECT_EQ(run.call("send"), "") << server.read_log();
    EXPECT_EQ(server.python("m, = box\n"
                            "print(m['subject'], m['from'], m['to'], m['bcc'], m['x-rcptto'], sep='|')\n"
                            "body, *files = m.iter_parts()\nprint(body.get_content(), end='')\n"
                            "for f in files: print(f.get_filename(), f.get_payload(decode=True).decode())\n"
                            "dir.clear()"),
              "Grüße, привет, 你好|Änna <anna@example.org>|Bert <bert@example.org>|None|"
              "bert@example.org, dora@example.org\nFörsta raden\n第二行\n"
              "prices.txt 1,50 €\npriser på svenska.txt 1,50 €\n");
    server.python(
        "for name in ('one', 'two', 'three'):\n"
        "    m = EmailMessage()\n    m['Subject'] = name\n    m['From'] = 'Olga <olga@example.org>'\n"
        "    m['To'] = 'anna@example.org'\n    m['Cc'] = 'Bert <bert@example.org>'\n"
        "    m.set_content('text of ' + name)\n"
        "    m.add_attachment(b'abc', maintype='x', subtype='y', filename='../' + name + '.bin')\n"
        "    add(m)\n"
        "import time\nthen = time.mktime((2026, 3, 5, 14, 7, 0, 0, 0, -1))\n"
        "for each in os.scandir(sys.argv[1] + '/new'): os.utime(each.path, (then, then))");
    EXPECT_EQ(run.call("read"), "") << server.read_log();
    EXPECT_EQ(server.python("print(sorted((m['subject'], len(list(m.iter_attachments()))) for m in box))"),
              "[('an order', 0), ('three', 1), ('zwei', 1)]\n");
    EXPECT_EQ(run.call("find_people"), "");
    EXPECT_EQ(run.call("end_session"), "");
}

}  // namespace
