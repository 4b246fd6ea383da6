// What this program lets others call over one bus: objects that it has handed out, and classes under their
// names.
//
// Messages arrive on the connection's thread, which answers by itself what is asked of the members. A call is
// read there and runs on the object's own thread, in the next message loop or while that thread waits for an
// answer of its own. Paths are looked up in a table; those of handed out objects name the connection that has
// them, so an object finds home through any number of programs.
//
// Whoever was given an object holds it until `org.orvant.Object.Release`, or until it leaves the bus.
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
    // Of a connection that is in use, and keeps it.
    server(connection& bus, sd_bus* opened);

    // Gives the objects in these values their paths. The peer holds them.
    void give_paths(std::vector<value>& values, const std::string& peer);
    // The name that objects were given to has turned out to be this peer.
    void pass_on(const std::string& name, const std::string& peer);
    // The peer has gone, or nobody has this name. It holds nothing any more.
    void forget(const std::string& peer);
    // Once a call has been answered: its caller may have left while it ran, and nobody tells that again.
    void look_for_caller(const std::string& peer);
    bool has_caller(const std::string& peer);
    // What a path means that a peer has sent, for the thread that gets it: an object of this program itself
    // where it lives there, else one that calls it over the bus.
    com::variant object_at(const place& peer, const std::string& path,
                           const std::optional<com::home>& receiver);
    // The same for an argument. The path of a class is that of the object which the caller has of it.
    com::variant argument_at(const place& caller, const std::string& path,
                             const std::optional<com::home>& receiver);

    // The caller keeps the values that it gets: an `a{sv}`.
    void keep_values(served_object& object, const received_message& call, const value& all,
                     const told_values::versions& versions);
    // The objects on this one's thread, itself among them, whose values the peer keeps.
    std::vector<std::shared_ptr<served_object>> objects_known_to(const std::string& peer,
                                                                 const served_object& called);

    HRESULT serve(const std::string& name, std::shared_ptr<com::offered_class> offered,
                  std::unique_ptr<com::offer>& made);
    void retire(const std::string& name);

    // The bus has gone, and all peers with it.
    void end();

  private:
    friend class served_name;
    using object = std::shared_ptr<served_object>;
    struct entry {
        object served;
        std::map<std::string, int> holders;
        IUnknown* identity;  // of an object that was there; null for one that was made for a caller
    };

    std::shared_ptr<connection> bus() const;
    std::string hand_out(const com::reference<IUnknown>& given, const std::string& peer);
    std::string add(entry made);
    void watch_peers();
    bool release(const std::string& path, const std::string& peer);
    std::optional<std::uint32_t> unused_for();

    // All on the connection's thread.
    int receive(sd_bus_message* message);
    struct called_member {
        std::string path, peer, interface, member;
    };
    // 0 when nothing of this program is there.
    int serve_call(sd_bus_message* message, const std::shared_ptr<received_message>& kept,
                   const called_member& what);
    void notice(sd_bus_message* message);
    bool introspect(const std::string& path, const std::shared_ptr<received_message>& message);
    void make_new(const std::string& path, const std::string& peer,
                  const std::shared_ptr<received_message>& message);
    // Null when nothing of this program is there.
    object find(const std::string& path, const std::string& peer);
    std::vector<std::string> children_of(const std::string& path);
    static object take_new(const std::shared_ptr<served_class>& its_class);

    connection& bus_;
    std::string own_name_, prefix_;  // of the paths of objects that are handed out

    std::mutex lock_;
    std::map<std::string, entry> objects_;                          // by path
    std::map<std::string, std::shared_ptr<served_class>> classes_;  // by path
    std::set<std::string> callers_;                                 // who has called, and is there
    std::set<std::string> readers_;                                 // who keeps values of objects
    std::uint64_t last_number_ = 0;
    std::uint32_t last_use_;
    bool watches_peers_ = false;
};

}  // namespace combus
