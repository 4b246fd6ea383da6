/*
 * Routes what arrives on the connection to the objects and classes served here, and keeps count of
 * who holds them. The filter passes messages to receive, which notes peers that leave and sends
 * method calls on to the thread of the object at their path. Objects get a path when a value
 * carrying them is sent, and go when their last holder releases them or leaves the bus; a class
 * makes one object for each peer that calls it. The tables are shared between threads under lock_,
 * and objects taken out of them should end after it is released.
 */
#include "combus/server.h"

#include <algorithm>
#include <system_error>

#include "combus/announcement.h"
#include "combus/frombus.h"
#include "combus/names.h"
#include "combus/proxy.h"
#include "combus/receivedcall.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace combus {

namespace {

constexpr std::string_view introspectable = "org.freedesktop.DBus.Introspectable";
constexpr std::string_view handed_out = "/org/orvant/objects/";

std::string or_nothing(const char* text) { return text ? text : ""; }

// The connection that handed out the object at this path, with `:1.23` as `_1_23`; empty for other paths.
std::string owner_in(const std::string& path) {
    if (!path.starts_with(handed_out)) return {};
    // For `/org/orvant/objects/_1_23/7` the part up to the next slash is `_1_23`; the underscores
    // become dots, and the first of them then a colon. Without a further slash the rest of the
    // path is taken.
    std::string owner = path.substr(handed_out.size(), path.find('/', handed_out.size()) - handed_out.size());
    std::ranges::replace(owner, '_', '.');
    if (!owner.empty()) owner[0] = ':';
    return owner;
}

enum name_flags : std::uint32_t { may_be_replaced = 1, replaces = 2, does_not_wait = 4 };
constexpr std::uint32_t is_owner = 1;

// Asks the bus for a name, and returns whether this program has it now.
bool request_name(const std::shared_ptr<connection>& bus, const std::string& name, std::uint32_t flags) {
    const com::variant told = ask_bus(bus, "RequestName", {{"s", name}, {"u", std::uint64_t{flags}}});
    return told.vt == VT_UI4 && told.ulVal == is_owner;
}

}  // namespace

// The com::offer that the owner of a served class holds.
class served_name : public com::offer {
  public:
    served_name(std::shared_ptr<connection> bus, std::string path, std::shared_ptr<served_class> its_class)
        : bus_(std::move(bus)),
          served_(bus_->served()),
          path_(std::move(path)),
          class_(std::move(its_class)) {}
    ~served_name() override {
        give_up_name();
        // Declared before the lock, so the objects end after it is released. The name is given up
        // first, since has_name takes the same lock.
        std::map<std::string, std::shared_ptr<served_object>> ended;
        std::shared_ptr<served_object> spare;
        const std::scoped_lock holding(served_.lock_);
        served_.classes_.erase(path_);
        ended.swap(class_->callers);
        spare.swap(class_->spare);
    }

    void give_up_name() override {
        if (has_name()) ask_bus(bus_, "ReleaseName", {{"s", class_->name}});
    }
    bool has_name() override {
        if (bus_->has_ended()) return false;
        const std::scoped_lock holding(served_.lock_);
        return class_->has_name;
    }
    std::optional<std::uint32_t> unused_for() override { return served_.unused_for(); }

  private:
    const std::shared_ptr<connection> bus_;
    server& served_;
    const std::string path_;
    const std::shared_ptr<served_class> class_;
};

server::server(connection& bus, sd_bus* opened) : bus_(bus), last_use_(GetTickCount()) {
    const char* name = nullptr;
    if (sd_bus_get_unique_name(opened, &name) >= 0) own_name_ = name;
    prefix_ = std::string(handed_out) + com::name_on_bus(win::from_utf8(own_name_)) + '/';
    sd_bus_add_filter(
        opened, nullptr,
        [](sd_bus_message* message, void* own, sd_bus_error*) {
            return static_cast<server*>(own)->receive(message);
        },
        this);
}

std::shared_ptr<connection> server::bus() const { return bus_.shared_from_this(); }

// ---- objects that are handed out

