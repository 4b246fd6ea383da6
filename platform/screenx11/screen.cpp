// Implements `gui::screen` and its surfaces by posting jobs to the display's thread, which does the work.
#include "gui/screen.h"

#include <cmath>
#include <thread>

#include "screenx11/display.h"
#include "win/utf8.h"

namespace x11 {

namespace {

class x11_surface final : public gui::surface {
  public:
    x11_surface(std::shared_ptr<display> owner, const gui::surface_request& request)
        : display_(std::move(owner)),
          canvas_(std::make_shared<canvas>(display_->memory, display_->reads_in_place(), display_->scale())) {
        canvas_->resize(scaled(request.place.area(), scale()));
        window_ = std::make_shared<toplevel>(*display_, request, canvas_);
        post([](toplevel& window) { window.open(); });
    }
    ~x11_surface() override {
        post([](toplevel& window) { window.close(); });
    }

    std::span<std::uint32_t> pixels() override { return canvas_->pixels(); }
    draw::size area() const override { return canvas_->area(); }
    double scale() const override { return canvas_->scale(); }
    void present(const draw::region& changed) override {
        if (canvas_->present(changed)) post([](toplevel& window) { window.present(); });
    }

    void place(draw::rectangle on_screen) override {
        const std::optional<draw::size> reported = canvas_->take_report(on_screen);
        const draw::size pixels = reported.value_or(scaled(on_screen.area(), scale()));
        canvas_->resize(pixels);
        post([=, known = reported.has_value(), pixels = canvas_->area()](toplevel& window) {
            window.place(on_screen, pixels, known);
        });
    }
    void show(gui::surface_state state, bool activate) override {
        post([=](toplevel& window) { window.show(state, activate); });
    }
    void activate() override {
        post([](toplevel& window) { window.activate(); });
    }
    void stack_behind(HWND other) override {
        post([=](toplevel& window) { window.stack_behind(other); });
    }
    void title(std::u16string_view text) override {
        post([text = win::to_utf8(text)](toplevel& window) { window.title(text); });
    }
    void icon(std::shared_ptr<const draw::picture> picture) override {
        post_late([picture = std::move(picture)](toplevel& window) { window.icon(picture.get()); });
    }
    void modal(bool is_modal) override {
        post([=](toplevel& window) { window.modal(is_modal); });
    }
    void topmost(bool is_topmost) override {
        post([=](toplevel& window) { window.topmost(is_topmost); });
    }
    void least_size(draw::size inner) override {
        post([inner = scaled(inner, scale())](toplevel& window) { window.least_size(inner); });
    }
    void opacity(double part) override {
        post([=](toplevel& window) { window.opacity(part); });
    }
    void pointer(int stock) override {
        post_late([=](toplevel& window) { window.pointer(stock); });
    }
    void pointer(const draw::picture& picture, draw::point hot_spot) override {
        pixel_block block{scaled(picture.area(), scale()), {}};
        const auto pixels = picture.pixels();
        for (int y = 0; y < block.area.height; ++y)
            for (int x = 0; x < block.area.width; ++x) {
                const int row = y * picture.area().height / block.area.height,
                          column = x * picture.area().width / block.area.width;
                block.pixels.push_back(pixels[static_cast<std::size_t>(row) * picture.area().width + column]);
            }
        hot_spot = {static_cast<int>(hot_spot.x * scale()), static_cast<int>(hot_spot.y * scale())};
        post_late(
            [block = std::move(block), hot_spot](toplevel& window) { window.pointer(block, hot_spot); });
    }
    void grab_pointer(bool grab) override {
        post([=](toplevel& window) { window.grab_pointer(grab); });
    }
    void text_place(std::optional<draw::rectangle> on_surface) override {
        post([on_surface, owner = display_.get()](toplevel& window) {
            owner->input_method.set_place(window.number(), on_surface);
        });
    }

  private:
    template <class Job>
    void post(Job job) {
        display_->jobs.post([window = window_, job = std::move(job)] { job(*window); });
    }
    // Posts a job that the first window can do without, to be done after the start.
    template <class Job>
    void post_late(Job job) {
        post([owner = display_.get(), job = std::move(job)](toplevel& window) {
            owner->after_start([kept = window.shared_from_this(), job] {
                if (kept->number()) job(*kept);
            });
        });
    }

    const std::shared_ptr<display> display_;
    const std::shared_ptr<canvas> canvas_;
    std::shared_ptr<toplevel> window_;
};

class x11_screen final : public gui::screen {
  public:
    explicit x11_screen(std::shared_ptr<display> opened)
        : display_(std::move(opened)), thread_([this] { display_->run(); }) {}
    ~x11_screen() override {
        display_->finish();
        thread_.join();
    }

    std::unique_ptr<gui::surface> open(const gui::surface_request& request) override {
        return std::make_unique<x11_surface>(display_, request);
    }
    std::vector<gui::monitor> monitors() override { return display_->monitors.get(); }
    double scale() const override { return display_->scale(); }
    draw::point pointer_place() override { return display_->pointer_place(); }
    std::uint8_t modifiers() override { return display_->modifiers(); }
    void move_pointer(draw::point on_screen) override {
        display_->jobs.post([owner = display_.get(), on_screen] { owner->move_pointer(on_screen); });
    }
    void beep() override {
        display_->jobs.post([owner = display_.get()] { xcb_bell(owner->link(), 0); });
    }
    std::uint32_t double_click_time() const override { return 500; }
    void offer(std::vector<std::string> kinds) override { display_->clipboard.offer(std::move(kinds)); }
    std::vector<std::string> offered() override {
        display_->clipboard.catch_up();
        return display_->clipboard.offered();
    }
    std::optional<std::vector<std::byte>> fetch(const std::string& kind) override {
        display_->clipboard.catch_up();
        return display_->clipboard.fetch(kind);
    }
    void choose(std::string text) override { display_->choose(std::move(text)); }
    std::string chosen() override {
        display_->chosen.catch_up();
        const auto found = display_->chosen.fetch(std::string(clipboard::plain_text));
        return found ? std::string(reinterpret_cast<const char*>(found->data()), found->size())
                     : std::string();
    }
    std::vector<std::string> dragged() override { return display_->dragging.data.offered(); }
    std::optional<std::vector<std::byte>> fetch_dragged(const std::string& kind) override {
        return display_->dragging.data.fetch(kind);
    }
    void answer_drag(HWND window, gui::drop_effect effect, bool is_dropped) override {
        display_->jobs.post(
            [=, owner = display_.get()] { owner->dragging.answer(window, effect, is_dropped); });
    }
    void drag(HWND from, std::vector<std::string> kinds) override {
        display_->dragging.data.offer(std::move(kinds));
        display_->jobs.post([=, owner = display_.get()] { owner->dragging.begin(from); });
    }
    void cancel_drag() override {
        display_->jobs.post([owner = display_.get()] { owner->dragging.cancel(); });
    }
    void keep_clipboard() override { display_->keep_clipboard(); }
    void answer_session_end(bool may_end) override {
        display_->jobs.post([owner = display_.get(), may_end] { owner->session.answer(may_end); });
    }
    std::string name() const override { return "x11"; }

  private:
    const std::shared_ptr<display> display_;
    std::thread thread_;
};

}  // namespace

}  // namespace x11

extern "C" __attribute__((visibility("default"))) gui::screen* ov_open_screen(gui::input_sink& sink,
                                                                              std::u16string& why_not) {
    std::unique_ptr<x11::connection> connection = x11::connection::open(why_not);
    if (!connection) return nullptr;
    return new x11::x11_screen(std::make_shared<x11::display>(std::move(connection), sink));
}
