#include "embed/choosing.h"

#include "com/mediatypes.h"
#include "editor.h"
#include "gui/user.h"

namespace {

using namespace embed;
using origin = chosen_object::origin;

struct Choosing : testing::Test {
    const std::filesystem::path& home = tests::home_with_editor();
    tests::user user;

    void SetUp() override {
        if (const char* const scale = std::getenv("OV_SCALE"))
            gui::memory_screen::get()->set_scale(std::atof(scale));
        std::filesystem::create_directories(home / "templates");
        write_file(home / "templates/Zebra letter.txt", "Dear");
        write_file(home / "config/user-dirs.dirs",
                   "XDG_TEMPLATES_DIR=\"" + (home / "templates").string() + "\"\n");
        write_file(home / "offer.pdf", "%PDF-1.4");
    }
    void show(std::string_view name) {
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/choosing-" + std::string(name) + ".png");
    }
    std::string path(const char* name) const { return (home / name).string(); }
};

std::string told(const std::optional<chosen_object>& chosen) {
    if (!chosen) return "-";
    return std::string(chosen->from == origin::type   ? "type "
                       : chosen->from == origin::file ? "file "
                                                      : "link ") +
           std::filesystem::path(chosen->name).string() + (chosen->as_icon ? " as icon" : "");
}

TEST_F(Choosing, ANewObject) {
    user.then([&] {
        EXPECT_TRUE(
            user.sees(u"Inserts a new " + com::type_name("text/plain") + u" object into your document."));
        show("new");
        user.press("Alt+D");
        show("new-as-icon");
        user.press("Enter");
    });
    EXPECT_EQ(told(choose_object(nullptr, contents::any, false)), "type text/plain as icon");
    user.then([&] { user.press("End Enter"); });
    EXPECT_EQ(told(choose_object(nullptr, contents::embedded, false)),
              "file " + path("templates/Zebra letter.txt"));
    user.then([&] { user.press("Escape"); });
    EXPECT_EQ(told(choose_object(nullptr, contents::any, false)), "-");
}

TEST_F(Choosing, AFile) {
    user.then([&] {
        user.press("Ctrl+Tab");
        show("file-empty");
        user.press("Alt+N");
        user.type((home / "missing.pdf").u16string());
        user.then([&] {
            EXPECT_TRUE(user.sees(u"File " + (home / "missing.pdf").u16string() + u" does not exist."));
            show("file-missing");
            user.press("Enter");
        });
        user.press("Enter");
        user.type((home / "offer.pdf").u16string());
        user.press("Alt+L Alt+D");
        show("file");
        user.press("Enter");
    });
    EXPECT_EQ(told(choose_object(nullptr, contents::any, false)), "link " + path("offer.pdf") + " as icon");
    // Where only links are allowed there is nothing new, and only documents in the form where they are not.
    for (const auto& [allowed, result] :
         {std::pair{contents::linked, "link "}, {contents::embedded, "file "}}) {
        user.then([&] {
            if (allowed == contents::embedded) user.press("Ctrl+Tab Alt+N");
            user.type((home / "offer.pdf").u16string());
            user.press("Alt+L");
            show(result);
            user.press("Enter");
        });
        EXPECT_EQ(told(choose_object(nullptr, allowed, false)), result + path("offer.pdf"));
    }
}

TEST_F(Choosing, HowToPaste) {
    const pasted_object offer{"application/pdf", u"offer.pdf", true, true};
    user.then([&] {
        show("paste");
        user.press("Alt+L Alt+D");
        show("paste-link");
        user.press("Enter");
    });
    const auto chosen = choose_pasting(nullptr, offer, false);
    ASSERT_TRUE(chosen);
    EXPECT_TRUE(chosen->is_link && chosen->as_icon);
}

struct broken_link : link_editor {
    std::u16string path = u"/home/ann/Documents/missing.pdf";
    bool automatic = true;

    std::u16string source() const override { return path; }
    std::u16string type_name() const override { return u"PDF document"; }
    bool is_automatic() const override { return automatic; }
    void set_automatic(bool now) override { automatic = now; }
    bool update() override { return false; }
    bool open() override { return false; }
    bool change_source(const std::u16string& now) override {
        path = now;
        return true;
    }
};

TEST_F(Choosing, AnotherSourceForALink) {
    broken_link link;
    user.then([&] {
        show("broken-link");
        user.then([&] {
            show("links");
            user.press("Alt+M");
            user.then([&] {
                user.type((home / "offer.pdf").u16string());
                user.press("Enter");
            });
            user.press("Alt+C");
            EXPECT_TRUE(user.sees(u"Updated"));
            show("links-changed");
            user.press("Escape");
        });
        user.press("Alt+L");
    });
    tell_broken_link(nullptr, u"Link Connection Invalid",
                     u"Some links could not be updated because their sources are presently unavailable.",
                     link);
    EXPECT_EQ(link.path, (home / "offer.pdf").u16string());
    EXPECT_FALSE(link.automatic);
}

}  // namespace
