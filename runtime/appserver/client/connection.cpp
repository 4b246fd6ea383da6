// How the class `connection` logs in, and finds components.
#include "appserver/client.h"

#include "../binding/exceptions.h"
#include "components.h"
#include "objmgr/crossing.h"
#include "orboptions.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace appserver {

using distrib::connect_properties, distrib::failure, distrib::fail, distrib::same_name;
namespace failures = distrib::failures;
namespace property = distrib::property;

namespace {

constexpr char manager_id[] = "IDL:SessionManager/Manager:1.0",
               factory_id[] = "IDL:SessionManager/Factory:1.0";

std::string address_of(std::u16string_view location) {
    const std::string text = win::to_utf8(location);
    return text.starts_with("IOR:") || text.find("//") != text.npos ? text : "iiop://" + text;
}

// Picks the properties whose names begin with ORB: ORBxyz with the value 5 becomes the option
// "-ORBxyz" with "5". ORBInitRef is given one fixed spelling.
orb_options options_of(const connect_properties& properties) {
    constexpr std::u16string_view begin = u"ORB", names = u"ORBInitRef";
    orb_options options;
    for (const distrib::named_text& each : properties.all())
        if (same_name(std::u16string_view(each.name).substr(0, begin.size()), begin))
            options.add(same_name(each.name, names) ? "-ORBInitRef"
                                                    : "-ORB" + win::to_utf8(each.name.substr(begin.size())),
                        win::to_utf8(each.value));
    return options;
}

// A question that fails counts as no, so callers can't tell an unreachable object from one of
// another type.
bool is_a(const held_reference& object, const std::string& id) {
    bool is_so = false;
    return orb::open_adapter()->is_a(object.get(), id, is_so) && is_so;
}

// Runs for the first log-in and again from component_server::find, so options.start() must bear
// being repeated. `log_in` is handed only to the last step, createSession; an earlier failure
// returns its own outcome and leaves it alone.
orb::outcome log_in_with(const connect_properties& properties, held_reference& log_in) {
    const orb_options options = options_of(properties);
    if (!options.start()) return orb::refused(orb::failure::initialize);
    orb::handle found = 0;
    const std::string address = address_of(properties.text(property::location));
    if (const orb::outcome done = orb::open_adapter()->find(address, found, options.names); !done)
        return done;
    const held_reference manager(found);
    bool is_manager = false;
    const orb::outcome asked = orb::open_adapter()->is_a(manager.get(), manager_id, is_manager);
    // A question that failed keeps its own outcome, while an object that answered no becomes
    // inv_objref.
    if (!asked || !is_manager) return asked ? orb::refused(orb::failure::inv_objref) : asked;
    return ask_for_object(
        manager.get(), "createSession",
        {win::to_utf8(properties.text(property::user)), win::to_utf8(properties.text(property::password))},
        log_in);
}

// The interfaces that a component's home may have, the likeliest first.
std::vector<std::string> home_ids(const std::string& component, std::string class_name, std::string home) {
    // A home that is named is the only candidate: "shop.OrderHome" gives IDL:shop/OrderHome:1.0.
    // Otherwise the component "shop/OrderBean" with the class "orderhome" gives
    // IDL:shop/OrderBeanHome:1.0, IDL:shop/OrderHome:1.0 and IDL:shop/orderHome:1.0, in that
    // order.
    constexpr std::string_view bean = "bean";
    if (!home.empty()) {
        std::replace(home.begin(), home.end() - 1, '.', '/');
        return {"IDL:" + home + ":1.0"};
    }
    std::string name = component;
    std::vector<std::string> ids{"IDL:" + name + "Home:1.0"};
    if (name.size() > bean.size() &&
        same_name(win::from_utf8(name.substr(name.size() - bean.size())), u"bean")) {
        name.resize(name.size() - bean.size());
        ids.push_back("IDL:" + name + "Home:1.0");
    }
    // Scripts have class names in lower case: "orderhome" stands for the interface "orderHome".
    if (class_name.size() >= 4) {
        class_name[class_name.size() - 4] = 'H';
        // Without a slash, find gives npos, and npos + 1 is 0, so the prefix is empty.
        ids.push_back("IDL:" + name.substr(0, name.find('/') + 1) + class_name + ":1.0");
    }
    return ids;
}

// Makes proxies in two ways: create_instance asks a factory for a new instance, look_up takes the
// object that is found under the name. Both go through find, so both can outlast a lost log-in.
// The properties are kept by reference because a new log-in reads the location, user and password
// again.
class component_server final : public distrib::other_server {
  public:
    component_server(slots::counted<component_session> session, const connect_properties& properties)
        : session_(std::move(session)), properties_(properties) {}

    // `made` must be null on entry, since it is tested even when the chain of steps stops early.
    // The application's name is demanded only when no local class is given. `why` is passed to the
    // call of "create" alone, so a component that isn't found gives the plain error.
    failure create_instance(const std::u16string& name, const std::u16string& local_class,
                            OB_OBJECT*& made) override {
        if (local_class.empty() && !application()) return no_application();
        held_reference factory, instance;
        std::u16string why;
        if (find(component_named(name), factory) && is_a(factory, factory_id) &&
            ask_for_object(factory.get(), "create", {}, instance, &why))
            made = session_->make_proxy(std::move(instance), name, local_class);
        if (made) return {};
        failure error = fail(failures::object_not_made, {name});
        if (!why.empty()) error.text += u" " + why;
        return error;
    }

