/*
 * Turns the forms in which a caller may name an object into an address for the ORB, and reads the
 * endpoint out of an object's reference. `full_address` tries in this order: a known name, an iiop
 * or iiops URL, a name in the known name service, a text with a colon, which passes unchanged, and
 * a bare word, which becomes an initial reference of the ORB.
 */
#include "orb/network/addresses.h"

#include <omniORB4/giopEndpoint.h>
#include <omniORB4/omniIOR.h>
#include <strings.h>

#include <algorithm>

namespace orb {

namespace {

// The result names version 1.2, since the ORB sends texts as UTF-8 only to addresses with a version.
std::string server_address(std::string_view server, bool ssl, const std::function<std::string(bool)>& own) {
    const std::size_t slash = server.find('/');
    std::string host(server.substr(0, slash));
    const std::string name(slash == server.npos ? "" : server.substr(slash + 1));
    // "0:0" stands for this process. When `own` has no endpoint to give, the whole address is
    // empty.
    if (host == "0:0") host = own(ssl);
    if (host.empty()) return {};
    return (ssl ? "corbaloc:ssliop:1.2@" : "corbaloc::1.2@") + host + "/" +
           (name.empty() ? "SessionManager" : name);
}

}  // namespace

std::string full_address(std::string_view address, const initial_references& names,
                         const std::function<std::string(bool)>& own) {
    // The second pass gets no names, so entries that mean each other can't recurse forever.
    for (const auto& [name, meant] : names)
        if (name == address) return full_address(meant, {}, own);
    for (const std::string_view scheme : {"iiop://", "iiops://"})
        if (strncasecmp(address.data(), scheme.data(), std::min(address.size(), scheme.size())) == 0 &&
            address.size() > scheme.size())
            return server_address(address.substr(scheme.size()), scheme == "iiops://", own);
    // "corbaname:rir:#NAME" asks the name service of this log-in, which is in `names`, not that of the
    // process.
    constexpr std::string_view own_service = "corbaname:rir:#", location = "corbaloc:";
    if (address.starts_with(own_service)) {
        // If NameService means "corbaloc::1.2@h:1/NameService", then "corbaname:rir:#X" becomes
        // "corbaname::1.2@h:1/NameService#X".
        for (const auto& [name, meant] : names)
            if (name == "NameService" && meant.starts_with(location))
                return "corbaname:" + meant.substr(location.size()) + "#" +
                       std::string(address.substr(own_service.size()));
    }
    if (address.find(':') != address.npos) return std::string(address);
    return address.empty() ? std::string() : "corbaloc:rir:/" + std::string(address);
}

std::string address_in(CORBA::Object_ptr object, bool ssl) {
    const std::string_view kind = ssl ? "giop:ssl:" : "giop:tcp:";
    for (const omni::giopAddress* const each : object->_PR_getobj()->_getIOR()->getIORInfo()->addresses()) {
        const std::string_view text = each->address();
        if (text.starts_with(kind)) return std::string(text.substr(kind.size()));
    }
    return {};
}

}  // namespace orb
