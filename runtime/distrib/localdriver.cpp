#include <mutex>

#include "driver.h"

namespace distrib {

namespace {

class local_link : public link {
  public:
    failure start(std::weak_ptr<link_owner> owner) override {
        const std::scoped_lock guard(lock_);
        owner_ = std::move(owner);
        return {};
    }
    failure send(message_pointer sent) override {
        std::unique_lock guard(lock_);
        const std::shared_ptr<link_owner> owner = owner_.lock();
        guard.unlock();
        if (!owner) return fail_to_communicate(failures::not_connected);
        owner->received(std::move(sent));
        return {};
    }
    void close() override {
        const std::scoped_lock guard(lock_);
        owner_.reset();
    }

  private:
    std::mutex lock_;
    std::weak_ptr<link_owner> owner_;
};

}  // namespace

outcome<link> connect_locally(const link_request&) { return {std::make_unique<local_link>(), {}}; }

}  // namespace distrib
