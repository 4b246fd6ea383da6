// Where keys and clicks go, for users of any speed, while scripts work, timers tick and windows open.
#include <charconv>

#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

enum control_id {
    order = 1000,
    code,
    place,
    book,
    save,
    remark,
    start,
    stop,
    chain,
    towns,
    pages,
    step,
    told
};

// Does what a text says: letters are typed, "{F3}" is a key, "{start}" a click on that control, "{600}" a
// pause, and "[scan]" what a timer does then. The program's steps of work take as long as they say, and what
// comes due meanwhile happens between them.
class typist {
  public:
    typist(tests::user& user, std::string_view deeds, std::uint32_t speed)
        : user_(user), speed_(speed), deeds_(deeds) {
        log_.only({WM_SETTEXT});
        log_.also = [this](HWND, std::uint32_t) { pass(50); };
        user.then([this] {
            window_ = user_.find(u"Desk");
            log_.watch(at(step), "step");
            gui::memory_screen::get()->pause = 500;
            due_ = GetTickCount();
            go_on();
        });
    }
    ~typist() { gui::memory_screen::get()->pause = 0; }

    std::string result;

  private:
    HWND at(int id) const { return GetDlgItem(window_, id); }

    // Lets time pass while the program works.
    void pass(std::uint32_t time) {
        win::set_tick_count(GetTickCount() + time);
        while (!deeds_.empty() && static_cast<std::int32_t>(GetTickCount() - due_) >= 0) act();
    }
    // Lets time pass while the program waits.
    void go_on() {
        if (deeds_.empty()) return end();
        const std::int32_t left = static_cast<std::int32_t>(due_ - GetTickCount());
        if (left > 0) win::set_tick_count(due_);
        // The program looks for the user's pause only from time to time, so a long one takes real time, too.
        if (left >= 500) std::this_thread::sleep_for(std::chrono::milliseconds(120));
        user_.then([this] {
            user_.then([this] { go_on(); });  // goes on even while `act` waits for an answer
            act();
        });
    }
    void act() {
        const win::brought_about by_itself(0);
        gui::memory_screen& screen = *gui::memory_screen::get();
        due_ += speed_;
        const char first = deeds_.front();
        if (first != '{' && first != '[') {
            screen.type_letter(static_cast<char16_t>(first));
            return deeds_.remove_prefix(1);
        }
        const std::size_t end = deeds_.find(first == '{' ? '}' : ']');
        const std::string_view what = deeds_.substr(1, end - 1);
        deeds_.remove_prefix(end + 1);
        if (first == '[') return (void)SetWindowTextW(at(order), win::from_utf8(what).c_str());
        if (std::isdigit(what.front())) {
            std::uint32_t pause = 0;
            std::from_chars(what.data(), what.data() + what.size(), pause);
            due_ += pause;
        } else if (const int id = control_of(what)) {
            POINT there{10, 10};
            ClientToScreen(at(id), &there);
            screen.move({there.x, there.y});
            screen.press(1);
            screen.release(1);
        } else if (what == "elsewhere") {
            screen.focus(nullptr);
        } else {
            const bool alt = what.starts_with("Alt+");
            const std::uint16_t key = what == "Enter"    ? VK_RETURN
                                      : what == "Escape" ? VK_ESCAPE
                                      : what[0] == 'F'   ? static_cast<std::uint16_t>(VK_F1 + what[1] - '1')
                                                         : static_cast<std::uint16_t>(what.back());
            if (alt) screen.press_key(VK_MENU);
            screen.press_key(key);
            screen.release_key(key);
            if (alt) screen.release_key(VK_MENU);
        }
    }
    static int control_of(std::string_view name) {
        constexpr std::string_view names[] = {"order", "code", "place", "book",  "save",  "remark",
                                              "start", "stop", "chain", "towns", "pages", "step"};
        const auto found = std::ranges::find(names, name);
        return found == std::end(names) ? 0 : order + static_cast<int>(found - names);
    }
    void end() {
        user_.wait();
        for (const int id : {code, place, remark}) result += win::to_utf8(tests::text_of(at(id))) + "|";
        result += win::to_utf8(tests::text_of(at(told)));
        gui::memory_screen& screen = *gui::memory_screen::get();
        if (!screen.focused()) result += " in another program";
        for (const auto& shown : screen.windows()) screen.close(shown.window);
    }

