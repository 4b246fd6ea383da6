/*
 * Plays a user in the dialogs that choose an object to insert, a way to paste, or a new source for
 * a link. A dialog call returns only when the dialog is closed, so what the user does is handed to
 * user.then() beforehand and runs while the dialog is open. When a key opens a second dialog, the
 * steps for that one are handed over in the same way before the key is pressed, which is why the
 * calls are nested. The answer of the dialog is then compared as a short text or by its fields.
 */
#include "embed/choosing.h"

#include "com/mediatypes.h"
#include "com/registrationtext.h"
#include "editor.h"
#include "gui/user.h"

namespace {

using namespace embed;
using origin = chosen_object::origin;

// The home folder is made once per process and shared, so files that one test writes are there for
// the next. SetUp writes the same ones again each time.
struct Choosing : testing::Test {
    const std::filesystem::path& home = tests::home_with_editor();
    tests::user user;

    void SetUp() override {
        std::filesystem::create_directories(home / "templates");
        write_file(home / "templates/Zebra letter.txt", "Dear");
        // The desktop's own settings name the folder of templates, from which the dialog offers
        // new documents.
        write_file(home / "config/user-dirs.dirs",
                   "XDG_TEMPLATES_DIR=\"" + (home / "templates").string() + "\"\n");
        write_file(home / "offer.pdf", "%PDF-1.4");
    }
    // Saves pictures of the dialog in the folder OV_SHOW, if that is set, at the scales 1 and 1.5.
    void show(std::string_view name) {
        const char* const folder = std::getenv("OV_SHOW");
        if (!folder) return;
        for (const double scale : {1.0, 1.5}) {
            RECT inner;
            GetClientRect(GetActiveWindow(), &inner);
            // The picture grows with the scale: a dialog 400 wide gives one of 600 at 1.5. The
            // canvas gets the same scale, so that the contents fill it.
            const draw::size area{static_cast<int>(inner.right * scale),
                                  static_cast<int>(inner.bottom * scale)};
            draw::picture made(area);
            draw::painter on(
                draw::canvas{made.pixels().data(), area.width, area.height, area.width, scale, {}});
            // Paints the active window, so this must be called from a step, while the dialog is
            // open.
            gui::paint_into(on, GetActiveWindow());
            const auto bytes = draw::write_picture(made);
            // The finer picture gets its own name, such as "new-fine.png" beside "new.png".
            write_file(
                std::filesystem::path(folder) / (std::string(name) + (scale > 1 ? "-fine" : "") + ".png"),
                {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        }
    }
    std::string path(const char* name) const { return (home / name).string(); }
};

// Puts a choice into one text, such as "link /home/x/offer.pdf as icon", so that one comparison
// covers origin, name and icon and a failure shows all three. A cancelled dialog gives "-".
std::string told(const std::optional<chosen_object>& chosen) {
    if (!chosen) return "-";
    return std::string(chosen->from == origin::type   ? "type "
                       : chosen->from == origin::file ? "file "
                                                      : "link ") +
           std::filesystem::path(chosen->name).string() + (chosen->as_icon ? " as icon" : "");
}

TEST_F(Choosing, ANewObject) {
    user.then([&] {
        // The type selected at first is the plain text of the desktop's editor.
        EXPECT_TRUE(
            user.sees(u"Inserts a new " + com::type_name("text/plain") + u" object into your document."));
        show("new");
        // Alt+D turns on the display as an icon, which the result must repeat.
        user.press("Alt+D");
        show("new-as-icon");
        user.press("Enter");
    });
    EXPECT_EQ(told(choose_object(nullptr, contents::any, false)), "type text/plain as icon");
    // The template is the last entry of the list. Choosing it gives a file to be copied and not a
    // type.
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
        // Enter opens the message about the missing file, so the steps for that message have to be
        // in place before the key is pressed below.
        user.then([&] {
            EXPECT_TRUE(user.sees(u"File " + (home / "missing.pdf").u16string() + u" does not exist."));
            show("file-missing");
            user.press("Enter");
        });
        user.press("Enter");
        // The dialog is still open after the message, and this name takes the place of the one
        // typed before.
        user.type((home / "offer.pdf").u16string());
        user.press("Alt+L Alt+D");
        show("file");
        user.press("Enter");
    });
    EXPECT_EQ(told(choose_object(nullptr, contents::any, false)), "link " + path("offer.pdf") + " as icon");
    // With `linked` the dialog makes no new documents, and with `embedded` no links.
    for (const contents allowed : {contents::linked, contents::embedded}) {
        const std::string result = allowed == contents::linked ? "link " : "file ";
        user.then([&] {
            // With `linked` the dialog starts at the file name, as there is nothing else to
            // choose. With `embedded` it starts with new objects, so the user has to change the
            // page first.
            if (allowed == contents::embedded) user.press("Ctrl+Tab Alt+N");
            user.type((home / "offer.pdf").u16string());
            // Pressed in both rounds: where links aren't allowed the key must do nothing, and the
            // result stays "file".
            user.press("Alt+L");
            show(result);
            user.press("Enter");
        });
        EXPECT_EQ(told(choose_object(nullptr, allowed, false)), result + path("offer.pdf"));
    }
}

TEST_F(Choosing, AControl) {
    // The library lies beside the test program, whichever folder the test is started from.
    const auto library = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "registertest.so";
    const std::string registry = path("registry");
    // The classes go into a registry file in the home folder of the test. The variable is removed
    // at the end, so that later tests don't find this control.
    setenv("ORVANT_REGISTRY", registry.c_str(), 1);
    const std::u16string key = u"CLSID\\{0C0DE002-1234-4321-8001-020304050607}";
    // The key Control marks the class as one to be offered, and the ProgID is the name by which
    // the dialog returns it.
    ASSERT_TRUE((com::registration_text{{{key, u"", u"Gauge"},
                                         {key + u"\\ProgID", u"", u"Test.Gauge"},
                                         {key + u"\\Control", u"", u""},
                                         {key + u"\\InProcServer32", u"", library.u16string()}}}
                     .add()));
    // Registers a file from the page of controls: Alt+R opens the choice of a file, Enter there
    // brings up a message, and Enter answers that. The steps are handed over from the outside in,
    // each before the key that needs it.
    const auto choose = [&](std::u16string_view file, std::u16string_view answer) {
        user.then([&, file, answer] {
            user.type(file);
            user.then([&, answer] {
                EXPECT_TRUE(user.sees(answer));
                user.press("Enter");
            });
            user.press("Enter");
        });
        user.press("Alt+R");
    };
    std::u16string browsed;
    // Stands in for the caller's way of showing a class and notes the name it was given.
    const auto browse = [&browsed](HWND, const std::u16string& name) { browsed = name; };
    user.then([&] {
        user.press("Ctrl+Shift+Tab");
        EXPECT_TRUE(user.sees(u"Inserts a new Gauge OLE custom control into your document."));
        user.press("Alt+B");
        // The key has run the function by the time press() returns, and the dialog is still open.
        EXPECT_EQ(browsed, u"Test.Gauge");
        show("control");
        // A PDF isn't a library, so it can't be loaded and the message names it.
        choose((home / "offer.pdf").u16string(), u"offer.pdf failed to load properly.");
        // A library without the mark for registering itself is not refused, as it has the
        // function; the user is asked first.
        const std::u16string unmarked =
            u"registertest.so is not marked as supporting self-registration.\nHowever, the function "
            u"\"DllRegisterServer\" was found.\n\nDo you want to attempt to register this file as a control?";
        setenv("REGISTERTEST_RESULT", "0", 1);
        choose(library.u16string(), unmarked);
        user.press("Alt+T Enter");
    });
    // `components_too` adds the page of controls, which lies one step back from the first page.
    EXPECT_EQ(told(choose_object(nullptr, contents::any, false, offered::components_too, browse)),
              "type Test.Gauge");
    user.then([&] {
        // After Alt+U no control is selected any more. The dialog says so and has nothing to
        // insert, so the user leaves with Escape.
        user.press("Ctrl+Shift+Tab Alt+U");
        EXPECT_TRUE(user.sees(u"Nothing is selected for insertion."));
        show("no-control");
        user.press("Escape");
    });
    EXPECT_EQ(told(choose_object(nullptr, contents::any, false, offered::components_too)), "-");
    unsetenv("ORVANT_REGISTRY");
}

TEST_F(Choosing, HowToPaste) {
    // Both a link and an icon are possible for this offer, so that the two keys have something to
    // turn on.
    const pasted_object offer{"application/pdf", u"offer.pdf", true, true};
    user.then([&] {
        show("paste");
        user.press("Alt+L Alt+D");
        show("paste-link");
        user.press("Enter");
    });
    const auto chosen = choose_pasting(nullptr, offer, false);
    ASSERT_TRUE(chosen);
    // Both were switched on by keys, so the choice has to come from the user's steps and not from
    // the offer alone.
    EXPECT_TRUE(chosen->is_link && chosen->as_icon);
}

// A link whose document can't be reached: update() and open() fail each time, while a new source
// is accepted. It keeps what the dialogs set, so the test can read it afterwards.
struct broken_link : link_editor {
    std::u16string path = u"/home/ann/Documents/missing.pdf";
    bool automatic = true;

    std::u16string source() const override { return path; }
    std::u16string type_name() const override { return u"PDF document"; }
    bool is_automatic() const override { return automatic; }
    void set_automatic(bool now) override { automatic = now; }
    bool update() override { return false; }
    bool open() override { return false; }
    // Returning true tells the dialog that the new source is accepted. The path isn't looked at.
    bool change_source(const std::u16string& now) override {
        path = now;
        return true;
    }
};

TEST_F(Choosing, AnotherSourceForALink) {
    broken_link link;
    // Three dialogs lie on top of each other: the message about the link, the list of links opened
    // with Alt+L, and the choice of a file opened with Alt+C.
    user.then([&] {
        show("broken-link");
        user.then([&] {
            show("links");
            // Switches the link from automatic to manual, which is read back from `automatic` at
            // the end.
            user.press("Alt+M");
            user.then([&] {
                user.type((home / "offer.pdf").u16string());
                user.press("Enter");
            });
            user.press("Alt+C");
            // The list shows this after change_source() has returned true, although update() of
            // this link returns false.
            EXPECT_TRUE(user.sees(u"Updated"));
            show("links-changed");
            // Escape closes the list but takes nothing back: both changes have reached the link by
            // then.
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
