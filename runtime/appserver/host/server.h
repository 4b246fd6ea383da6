// The server: its log-ins, its components, and the instances that clients have.
//
// Clients find the object "SessionManager", which makes a log-in from a user and a password. The log-in looks
// up components as APPLICATION/CLASS, whose factories make instances. A factory is also found directly under
// the component's name, which counts as a log-in without user and password.
//
//     module SessionManager {
//         interface Factory { Object create() raises (Rbx::OVUserException); void remove(); };
//         interface Session { Object lookup(in string name); };
//         interface Manager { Session createSession(in string user, in string password); };
//     };
//
// The object "TransactionService" begins transactions (transactions.h). A log-in also looks up two more:
//
//     module Mirrel {
//         interface Management { string getServerVersion(); };
//         struct Property { string name; string value; };
//         typedef sequence<Property> Properties;
//         interface Repository { Properties lookup(in string kind, in string name); };  // "component"
//     };
//
// CORBA doesn't tell when a client goes, so log-ins and instances end after half an hour without use.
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

    // Whether the application's event "connectionbegin" admits the user. Without a script, all are admitted.
    bool admits(const std::string& user, const std::string& password);
    const serving& program() const { return wanted_; }
    const std::string& application() const { return wanted_.application; }
    bool is_debugged() const { return is_debugged_; }
    bool asks_application() const { return asks_application_; }
    // Returns the factory of a component for the user, or an object of the server itself; null for other
    // names.
    held_reference look_up(std::string_view name, const std::string& user);
    // Makes an instance for a client. `error` is set when a script has failed.
    orb::outcome create(component& made_of, const std::string& user, held_reference& made,
                        distrib::failure& error);
    // Ends an instance for its client. Returns false when a database has refused to commit its work.
    bool end(instance& ended);
    held_reference add_log_in(const std::string& user);
    // Makes a log-in for a component, which removes it later.
    held_reference make_inner_log_in(const std::string& user);

    // Returns an object from the pool or a new one; null after a failure.
    std::unique_ptr<hosted_object> active_object(component& made_of, const std::string& user,
                                                 distrib::failure& error);
    // Puts an object into the pool or destroys it, when no client needs it. Returns the same as end().
    bool rest(std::unique_ptr<hosted_object> object);
    transaction_service& transactions() { return *transactions_; }

  private:
    void add_own_objects();
    held_reference factory_of(component& made_of, const std::string& user);
    void end_idle_ones();
    // Ends the instance for its client. Returns the object, if it is free.
    std::unique_ptr<hosted_object> withdraw(instance& ended);

    orb::adapter& adapter_;
    const serving wanted_;
    const bool is_debugged_;
    bool asks_application_ = false;
    std::map<std::string, component, std::less<>> components_;
    std::vector<held_reference> named_;
    std::map<std::string, held_reference, std::less<>> own_objects_;  // look_up() finds these, too
    bound_names names_;
    std::unique_ptr<transaction_service> transactions_;

    std::mutex lock_;  // guards the members below; no script runs under it
    std::set<std::shared_ptr<instance>> instances_;
    std::set<std::shared_ptr<log_in>> log_ins_;
    std::multimap<const component*, std::unique_ptr<hosted_object>> pool_;
    std::map<std::pair<const component*, std::string>, held_reference> factories_;  // by component and user
    std::condition_variable ends_;
    bool is_ending_ = false;
    std::thread cleaner_;
};

}  // namespace appserver
