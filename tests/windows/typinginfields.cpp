// What people type stays theirs, whatever a program does with the field, or opens over it, between two
// letters.
#include <random>

#include "gui/user.h"
#include "run.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace {

enum control_id {
    order = 1000,
    told,
    line,
    lines,
    town,
    price,
    code,
    due,
    began,
    letter,
    large,
    bar,
    place,
    count
};

struct field {
    control_id id;
    const char16_t* typed;
};
constexpr field fields[] = {
    {line, u"Ann Lee"},   {lines, u"One note"}, {town, u"Paris"},      {price, u"1234.50"}, {code, u"ab1234"},
    {due, u"05/03/2027"}, {began, u"14:35"},    {letter, u"A letter"}, {place, u"Paris"},   {count, u"125"}};

class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Fields")) {}

    HWND window() const { return window_; }
    HWND at(int id) const {
        if (id < place) return GetDlgItem(window_, id);
        const HWND page = GetWindow(GetDlgItem(window_, bar), GW_CHILD), first = GetWindow(page, GW_CHILD);
        return id == place ? first : GetWindow(first, GW_HWNDNEXT);
    }
    std::u16string events() const { return tests::text_of(at(told)); }
    // As a timer or another program would.
    void happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    void empty(const field& which) {
        SetFocus(at(which.id));
        user_.press("Ctrl+A Delete");
        SetFocus(at(order));
        SetFocus(at(which.id));
        happens(u"begin");
    }
    // Into an empty field, with something in between. What stands there then, and was told of it.
    std::u16string store(const field& into, std::size_t first, std::u16string_view what) {
        empty(into);
        const std::u16string_view typed = into.typed;
        user_.type(typed.substr(0, first));
        if (!what.empty()) happens(what);
        user_.type(typed.substr(first));
        return finish(into);
    }
    std::u16string finish(const field& of) {
        SetFocus(at(order));
        user_.wait();
        const std::u16string all = events();
        return tests::text_of(at(of.id)) + u" told " + all.substr(std::min(all.rfind(u'='), all.size()));
    }

  private:
    tests::user& user_;
    HWND window_;
};

std::string said(const field& into, std::size_t first, std::u16string_view what) {
    const std::u16string_view typed = into.typed;
    return win::to_utf8(std::u16string(typed.substr(0, first)) + u" [" + std::u16string(what) + u"] " +
                        std::u16string(typed.substr(first)));
}

}  // namespace

TEST(TypingInFields, GoesOnWhateverTheProgramDoesWithThem) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : fields) {
            const std::u16string undisturbed = at.store(each, 0, u"");
            for (const char16_t* what : {u"assigned", u"disabled", u"hidden"})
                for (std::size_t first = 1; first <= std::u16string_view(each.typed).size(); ++first)
                    EXPECT_EQ(at.store(each, first, what), undisturbed) << said(each, first, what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// Several things at once, drawn at random. What is typed while the other window is open comes when it closes.
TEST(TypingInFields, GoesOnWhateverHappensTogether) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        std::mt19937 random(1);
        pause = 60'000;
        for (int turn = 0; turn < 300; ++turn) {
            const field& into = fields[random() % std::size(fields)];
            const std::u16string undisturbed = at.store(into, 0, u"");
            at.empty(into);
            std::u16string steps;
            bool is_open = false;
            const auto happens = [&](std::u16string_view what) {
                steps.append(u" [").append(what).append(u"] ");
                at.happens(what);
            };
            for (const char16_t letter : std::u16string_view(into.typed)) {
                steps += letter;
                user.type({&letter, 1});
                for (auto count = random() % 3; count; --count) switch (random() % 4) {
                        case 0: happens(u"assigned"); break;
                        case 1: happens(u"disabled"); break;
                        case 2: happens(u"hidden"); break;
                        default: happens(std::exchange(is_open, !is_open) ? u"saved" : u"saving");
                    }
            }
            if (is_open) happens(u"saved");
            EXPECT_EQ(at.finish(into), undisturbed) << win::to_utf8(steps);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

TEST(TypingInFields, LeavesKeysOfARibbonFieldToTheWindow) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.empty({place, u""});
        user.type(u"Ulm");
        user.press("F8");
        EXPECT_EQ(at.events(), u"F8 ");
        user.press("Alt+S");
        EXPECT_EQ(at.events(), u"F8 place=Ulm save ");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, GoesOnAmongTheLettersThatAScriptHasChanged) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : {fields[0], fields[1], fields[2]})
            for (std::size_t first = 1; first < std::u16string_view(each.typed).size(); ++first) {
                std::u16string wanted(each.typed);
                shr::make_upper({wanted.data(), first});
                EXPECT_TRUE(at.store(each, first, u"in capitals").starts_with(wanted + u" told"))
                    << said(each, first, u"in capitals");
            }
        EXPECT_TRUE(at.store({large, u"Ann Lee"}, 0, u"").starts_with(u"ANN LEE"));
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, IsKeptForThemWhileSomethingElseOpens) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;  // on a slow machine, too
        for (const field& each : fields) {
            const std::u16string undisturbed = at.store(each, 0, u"");
            const std::u16string_view typed = each.typed;
            for (std::size_t first = 1; first < typed.size(); ++first) {
                at.empty(each);
                user.type(typed.substr(0, first));
                at.happens(u"saving");
                user.type(typed.substr(first));
                at.happens(u"saved");
                EXPECT_EQ(at.finish(each), undisturbed) << said(each, first, u"saving");
            }
        }
        at.empty(fields[0]);
        user.type(u"Ann");
        user.then([&] {
            user.type(u"y Lynn");
            EXPECT_TRUE(user.sees(u"Delete all?"));
            pause = 0;
            user.press("N");
        });
        at.happens(u"question");
        EXPECT_EQ(tests::text_of(at.at(line)), u"Anny Lynn");
        EXPECT_TRUE(at.events().ends_with(u"question:2 "));
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}
