// Implements the classes of browser.h for the runtime.
#include <array>

#include "addresses.h"
#include "browser.h"
#include "gui/window/parts.h"
#include "program.h"
#include "shr/process.h"
#include "win/utf8.h"

namespace browser {

namespace {

// A page for the runtime's thread. It posts all calls to its `remote_page` on the engine's thread.
class near_page final : public page {
  public:
    near_page(std::shared_ptr<program> with, std::function<void()> woken, int number)
        : program_(std::move(with)),
          told_(std::make_shared<news>(program_->scale(), std::move(woken))),
          far_(std::make_shared<remote_page>(*program_, told_, number)) {}
    ~near_page() override {
        // Closed first, so that nothing wakes the owner of a page that is gone. The posted call
        // has its own reference to the remote page, which keeps it alive until the engine's thread
        // has closed it.
        told_->close();
        program_->post([with = program_.get(), far = far_] { with->close(far); });
    }

    std::vector<event> take_events() override { return told_->take(); }

    outcome navigate(std::u16string_view typed) override {
        // The address is completed before the test, so that a file path is judged in the form that
        // would be loaded. `done` means only that the call was posted; a failure to load comes
        // later as an event.
        const std::string address = whole_address(typed);
        if (settings_.refuses_files && is_file(address)) return outcome::refused;
        return tell(&remote_page::navigate, address);
    }
    outcome go(int steps) override { return tell(&remote_page::go, steps); }
    outcome reload() override { return tell(&remote_page::reload); }
    outcome stop() override { return tell(&remote_page::stop); }
    outcome zoom(int percent) override {
        constexpr int usual = 100, least = 25;
        // Zero stands for the usual size, and other values are raised to the least: 0 gives 100,
        // 10 gives 25, 150 stays. The value is stored in the shared news, so `zoomed` answers at
        // once and the remote page reads it from there.
        told_->zoomed = percent == 0 ? usual : std::max(percent, least);
        return tell(&remote_page::zoom);
    }
    int zoomed() const override { return told_->zoomed; }
    bool can_go_back() const override { return told_->can_go_back; }
    bool can_go_forward() const override { return told_->can_go_forward; }
    // The assignment keeps a copy on this thread, which `navigate` needs to refuse files without
    // waiting for the engine's thread.
    void set(const page_settings& settings) override { tell(&remote_page::set, settings_ = settings); }
    void accept_certificate(std::int64_t number, bool accept) override {
        tell(&remote_page::accept_certificate, number, accept);
    }
    // Returns the number of the question at once; the answer comes as an event with the same
    // number. Both kinds of question share one count, so a number is unique within the page.
    int ask_source() override {
        tell(&remote_page::answer_source, ++last_question_);
        return last_question_;
    }
    int ask_pdf(const paper& sheet) override {
        tell(&remote_page::answer_pdf, ++last_question_, sheet);
        return last_question_;
    }

    int downloads() const override { return told_->downloads(); }
    outcome pause(int download) override { return change(download, "pause"); }
    outcome resume(int download) override { return change(download, "resume"); }
    outcome cancel(int download) override { return change(download, "cancel"); }

    void place(const draw::rectangle& on_screen) override {
        // Scales the edges, not width and height, so rectangles that share an edge still do so
        // afterwards. Fractions are cut: 101 at a scale of 1.5 gives 151.
        const auto pixels = [scale = program_->scale()](int length) {
            return static_cast<int>(length * scale);
        };
        tell(&remote_page::place, draw::rectangle{pixels(on_screen.left), pixels(on_screen.top),
                                                  pixels(on_screen.right), pixels(on_screen.bottom)});
    }
    void take(const gui::input& what) override {
        // Not sent through `tell`, because `remote_page` has two methods named `take`, and the
        // name alone would not say which one is meant.
        program_->post([far = far_, what] { far->take(what); });
    }
    void focus(bool has_it) override { tell(&remote_page::focus, has_it); }
    void choose_files(const std::vector<std::u16string>& files) override {
        tell(&remote_page::choose_files, files);
    }
    void put_on_clipboard(std::u16string_view text) override {
        // Converted here, so that the posted call owns its text and does not depend on the
        // caller's view.
        program_->post([with = program_.get(), text = win::to_utf8(text)] {
            if (with->screen()) with->screen()->offer(text);
        });
    }
    double scale() const override { return program_->scale(); }
    void look(std::uint32_t popup, const std::function<void(const draw::picture&)>& call) const override {
        told_->look(popup, call);
    }