    tests::user& user_;
    const std::uint32_t speed_;
    std::string_view deeds_;
    std::uint32_t due_ = 0;
    HWND window_ = nullptr;
    tests::message_log log_;
};

struct {
    const char *deeds, *result;
} constexpr cases[] = {
    // A script that leads on, after the fifth digit or by Enter.
    {"69001Lyon", "69001|Lyon||"},
    {"111{F3}222{Enter}333", "111333|||scan 222 "},
    {"{F4}222{Enter}{1000}333", "333|||scan 222 "},
    // Typing replaces the text of a field to which a script leads, as a scanner needs it.
    {"\tagain{Enter}12", "|12||"},
    {"4711\tnext{Enter}12", "12|next||"},
    // When it leads back from a text that it refuses, the button isn't pressed.
    {"\tagain{book}12{1000}", "|again12||"},
    {"\tagain{Alt+B}12{1000}", "|again12||"},
    {"\tagain{towns}12{1000}", "|again12||"},
    {"\tnext{book}{1000}12", "12|next||booked "},  // it leads on, so the click counts
    // A disabled or hidden control gets no keys, neither now nor later, and Tab leads on from there.
    {"\t\t  {1000}", "|||booked "},
    {"\t\t{Enter}{Enter}{1000}", "|||booked "},
    {"{Alt+B}{Alt+B}{1000}", "|||booked "},
    {"{book}{book}{1000}", "|||booked "},
    {"\t\t\t x\tabc", "||abc|saved "},
    {"Ann[disable]Lee{6000}[next record]Bob", "Bob|||"},
    {"{1000}[hide]Lee{500}[next record]Bob", "Bob|||"},
    {"[wish]Ann[first page]{12000}Bob[wished]", "|||Bob wishes Ann "},
    // Clicks and Escape end the work of a script that yields, and keys before them come first.
    {"{start}{800}{stop}{100}", "|||cancelled "},
    {"{start}{800}{Escape}{100}", "|||cancelled "},
    {"{F4}{100}ab{stop}{2000}7{Enter}", "ab|||cancelled scan 7 "},
    {"{chain}{1000}", "|||chain 2 "},
    {"{1000}[work]abc{2500}", "abc|||saw abc "},
    // A window that opens by itself waits for a pause, and a message takes no key before the next one.
    {"Ann{2000}[scan]{400}secret{Enter}", "Ann|||scan secret "},
    {"Ann[scan]Lee{2000}secret{Enter}", "AnnLee|||scan secret "},
    {"Ann[scan]{place}Lee{2000}secret{Enter}", "Ann|Lee||scan secret "},
    {"Ann[ask]Lee{2000}n{2000}{Enter}", "AnnLee|||answer 1 "},
    {"{2000}[ask]{2000} {100}", "|||answer 1 "},
    {"{2000}[ask]{2000}12{Enter}Lee{2000}{Enter}", "|||answer 1 "},      // digits don't show that it was seen
    {"Ann[ask]Lee{F6}{2000}n{2000}{Enter}", "AnnLee|||menu answer 1 "},  // F6 is a menu's shortcut
    // A question that the user has asked for takes Enter at once, but no text that is typed on.
    {"Ann{F7}{Enter}Lee", "AnnLee|||answer 1 "},
    {"Ann{F7}{600}nLee", "AnnLee|||answer 2 "},
    {"Ann{F7}yes{Enter}{600}n", "Ann|||answer 2 "},
    {"Ann{F7}4711{Enter}{600}n", "Ann|||answer 2 "},
    {"{2000}[bare]{2000}x", "|||x "},
    {"Ann{2000}{elsewhere}[open]{2000}", "Ann||| in another program"},
    {"[edit]Ber[save]gen[sort] by[retrieve] sea\t[list]", "|||Rome Lyon Bergen by sea "},
};

}  // namespace

TEST(TypingRules, SayWhereKeysAndClicksGo) {
    for (const std::uint32_t speed : {10, 100, 200})
        for (const auto& [deeds, result] : cases) {
            tests::user user;
            typist clerk(user, deeds, speed);
            EXPECT_EQ(tests::run("windows/rules"), 0);
            EXPECT_EQ(clerk.result, result) << deeds << " at " << speed;
        }
}
