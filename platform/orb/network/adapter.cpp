// Objects over the network, by omniORB.
#include <omniORB4/CORBA.h>
#include <omniORB4/omniTransport.h>
#include <sys/random.h>

#include <cstdlib>
#include <mutex>

#include "orb/network/addresses.h"
#include "orb/network/contexts.h"
#include "orb/network/failures.h"
#include "orb/network/fullserver.h"
#include "orb/network/outgoing.h"
#include "orb/network/ownobject.h"
#include "orb/network/postedcalls.h"
#include "orb/network/ssl.h"
#include "orb/network/values.h"

namespace orb {

namespace {

// 16 random bytes. The ORB's own keys are consecutive: a client could guess those of other clients' objects.
std::string unguessable_name() {
    unsigned char bytes[16];
    if (getrandom(bytes, sizeof bytes, 0) != sizeof bytes) raise(failure::no_resources, false);
    std::string name;
    for (const unsigned char each : bytes) {
        name += "0123456789abcdef"[each >> 4];
        name += "0123456789abcdef"[each & 15];
    }
    return name;
}

// For a call that did not reach its object: repeats it only if it failed at an address it was forwarded to.
CORBA::Boolean try_again(void*, CORBA::ULong, const CORBA::TRANSIENT& error) {
    return error.minor() == omni::TRANSIENT_FailedOnForwarded;
}

class network_adapter final : public adapter {
  public:
    outcome start(const settings& wanted) override {
        const std::scoped_lock lock(mutex_);
        if (orb_) return refused(failure::bad_inv_order);
        return start_locked(wanted);
    }
    outcome set_ssl(const ssl_settings& wanted) override {
        const outcome ready = ensure_started();
        return ready ? apply_ssl(wanted) : ready;
    }

    outcome find(std::string_view address, handle& found, const initial_references& names) override {
        found = 0;
        if (const outcome ready = ensure_started(); !ready) return ready;
        const std::string full = full_address(address, names, [&](bool ssl) { return listens_at(ssl); });
        if (full.empty()) return refused(failure::bad_param);
        const outcome done = guarded([&] {
            const time_limit limit(client_timeout);  // a name service may be asked
            found = objects_.add(orb_->string_to_object(full.c_str()));
        });
        if (done && !found) return refused(failure::inv_objref);
        return done;
    }
    std::string address_of(handle object) override {
        std::string address;
        const CORBA::Object_var target = objects_.get(object);
        if (!CORBA::is_nil(target))
            guarded([&] { address = CORBA::String_var(orb_->object_to_string(target)); });
        return address;
    }

    handle duplicate(handle object) override { return objects_.duplicate(object); }
    void release(handle object) override { objects_.release(object); }
    outcome is_a(handle object, const std::string& repository_id, bool& answer) override {
        answer = false;
        const CORBA::Object_var target = objects_.get(object);
        if (CORBA::is_nil(target)) return refused(failure::inv_objref);
        return guarded([&] {
            const time_limit limit(client_timeout);
            answer = target->_is_a(repository_id.c_str());
        });
    }

    outcome invoke(handle target, const request& call) override {
        const CORBA::Object_var called = objects_.get(target);
        return posted_calls::is_for(called, call) ? posted_.add(called, call)
                                                  : orb::invoke(called, call, objects_);
    }

    handle add(std::shared_ptr<servant> made, const std::string& name) override {
        handle added = 0;
        if (!ensure_listening()) return 0;
        guarded([&] {
            const PortableServer::ObjectId_var id =
                PortableServer::string_to_ObjectId((name.empty() ? unguessable_name() : name).c_str());
            const PortableServer::Servant_var<own_object> object =
                new own_object(std::move(made), objects_, calls_);
            own_objects_->activate_object_with_id(id, object);
            added = objects_.add(own_objects_->id_to_reference(id));
        });
        return added;
    }
    void remove(handle own) override {
        const CORBA::Object_var object = objects_.get(own);
        if (CORBA::is_nil(object) || CORBA::is_nil(own_objects_)) return;
        // Fails for objects of other processes and for removed ones: then there is nothing to do.
        guarded([&] {
            const PortableServer::ObjectId_var id = own_objects_->reference_to_id(object);
            own_objects_->deactivate_object(id);
        });
    }
    std::string listens_at(bool ssl) override {
        std::string address;
        if (ensure_listening()) guarded([&] { address = address_in(any_object_, ssl); });
        return address;
    }
    void stop_serving() override {
        {
            const std::scoped_lock lock(mutex_);
            if (CORBA::is_nil(own_objects_)) return;
            guarded([&] {
                PortableServer::POAManager_var(own_objects_->the_POAManager())->discard_requests(false);
            });
        }
        calls_.close();  // without the lock: running calls may add objects
    }

