// The browser engine, which is one program with a screen of its own for the whole process, and the thread
// that talks to both. Other threads only post calls to it.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "datafolder.h"
#include "downloads.h"
#include "page.h"
#include "privatescreen.h"
#include "protocol.h"

namespace browser {

class program final : private screen_watcher {
  public:
    program(engine_settings settings, draw::size screen, double scale);
    ~program();
    program(const program&) = delete;
    program& operator=(const program&) = delete;

    void post(std::function<void()> call);
    double scale() const { return scale_; }

    // Call these on the engine's thread.
    void after(std::chrono::milliseconds time, std::function<void()> call);
    void open(const std::shared_ptr<remote_page>& page);
    void close(const std::shared_ptr<remote_page>& page);
    private_screen* screen() { return screen_.get(); }  // null while there is no engine
    void call(const std::string& session, const char* method, const json& parameters,
              protocol::taker answered);
    // Calls a function of the extension. The answer is null when it has failed.
    void call_extension(const std::string& expression, std::function<void(const json&)> answered);
    // This page gets the pointer, lists and copied texts from now on.
    void use(remote_page& page);
    // Runs a call when the engine has handled all clicks: keys take another way, and must not overtake them.
    void after_clicks(std::function<void()> call);
    void clicked(remote_page& page);
    // Lets frames of other servers save one more file. Called whenever the user works with a page.
    void let_frames_download() { frame_has_downloaded_ = false; }
    void type(const std::u16string& text);  // into a dialog
    bool has_popup() const { return !popups_.empty(); }
    bool has_menu() const { return has_menu_ && has_popup(); }
    downloads& all_downloads() { return downloads_; }
    void expect_menu(bool is_menu) { has_menu_ = is_menu; }

  private:
    void run();
    [[nodiscard]] bool take_news();
    void wait();
    const char16_t* start(const remote_page& first);  // returns the reason for a failure, or null
    void stop();
    void stop_when_idle();
    void choose_downloads();
    void fail(const char16_t* reason);
    std::vector<std::string> its_environment() const;
    std::vector<std::string> command(const remote_page& page) const;
    void load_extension();
    void take_worker(const json& target);
    void wait_for_functions(const std::string& session);
    void launch_next();
    void take(const std::string& session, const std::string& method, const json& what);
    void take_target(const json& what);
    std::shared_ptr<remote_page> page_where(const std::function<bool(const remote_page&)>& fits) const;

    void titled(std::uint32_t window, const std::string& title) override;
    void painted(std::uint32_t window, const private_window& its, const draw::rectangle& part,
                 std::span<const std::uint32_t> pixels) override;
    void closed(std::uint32_t window) override;
    void pointer(std::shared_ptr<const draw::picture> shape, draw::point hot_spot) override;
    void copied(const std::string& text) override;
    void caught_up(std::uint32_t number) override;

    const engine_settings settings_;
    const draw::size screen_size_;
    const double scale_;

    std::mutex lock_;
    std::vector<std::function<void()>> posted_;
    bool ends_ = false;
    int bell_ = -1;

    using clock = std::chrono::steady_clock;
    std::multimap<clock::time_point, std::function<void()>> timers_;
    clock::time_point idle_since_;  // when the last page was closed

    std::unique_ptr<data_folder> folder_;
    std::unique_ptr<private_screen> screen_;
    std::unique_ptr<shr::watched_program> engine_;
    std::unique_ptr<protocol> wire_;
    std::vector<std::unique_ptr<shr::watched_program>> launchers_;
    std::vector<std::shared_ptr<remote_page>> pages_, waiting_;
    bool is_ready_ = false;  // the first window is open, so others can be asked for
    std::string extension_address_, extension_session_;
    std::vector<std::function<void()>> for_extension_;
    remote_page* in_use_ = nullptr;
    std::map<std::uint32_t, remote_page*> popups_;
    bool has_menu_ = false, frame_has_downloaded_ = false;
    std::uint32_t clicks_ = 0, taken_clicks_ = 0;
    std::vector<std::function<void()>> after_clicks_;
    downloads downloads_{*this};

    std::thread thread_;
};

}  // namespace browser
