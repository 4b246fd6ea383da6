// One call of a service in Python, by sd-bus alone and as a component. The second may take half as long
// again.
#include <benchmark/benchmark.h>
#include <systemd/sd-bus.h>

#include "../tests/testbus.h"
#include "com/com.h"

namespace {

void require(bool holds) {
    if (!holds) std::abort();
}

void prepare() {
    static const test_bus::program service = test_bus::shared().start("service.py");
    com::thread_use::begin();
}

void plain(benchmark::State& state) {
    prepare();
    sd_bus* bus = nullptr;
    require(sd_bus_open_user(&bus) >= 0);
    for (auto _ : state) {
        sd_bus_message* answer = nullptr;
        const char* text;
        require(sd_bus_call_method(bus, "org.test.Service", "/org/test/Service", "org.test.Service", "Echo_s",
                                   nullptr, &answer, "s", "text") >= 0);
        require(sd_bus_message_read(answer, "s", &text) > 0);
        sd_bus_message_unref(answer);
    }
    sd_bus_close_unref(bus);
}
BENCHMARK(plain)->UseRealTime();

void component(benchmark::State& state) {
    prepare();
    CLSID id;
    com::reference<IDispatch> object;
    require(CLSIDFromProgID(u"org.test.Service", &id) == S_OK);
    require(CoCreateInstance(id, nullptr, CLSCTX_LOCAL_SERVER, IDispatch::id, object.receive()) == S_OK);
    DISPID member;
    const char16_t* const name = u"Echo_s";
    require(object->GetIDsOfNames(GUID_NULL, &name, 1, LOCALE_SYSTEM_DEFAULT, &member) == S_OK);
    for (auto _ : state) {
        com::variant text = u"text", answer;
        DISPPARAMS given{&text, nullptr, 1, 0};
        require(object->Invoke(member, GUID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_METHOD, &given, &answer,
                               nullptr, nullptr) == S_OK);
    }
}
BENCHMARK(component)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
