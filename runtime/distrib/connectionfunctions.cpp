// The functions of the classes `connection` and `connectionlistener`, which do nothing while a program is
// built, and those of `remoteproxy`.
#include "clientconnection.h"
#include "engine/engine.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "serverlistener.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/remote.h"

using namespace distrib;
using namespace sysfunc;

namespace {

// Both classes must keep their native part in the same field, because `make`, `behind` and the
// functions that serve both classes find it by this one number without asking for the class.
constexpr std::uint32_t interface_field = system_type::connection::field::interface;
static_assert(interface_field == system_type::connectionlistener::field::interface);

// The error number that scripts get for a failure without a number.
constexpr std::uint16_t unknown_failure = 50;

// The native part of an object (sysfunc/nativepart.h).
struct part {
    // The settings are null here when the object was created but never used. Otherwise they are
    // told before this pointer to them goes, and an operation that holds its own shared pointer
    // keeps them alive until it ends.
    ~part() {
        if (settings) settings->leave_object();
    }
    std::shared_ptr<connection_settings> settings;
};

// Whatever is not a `connection` gets the settings of a listener, so only objects of the two
// classes may come here.
std::shared_ptr<connection_settings> make_settings(COB_THIS* session, OB_OBJECT* object) {
    if (ob_get_obinst_system_class(session, object) == system_type::connection::id)
        return std::make_shared<client_connection>(session, object);
    return std::make_shared<server_listener>(session, object);
}

// Returns null when the object's event "create" has not run.
template <typename Kind = connection_settings>
Kind* behind(COB_THIS* session, OB_OBJECT* object) {
    part* const found = part_of<part>(session, object, interface_field);
    if (!found) return nullptr;
    // `make` leaves the settings out. They appear with the first property or call that needs them,
    // and later calls get the same ones.
    if (!found->settings) found->settings = make_settings(session, object);
    // The cast is not checked: ask for a particular kind only where the class of the object is
    // certain, and for the default where both may come. The pointer does not own the settings, so
    // code that may run scripts must hold a shared pointer as well.
    return static_cast<Kind*>(found->settings.get());
}
template <typename Kind = connection_settings>
Kind* behind(COB_THIS* session) {
    return behind<Kind>(session, session->current_object);
}

// A failure whose number is 0 is given as 50, since 0 would read as success. A failure with the
// number 1234 gives 1234, and no failure gives 0.
std::uint32_t give_outcome(COB_THIS* session, const connection_settings* settings) {
    const failure& error = settings->last_error;
    return give_long(session, error ? error.number ? error.number : unknown_failure : 0);
}

std::uint32_t make(COB_THIS* session) {
    parts_of<part>(session).make(session, session->current_object, interface_field);
    return 1;
}

// Runs an operation whose only result for the script is an error number.
template <typename Kind, typename Step>
std::uint32_t run(COB_THIS* session, Step step) {
    // While a program is built, the step is not run and no result is set.
    if (session->run_mode == mode_build) return 1;
    Kind* const found = behind<Kind>(session);
    // Without a part there is no `last_error` to report, so the general number has to do.
    if (!found) return give_long(session, unknown_failure);
    // The step may run a script that destroys the object and with it the part's pointer. Without
    // this second owner `found` would dangle, both in the rest of the step and when `last_error`
    // is read after it.
    const std::shared_ptr<connection_settings> kept = found->shared_from_this();
    step(*found);
    return give_outcome(session, found);
}

std::uint32_t set(COB_THIS* session, std::uint32_t count, std::u16string_view name) {
    if (session->run_mode == mode_build) return 1;
    arguments given(session, count);
    const std::u16string_view text = given.text();
    connection_settings* const settings = behind(session);
    // A null argument leaves the property as it was, whereas an empty text is stored.
    if (!settings || given.has_null()) return 1;
    // The text of options is kept whole and also split into single properties, so that `a=1` in it
    // can be read later like a property `a` that was set by itself.
    if (name == property::options)
        settings->properties.set_options(name, text);
    else
        settings->properties.set(name, text);
    return 1;
}

std::uint32_t tell(COB_THIS* session, std::u16string_view name) {
    if (session->run_mode == mode_build) return 1;
    const connection_settings* const settings = behind(session);
    // A property that was never set and an object without a part both read as an empty text.
    return give_text(session, settings ? settings->properties.text(name) : u"");
}

// The row must be an object of the class `connectioninfo`, as the field numbers are those of that
// class.
void fill(COB_THIS* session, OB_OBJECT* row, const client_info& client) {
    using field = system_type::connectioninfo::field;
    // The field gets its own copy of the text. Once `setField` has taken the copy, it belongs to
    // the row; a negative status means that it was not taken, and it must be freed here or it
    // would leak. Times are handled in the same way.
    const auto set_text = [&](std::uint32_t number, const std::u16string& text) {
        value_record value{0, value_word::heap, type_string};
        value.set_pointer(ob_dup_string(session, text.c_str()));
        if (row->setField(number, &value) < 0) ot_free_out_node(session, &value);
    };
    const auto set_time = [&](std::uint32_t number, const shr_datetime& time) {
        value_record value{0, value_word::heap, type_datetime};
        value.set_pointer(ob_dup_time(session, &time));
        if (row->setField(number, &value) < 0) ot_free_out_node(session, &value);
    };
    set_text(field::location, client.machine);
    set_text(field::userid, client.system_user);
    set_text(field::clientid, client.client);
    set_time(field::connecttime, client.connected);
    set_time(field::lastcalltime, client.last_call);
    ob_set_long_field(session, row, field::callcount, client.calls);
    // A boolean lies in the value record itself, so there is no copy to free as with texts and
    // times.
    value_record busy{client.is_busy, value_word::inline16, type_boolean};
    ob_set_field(session, row, field::busy, &busy);
    set_text(field::connectuserid, client.user);
    set_text(field::connectstring, client.connect_string);
}

}  // namespace

