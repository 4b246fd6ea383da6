/*
 * Lets scripts ask by name for services that tell about the session's host. make_host_context()
 * makes the context, whose getService() creates a runtime object for the wanted service. For
 * "ContextInformation" it also ties a host_information to that object through a pointer in one of
 * its fields, and this answers from the host_names table.
 */
#include "hostcontext.h"

#include "engine/engine.h"
#include "objmgr/names.h"
#include "objmgr/objects.h"
#include "objmgr/serverhost.h"
#include "systemtypes/remote.h"

namespace comserver {

namespace {

constexpr ob_status not_implemented = context_not_implemented;

// The index is the host's server_host::kind.
constexpr struct {
    const char16_t *name, *short_name;
} host_names[] = {{u"Orvant ActiveX Server", u"OVActXSvr"},   {u"Orvant Mirrel Component", u"OVMirrel"},
                  {u"Orvant MTS Component", u"OVMTS"},        {u"Orvant EJB Component", u"OVEJB"},
                  {u"Orvant NORMAL APP Component", u"OVAPP"}, {u"Orvant NORMAL SERVER Component", u"OVSVR"}};

class own_information : public OB_ICONTEXTINFO {
  public:
    // The destructor below is protected, so holders of this type can't delete the object
    // themselves.
    virtual void* destroy(std::uint32_t flags) = 0;

  protected:
    ~own_information() = default;
};

class host_information : public slots::self_counting<own_information> {
  public:
    // The kind is fixed here and later used as an index without a check, so it must be one of the
    // table's rows, 0 to 5.
    explicit host_information(server_host::kind host) : host_(static_cast<std::size_t>(host)) {}

    ob_status getName(COB_THIS* session, char16_t** text) override {
        return give(session, text, host_names[host_].name);
    }
    ob_status getShortName(COB_THIS* session, char16_t** text) override {
        return give(session, text, host_names[host_].short_name);
    }
    ob_status getCompanyName(COB_THIS*, char16_t**) override { return not_implemented; }
    ob_status getVersionName(COB_THIS*, char16_t**) override { return not_implemented; }
    ob_status getMajorVersion(COB_THIS*, std::int16_t*) override { return not_implemented; }
    ob_status getMinorVersion(COB_THIS*, std::int16_t*) override { return not_implemented; }
    ob_status getFixesVersion(COB_THIS*, std::int16_t*) override { return not_implemented; }
    ob_status getHostObject(COB_THIS*, OB_OBJECT**) override { return status::fail; }

  private:
    // Gives the script a new copy from the session's subpool in each call, never the constant
    // itself.
    static ob_status give(COB_THIS* session, char16_t** text, const char16_t* name) {
        *text = ob_dup_string_in_subpool(session, name, 0);
        return *text ? status::ok : status::out_of_memory;
    }

    const std::size_t host_;
};

class host_context : public slots::self_counting<OB_CONTEXT> {
  public:
    ob_status getService(COB_THIS* session, const char16_t* name, OB_OBJECT*, OB_OBJECT** object) override {
        *object = nullptr;
        const objmgr::name_equal is_same;
        const bool is_information = is_same(name, std::u16string_view(u"ContextInformation"));
        // The service "Keyword" has a class of another name, ContextKeyword. Any other service
        // fails, with `*object` already null.
        if (!is_information && !is_same(name, std::u16string_view(u"Keyword"))) return status::fail;
        if (!rt_create_obinst(session, is_information ? u"ContextInformation" : u"ContextKeyword", object))
            return status::fail;
        if (!is_information) return status::ok;
        auto* const told = slots::make<host_information>(server_host::of(session).host);
        // The field below holds a bare number, which counts no reference, so one is added on its
        // behalf.
        if (told) told->AddRef();
        // Cast to the interface before it becomes a number: code that reads the field can only
        // turn it back into the same pointer type, and the address of the whole object may differ.
        ob_set_longptr_field(session, *object, system_type::contextinformation::field::interface,
                             reinterpret_cast<std::intptr_t>(static_cast<OB_ICONTEXTINFO*>(told)));
        return status::ok;
    }
};

}  // namespace

// Each call makes a new context, which lives as long as references to it are held.
slots::counted<OB_ICONTEXT> make_host_context() {
    return slots::counted<OB_ICONTEXT>(slots::make<host_context>());
}

}  // namespace comserver
