// What the engine's thread passes to a page's thread: events, pixels, and state that must be known at once.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <span>
#include <vector>

#include "browser.h"

namespace browser {

class news {
  public:
    news(double scale, std::function<void()> woken) : scale_(scale), woken_(std::move(woken)) {}

    void tell(event what);
    // Stores the pixels of a part of a window, which has the size `area`. Window 0 is the page itself.
    void paint(std::uint32_t window, draw::size area, const draw::rectangle& part,
               std::span<const std::uint32_t> pixels);
    void forget(std::uint32_t window);
    // Called when the receiver is destroyed: later events wake nobody.
    void close();

    std::vector<event> take();
    void look(std::uint32_t window, const std::function<void(const draw::picture&)>& call) const;

    std::atomic<bool> can_go_back = false, can_go_forward = false;
    std::atomic<int> zoomed = 100;

    // The downloads that have not ended, by number.
    void set_running(int download, bool runs);
    bool is_running(int download) const;
    int downloads() const;

  private:
    void wake();

    const double scale_;
    mutable std::mutex lock_;
    std::function<void()> woken_;
    bool is_awake_ = false;
    std::vector<event> events_;
    draw::region changed_;
    std::set<int> running_;
    std::map<std::uint32_t, draw::picture> pictures_;
};

}  // namespace browser