// Each use defines a pair of exported functions that differ from the other pairs only in their
// names and the property. The getter ignores its argument count.
#define PROPERTY(setter, getter, name)                                       \
    OV_EXPORT std::uint32_t setter(COB_THIS* session, std::uint32_t count) { \
        return set(session, count, name);                                    \
    }                                                                        \
    OV_EXPORT std::uint32_t getter(COB_THIS* session, std::uint32_t) { return tell(session, name); }

// ---- functions of both classes, connection and connectionlistener

OV_EXPORT std::uint32_t DOVDriverErrorCodeGet(COB_THIS* session, std::uint32_t) {
    // The empty step makes `run` do nothing but report `last_error`, by the same rules for 0 and
    // 50 as after an operation. Asking does not clear the error.
    return run<connection_settings>(session, [](connection_settings&) {});
}
OV_EXPORT std::uint32_t DOVDriverErrorStrGet(COB_THIS* session, std::uint32_t) {
    if (session->run_mode == mode_build) return 1;
    const connection_settings* const settings = behind(session);
    return give_text(session, settings ? settings->last_error.text : u"");
}
PROPERTY(DOVDriverNameSet, DOVDriverNameGet, property::driver)
PROPERTY(DOVLocationNameSet, DOVLocationNameGet, property::location)
PROPERTY(DOVApplicationNameSet, DOVApplicationNameGet, property::application)
PROPERTY(DOVOptionsSet, DOVOptionsGet, property::options)
OV_EXPORT std::uint32_t DOVTraceSet(COB_THIS* session, std::uint32_t count) {
    if (session->run_mode == mode_build) return 1;
    arguments given(session, count);
    const std::u16string_view options = given.text();
    // Null leaves the trace untouched. An empty text does go through, which closes the log files
    // and switches all categories off.
    if (connection_settings* const settings = behind(session); settings && !given.has_null())
        settings->trace->set_options(options);
    return 1;
}
OV_EXPORT std::uint32_t DOVTraceGet(COB_THIS* session, std::uint32_t) {
    if (session->run_mode == mode_build) return 1;
    const connection_settings* const settings = behind(session);
    return give_text(session, settings ? settings->trace->options() : u"");
}