    failure look_up(const std::u16string& component, const std::u16string& local_class,
                    const std::u16string& home, OB_OBJECT*& found) override {
        constexpr std::u16string_view ending = u"home";
        std::u16string name = component;
        if (name.empty()) {
            if (!application()) return no_application();
            // "orderhome" gives start 5 and the name "order". The maximum keeps a class name
            // shorter than four letters from wrapping below zero: "abc" gives start 0 and stays
            // whole.
            const std::size_t start = std::max(local_class.size(), ending.size()) - ending.size();
            const bool is_home = same_name(std::u16string_view(local_class).substr(start), ending);
            name = local_class.substr(0, is_home ? start : local_class.npos);
        }
        const std::string full_name = component_named(name);
        held_reference object;
        if (!find(full_name, object)) return fail(failures::object_not_made, {win::from_utf8(full_name)});
        const bool is_factory =
            same_name(local_class, u"factory") || same_name(local_class, u"sessionmanager_factory");
        const std::vector<std::string> ids =
            is_factory ? std::vector<std::string>{factory_id}
                       : home_ids(full_name, win::to_utf8(local_class), win::to_utf8(home));
        // Each test may cost a call to the server, and none_of stops at the first id that fits, so
        // the order of home_ids matters.
        if (std::ranges::none_of(ids, [&](const std::string& id) { return is_a(object, id); }))
            return fail(failures::no_such_class, {local_class});
        found = session_->make_proxy(std::move(object), local_class, {});
        return found ? failure() : fail(failures::object_not_made, {local_class});
    }

  private:
    // Logs in again when the server has forgotten the log-in, as after a restart or a long pause.
    bool find(const std::string& name, held_reference& found) {
        // Tries at most twice. The new log-in must be put into the session before the second
        // look_up, which would otherwise use the forgotten one. When logging in fails too, the
        // first failure is the answer.
        const orb::outcome done = session_->look_up(name, found);
        const bool is_forgotten =
            done.status == orb::failure::object_not_exist || done.status == orb::failure::comm_failure;
        held_reference log_in;
        if (!is_forgotten || !log_in_with(properties_, log_in)) return static_cast<bool>(done);
        session_->use_log_in(std::move(log_in));
        return static_cast<bool>(session_->look_up(name, found));
    }
    // An empty name counts as none, so callers test only the pointer.
    const std::u16string* application() const {
        const std::u16string* const name = properties_.get(property::application);
        return name && !name->empty() ? name : nullptr;
    }
    static failure no_application() { return fail(failures::missing_property, {u"ApplicationName"}); }
    // With the application "shop", "Order" becomes "shop/Order", while "other/Order" is whole
    // already and stays.
    std::string component_named(const std::u16string& name) const {
        const bool is_whole = name.find(u'/') != name.npos || !application();
        return win::to_utf8(is_whole ? name : *application() + u"/" + name);
    }

    const slots::counted<component_session> session_;
    const connect_properties& properties_;
};

}  // namespace

bool is_driver(std::u16string_view name) {
    return same_name(name, u"Mirrel") || same_name(name, u"AppServer") || same_name(name, u"Mirrel_DOV");
}

std::unique_ptr<distrib::other_server> log_in(COB_THIS* session,
                                              std::weak_ptr<distrib::failure_handler> handler,
                                              const connect_properties& properties, failure& error) {
    const auto refuse = [&](ob_status why, std::u16string_view what) {
        error = fail(why, {what});
        return nullptr;
    };
    // is_driver accepts this name as well, so it is turned away here, before the other properties
    // are looked at.
    if (same_name(properties.text(property::driver), u"Mirrel_DOV"))
        return refuse(failures::missing_property, u"DriverName");
    // Only presence is tested here and for the location: an empty text passes. A missing password
    // is not refused at this point.
    if (!properties.get(property::user)) return refuse(failures::missing_property, u"UserId");
    if (!properties.get(property::location)) return refuse(failures::missing_property, u"Location");
    objmgr::bind_to_this_thread(session);
    held_reference log_in;
    if (const orb::outcome done = log_in_with(properties, log_in); !done) {
        // The general error doesn't tell which step of the log-in failed, so the text of the
        // failed call is added.
        error = fail(failures::not_connected);
        error.text += u" " + failure_of_call(done).text;
        return nullptr;
    }
    auto made = make_component_server(session, std::move(log_in), std::move(handler), properties);
    return made ? std::move(made) : refuse(failures::no_memory, {});
}

std::unique_ptr<distrib::other_server> make_component_server(COB_THIS* session, held_reference log_in,
                                                             std::weak_ptr<distrib::failure_handler> handler,
                                                             const connect_properties& properties) {
    // The session takes over the log-in and the handler, and the server object then holds a
    // counted share of that session.
    slots::counted<component_session> made(
        slots::make<component_session>(session, std::move(log_in), std::move(handler)));
    return made ? std::make_unique<component_server>(std::move(made), properties) : nullptr;
}

}  // namespace appserver