void server::give_paths(std::vector<value>& values, const std::string& peer) {
    for (value& each : values) {
        if (auto* const inside = std::get_if<std::vector<value>>(&each.held)) {
            give_paths(*inside, peer);
        } else if (const auto* const own = std::get_if<com::reference<IUnknown>>(&each.held)) {
            each.held = hand_out(*own, peer);
        }
    }
}

std::string server::hand_out(const com::reference<IUnknown>& given, const std::string& peer) {
    // COM gives the same IUnknown pointer for one object whichever interface it is asked through,
    // so the addresses can be compared.
    const auto identity = given.as<IUnknown>();
    {
        const std::scoped_lock holding(lock_);
        for (auto& [path, each] : objects_)
            if (each.identity == identity.get()) {
                // Holds are counted: an object sent twice to a peer needs two releases from it.
                ++each.holders[peer];
                return path;
            }
    }
    return add({std::make_shared<served_object>(identity), {{peer, 1}}, identity.get()});
}

std::string server::add(entry made) {
    bool is_first;
    std::string path;
    {
        const std::scoped_lock holding(lock_);
        // Numbers go up and aren't used again, so a path that was released can't lead to a later
        // object.
        path = prefix_ + std::to_string(++last_number_);
        objects_.emplace(path, std::move(made));
        is_first = !std::exchange(watches_peers_, true);
    }
    if (is_first) watch_peers();
    return path;
}

// Without this signal a peer that ends without releasing its objects would hold them for good. add
// and serve ask for it once between them, through watches_peers_.
void server::watch_peers() {
    tell({bus(), bus_name, "/org/freedesktop/DBus"},
         {bus_name,
          "AddMatch",
          {{"s", std::string("type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged'")}}});
}

// Moves holds that were counted under a service name to the peer behind it: 2 for the name and 1
// for the peer become 3 for the peer. Releases come with the sender's own name and wouldn't find
// the others.
void server::pass_on(const std::string& name, const std::string& peer) {
    if (name == peer) return;
    const std::scoped_lock holding(lock_);
    for (auto& [path, each] : objects_) {
        const auto held = each.holders.find(name);
        if (held == each.holders.end()) continue;
        each.holders[peer] += held->second;
        each.holders.erase(held);
    }
}

com::variant server::object_at(const place& peer, const std::string& path,
                               const std::optional<com::home>& receiver) {
    const std::string owner = owner_in(path);
    if (owner.empty()) return combus::object_at({peer.bus, peer.service, path, peer.counts_objects});
    if (owner == own_name_) {
        const std::scoped_lock holding(lock_);
        const auto found = objects_.find(path);
        // The object itself may be used only on its own thread; for another thread it goes on to a
        // proxy.
        if (found != objects_.end() && found->second.served->is_of(receiver))
            return com::variant(found->second.served->called());
    }
    return combus::object_at({peer.bus, owner, path, owner != own_name_});
}

com::variant server::argument_at(const place& caller, const std::string& path,
                                 const std::optional<com::home>& receiver) {
    bool is_class;
    {
        const std::scoped_lock holding(lock_);
        is_class = classes_.contains(path);
    }
    // A class path stands for the caller's own object of that class, made now if it has none. find
    // takes the lock itself, so the block above has to end first.
    const object own = is_class ? find(path, caller.service) : nullptr;
    if (!own) return object_at(caller, path, receiver);
    if (own->is_of(receiver)) return com::variant(own->called());
    // A receiver on another thread gets a proxy. This program is entered as the holder, with one
    // hold, so the entry doesn't depend on what the caller holds.
    return combus::object_at({caller.bus, own_name_, add({own, {{own_name_, 1}}, nullptr}), true});
}

bool server::release(const std::string& path, const std::string& peer) {
    object ended;  // destroyed after the lock is released
    const std::scoped_lock holding(lock_);
    const auto found = objects_.find(path);
    if (found == objects_.end()) return false;
    auto& holders = found->second.holders;
    const auto held = holders.find(peer);
    if (held == holders.end()) return false;
    // A peer can give back just what it holds: with a count of 2, the first release leaves 1 and
    // the object stays.
    if (--held->second == 0) holders.erase(held);
    if (!holders.empty()) return true;
    ended = std::move(found->second.served);
    objects_.erase(found);
    last_use_ = GetTickCount();
    return true;
}

