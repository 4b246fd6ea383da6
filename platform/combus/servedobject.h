// An object that others may call, or one that is being made for them, and the class that it is of.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "com/description.h"
#include "com/dispatch.h"
#include "com/transport.h"
#include "combus/objectthread.h"
#include "combus/receivedmessage.h"
#include "combus/toldvalues.h"
#include "win/utf8.h"

namespace combus {

class served_class;

class served_object {
  public:
    using description = std::shared_ptr<const com::type_description>;

    // Of the calling thread.
    explicit served_object(com::reference<IUnknown> object);
    // Made on a thread of its own; throws when there can be none.
    static std::shared_ptr<served_object> start(std::shared_ptr<served_class> its_class);
    ~served_object();
    served_object(const served_object&) = delete;
    served_object& operator=(const served_object&) = delete;

    // On the thread that has it.
    void post(std::function<void()> work);
    bool is_of(const std::optional<com::home>& thread) const;
    std::optional<com::home> home() const;
    // Only there. Null when it could not be made.
    const com::reference<IUnknown>& object() const { return object_; }
    IDispatch* called() const { return called_.get(); }
    // Tells a caller why there is none.
    void refuse(const received_message& message) const;
    // Whether its program has ended itself. Asked there after a call that failed, and known everywhere then.
    bool look_for_end();
    bool has_ended() const { return has_ended_; }

    // Nothing while it is being made.
    description type() const;
    bool is_of_class() const { return class_ != nullptr; }

    told_values told;

  private:
    served_object() = default;
    void describe();

    std::optional<com::home> home_;          // of an object that was there
    std::shared_ptr<object_thread> thread_;  // goes last
    std::shared_ptr<served_class> class_;
    com::reference<IUnknown> object_;
    com::reference<IDispatch> called_;
    com::exception reason_;
    std::atomic<bool> has_ended_ = false;

    mutable std::mutex lock_;
    description type_;
};

// A class under its name. Each peer that calls it there has an object of its own.
class served_class {
  public:
    served_class(std::string name, std::shared_ptr<com::offered_class> offered)
        : name(std::move(name)),
          offered(std::move(offered)),
          interface(win::to_utf8(this->offered->interface(win::from_utf8(this->name)))) {}

    const std::string name;
    const std::shared_ptr<com::offered_class> offered;
    const std::string interface;

    // The server's lock is held.
    std::map<std::string, std::shared_ptr<served_object>> callers;
    // Made for a question, and the next caller's.
    std::shared_ptr<served_object> spare;
    bool has_name = true;

    // From the first object on.
    served_object::description type() const;
    void learn(const served_object::description& type);

  private:
    mutable std::mutex lock_;
    served_object::description type_;
};

}  // namespace combus
