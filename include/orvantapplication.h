// "Orvant.Application" for programs that call its functions by position, in the process that has loaded the
// runtime. Scripts and other programs find the same members by name.
#pragma once

#include "com/dispatch.h"

// The caller releases texts that it gets. The Generate functions return 0 on success.
class IOrvantApplication : public IDispatch {
  public:
    using parent = IDispatch;
    static constexpr IID id{0x9164AAB2, 0x0EDB, 0x5BB0, {0xA8, 0xAA, 0x87, 0x3A, 0x79, 0xAE, 0xC8, 0x78}};

    // Files, separated by ";". A runtime that has started keeps its list.
    virtual HRESULT put_LibraryList(const char16_t* libraries) = 0;
    virtual BSTR get_LibraryList() = 0;
    virtual std::int32_t put_MachineCode(std::int32_t is_machine_code) = 0;
    virtual std::int32_t get_MachineCode() = 0;
    // Returns null on failure, with the reason as the thread's error.
    virtual IDispatch* CreateObject(const char16_t* class_name) = 0;
    virtual std::int32_t GenerateGUID(BSTR* made) = 0;
    virtual std::int32_t GenerateRegFile(const char16_t* class_id, const char16_t* class_name,
                                         const char16_t* prog_id, std::uint16_t major, std::int16_t minor,
                                         const char16_t* description, const char16_t* file) = 0;
    virtual std::int32_t GenerateTypeLib(const char16_t* class_id, const char16_t* class_name,
                                         const char16_t* prog_id, std::int32_t locale, std::int16_t major,
                                         std::int16_t minor, const char16_t* description,
                                         std::int32_t help_context, const char16_t* help_file,
                                         const char16_t* library_id, const char16_t* library_file,
                                         const char16_t* registration_file) = 0;
    virtual HRESULT get_Version(float* version) = 0;
    // Each pointer may be null.
    virtual HRESULT GetVersionInfo(std::int32_t* major, std::int32_t* minor, std::int32_t* fix,
                                   std::int32_t* build, std::int32_t* kind) = 0;

  protected:
    ~IOrvantApplication() = default;
};