  private:
    // Posts a call of a remote page's method. The arguments are copied into the call, as the
    // caller's references may be gone when it runs. They have a parameter pack of their own, so
    // their types may differ from those that the method declares.
    template <class... Parameters, class... Given>
    outcome tell(void (remote_page::*call)(Parameters...), const Given&... given) {
        program_->post([far = far_, call, given...] { (*far.*call)(given...); });
        return outcome::done;
    }
    outcome change(int download, const char* how) {
        // The news holds just this page's downloads, so a page can't change those of another. One
        // that ends before the posted call runs is no longer found there, and nothing happens.
        // Only the pointer `how` is copied, so it must be a literal.
        if (!told_->is_running(download)) return outcome::unknown_download;
        program_->post(
            [with = program_.get(), download, how] { with->all_downloads().change(download, how); });
        return outcome::done;
    }

    // The order of these three matters: members are made in the order of declaration, and `far_`
    // is made from the other two.
    const std::shared_ptr<program> program_;
    const std::shared_ptr<news> told_;
    const std::shared_ptr<remote_page> far_;
    page_settings settings_;
    int last_question_ = 0;
};

// Makes the program when the first page opens, and shares it with all later pages. The lock guards
// the settings and the pointer to the program.
class the_engine final : public engine {
  public:
    std::unique_ptr<page> open(std::function<void()> woken) override {
        const std::scoped_lock guard(lock_);
        const bool can_start = !shr::find_program("chromium").empty() && !shr::find_program("Xvfb").empty();
        // When one of the two is not found, the caller gets null, and the next call tries again.
        if (!program_ && can_start) program_ = make_program();
        return program_ ? std::make_unique<near_page>(program_, std::move(woken), ++last_number_) : nullptr;
    }
    outcome set(std::u16string_view name, std::u16string_view value) override {
        constexpr std::array<std::u16string_view, 5> names{u"useragent", u"language", u"proxy", u"datafolder",
                                                           u"downloadfolder"};
        const std::scoped_lock guard(lock_);
        // The program gets the settings when it is made, so a change after that would have no
        // effect and is refused, as are unknown names.
        if (program_ || std::ranges::count(names, name) == 0) return outcome::failed;
        settings_[std::u16string(name)] = value;
        return outcome::done;
    }
    std::optional<std::u16string> get(std::u16string_view name) const override {
        const std::scoped_lock guard(lock_);
        const auto found = settings_.find(name);
        return found == settings_.end() ? std::nullopt : std::optional(found->second);
    }

  private:
    // The engine's screen is as large as the user's, so that pages can stand at the same places.
    std::shared_ptr<program> make_program() const {
        draw::rectangle all;
        gui::screen* const users = gui::open_screen();
        if (users)
            for (const gui::monitor& each : users->monitors()) all = all | each.whole;
        if (all.empty()) all = {0, 0, 1280, 1024};
        const double scale = users ? users->scale() : 1;
        const auto pixels = [scale](int length) { return static_cast<int>(length * scale); };
        // Right and bottom edges are taken instead of width and height, because positions count
        // from zero: a second monitor from 1920 to 3840 needs a screen 3840 wide.
        return std::make_shared<program>(settings_, draw::size{pixels(all.right), pixels(all.bottom)}, scale);
    }

    mutable std::mutex lock_;
    engine_settings settings_;
    std::shared_ptr<program> program_;
    int last_number_ = 0;
};

}  // namespace

}  // namespace browser

// C linkage and default visibility let a loader find the function by its plain name. The engine is
// made at the first call, and belongs to this library, so callers must not delete it.
extern "C" __attribute__((visibility("default"))) browser::engine* ov_browser_engine() {
    static browser::the_engine engine;
    return &engine;
}