// ---- connection

std::u16string distrib::class_of_variable(COB_THIS* session, const variable& target) {
    // The type number has to be combined with the class group of the variable's packet to make a
    // class handle. When no name is found the result is empty, since a string cannot be made from
    // a null pointer.
    const char16_t* const name =
        ob_class_name(session, class_handle(target.packet()->class_group, target.type()));
    return name ? name : u"";
}

const connect_properties* distrib::properties_when_connected(COB_THIS* session, OB_OBJECT* connection) {
    // The object must be of the class `connection`, as the cast in `behind` is not checked. The
    // result points into the object's settings, so it may be used only while these live.
    const client_connection* const client = behind<client_connection>(session, connection);
    return client && client->is_connected() ? &client->properties : nullptr;
}

OV_EXPORT std::uint32_t DOVCreateConnectObject(COB_THIS* session, std::uint32_t) { return make(session); }
OV_EXPORT std::uint32_t DOVDestroyConnectObject(COB_THIS* session, std::uint32_t) {
    return end_part<part>(session, interface_field);
}

PROPERTY(DOVUserIDSet, DOVUserIDGet, property::user)
PROPERTY(DOVPasswordSet, DOVPasswordGet, property::password)
PROPERTY(DOVConnectStringSet, DOVConnectStringGet, property::connect_string)

OV_EXPORT std::uint32_t DOVConnectToRemote(COB_THIS* session, std::uint32_t) {
    // A refused call ends before `run`, so nothing is connected and `last_error` keeps its former
    // value.
    if (is_refused(session, u"connecttoserver")) return 0;
    return run<client_connection>(session, [](client_connection& client) { client.connect(); });
}
OV_EXPORT std::uint32_t DOVDisconnectRemote(COB_THIS* session, std::uint32_t) {
    return run<client_connection>(session, [](client_connection& client) { client.disconnect(); });
}

OV_EXPORT std::uint32_t DOVCreateInstance(COB_THIS* session, std::uint32_t count) {
    return run<client_connection>(session, [&](client_connection& client) {
        arguments given(session, count);
        const variable target = given.reference();
        const std::u16string declared = class_of_variable(session, target);
        // With one argument, the variable's own class is created. With two, the text names the
        // class to create and the variable's class goes along as the local one: a variable of
        // class `a` and the text `b` lead to `create_instance(b, a)`.
        OB_OBJECT* const made = given.has_more()
                                    ? client.create_instance(std::u16string(given.text()), declared)
                                    : client.create_instance(declared, {});
        // On failure the variable keeps its former value, and only the number returned tells the
        // script.
        if (made) target.set_object(made);
    });
}

OV_EXPORT std::uint32_t DOVCreateInstanceFromProxy(COB_THIS* session, std::uint32_t count) {
    if (session->run_mode == mode_build) return 1;
    OB_OBJECT* const proxy = arguments(session, count).object();
    // A null proxy gives a null result instead of an error number and leaves `last_error` alone.
    if (!proxy) return give_null(session, type_long);
    return run<client_connection>(session,
                                  [&](client_connection& client) { client.create_from_proxy(proxy); });
}

// A third argument names the home interface; without it the option EJBHome does.
OV_EXPORT std::uint32_t DOVLookup(COB_THIS* session, std::uint32_t count) {
    return run<client_connection>(session, [&](client_connection& client) {
        arguments given(session, count);
        const variable target = given.reference();
        // The arguments are taken one after the other, so variable, component and home must be
        // read in this order; each `has_more` asks about what is left by then.
        const std::u16string declared = class_of_variable(session, target),
                             component(given.has_more() ? given.text() : u"");
        const std::u16string home(given.has_more() ? given.text() : client.properties.text(property::home));
        if (OB_OBJECT* const found = client.look_up(component, declared, home)) target.set_object(found);
    });
}

