/*
 * Keeps a COM object together with the thread it belongs to, so that calls from the bus reach it
 * there. Either the object exists already, or start makes it on a new thread; type() stays null
 * until describe has set it under the lock. Work goes through post, to the object's own thread if
 * it has one and else to its home.
 */
#include "combus/servedobject.h"

#include "combus/announcement.h"
#include "combus/server.h"

namespace combus {

served_object::served_object(com::reference<IUnknown> object)
    : home_(com::home::here()), thread_(object_thread::current()), object_(std::move(object)) {
    describe();
}

std::shared_ptr<served_object> served_object::start(std::shared_ptr<served_class> its_class) {
    auto thread = object_thread::start();
    const std::shared_ptr<served_object> made(new served_object);
    made->thread_ = std::move(thread);
    made->class_ = std::move(its_class);
    made->thread_->post([made] {
        {
            const std::scoped_lock holding(made->lock_);
            made->home_ = com::home::here();
        }
        com::reference<IDispatch> object;
        if (SUCCEEDED(made->class_->offered->create(object, made->reason_))) made->object_ = object;
        made->describe();
    });
    return made;
}

// An object ends on its own thread.
served_object::~served_object() {
    // The lambda has nothing to do but hold the references, which are released together with it.
    post([object = std::move(object_), called = std::move(called_)] {});
}

void served_object::post(std::function<void()> work) {
    // home_ can be empty only for an object from start, and that one has its thread_ before work
    // is posted.
    if (thread_)
        thread_->post(std::move(work));
    else
        home_->post(std::move(work));
}

bool served_object::is_of(const std::optional<com::home>& thread) const {
    const std::scoped_lock holding(lock_);
    return home_ && home_ == thread;
}

std::optional<com::home> served_object::home() const {
    const std::scoped_lock holding(lock_);
    return home_;
}

void served_object::describe() {
    called_ = object_.as<IDispatch>();
    const auto told = object_ ? com::describe(*object_) : nullptr;
    if (!told) return;
    const description known = announced(*told, class_ ? class_->interface : interface_of(told->name));
    if (class_) class_->learn(known);
    // type_ comes last, so whoever sees a type knows that called_ has been assigned. If the object
    // couldn't be made, it stays null and callers are refused.
    const std::scoped_lock holding(lock_);
    type_ = known;
}

void served_object::refuse(const received_message& message) const {
    message.receiver().drop(*this);
    const std::u16string_view reason = com::view(reason_.bstrDescription);
    message.refuse("org.orvant.Error.NoObject", has_ended_       ? u"The program of the object has ended"
                                                : reason.empty() ? u"The object can't be called"
                                                                 : reason);
}

bool served_object::look_for_end() {
    const auto told = object_.as<com::remote_object>();
    return has_ended_ = told && !told->is_alive();
}

served_object::description served_object::type() const {
    const std::scoped_lock holding(lock_);
    return type_;
}

served_object::description served_class::type() const {
    const std::scoped_lock holding(lock_);
    return type_;
}

void served_class::learn(const served_object::description& type) {
    // Objects of the same class report here one after another; the first description stays.
    const std::scoped_lock holding(lock_);
    if (!type_) type_ = type;
}

}  // namespace combus
