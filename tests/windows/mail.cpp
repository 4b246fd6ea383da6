// The dialogs that mail objects show to the user.
#include "services/mail.h"
#include "gui/user.h"
#include "mailserver.h"
#include "run.h"
#include "win/utf8.h"

namespace {

class MailDialogs : public testing::Test {
  protected:
    void SetUp() override {
        ASSERT_TRUE(run);
        std::filesystem::create_directories(contacts());
        write_profiles("");
    }
    ~MailDialogs() override {
        for (const char* each : {"ORVANT_MAIL", "MAILER"}) unsetenv(each);
    }

    std::string contacts() const { return (folder.path() / "people").string(); }
    void write_profiles(const std::string& before) const {
        const std::string path = (folder.path() / "mail.ini").string();
        write_file(path, before +
                             "[home]\naddress = anna@example.org\nsmtp = smtp://127.0.0.1:1\ncontacts = " +
                             contacts() + "\n");
        setenv("ORVANT_MAIL", path.c_str(), 1);
    }
    void add_card(const std::string& name, const std::string& address) const {
        write_file(contacts() + "/" + name + ".vcf",
                   "BEGIN:VCARD\nVERSION:3.0\nFN:" + name + "\nEMAIL:" + address + "\nEND:VCARD\n");
    }
    // Runs khard, another program for the same address cards, and returns what it prints.
    std::string khard(const std::string& words) const {
        const std::string settings = (folder.path() / "khard.conf").string();
        write_file(settings, "[addressbooks]\n[[people]]\npath = " + contacts() +
                                 "\n[general]\neditor = /bin/true\nmerge_editor = /bin/true\n");
        const auto program =
            shr::watched_program::start({{"/bin/sh", "-c", "khard -c '" + settings + "' " + words + " 2>&1"},
                                         {"LC_ALL=C.UTF-8"},
                                         "",
                                         {STDOUT_FILENO}});
        return program->read_rest(STDOUT_FILENO);
    }
    // Saves a picture in the folder OV_SHOW_MAIL, if that is set.
    void show(const std::string& name) {
        if (const char* const to = std::getenv("OV_SHOW_MAIL")) user.save_picture(to + ("/" + name) + ".png");
    }

    const temporary_folder folder;
    tests::user user;
    const script_program program{"services/mailpeople.sru"};
    script_run run{program};
};

TEST_F(MailDialogs, LogOn) {
    const mail_server server;
    write_profiles(
        "[work]\naddress = anna@example.org\nimap = imap://127.0.0.1:" + std::to_string(server.imap) + "\n");
    user.then([&] {
        user.type(u"wrong");
        show("logon");
        user.press("Enter");
    });
    // This step has to wait until the server has refused the first password, so a timer does it.
    static auto* const test = this;
    SetTimer(nullptr, 0, 10, [](HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t) {
        if (!test->user.sees(u"The server has refused this password.")) return;
        KillTimer(nullptr, timer);
        test->user.type(u"secret");
        test->show("logon-again");
        test->user.press("Enter");
    });
    EXPECT_EQ(run.call("log_on"), "item 0");
    user.then([&] { user.press("Escape"); });
    EXPECT_EQ(run.call("log_on"), "item 2");
}

TEST_F(MailDialogs, ShareCardsWithOtherPrograms) {
    EXPECT_EQ(run.call("log_on_for_sending"), "");
    user.then([&] {
        EXPECT_FALSE(user.sees(u"An address has an @."));
        user.press("Enter");
        EXPECT_TRUE(user.sees(u"An address has an @."));
        user.type(u"anna@example.org");
        show("person-new");
        user.press("Enter");
    });
    user.then([&] {
        EXPECT_TRUE(user.sees(u"anna@example.org")) << "her card is known by the name";
        user.press("Escape");
    });
    user.then([&] {
        user.type(u"x");
        show("person");
        user.click(u"Close");
    });
    EXPECT_EQ(run.call("add_person"), "");
    EXPECT_NE(khard("list").find("Änna Berg"), std::string::npos) << khard("list");
    EXPECT_NE(khard("email -p").find("anna@example.org\tÄnna Berg"), std::string::npos) << khard("email -p");

    user.then([&] {
        user.type(u"Anna Maria Berg");
        user.press("Enter");
    });
    EXPECT_EQ(run.call("rename_person"), "");
    EXPECT_EQ(khard("email -p"), "searching for 'ALL' ...\nanna@example.org\tAnna Maria Berg\tINTERNET\n");
    write_file(folder.path() / "new.yaml",
               "First name : Nils\nLast name : Åkesson\nEmail :\n    work : nils@example.org\n");
    khard("new -a people -i '" + (folder.path() / "new.yaml").string() + "'");
    EXPECT_EQ(run.call("resolve_nils"), "string Nils Åkesson nils@example.org");
}

TEST_F(MailDialogs, ChooseWhoIsMeant) {
    EXPECT_EQ(run.call("log_on_for_sending"), "");
    add_card("Anna Berg", "anna@example.org");
    add_card("Bert Ek", "bert@example.org");
    add_card("Berta Ek", "berta@example.org");
    user.then([&] {
        EXPECT_FALSE(user.sees(u"Anna Berg"));
        show("choose-one");
        user.press("Down Down Enter");
    });
    EXPECT_EQ(run.call("resolve_ek"), "string Berta Ek berta@example.org");
    user.then([&] {
        show("recipients-first");
        user.press("Alt+R");
        user.press("Alt+F");
        user.type(u"an");
        user.press("Enter");
        user.press("Down Down Alt+B");
        show("recipients");
        user.press("Alt+F");
        user.type(u"carl@example.org");
        user.press("Enter");  // an address that is in no card
        user.type(u"nobody");
        user.press("Enter");
        user.press("Ctrl+A Delete Enter");
    });
    EXPECT_EQ(run.call("choose_recipients"), "string to Anna Berg, Bert Ek, to carl@example.org, kept");
    user.then([&] {
        show("address-book");
        user.press("Escape");
    });
    EXPECT_EQ(run.call("look_around"), "item 0");
}

TEST_F(MailDialogs, LeaveLettersToTheMailProgram) {
    EXPECT_EQ(run.call("log_on_for_sending"), "");
    const std::string told = (folder.path() / "told").string(),
                      program_file = (run.folder() / "mailer").string();
    write_file(program_file, "#!/bin/sh\necho \"$1\" >> '" + told + "'\n");
    std::filesystem::permissions(program_file, std::filesystem::perms(0755));
    setenv("MAILER", program_file.c_str(), 1);
    EXPECT_EQ(run.call("compose_nothing"), "item 0");
    EXPECT_EQ(run.call("compose"), "item 0");
    const mail_caller caller{{}, run.session()};
    FN_MailWithAttachment(&caller, nullptr, win::from_utf8(program_file).c_str());
    EXPECT_EQ(read_file(told),
              "mailto:\nmailto:bert%40example.org?cc=dora%40example.org&subject=Gr%C3%BC%C3%9Fe%20%26%20more&"
              "body=one%0D%0Atwo&attach=" +
                  program_file + "\nmailto:?attach=" + program_file + "\n");
    setenv("MAILER", "/bin/false", 1);
    EXPECT_EQ(run.call("compose_nothing"), "item 1");
}

}  // namespace
