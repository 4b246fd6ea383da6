// The session's own context, which makes the built-in services.
#include "objmgr/context.h"

#include "engine/engine.h"
#include "objmgr/linker.h"
#include "objmgr/names.h"
#include "objmgr/slots.h"
#include "systemtypes/remote.h"

namespace {

struct built_in_service {
    std::u16string_view name;  // what the wanted name begins with
    const char16_t* class_name;
    std::uint32_t withheld_by = 0;  // the service flags that forbid the service
};
constexpr built_in_service services[] = {{u"ContextInformation", u"ContextInformation"},
                                         {u"CORBACurrent", u"CORBACurrent"},
                                         {u"Environment", u"EnvironmentService"},
                                         {u"ErrorLogging", u"ErrorLogging"},
                                         {u"Internet", u"Inet", service_withholds_internet},
                                         {u"Keyword", u"ContextKeyword"},
                                         {u"Service", u"Service"},
                                         {u"TransactionServer", u"TransactionServer"}};

// A descendant of "service" with that name goes before the table. Returns null when there is neither, or when
// the session may not use the service.
const char16_t* service_class(COB_THIS* session, const char16_t* name) {
    std::uint16_t group_id;
    if (class_of(ob_global_reference_of_class(session, name, &group_id, system_type::service::id)) !=
        no_class)
        return name;
    for (const built_in_service& each : services)
        if (shr::same_name(std::u16string_view(name).substr(0, each.name.size()), each.name))
            return session->service_flags & each.withheld_by ? nullptr : each.class_name;
    return nullptr;
}

class own_context : public slots::self_counting<OB_CONTEXT> {
  public:
    ob_status getService(COB_THIS* session, const char16_t* name, OB_OBJECT*, OB_OBJECT** object) override {
        *object = nullptr;
        const char16_t* class_name = service_class(session, name);
        return class_name && rt_create_obinst(session, class_name, object) ? status::ok : status::fail;
    }
};

}  // namespace

OB_CONTEXT* objmgr::make_context() {
    OB_CONTEXT* const made = slots::make<own_context>();
    if (made) made->AddRef();
    return made;
}

// Releasing the former context may call this function.
void ob_set_session_icontext(COB_THIS* session, OB_ICONTEXT* context) {
    if (context) context->AddRef();
    if (OB_ICONTEXT* former = std::exchange(session->context_info, nullptr)) former->Release();
    session->context_info = context;
}
