// What this program lets others call over one bus: objects that it has handed out, and classes under their
// names.
//
// Messages arrive on the connection's thread, which answers questions about members by itself. A call is read
// there and runs on the object's own thread, in the next message loop or while that thread waits for an
// answer of its own. Paths are looked up in a table; those of handed out objects name the connection that has
// them, so a path still leads to its object when other programs pass it on.
//
// A program that was given an object holds it until `org.orvant.Object.Release`, or until the program leaves
// the bus.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "com/transport.h"
#include "combus/servedobject.h"
#include "combus/value.h"

namespace combus {

class server {
  public:
    // The connection owns the server, and its lock must be held here.
    server(connection& bus, sd_bus* opened);

    // Replaces the objects in these values by their paths. The peer holds the objects from now on.
    void give_paths(std::vector<value>& values, const std::string& peer);
    // Moves the objects that were given to a name to the peer that has turned out to own it.
    void pass_on(const std::string& name, const std::string& peer);
    // Releases all that the peer, or the name, holds: it has left the bus.
    void forget(const std::string& peer);
    // Releases the objects of an answer whose caller left the bus during its call: forget() ran before they
    // were given to the caller.
    void look_for_caller(const std::string& peer);
    bool has_caller(const std::string& peer);
    // Returns the object for a path that a peer has sent. An object of this program that lives on the
    // receiver's thread is returned itself, any other as a proxy.
    com::variant object_at(const place& peer, const std::string& path,
                           const std::optional<com::home>& receiver);
    // Works as object_at, for arguments. The path of a class means the caller's own object of that class.
    com::variant argument_at(const place& caller, const std::string& path,
                             const std::optional<com::home>& receiver);

    // Remembers the property values that the caller gets, and may keep: an `a{sv}`.
    void keep_values(served_object& object, const received_message& call, const value& all,
                     const told_values::versions& versions);
    // The objects on the thread of `called` whose property values the peer keeps.
    std::vector<std::shared_ptr<served_object>> objects_known_to(const std::string& peer,
                                                                 const served_object& called);

    // Makes the classes forget an object that can't be called.
    void drop(const served_object& object);

    HRESULT serve(const std::string& name, std::shared_ptr<com::offered_class> offered,
                  std::unique_ptr<com::offer>& made);
    void retire(const std::string& name);

    // Releases the objects of all peers: the bus has gone, and they with it.
    void end();

  private:
    friend class served_name;
    using object = std::shared_ptr<served_object>;
    struct entry {
        object served;
        std::map<std::string, int> holders;
        IUnknown* identity;  // null for an object that was made for a caller
    };

    std::shared_ptr<connection> bus() const;
    std::string hand_out(const com::reference<IUnknown>& given, const std::string& peer);
    std::string add(entry made);
    void watch_peers();
    bool release(const std::string& path, const std::string& peer);
    std::optional<std::uint32_t> unused_for();

    // The functions below run on the connection's thread.
    int receive(sd_bus_message* message);
    struct called_member {
        std::string path, peer, interface, member;
    };
    // Returns 0 when this program has nothing at the path.
    int serve_call(sd_bus_message* message, const std::shared_ptr<received_message>& kept,
                   const called_member& what);
    void notice(sd_bus_message* message);
    bool introspect(const std::string& path, const std::shared_ptr<received_message>& message);
    void make_new(const std::string& path, const std::string& peer,
                  const std::shared_ptr<received_message>& message);
    // Returns null when this program has nothing at the path.
    object find(const std::string& path, const std::string& peer);
    std::vector<std::string> children_of(const std::string& path);
    static object take_new(const std::shared_ptr<served_class>& its_class);

    connection& bus_;
    std::string own_name_, prefix_;  // prefix_ begins the paths of objects that are handed out

    std::mutex lock_;
    std::map<std::string, entry> objects_;                          // by path
    std::map<std::string, std::shared_ptr<served_class>> classes_;  // by path
    std::set<std::string> callers_;  // peers that have called, and are still on the bus
    std::set<std::string> readers_;  // peers that keep property values of objects
    std::uint64_t last_number_ = 0;
    std::uint32_t last_use_;
    bool watches_peers_ = false;
};

}  // namespace combus
