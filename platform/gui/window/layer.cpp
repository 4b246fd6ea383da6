// Implements what `win/` asks of this layer, and the loop of a modal window.
#include "win/layer.h"
#include "gui/loops.h"
#include "gui/screen/memory.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

class shown_windows final : public win::window_layer {
    std::unique_ptr<win::window_part> begin(CREATESTRUCTW& request) override {
        auto made = std::make_unique<part>();
        made->wanted_bars = static_cast<std::uint32_t>(request.style) & (WS_HSCROLL | WS_VSCROLL);
        if (!(request.style & static_cast<std::int32_t>(WS_CHILD))) {
            made->top = std::make_unique<top_part>();
            choose_place(request);
        }
        return made;
    }

    void measure(HWND window) override {
        const facts found = facts_of(window);
        // A window that is created as visible is shown only when it is complete.
        if (!found.parent && found.has(WS_VISIBLE)) {
            change_style(window, 0, WS_VISIBLE);
            part_of(window)->shows_when_made = true;
        }
        gui::measure(window);
    }

    void made(HWND window) override {
        if (facts_of(window).parent) {
            tell_size_and_place(window);
            const facts found = facts_of(window);
            if (!found) return;
            if (!(found.extended_style & no_parent_notify))
                SendMessageW(found.parent, WM_PARENTNOTIFY, pack(WM_CREATE, GetDlgCtrlID(window)),
                             reinterpret_cast<LPARAM>(window));
            return invalidate_outer(window);
        }
        part* const found = part_of(window);
        if (found && std::exchange(found->shows_when_made, false)) {
            const facts now = facts_of(window);
            change_style(window, 0, WS_MINIMIZE | WS_MAXIMIZE);
            ShowWindow(window, now.has(WS_MAXIMIZE)   ? SW_MAXIMIZE
                               : now.has(WS_MINIMIZE) ? SW_MINIMIZE
                                                      : SW_SHOW);
        }
    }

    void ending(HWND window) override {
        set_modal(window, false);
        end_left_texts(window);
        const facts found = facts_of(window);
        if (found.parent) {
            forget_sheet(found.parent, window);
            invalidate_outer(window);
            change_style(window, 0, WS_VISIBLE);
            leave_active(window);  // also when it is hidden, since it has kept the focus
            return;
        }
        if (!found.has(WS_VISIBLE)) return;
        SendMessageW(window, WM_SHOWWINDOW, 0, 0);
        change_style(window, 0, WS_VISIBLE);
        if (top_part* const top = top_part_of(window); top && top->shown)
            top->shown->show(surface_state::hidden, false);
        leave_active(window);
    }

    void ended(HWND window) override {
        thread_state& state = mine();
        if (state.held.window == window) release_held();
        if (state.caret_window == window) hide_caret(window);
        for (HWND* each :
             {&state.focus, &state.capture, &state.active, &state.under_pointer, &state.last_click.window})
            if (*each == window) *each = nullptr;
        std::erase_if(state.when_left, [window](const auto& each) { return each.first == window; });
        forget_foreground(window);
        look_under_pointer_again();
    }

    // A window that becomes a child loses its surface; one that stops being a child needs one.
    void left(HWND window) override {
        if (is_mine(window)) invalidate_outer(window);
    }
    void adopted(HWND window) override {
        if (is_mine(window)) return join_family(window);
        post_call(window, [window] { join_family(window); });
    }
    static void join_family(HWND window) {
        part* const its_part = part_of(window);
        if (!its_part) return;
        const facts found = facts_of(window);
        if (found.parent)
            its_part->top.reset();
        else if (!its_part->top)
            its_part->top = std::make_unique<top_part>();
        if (!found.parent && found.has(WS_VISIBLE)) show_surface(window, true, false);
        invalidate_outer(window);
    }

    LRESULT answer(HWND window, std::uint32_t message, WPARAM first, LPARAM second) override {
        return gui::answer(window, message, first, second);
    }

    LRESULT own_message(HWND window, std::uint32_t message, WPARAM first, LPARAM second) override {
        if (message == own_call) keep_control(window, [=] { run_waiting_call(first); });
        if (message == own_invalidate) {
            const RECT area{static_cast<std::int32_t>(first), static_cast<std::int32_t>(first >> 32),
                            static_cast<std::int32_t>(second), static_cast<std::int32_t>(second >> 32)};
            InvalidateRect(window, &area, true);
        }
        return 0;
    }

    input_result next_input(const win::message_filter& filter, bool remove, MSG& message) override {
        return gui::next_input(filter, remove, message);
    }

    void paint(HWND window) override { paint_pass_for(window); }
    LRESULT give_key(const MSG& key) override { return gui::give_key(key); }
    LRESULT give_press(const MSG& press) override { return gui::give_press(press); }
    bool translate(const MSG& message) override { return gui::translate(message); }
    bool beep() override {
        screen* const shown_on = the_screen();
        if (shown_on) shown_on->beep();
        return shown_on != nullptr;
    }
    bool idle() override {
        const win::brought_about by_itself(0);  // a test's next step is not caused by an earlier one
        memory_screen* const shown_on = memory_screen::get();
        return shown_on && shown_on->idle();
    }

    static constexpr std::uint32_t no_parent_notify = 0x0004;  // extended style

    // Puts windows without a place of their own one below the other.
    static void choose_place(CREATESTRUCTW& request) {
        if (request.x == CW_USEDEFAULT) {
            constexpr int step = 26, steps = 10;
            request.x = request.y = step * (1 + static_cast<int>(top_windows().size()) % steps);
        }
        if (request.cx == CW_USEDEFAULT) {
            request.cx = GetSystemMetrics(SM_CXSCREEN) * 3 / 4;
            request.cy = GetSystemMetrics(SM_CYSCREEN) * 3 / 4;
        }
    }
};

shown_windows the_layer;
const bool known = (win::upper_layer = &the_layer) != nullptr;  // runs before main()

struct waiting_loop {
    bool (*done)(void*);
    void* argument;
    bool goes_on = true;
};

void run_loop(waiting_loop& loop) {
    const win::waiting_for_user waits;
    while (!loop.done(loop.argument)) {
        MSG message;
        if (!PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
            if (loop.done(loop.argument)) break;
            // This also returns for a message that another thread sends.
            MsgWaitForMultipleObjectsEx(0, nullptr, INFINITE, QS_ALLINPUT, MWMO_INPUTAVAILABLE);
            continue;
        }
        if (message.message == WM_QUIT) {
            PostQuitMessage(static_cast<int>(message.wParam));
            loop.goes_on = false;
            return;
        }
        handle_message.load()(message);
    }
}

}  // namespace

constinit std::atomic<loop_runner> around_loops{nullptr};
constinit std::atomic<void (*)(const MSG&)> handle_message{[](const MSG& message) {
    TranslateMessage(&message);
    DispatchMessageW(&message);
}};

bool run_messages_until(bool (*done)(void*), void* argument) {
    waiting_loop loop{done, argument};
    const auto run = [](void* own) { run_loop(*static_cast<waiting_loop*>(own)); };
    const loop_runner runner = around_loops;
    runner ? runner(run, &loop) : run(&loop);
    return loop.goes_on;
}

}  // namespace gui