OV_EXPORT std::uint32_t DOVGetConnectionInfo(COB_THIS* session, std::uint32_t count) {
    if (session->run_mode == mode_build) return 1;
    const variable target = arguments(session, count).reference();
    client_connection* const client = behind<client_connection>(session);
    // The result is a count and not an error number, so `run` cannot be used, and the settings are
    // kept alive here while `list_clients` waits.
    const std::shared_ptr<connection_settings> kept = client ? client->shared_from_this() : nullptr;
    const std::vector<client_info> clients = client ? client->list_clients() : std::vector<client_info>();
    auto* const rows = target.look().pointer<ob_array>();
    // Array items count from 1, so the first client goes to item 1. Items that are missing or null
    // are skipped: the script has to supply the row objects.
    for (std::uint32_t i = 0; rows && i < clients.size(); ++i) {
        const value_record* const row = ob_array_item(session, rows, i + 1);
        if (row && row->bits) fill(session, row->pointer<OB_OBJECT>(), clients[i]);
    }
    // This counts the clients and not the rows filled: five clients and an array with three
    // objects give 5, which tells the script that its array was too small.
    return give_long(session, static_cast<std::int32_t>(clients.size()));
}

OV_EXPORT std::uint32_t DOVRemoteServerStopListen(COB_THIS* session, std::uint32_t) {
    return run<client_connection>(session, [](client_connection& client) { client.stop_server(); });
}
OV_EXPORT std::uint32_t DOVRemoteServerStopUserConnection(COB_THIS* session, std::uint32_t count) {
    return run<client_connection>(session, [&](client_connection& client) {
        client.stop_connection(std::u16string(arguments(session, count).text()));
    });
}

// ---- connectionlistener

OV_EXPORT std::uint32_t DOVCreateListenerObject(COB_THIS* session, std::uint32_t) { return make(session); }
OV_EXPORT std::uint32_t DOVDestroyListenerObject(COB_THIS* session, std::uint32_t) {
    return end_part<part>(session, interface_field);
}

OV_EXPORT std::uint32_t DOVStartListening(COB_THIS* session, std::uint32_t) {
    if (is_refused(session, u"startlistening")) return 0;
    return run<server_listener>(session, [](server_listener& server) { server.start(); });
}
OV_EXPORT std::uint32_t DOVStopListening(COB_THIS* session, std::uint32_t) {
    return run<server_listener>(session, [](server_listener& server) { server.stop(); });
}
OV_EXPORT std::uint32_t DOVIsListening(COB_THIS* session, std::uint32_t) {
    const server_listener* const server = behind<server_listener>(session);
    // An object without a part reads as not listening, not as an error.
    return give_boolean(session, server && server->is_listening());
}
OV_EXPORT std::uint32_t DOVTimeoutSet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::uint32_t milliseconds = given.ulong_number();
    // A null argument leaves the limit as it was.
    if (server_listener* const server = behind<server_listener>(session); server && !given.has_null())
        server->idle_limit = milliseconds;
    return 1;
}

// ---- remoteproxy, which old proxy classes use

OV_EXPORT std::uint32_t OVOBJI_oldProxyError(COB_THIS* session, std::uint32_t) {
    constexpr std::uint32_t old_proxy = 20589;
    // Raises the error and returns 0, in contrast to the next function, which accepts the call
    // with 1 and does nothing.
    rt_error(session, old_proxy);
    return 0;
}
OV_EXPORT std::uint32_t OVOBJI_oldProxyIgnore(COB_THIS*, std::uint32_t) { return 1; }
