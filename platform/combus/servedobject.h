// An object that other programs may call, or one that is being made for them, and its class.
#pragma once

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

    // Serves an object of the calling thread.
    explicit served_object(com::reference<IUnknown> object);
    // Makes an object on a thread of its own; throws a system_error when there can be none.
    static std::shared_ptr<served_object> start(std::shared_ptr<served_class> its_class);
    ~served_object();
    served_object(const served_object&) = delete;
    served_object& operator=(const served_object&) = delete;

    // Runs the work on the object's thread.
    void post(std::function<void()> work);
    bool is_of(const std::optional<com::home>& thread) const;
    std::optional<com::home> home() const;
    // To be called on the object's thread alone. Null when the object could not be made.
    const com::reference<IUnknown>& object() const { return object_; }
    IDispatch* called() const { return called_.get(); }
    // Tells a caller why there is no object. Its next call gets a new one.
    void refuse(const received_message& message) const;
    // Whether the object's program has ended. Asked on the object's thread after a call has failed.
    bool look_for_end();

    // Null while the object is being made.
    description type() const;
    bool is_of_class() const { return class_ != nullptr; }

    told_values told;

  private:
    served_object() = default;
    void describe();

    std::optional<com::home> home_;          // empty until the object's thread has begun
    std::shared_ptr<object_thread> thread_;  // destroyed after the members below
    std::shared_ptr<served_class> class_;
    com::reference<IUnknown> object_;
    com::reference<IDispatch> called_;
    com::exception reason_;
    bool has_ended_ = false;

    mutable std::mutex lock_;
    description type_;
};

// A class that is served under its name. Each peer that calls the name has an object of its own.
class served_class {
  public:
    served_class(std::string name, std::shared_ptr<com::offered_class> offered)
        : name(std::move(name)),
          offered(std::move(offered)),
          interface(win::to_utf8(this->offered->interface(win::from_utf8(this->name)))) {}

    const std::string name;
    const std::shared_ptr<com::offered_class> offered;
    const std::string interface;

    // The object of each peer. Used under the server's lock.
    std::map<std::string, std::shared_ptr<served_object>> callers;
    // An object that was made to describe the class. The next caller gets it.
    std::shared_ptr<served_object> spare;
    bool has_name = true;

    // Null until the first object has been made.
    served_object::description type() const;
    void learn(const served_object::description& type);

  private:
    mutable std::mutex lock_;
    served_object::description type_;
};

}  // namespace combus
