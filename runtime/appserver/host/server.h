// The server: its log-ins, its components, and the instances that clients have.
//
// Clients find the object "SessionManager", which gives a log-in for a user and a password. That looks up
// components as APPLICATION/CLASS, and each of these makes instances. A component is also found under its
// name at once; who makes an instance there has logged in without user and password.
//
//     module SessionManager {
//         interface Factory { Object create() raises (Rbx::OVUserException); void remove(); };
//         interface Session { Object lookup(in string name); };
//         interface Manager { Session createSession(in string user, in string password); };
//     };
//
// The object "TransactionService" begins transactions (transactions.h). Two more are looked up:
//
//     module Mirrel {
//         interface Management { string getServerVersion(); };
//         struct Property { string name; string value; };
//         typedef sequence<Property> Properties;
//         interface Repository { Properties lookup(in string kind, in string name); };  // "component"
//     };
//
// CORBA doesn't tell when a client goes, so log-ins and instances end when half an hour has passed without
// use.
#pragma once

#include <condition_variable>
#include <map>
#include <set>
#include <thread>

#include "appserver/server.h"
#include "instance.h"
#include "names.h"
#include "transactions.h"

namespace appserver {

std::string random_id();

class log_in;

class server final : public hosted_program {
  public:
    server(COB_THIS* session, serving wanted);
    ~server() override;

    [[nodiscard]] bool start();
    std::string address(bool ssl) const override { return adapter_.listens_at(ssl); }

    // Whether the application's event "connectionbegin" lets them in. Without it there is no security.
    bool admits(const std::string& user, const std::string& password);
    const serving& program() const { return wanted_; }
    const std::string& application() const { return wanted_.application; }
    bool is_debugged() const { return is_debugged_; }
    bool asks_application() const { return asks_application_; }
    // What makes instances of a component for the user, or an object of the server itself. None for another
    // name.
    held_reference look_up(std::string_view name, const std::string& user);
    // A new instance, which is the client's. The error is that of a script.
    orb::outcome create(component& made_of, const std::string& user, held_reference& made,
                        distrib::failure& error);
    // The client needs it no more. False when a database has refused what it had left open.
    bool end(instance& ended);
    held_reference add_log_in(const std::string& user);
    // For a component, which ends it.
    held_reference make_inner_log_in(const std::string& user);

    // From the pool, or a new one, for that client; null when there is none.
    std::unique_ptr<hosted_object> active_object(component& made_of, const std::string& user,
                                                 distrib::failure& error);
    // Its client needs it no more, if there is one. It serves another one, or ends. The same answer.
    bool rest(std::unique_ptr<hosted_object> object);
    transaction_service& transactions() { return *transactions_; }

  private:
    void add_own_objects();
    held_reference factory_of(component& made_of, const std::string& user);
    void end_idle_ones();
    // Nobody calls it any more. Gives the object, when it is free.
    std::unique_ptr<hosted_object> withdraw(instance& ended);

    orb::adapter& adapter_;
    const serving wanted_;
    const bool is_debugged_;
    bool asks_application_ = false;
    std::map<std::string, component, std::less<>> components_;
    std::vector<held_reference> named_;
    std::map<std::string, held_reference, std::less<>> own_objects_;  // that are looked up as components are
    bound_names names_;
    std::unique_ptr<transaction_service> transactions_;

    std::mutex lock_;  // for what follows; nothing is called under it
    std::set<std::shared_ptr<instance>> instances_;
    std::set<std::shared_ptr<log_in>> log_ins_;
    std::multimap<const component*, std::unique_ptr<hosted_object>> pool_;
    std::map<std::pair<const component*, std::string>, held_reference> factories_;  // by user
    std::condition_variable ends_;
    bool is_ending_ = false;
    std::thread cleaner_;
};

}  // namespace appserver
