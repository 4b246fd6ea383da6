// One page, on the engine's thread. Until the engine has opened its window, calls wait in order.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "keynames.h"
#include "news.h"
#include "protocol.h"

namespace browser {

class program;

class remote_page : public std::enable_shared_from_this<remote_page> {
  public:
    remote_page(program& its_program, std::shared_ptr<news> told, int number)
        : program_(its_program), told_(std::move(told)), number_(number) {}

    // The title by which the page's window is recognised among those of the engine.
    std::string first_title() const { return "orvant-" + std::to_string(number_); }
    std::string first_address() const { return "data:text/html,<title>" + first_title() + "</title>"; }
    const std::string& session() const { return session_; }
    // Whether the frame is the page itself, or a frame in it with a document of the same server.
    bool has_frame(const std::string& frame) const { return frame_ == frame || own_frames_.contains(frame); }
    std::uint32_t window() const { return window_; }
    news& told() { return *told_; }
    const draw::rectangle& where() const { return place_; }  // in pixels; empty until it is set

    void attached(const std::string& session, const std::string& target);
    void got_window(std::uint32_t window);
    void take(const std::string& method, const json& what);
    void take_title(const std::string& title);
    // Called when the engine could not start or has ended, or when the page has crashed.
    void lost(const char16_t* reason);
    void close();

    void navigate(const std::string& address);
    void go(int steps);
    void reload();
    void stop();
    void zoom();
    void set(const page_settings& settings) { settings_ = settings; }
    bool refuses_files() const { return settings_.refuses_files; }
    void accept_certificate(std::int64_t number, bool accept);
    void answer_source(int question);
    void answer_pdf(int question, const paper& sheet);
    void place(const draw::rectangle& pixels);
    void take(const gui::input& what);
    void focus(bool has_it);
    void choose_files(const std::vector<std::u16string>& files);

  private:
    enum class state : std::uint8_t { none, opening, open };
    static constexpr int begun = 10, answered = 40, read_whole = 70, done = 100;  // percent

    void when_open(std::function<void()> call);
    void call(const char* method, const json& parameters = json::object(), protocol::taker answered = {});
    // Evaluates an expression in the page, and passes on its value, or null when it has none.
    void evaluate(const std::string& expression, std::function<void(const json&)> answered);
    void progress(int percent);
    void begin();
    void leave(std::function<void()> then);
    void when_read(std::function<void()> call);
    void ask_document(int question, std::function<void()> ask);
    void tell_read();
    void tell_answer(answer found);
    void forget_document(std::set<int> questions);
    bool is_loading() const { return progress_ && progress_ < read_whole; }
    void run_script(const std::string& script);
    void tell_failure(const std::string& address);
    void fail(const std::u16string& reason);  // for failures without a number of the engine
    void ask_history();
    void tell_history(bool back, bool forward);
    bool is_address(const std::string& title) const;
    void tell_title();
    void want_window(const std::string& address, bool by_user);
    // Clicks, keys and scripts of the program count as the user's work for some seconds, as in the engine.
    void note_work();
    bool is_worked_on() const {
        return std::chrono::steady_clock::now() - worked_on_ < std::chrono::seconds(5);
    }
    void take_call(const json& what);
    void take_key(const gui::input& what);
    void press_key(const gui::input& what);
    void send_key(const char* type, const gui::input& what, std::uint16_t number);
    void offer_key(const gui::input& what);
    void answer_key(const std::string& place, bool is_used);
    // Calls a function of the extension with the number of this page's window, and with the text `more`.
    void call_extension(const char* function, const std::string& more,
                        std::function<void(const json&)> answered);
    void learn_zoom();
    bool has_question() const { return has_dialog_ || may_ask_; }
    // Whether keys are for a dialog or menu of the engine, which then gets the focus.
    bool turn_outside();

    void started(const json& what);
    void stopped(const json& what);
    void end_loading();
    void frame_comes(const json& what);
    void frame_goes(const json& what) { own_frames_.erase(what.at("frameId").get<std::string>()); }
    void navigated(const json& what);
    void frame_navigated(const json& frame);
    void moved_within(const json& what);
    void read(const json& what);
    void opens_window(const json& what);
    void asks_for_navigation(const json& what);
    void expect_question(std::chrono::steady_clock::time_point latest);
    void certificate_is_wrong(const json& what);
    void can_run_scripts(const json& what);
    void dialog_opens(const json&) { has_dialog_ = true; }
    void dialog_closes(const json&) { has_dialog_ = false; }
    void wants_files(const json& what);
    void crashed(const json& what);

    program& program_;
    const std::shared_ptr<news> told_;
    const int number_;
    state state_ = state::none;
    std::string session_, target_, frame_, address_, told_address_, title_, next_title_;
    std::string wanted_;  // the address of a window that a script opens, until that script has ended
    std::uint32_t window_ = 0;
    std::vector<std::function<void()>> later_, when_read_;
    std::set<std::string> own_frames_;
    std::set<int> questions_;  // numbers of those without an answer
    page_settings settings_;
    draw::rectangle place_;
    std::chrono::steady_clock::time_point worked_on_{};
    int progress_ = 0, stops_ = 0, loads_ = 0;
    bool is_used_ = false, is_leaving_ = false;  // has loaded a page, or is about to load one
    bool has_own_history_ = false, has_dialog_ = false, has_crashed_ = false, has_failed_ = false;
    std::int64_t context_ = 0;  // of the scripts of the page itself, not of its frames
    bool is_full_screen_ = false;
    bool may_ask_ = false;                    // the engine may be asking whether to open another program
    std::map<std::uint16_t, page_key> keys_;  // names of the keys, as they were pressed
    std::uint16_t last_key_ = 0;
    std::uint16_t offered_key_ = 0;  // the page has not told yet whether it uses this one
    int offers_ = 0;
    bool has_key_ = false;         // a key is down that may still type a letter
    bool is_key_outside_ = false;  // the key that is down is for a dialog or menu of the engine
    std::int64_t file_field_ = 0;
    certificate_fault fault_{};
};

}  // namespace browser
