// The automation object "Orvant.Application": it makes objects of the classes in a library list, and writes
// the files that register these as components. Each component has an application object of its own.
#pragma once

#include <optional>
#include <string>

#include "com/com.h"
#include "errorinfo.h"
#include "interopsession.h"
#include "objmgr/serverhost.h"
#include "objmgr/slots.h"
#include "orvantapplication.h"

namespace comserver {

inline constexpr GUID application_library{
    0x89263AF4, 0xC3AF, 0x501A, {0x90, 0xD0, 0x01, 0x2F, 0x5F, 0x88, 0x3F, 0x47}};

// The registry entries of a class that is deployed as a component.
struct deployed_class {
    std::u16string class_name, libraries;
    std::u16string binary_type;  // PCODE or MCODE
    static std::optional<deployed_class> find(const CLSID& id);
};

class application : public com::object<IOrvantApplication, com::members, ISupportErrorInfo> {
  public:
    application();
    ~application() override;

    // Makes an object of a deployed class, which keeps this one alive. Returns null after a failure. The
    // reason is then the thread's error information.
    com::reference<IDispatch> create_deployed(const deployed_class& deployed,
                                              const server_host::record& host);

    HRESULT InterfaceSupportsErrorInfo(const IID&) override { return S_OK; }
    void describe(com::type_description& told) override;
    HRESULT GetTypeInfoCount(std::uint32_t* count) override {
        *count = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(std::uint32_t index, LCID, ITypeInfo** info) override;
    HRESULT GetIDsOfNames(const IID& reserved, const char16_t* const* names, std::uint32_t count, LCID,
                          DISPID* ids) override;
    HRESULT Invoke(DISPID id, const IID& reserved, LCID, std::uint16_t flags, DISPPARAMS* given,
                   VARIANT* result, EXCEPINFO* exception, std::uint32_t* wrong_argument) override;

    HRESULT put_LibraryList(const char16_t* libraries) override;
    BSTR get_LibraryList() override { return com::new_bstr(libraries_); }
    std::int32_t put_MachineCode(std::int32_t is_machine_code) override {
        return machine_code_ = is_machine_code != 0;
    }
    std::int32_t get_MachineCode() override { return machine_code_; }
    IDispatch* CreateObject(const char16_t* class_name) override;
    std::int32_t GenerateGUID(BSTR* made) override;
    std::int32_t GenerateRegFile(const char16_t* class_id, const char16_t* class_name,
                                 const char16_t* prog_id, std::uint16_t major, std::int16_t minor,
                                 const char16_t* description, const char16_t* file) override;
    std::int32_t GenerateTypeLib(const char16_t* class_id, const char16_t* class_name,
                                 const char16_t* prog_id, std::int32_t locale, std::int16_t major,
                                 std::int16_t minor, const char16_t* description, std::int32_t help_context,
                                 const char16_t* help_file, const char16_t* library_id,
                                 const char16_t* library_file, const char16_t* registration_file) override;
    HRESULT get_Version(float* version) override;
    HRESULT GetVersionInfo(std::int32_t* major, std::int32_t* minor, std::int32_t* fix, std::int32_t* build,
                           std::int32_t* kind) override;

  private:
    // Starts the session when it is first needed. Returns null when that is impossible with these libraries.
    COB_THIS* session();
    // Fails like create_deployed().
    com::reference<IDispatch> create(const std::u16string& class_name);

    std::u16string libraries_;
    bool machine_code_ = false;
    server_host::record host_;
    slots::counted<OVISession> session_;
};

// Returns the description of IOrvantApplication in its type library.
const com::type_description& application_type();

}  // namespace comserver