void server::forget(const std::string& peer) {
    std::vector<object> ended;
    const std::scoped_lock holding(lock_);
    callers_.erase(peer);
    readers_.erase(peer);
    for (auto each = objects_.begin(); each != objects_.end();) {
        const auto found = each++;
        found->second.served->told.forget(peer);
        // An entry goes only when this peer held it and was the last to do so; the values told to
        // the peer are forgotten in either case.
        if (found->second.holders.erase(peer) == 0 || !found->second.holders.empty()) continue;
        ended.push_back(std::move(found->second.served));
        objects_.erase(found);
    }
    for (const auto& [path, each] : classes_)
        if (auto caller = each->callers.extract(peer)) ended.push_back(std::move(caller.mapped()));
    if (!ended.empty()) last_use_ = GetTickCount();
}

bool server::has_caller(const std::string& peer) {
    const std::scoped_lock holding(lock_);
    return callers_.contains(peer);
}

void server::look_for_caller(const std::string& peer) {
    // An answer may hand out objects after the news that its caller has left; forgetting the peer
    // again removes those holds.
    if (!has_caller(peer)) forget(peer);
}

void server::end() {
    std::map<std::string, entry> ended;
    std::vector<object> callers;
    const std::scoped_lock holding(lock_);
    ended.swap(objects_);
    for (const auto& [path, each] : classes_)
        for (auto& [peer, served] : std::exchange(each->callers, {})) callers.push_back(std::move(served));
}

std::optional<std::uint32_t> server::unused_for() {
    const std::scoped_lock holding(lock_);
    int spares = 0;
    for (const auto& [path, each] : classes_) {
        if (!each->callers.empty()) return std::nullopt;
        spares += each->spare != nullptr;
    }
    // A thread beyond those of the spares means that some other object still lives: 2 threads with
    // 1 spare count as use.
    if (!objects_.empty() || object_thread::count() > spares) return std::nullopt;
    // Unsigned subtraction stays right when the tick count wraps: from 0xFFFFFFF0 to 0x10 it gives
    // 32.
    return GetTickCount() - last_use_;
}

// ---- values that peers keep

void server::keep_values(served_object& object, const received_message& call, const value& all,
                         const told_values::versions& versions) {
    object.told.keep(call.sender(), call.path(), all, versions);
    const std::scoped_lock holding(lock_);
    readers_.insert(call.sender());
}

std::vector<server::object> server::objects_known_to(const std::string& peer, const served_object& called) {
    std::vector<object> found;
    const std::optional<com::home> thread = called.home();
    // is_of takes an object's lock while this one is held, so code that holds an object's lock
    // must not call into the server.
    const std::scoped_lock holding(lock_);
    if (!readers_.contains(peer)) return found;
    const auto add = [&](const object& each) {
        // Just objects of the same thread are taken, because tell_changes calls them directly.
        const bool is_known = each && each->is_of(thread) && !each->told.path_for(peer).empty();
        // argument_at can enter a caller's object among objects_ as well, so the same one may be
        // met twice.
        if (is_known && std::ranges::find(found, each) == found.end()) found.push_back(each);
    };
    for (const auto& [path, each] : objects_) add(each.served);
    for (const auto& [path, each] : classes_)
        if (const auto own = each->callers.find(peer); own != each->callers.end()) add(own->second);
    return found;
}

// ---- classes under their names

// The caller still holds the object, so it isn't destroyed under the lock.
void server::drop(const served_object& object) {
    const std::scoped_lock holding(lock_);
    for (const auto& [path, each] : classes_) {
        if (each->spare.get() == &object) each->spare = nullptr;
        std::erase_if(each->callers, [&](const auto& caller) { return caller.second.get() == &object; });
    }
}

