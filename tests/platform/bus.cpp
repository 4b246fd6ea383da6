// Objects of another program, over a real bus: a service in Python.
#include <gtest/gtest.h>

#include "com/com.h"
#include "testbus.h"
#include "win/utf8.h"

namespace {

using com::reference, com::variant;

class Bus : public testing::Test {
  protected:
    static void SetUpTestSuite() { service = test_bus::shared().start("service.py"); }
    static void TearDownTestSuite() { service.reset(); }

    Bus() {
        com::thread_use::begin();
        CLSID id;
        EXPECT_EQ(CLSIDFromProgID(u"org.test.Service", &id), S_OK);
        EXPECT_EQ(CoCreateInstance(id, nullptr, CLSCTX_LOCAL_SERVER, IDispatch::id, object.receive()), S_OK);
    }
    ~Bus() override { com::thread_use::end(); }

    HRESULT run(const char16_t* name, std::uint16_t flags, std::vector<variant> arguments, variant* result) {
        DISPID id;
        const HRESULT found = object->GetIDsOfNames(GUID_NULL, &name, 1, LOCALE_SYSTEM_DEFAULT, &id);
        if (FAILED(found)) return found;
        std::ranges::reverse(arguments);
        DISPID assigned = DISPID_PROPERTYPUT;
        const bool is_assignment = flags & DISPATCH_PROPERTYPUT;
        DISPPARAMS given{arguments.data(), is_assignment ? &assigned : nullptr,
                         static_cast<std::uint32_t>(arguments.size()), is_assignment};
        told = com::exception();
        return object->Invoke(id, GUID_NULL, LOCALE_SYSTEM_DEFAULT, flags, &given, result, &told, nullptr);
    }
    HRESULT call(const char16_t* name, std::vector<variant> arguments, variant* result = nullptr) {
        return run(name, DISPATCH_METHOD, std::move(arguments), result);
    }

    static inline test_bus::program service;
    reference<IDispatch> object;
    com::exception told;
};

TEST_F(Bus, CallsAMethod) {
    variant answer;
    EXPECT_EQ(call(u"echo_s", {u"Grüße"}, &answer), S_OK);
    ASSERT_EQ(answer.vt, VT_BSTR);
    EXPECT_EQ(com::view(answer.bstrVal), u"Grüße");
}

}  // namespace
