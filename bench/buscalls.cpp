// Measures a call of a Python service by sd-bus alone, and the same call as a component, which may take half
// as long again. A call of a class of ours by sd-bus may take no longer than that of the Python service.
// First calls start the server, too.
#include <benchmark/benchmark.h>
#include <signal.h>
#include <systemd/sd-bus.h>

#include "../tests/testbus.h"
#include "com/com.h"

namespace {

// An ordinary function, so its argument is evaluated in every build. The calls below depend on
// that, since they do their work inside the argument.
void require(bool holds) {
    if (!holds) std::abort();
}

// The service's name is also the name of its interface: call passes it in both places.
struct function {
    const char *service, *path, *name;
};
constexpr function in_python{"org.test.Service", "/org/test/Service", "Echo_s"},
    in_python_later{"org.test.Startable", "/org/test/Startable", "Echo_s"},
    of_ours{"Bench.Echo", "/Bench/Echo", "say"};

void prepare() {
    static const test_bus::program service = test_bus::shared().start("service.py");
    static const temporary_folder folder;
    // The static makes the registration run once per process, however many benchmarks call
    // prepare. The registry variable is set first because the shell inherits it, and the chain of
    // && turns the failure of any step into a result other than 0.
    static const bool is_registered = [] {
        setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
        const std::string programs = std::filesystem::read_symlink("/proc/self/exe").parent_path(),
                          orvant = programs + "/orvant ";
        return std::system(("cd " + folder.path().string() + " && cp -r " + source_folder("/bench/served") +
                            " . && " + orvant + "--build echo.ovd served && " + orvant + "served && " +
                            programs + "/ovcom register echo.reg")
                               .c_str()) == 0;
    }();
    require(is_registered);
    com::thread_use::begin();
}

void call(sd_bus* bus, const function& called) {
    sd_bus_message* answer = nullptr;
    const char* text;
    require(sd_bus_call_method(bus, called.service, called.path, called.service, called.name, nullptr,
                               &answer, "s", "text") >= 0);
    // A result of 0 would mean an answer without content, so more than 0 is required. The text
    // points into the message and is valid only until the message is released.
    require(sd_bus_message_read(answer, "s", &text) > 0);
    sd_bus_message_unref(answer);
}

void plain(benchmark::State& state, const function& called) {
    prepare();
    sd_bus* bus = nullptr;
    require(sd_bus_open_user(&bus) >= 0);
    // This call is not timed. It starts the server if need be, so that the loop meets a running
    // one.
    call(bus, called);
    for (auto _ : state) call(bus, called);
    sd_bus_close_unref(bus);
}
// Real time counts here, because the work is done in other processes and this one mostly waits.
BENCHMARK_CAPTURE(plain, python, in_python)->UseRealTime();
BENCHMARK_CAPTURE(plain, served, of_ours)->UseRealTime();

// Asks the bus for the process behind the name, kills it, and then waits until the name has no
// owner. Without the wait, the next call could still be sent to the dying process.
void end_server(sd_bus* bus, const char* service) {
    sd_bus_creds* owner = nullptr;
    pid_t process = 0;
    require(sd_bus_get_name_creds(bus, service, SD_BUS_CREDS_PID, &owner) >= 0);
    require(sd_bus_creds_get_pid(owner, &process) >= 0);
    sd_bus_creds_unref(owner);
    kill(process, SIGKILL);
    while (sd_bus_get_name_creds(bus, service, 0, nullptr) >= 0) {
    }
}

void first(benchmark::State& state, const function& called) {
    prepare();
    sd_bus* bus = nullptr;
    require(sd_bus_open_user(&bus) >= 0);
    for (auto _ : state) {
        call(bus, called);
        state.PauseTiming();
        end_server(bus, called.service);
        state.ResumeTiming();
    }
    sd_bus_close_unref(bus);
}
BENCHMARK_CAPTURE(first, python, in_python_later)->UseRealTime()->Iterations(10);
BENCHMARK_CAPTURE(first, served, of_ours)->UseRealTime()->Iterations(10);

// The class, the object and the number of the member are found before the loop. A round therefore
// holds just Invoke and the making and clearing of its two variants.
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