HRESULT server::serve(const std::string& name, std::shared_ptr<com::offered_class> offered,
                      std::unique_ptr<com::offer>& made) {
    std::string path = '/' + name;
    std::ranges::replace(path, '.', '/');
    if (sd_bus_object_path_is_valid(path.c_str()) <= 0 || sd_bus_interface_name_is_valid(name.c_str()) <= 0)
        return MK_E_SYNTAX;
    const auto added = std::make_shared<served_class>(name, std::move(offered));
    bool is_first;
    {
        const std::scoped_lock holding(lock_);
        // The class is entered before the name is asked for, so a call that arrives right after
        // finds it. A second class at the same path is refused.
        if (!classes_.emplace(path, added).second) return E_ACCESSDENIED;
        is_first = !std::exchange(watches_peers_, true);
    }
    if (is_first) watch_peers();
    made = std::make_unique<served_name>(bus(), path, added);
    if (request_name(bus(), name, may_be_replaced | does_not_wait)) return S_OK;
    // Destroying `made` removes the class again; with has_name false it doesn't release a name
    // that isn't this program's.
    added->has_name = false;
    made.reset();
    return bus_.has_ended() ? RPC_E_SERVER_UNAVAILABLE : E_ACCESSDENIED;
}

void server::retire(const std::string& name) {
    // Takes the name from its owner, which works where that one allowed it as serve does, and
    // gives it up at once. The old owner hears of it through NameLost and doesn't queue for the
    // name, as it asked not to wait.
    if (request_name(bus(), name, replaces | does_not_wait)) ask_bus(bus(), "ReleaseName", {{"s", name}});
}

// Returns the class's spare object, or starts a new one. The lock must be held.
server::object server::take_new(const std::shared_ptr<served_class>& its_class) {
    object made = std::exchange(its_class->spare, nullptr);
    return made ? made : served_object::start(its_class);
}

// ---- what arrives

void server::notice(sd_bus_message* message) {
    const bool is_change = sd_bus_message_is_signal(message, bus_name, "NameOwnerChanged") > 0;
    const char *name = nullptr, *old = nullptr, *now = nullptr;
    if (is_change && sd_bus_message_read(message, "sss", &name, &old, &now) > 0 && !*now) forget(name);
    if (sd_bus_message_is_signal(message, bus_name, "NameLost") > 0 &&
        sd_bus_message_read(message, "s", &name) > 0) {
        const std::scoped_lock holding(lock_);
        for (const auto& [path, each] : classes_)
            if (each->name == name) each->has_name = false;
    }
}

std::vector<std::string> server::children_of(const std::string& path) {
    const std::string above = path == "/" ? path : path + '/';
    std::vector<std::string> children;
    const std::scoped_lock holding(lock_);
    // Below `/org`, the class path `/org/example/Clock` gives the child `example`; several classes
    // there give it once.
    for (const auto& [each, its_class] : classes_)
        if (each.starts_with(above) && each.size() > above.size())
            children.push_back(each.substr(above.size(), each.find('/', above.size()) - above.size()));
    children.erase(std::unique(children.begin(), children.end()), children.end());
    return children;
}

// Answers at once when the type is known, else on the object's thread when the object has been made.
bool server::introspect(const std::string& path, const std::shared_ptr<received_message>& message) {
    std::shared_ptr<served_class> its_class;
    object asked;
    {
        const std::scoped_lock holding(lock_);
        if (const auto found = classes_.find(path); found != classes_.end()) {
            its_class = found->second;
            if (!its_class->type() && !its_class->spare) its_class->spare = served_object::start(its_class);
            asked = its_class->spare;
        } else if (const auto one = objects_.find(path); one != objects_.end()) {
            asked = one->second.served;
        }
    }
    const auto answer_with = [message, is_class = its_class != nullptr](const com::type_description& type) {
        message->answer({{"s", introspection_of(type, is_class)}});
    };
    if (const auto known = its_class ? its_class->type() : asked ? asked->type() : nullptr) {
        answer_with(*known);
    } else if (asked) {
        // The work holds `asked`, so the object lasts until it has run. A type that is still null
        // then means that the object couldn't be described.
        asked->post([message, answer_with, asked] {
            if (const auto type = asked->type())
                answer_with(*type);
            else
                asked->refuse(*message);
        });
    } else {
        const std::vector<std::string> children = children_of(path);
        // False becomes 0 in receive, which leaves the message to sd-bus.
        if (children.empty()) return false;
        message->answer({{"s", introspection_of(children)}});
    }
    return true;
}

