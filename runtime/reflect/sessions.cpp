// Sessions and contexts of components.
#include "app/app.h"
#include "interopstring.h"
#include "interopvalues.h"
#include "lookup.h"
#include "objmgr/context.h"
#include "objmgr/currentsession.h"
#include "objmgr/librarylist.h"
#include "reflect/reflection.h"
#include "sessionlink.h"
#include "win/module.h"

using namespace interop;

namespace {

constexpr std::uint32_t security_flags = 7;

std::vector<std::u16string> split(const std::u16string& list) {
    std::vector<std::u16string> parts(1);
    for (char16_t unit : list)
        if (unit == u';')
            parts.emplace_back();
        else
            parts.back() += unit;
    return parts;
}

class OVIContextImpl : public object<answers<OVIContext, OVIID_OVIContext>,
                                     answers<OVIContextRuntime, OVIID_OVIContextRuntime>> {
  public:
    explicit OVIContextImpl(OB_ICONTEXT* services) : services_(services) {}

    OVRESULT GetService(OVISession* session, OVIString* name, OVIInstance* asking,
                        OVIInstance** service) override {
        auto inner = query<OVIInstanceRuntime>(asking, OVIID_OVIInstanceRuntime);
        const char16_t* wanted = text_of(name);
        OB_OBJECT *object = nullptr, *found = nullptr;
        if (!services_ || !session || !service || !wanted || !inner || inner->GetObjectInstance(&object))
            return OVRESULT_FAIL;
        session_link link(session);
        runtime_use runtime(link);
        if (!runtime) return OVRESULT_FAIL;
        ob_status status = services_->getService(runtime, wanted, object, &found);
        return status < 0 ? status : CreateOVIInstanceByID(found, session, service);
    }
    OVRESULT GetContextInterface(OB_ICONTEXT** services) override {
        if (!services) return OVRESULT_FAIL;
        *services = services_.get();
        if (services_) services_->AddRef();
        return 0;
    }

  private:
    slots::counted<OB_ICONTEXT> services_;
};

class OVISessionImpl : public object<answers<OVISession, OVIID_OVISession>,
                                     answers<OVISessionSecurity, OVIID_OVISessionSecurity>,
                                     answers<OVISessionRuntime, OVIID_OVISessionRuntime>> {
  public:
    OVISessionImpl(std::optional<std::u16string> application, std::u16string libraries, bool interprets,
                   OVIContext* context)
        : application_(std::move(application)),
          libraries_(std::move(libraries)),
          interprets_(interprets),
          context_(context) {}
    OVISessionImpl(COB_THIS* runtime, std::u16string libraries)
        : libraries_(std::move(libraries)), known_(OVSession::of(runtime)), owns_runtime_(false) {}
    ~OVISessionImpl() { end_runtime(); }

    OVRESULT StartRuntime() override {
        std::lock_guard lock(starting_);
        if (runtime()) return 0;
        if (!owns_runtime_) return OVRESULT_FAIL;
        kept_current_session current;
        std::vector<std::u16string> names = split(libraries_);
        std::vector<const char16_t*> list;
        for (const std::u16string& each : names) list.push_back(each.c_str());
        shr_heap* heap = shr_heap_create(0);
        std::uint32_t has_started = 0;
        COB_THIS* made = heap ? FN_RuntimeCreate(nullptr, application_ ? application_->c_str() : nullptr,
                                                 list.data(), static_cast<std::uint32_t>(list.size()), heap,
                                                 !interprets_, nullptr, &has_started)
                              : nullptr;
        if (!made) {
            if (heap) shr_heap_destroy(heap);
            return OVRESULT_FAIL;
        }
        set_services(made);
        known_ = OVSession::of(made);
        return 0;
    }
    OVRESULT StopRuntime() override {
        if (owns_runtime_) end_runtime();
        return 0;
    }
    OVRESULT GetRuntimeContext(COB_THIS** result) override {
        if (!result || StartRuntime()) return OVRESULT_FAIL;
        return give(result, runtime());
    }
    OVRESULT WrapInstance(OB_OBJECT* object, OVIInstance** instance) override {
        return CreateOVIInstanceByID(object, this, instance);
    }

    OVRESULT CreateInstance(OVIString* class_name, OVIInstance** instance) override {
        return CreateOVIInstanceByName(class_name, this, instance);
    }
    OVRESULT FindClassDefinition(OVIString* name, OVIClassDef** definition) override {
        return find(name, definition, reflection::find_class_definition);
    }
    OVRESULT FindTypeDefinition(OVIString* name, OVITypeDef** definition) override {
        return find(name, definition, reflection::find_type_definition);
    }
    OVRESULT FindScriptDefinition(OVIString* name, OVIScriptDef** definition) override {
        return find(name, definition, reflection::find_script_definition);
    }
    OVRESULT GetContext(OVIContext** context) override {
        if (!context || StartRuntime()) return OVRESULT_FAIL;
        OB_ICONTEXT* services = runtime()->context_info ? runtime()->context_info : runtime()->context;
        return create<OVIContextImpl>(context, services);
    }
    OVRESULT GetLibraryList(OVIString** libraries) override {
        return CreateOVIString(libraries_.c_str(), libraries);
    }

    OVRESULT GetSecurityFlag(std::uint32_t flag, std::uint32_t* value) override {
        if (flag >= security_flags || !runtime()) return OVRESULT_FAIL;
        return give(value, runtime()->service_flags >> flag & 1);
    }
    OVRESULT SetSecurityFlag(std::uint32_t flag, std::uint32_t value) override {
        if (flag >= security_flags || !runtime()) return OVRESULT_FAIL;
        runtime()->service_flags = (runtime()->service_flags & ~(1u << flag)) | std::uint32_t{value != 0}
                                                                                    << flag;
        return 0;
    }

  private:
    COB_THIS* runtime() const { return known_ ? known_->runtime() : nullptr; }

    void set_services(COB_THIS* made) {
        OB_ICONTEXT* services = nullptr;
        auto inner = query<OVIContextRuntime>(context_.get(), OVIID_OVIContextRuntime);
        if (!inner || inner->GetContextInterface(&services) || !services) return;
        ob_set_session_icontext(made, services);
        services->Release();
    }

    // Waits for the calls of other threads.
    void end_runtime() {
        std::unique_lock starting(starting_);
        const reflection_session known(known_.get());
        starting.unlock();
        if (!owns_runtime_ || !known) return;
        std::lock_guard lock(known->lock());
        COB_THIS* ended = known->runtime();
        if (!ended) return;
        const kept_current_session current(ended);
        reflection::end_with_heap(ended);
    }

    template <typename Definition>
    OVRESULT find(OVIString* name, Definition** result,
                  slots::counted<Definition> (*find)(OVSession* session, const char16_t* name)) {
        const char16_t* wanted = text_of(name);
        if (!wanted || !result) return OVRESULT_FAIL;
        *result = nullptr;
        session_link link(this);
        runtime_use runtime(link);
        if (!runtime) return OVRESULT_FAIL;
        *result = find(link.definitions(), wanted).release();
        return *result ? OVRESULT{0} : OVRESULT{reflection::not_found};
    }

    std::optional<std::u16string> application_;
    std::u16string libraries_;
    bool interprets_ = true;
    slots::counted<OVIContext> context_;
    std::mutex starting_;
    reflection_session known_;
    bool owns_runtime_ = true;
};

// The definition keeps the session that it was found in.
template <typename Definition>
OVRESULT find_alone(OVIString* name, OVIString* libraries, Definition** result,
                    OVRESULT (OVISession::*find)(OVIString*, Definition**)) {
    OVISession* made = nullptr;
    if (!name || !result) return OVRESULT_FAIL;
    *result = nullptr;
    if (OVRESULT status = CreateOVISession(nullptr, libraries, 1, nullptr, &made)) return status;
    auto session = slots::counted<OVISession>::adopt(made);
    OVRESULT status = (made->*find)(name, result);
    if (*result) reflection::definition_behind(*result)->keep(made);
    return status;
}

}  // namespace

