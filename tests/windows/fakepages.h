// Web pages without an engine. A page records what it is asked, and gives that as its source. At the address
// "tell" it sends one event of each kind.
#pragma once

#include <map>
#include <sstream>
#include <utility>

#include "browsers/engine.h"
#include "win/utf8.h"

namespace tests {

class fake_page final : public browser::page {
  public:
    explicit fake_page(std::function<void()> woken) : woken_(std::move(woken)) {}

    std::vector<browser::event> take_events() override { return std::exchange(events_, {}); }
    browser::outcome navigate(std::u16string_view address) override {
        note("navigate", win::to_utf8(address));
        if (address == u"tell")
            tell({browser::address_changed{u"a"}, browser::address_changed{}, browser::load_started{},
                  browser::history_changed{true, false}, browser::load_progress{40},
                  browser::load_failed{-105, u"why", u"a"}, browser::load_failed{-105, u"", u"a"},
                  browser::title_changed{u"t"}, browser::title_changed{}, browser::page_call{},
                  browser::window_wanted{u"a", true}, browser::window_wanted{},
                  browser::download_started{1, u"f"},
                  browser::download_progress{1, 5, 6, 7, browser::download_state::done}});
        if (address == u"certificates")
            tell({browser::certificate_fault{1, u"a", u"fine", u"b"},
                  browser::certificate_fault{2, u"a", u"bad", u"b"},
                  browser::certificate_fault{3, u"a", u"silent", u"b"},
                  browser::certificate_fault{4, u"a", u"fine", u""}});
        return browser::outcome::done;
    }
    browser::outcome go(int steps) override { return note("go", steps); }
    browser::outcome reload() override { return note("reload"); }
    browser::outcome stop() override { return note("stop"); }
    browser::outcome zoom(int percent) override { return note("zoom", percent); }
    int zoomed() const override { return 150; }
    bool can_go_back() const override { return true; }
    bool can_go_forward() const override { return false; }
    void set(const browser::page_settings& what) override {
        note("set", what.refuses_windows, what.has_menu);
    }
    void accept_certificate(std::int64_t number, bool accept) override { note("accept", number, accept); }
    int ask_source() override {
        tell({browser::answer{
            ++questions_, browser::outcome::done, win::from_utf8(std::exchange(asked_, {})), {}}});
        return questions_;
    }
    int ask_pdf(const browser::paper&) override {
        tell({browser::answer{++questions_, browser::outcome::done, {}, "%PDF"}});
        return questions_;
    }
    int downloads() const override { return 3; }
    browser::outcome pause(int id) override { return note("pause", id), browser::outcome::unknown_download; }
    browser::outcome resume(int id) override {
        return note("resume", id), browser::outcome::unknown_download;
    }
    browser::outcome cancel(int id) override {
        return note("cancel", id), browser::outcome::unknown_download;
    }
    void place(const draw::rectangle&) override {}
    void take(const gui::input&) override {}
    void focus(bool) override {}
    void choose_files(const std::vector<std::u16string>&) override {}
    void put_on_clipboard(std::u16string_view) override {}
    double scale() const override { return 1; }
    void look(std::uint32_t, const std::function<void(const draw::picture&)>&) const override {}

  private:
    template <class... Values>
    browser::outcome note(const char* what, const Values&... values) {
        std::ostringstream line;
        line << what;
        ((line << ' ' << values), ...);
        asked_ += line.str() + ";";
        return browser::outcome::done;
    }
    void tell(std::vector<browser::event> events) {
        for (browser::event& each : events) events_.push_back(std::move(each));
        woken_();
    }

    const std::function<void()> woken_;
    std::vector<browser::event> events_;
    std::string asked_;
    int questions_ = 0;
};

struct fake_engine final : browser::engine {
    fake_engine() { browsers::use_engine(this); }
    ~fake_engine() { browsers::use_engine(nullptr); }
    std::unique_ptr<browser::page> open(std::function<void()> woken) override {
        return settings[u"engine"] == u"none" ? nullptr : std::make_unique<fake_page>(std::move(woken));
    }
    browser::outcome set(std::u16string_view name, std::u16string_view value) override {
        if (name == u"other") return browser::outcome::failed;
        settings[std::u16string(name)] = value;
        return browser::outcome::done;
    }
    std::optional<std::u16string> get(std::u16string_view name) const override {
        const auto found = settings.find(std::u16string(name));
        return found == settings.end() ? std::nullopt : std::optional(found->second);
    }
    std::map<std::u16string, std::u16string> settings;
};

}  // namespace tests