server::object server::find(const std::string& path, const std::string& peer) {
    const std::scoped_lock holding(lock_);
    last_use_ = GetTickCount();
    if (const auto found = objects_.find(path); found != objects_.end()) return found->second.served;
    const auto found = classes_.find(path);
    if (found == classes_.end()) return nullptr;
    // The slot is created by the first call of a peer and filled under the lock, so two calls
    // can't start two objects.
    object& own = found->second->callers[peer];
    if (!own) own = take_new(found->second);
    return own;
}

void server::make_new(const std::string& path, const std::string& peer,
                      const std::shared_ptr<received_message>& message) {
    object made;
    {
        const std::scoped_lock holding(lock_);
        const auto found = classes_.find(path);
        if (found != classes_.end()) made = take_new(found->second);
    }
    if (!made) return message->refuse("org.freedesktop.DBus.Error.UnknownMethod", u"There is no class");
    // The hold is entered before the object exists, so the path can be sent as soon as it does; if
    // it can't be made, the hold is released again.
    const std::string given = add({made, {{peer, 1}}, nullptr});
    made->post([this, message, given, peer, made] {
        if (made->called()) return message->answer({{"o", given}});
        made->refuse(*message);
        release(given, peer);
    });
}

int server::receive(sd_bus_message* message) {
    std::uint8_t type = 0;
    sd_bus_message_get_type(message, &type);
    if (type == SD_BUS_MESSAGE_SIGNAL) notice(message);
    if (type != SD_BUS_MESSAGE_METHOD_CALL) return 0;
    const std::string interface = or_nothing(sd_bus_message_get_interface(message)),
                      member = or_nothing(sd_bus_message_get_member(message)),
                      path = or_nothing(sd_bus_message_get_path(message)),
                      peer = or_nothing(sd_bus_message_get_sender(message));
    // sd-bus answers this interface itself; 0 passes a message on, and 1 says that it has been
    // dealt with.
    if (interface == "org.freedesktop.DBus.Peer") return 0;
    {
        // Noted before the call is served, since answer forgets a caller that isn't in callers_
        // and so would drop its objects.
        const std::scoped_lock holding(lock_);
        callers_.insert(peer);
    }
    const auto kept = std::make_shared<received_message>(bus(), message);
    // sd-bus calls the filter from C code, which an exception must not pass through.
    try {
        return serve_call(message, kept, {path, peer, interface, member});
    } catch (const std::system_error&) {
        kept->refuse("org.freedesktop.DBus.Error.LimitsExceeded", u"The program can start no more threads");
        return 1;
    }
}

int server::serve_call(sd_bus_message* message, const std::shared_ptr<received_message>& kept,
                       const called_member& what) {
    const auto& [path, peer, interface, member] = what;
    // These members come before find, which would make an object for the caller at a class path.
    if (interface == introspectable && member == "Introspect") return introspect(path, kept);
    if (interface == object_interface && member == "Release") {
        if (release(path, peer))
            kept->answer({});
        else
            kept->refuse("org.freedesktop.DBus.Error.UnknownObject", u"There is no such object");
        return 1;
    }
    if (interface == class_interface && member == "New") {
        make_new(path, peer, kept);
        return 1;
    }
    const object called = find(path, peer);
    if (!called) return 0;
    const auto made = std::make_shared<received_call>(received_call{kept, interface, member});
    const place sender{bus(), peer, "", false};
    // Empty while the object is still being made; then is_of is false and objects in the arguments
    // arrive as proxies.
    const auto receiver = called->home();
    const auto make_object = [&](std::string its_path) { return argument_at(sender, its_path, receiver); };
    if (!read_all(message, make_object, made->arguments))
        kept->refuse("org.freedesktop.DBus.Error.InvalidArgs", u"The arguments can't be read");
    else
        bus_.run_after([called, made] { called->post([called, made] { made->run(*called); }); });
    return 1;
}

}  // namespace combus
