#include "combus/objectthread.h"

#include <system_error>
#include <thread>

#include "com/threaduse.h"
#include "win/message.h"
#include "win/signals.h"

namespace combus {

thread_local std::shared_ptr<object_thread::inbox> object_thread::here_;

std::shared_ptr<object_thread> object_thread::start() {
    const std::shared_ptr<object_thread> started(new object_thread);
    started->inbox_->owner = started;
    ++running_;
    try {
        std::thread([own = started->inbox_] {
            run(own);
            --running_;
        }).detach();
    } catch (const std::system_error&) {
        --running_;
        throw;
    }
    return started;
}

std::shared_ptr<object_thread> object_thread::current() { return here_ ? here_->owner.lock() : nullptr; }

object_thread::~object_thread() {
    post([] { PostQuitMessage(0); });
}

void object_thread::post(std::function<void()> work) {
    const std::scoped_lock holding(inbox_->lock);
    if (inbox_->home)
        inbox_->home->post(std::move(work));
    else
        inbox_->waiting.push_back(std::move(work));
}

void object_thread::run(const std::shared_ptr<inbox>& own) {
    win::keep_signals_away();
    here_ = own;
    com::thread_use::begin();
    {
        const std::scoped_lock holding(own->lock);
        own->home = com::home::here();
        for (std::function<void()>& each : own->waiting) own->home->post(std::move(each));
        own->waiting.clear();
    }
    MSG message;
    while (GetMessageW(&message, nullptr, 0, 0) > 0) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
    com::thread_use::end();
}

}  // namespace combus
