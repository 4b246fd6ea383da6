// The functions of the class `orb`: objects of other CORBA servers by their addresses.
#include "components.h"
#include "objmgr/classes.h"
#include "objmgr/crossing.h"
#include "objmgr/linker.h"
#include "orboptions.h"
#include "session.h"
#include "shr/process.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/remote.h"
#include "win/utf8.h"

using namespace sysfunc;

namespace appserver {

namespace {

constexpr std::uint32_t holder = system_type::orb::field::holder;
enum outcome : std::int32_t { done = 0, not_started = -1, no_object = -6, no_class = -7 };

struct orb_part {
    std::optional<orb_options> options;  // empty until the ORB is started
    std::shared_ptr<event_of_object> event;
    slots::counted<component_session> session;  // for the calls of proxies that the object has made
};

outcome start(COB_THIS* session, orb_part& part, std::u16string_view text) {
    part.options.reset();
    orb_options options(shr::split_command_line(win::to_utf8(text)));
    if (!options.start()) return not_started;
    if (!part.session) {
        objmgr::bind_to_this_thread(session);
        part.event = std::make_shared<event_of_object>(session, session->current_object,
                                                       system_type::orb::slot::error);
        part.session = slots::counted<component_session>(
            slots::make<component_session>(session, held_reference(), part.event));
        if (!part.session) return not_started;
    }
    part.options = std::move(options);
    return done;
}

outcome find(COB_THIS* session, const orb_part& part, std::u16string_view address, const variable& target) {
    if (!part.options) return not_started;
    orb::handle found = 0;
    if (!orb::open_adapter()->find(win::to_utf8(address), found, part.options->names)) return no_object;
    OB_OBJECT* const made =
        part.session->make_proxy(held_reference(found), distrib::class_of_variable(session, target), {});
    if (!made) return no_class;
    target.set_object(made);
    return done;
}

std::uint32_t find(COB_THIS* session, std::uint32_t count) {
    const orb_part* const part = part_of<orb_part>(session, session->current_object, holder);
    if (!part || count != 2) return 0;
    arguments given(session, count);
    const std::u16string address(given.text());
    return give_long(session, find(session, *part, address, given.reference()));
}

}  // namespace

}  // namespace appserver

using namespace appserver;

OV_EXPORT std::uint32_t DOVORB_Create(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const object = session->current_object;
    if (!object || ob_get_obinst_system_class(session, object) != system_type::orb::id) return 0;
    parts_of<orb_part>(session).make(session, object, holder);
    const std::int64_t number = ob_get_longptr_field(session, object, holder);
    return give_plain(session, {static_cast<std::uint64_t>(number), value_word::inline64, type_longptr});
}

// Called for objects of `corbaobject` that are no proxies, and so belong to no server.
OV_EXPORT std::uint32_t fnLocalCorbaObjectError(COB_THIS* session, std::uint32_t) {
    constexpr std::uint32_t not_created_locally = 20595;
    rt_error(session, not_created_locally);
    return give_int(session, -1);
}

OV_EXPORT std::uint32_t DOVORB_Destroy(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const object = session->current_object;
    if (!object) return 0;
    parts_of<orb_part>(session).end(session, object, holder);
    return give_int(session, 0);
}

OV_EXPORT std::uint32_t DOVORB_Init(COB_THIS* session, std::uint32_t count) {
    orb_part* const part = part_of<orb_part>(session, session->current_object, holder);
    if (!part || count != 1) return 0;
    return give_long(session, start(session, *part, arguments(session, count).text()));
}

OV_EXPORT std::uint32_t DOVORB_StringToObject(COB_THIS* session, std::uint32_t count) {
    return find(session, count);
}
OV_EXPORT std::uint32_t DOVORB_ResolveInitialReferences(COB_THIS* session, std::uint32_t count) {
    return find(session, count);
}

OV_EXPORT std::uint32_t DOVORB_ObjectToString(COB_THIS* session, std::uint32_t count) {
    const orb_part* const part = part_of<orb_part>(session, session->current_object, holder);
    if (!part || count != 1) return 0;
    const orb::handle object = component_session::reference_of(arguments(session, count).object());
    const std::string address = part->options && object ? orb::open_adapter()->address_of(object) : "";
    return address.empty() ? give_null(session, type_string) : give_text(session, win::from_utf8(address));
}