OVRESULT CreateOVISessionEx(OVIString* application, OVIString* libraries, std::uint32_t interprets,
                            OVIContext* context, OVISession** session) {
    if (!session) return OVRESULT_FAIL;
    *session = nullptr;
    const char16_t *list = text_of(libraries), *name = text_of(application);
    if (!list || !*list || (application && !name)) return OVRESULT_FAIL;
    return create<OVISessionImpl>(session, name ? std::optional<std::u16string>(name) : std::nullopt, list,
                                  interprets != 0, context);
}
// Components may call this function or CreateOVISessionEx: both do the same.
OVRESULT CreateOVISession(OVIString* application, OVIString* libraries, std::uint32_t interprets,
                          OVIContext* context, OVISession** session) {
    return CreateOVISessionEx(application, libraries, interprets, context, session);
}

OVRESULT CreateOVISessionRuntime(COB_THIS* runtime, OVISessionRuntime** session) {
    if (!runtime || !session) return OVRESULT_FAIL;
    std::u16string libraries;
    for (const std::u16string& each : objmgr::libraries_of(runtime)) libraries.append(each).append(u";");
    if (!libraries.empty()) libraries.pop_back();
    return create<OVISessionImpl>(session, runtime, std::move(libraries));
}

OVRESULT CreateOVIContextRuntime(OB_ICONTEXT* services, OVIContextRuntime** context) {
    return create<OVIContextImpl>(context, services);
}

OVRESULT CreateOVIClassDef(OVIString* name, OVIString* libraries, OVIClassDef** definition) {
    return find_alone(name, libraries, definition, &OVISession::FindClassDefinition);
}
OVRESULT CreateOVITypeDef(OVIString* name, OVIString* libraries, OVITypeDef** definition) {
    return find_alone(name, libraries, definition, &OVISession::FindTypeDefinition);
}
OVRESULT CreateOVIScriptDef(OVIString* name, OVIString* libraries, OVIScriptDef** definition) {
    return find_alone(name, libraries, definition, &OVISession::FindScriptDefinition);
}