    std::string pack(const writer& values) override {
        cdrEncapsulationStream packed;
        packed.TCS_C(utf8());
        message_values to(packed, objects_);
        values(to);
        if (to.status() != failure::none) return {};
        return {static_cast<const char*>(packed.bufPtr()), packed.bufSize()};
    }
    failure unpack(std::string_view packed, const std::function<void(stream&)>& values) override {
        if (packed.empty()) return failure::marshal;
        failure status = failure::none;
        const outcome done = guarded([&] {
            cdrEncapsulationStream from(reinterpret_cast<const CORBA::Octet*>(packed.data()),
                                        static_cast<CORBA::ULong>(packed.size()), true);
            from.TCS_C(utf8());
            message_values read(from, objects_);
            values(read);
            status = read.status();
        });
        return done ? status : done.status;
    }

  private:
    static omni::omniCodeSet::TCS_C* utf8() {
        return omni::omniCodeSet::getTCS_C(omni::omniCodeSet::ID_UTF_8, {1, 2});
    }

    outcome ensure_started() {
        const std::scoped_lock lock(mutex_);
        return orb_ ? outcome() : start_locked({});
    }
    outcome start_locked(const settings& wanted) {
        std::vector<std::string> words = {
            "orvant", "-ORBnativeCharCodeSet", "UTF-8", "-ORBdefaultCharCodeSet", "UTF-8",
            "-ORBsupportPerThreadTimeOut", "1",
            // Keeps the names of hosts, for which certificates are checked.
            "-ORBresolveNamesForTransportRules", "0",
            // Each waiting call takes a connection. As many go out as may come in, else two servers that call
            // each other for their clients could wait for ever.
            "-ORBmaxGIOPConnectionPerServer", std::to_string(most_clients()), "-ORBgiopMaxMsgSize",
            "1073741824",
            // Seconds until the ORB closes connections that have to make room.
            "-ORBscanGranularity", "1", "-ORBclientCallTimeOutPeriod",
            std::to_string(wanted.time_limit.count()), "-ORBendPoint", "giop:tcp:" + wanted.listen};
        if (!wanted.listen_ssl.empty())
            words.insert(words.end(), {"-ORBendPoint", "giop:ssl:" + wanted.listen_ssl});
        words.insert(words.end(), wanted.options.begin(), wanted.options.end());
        std::vector<char*> arguments;
        for (std::string& each : words) arguments.push_back(each.data());
        arguments.push_back(nullptr);
        int count = static_cast<int>(words.size());
        return guarded([&] {
            prepare_ssl();
            orb_ = CORBA::ORB_init(count, arguments.data());
            omniORB::installTransientExceptionHandler(nullptr, try_again);
            exchange_contexts();
            make_room_for_clients();
            check_ssl_hosts();
            // Stops the ORB's threads when the process ends, since the objects that they use are destroyed.
            std::atexit([] { omni::omniTransportLock->lock(); });
        });
    }
    bool ensure_listening() {
        if (!ensure_started()) return false;
        const std::scoped_lock lock(mutex_);
        if (!CORBA::is_nil(own_objects_)) return true;
        return bool(guarded([&] {
            // The one adapter whose objects are found by their names alone.
            const CORBA::Object_var found = orb_->resolve_initial_references("omniINSPOA");
            const PortableServer::POA_var adapter = PortableServer::POA::_narrow(found);
            PortableServer::POAManager_var(adapter->the_POAManager())->activate();
            const PortableServer::ObjectId_var id = PortableServer::string_to_ObjectId("any");
            any_object_ = adapter->create_reference_with_id(id, CORBA::Object::_PD_repoId);
            own_objects_ = PortableServer::POA::_duplicate(adapter);
        }));
    }

    std::mutex mutex_;
    references objects_;
    running_calls calls_;
    posted_calls posted_{objects_};
    CORBA::ORB_ptr orb_ = nullptr;  // never released: its threads last as long as the process
    PortableServer::POA_ptr own_objects_ = PortableServer::POA::_nil();
    // Stands for no object: `listens_at` reads from it the addresses that all own references have. Not
    // released, since the ORB keeps it anyway.
    CORBA::Object_ptr any_object_ = CORBA::Object::_nil();
};

}  // namespace

}  // namespace orb

extern "C" __attribute__((visibility("default"))) orb::adapter* ov_open_orb() {
    static auto* const adapter = new orb::network_adapter;
    return adapter;
}
