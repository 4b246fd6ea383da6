/*
 * Hosts Mono and .NET in this process and passes calls to assemblies through one table of bridge
 * functions for each. `load_with_mono` and `load_with_net` start their runtime under the lock
 * `starting`, then load the assembly through `guarded`, which also carries `make` and `call`. Once
 * a crash is caught, `crashed_` makes that runtime answer later calls with an error, without
 * entering it. Results may point into memory that `lend` keeps for the calling thread until its
 * next guarded call.
 */
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "dotnet/dotnet.h"
#include "dotnet/starting.h"
#include "win/guard.h"
#include "win/module.h"
#include "win/path.h"
#include "win/utf8.h"

namespace dotnet {

namespace {

constexpr const char16_t* crashed_text =
    u"The .NET code has crashed, such as by endless recursion. This program can use .NET again when it is "
    u"restarted.";

struct free_memory {
    void operator()(void* block) const { std::free(block); }
};
// One list for each thread, so that a call on one thread can't free what another thread still
// reads.
thread_local std::vector<std::unique_ptr<void, free_memory>> lent;

std::mutex starting;
bridge_functions mono_functions, net_functions;  // filled when the runtime starts
runtime mono(mono_functions), net(net_functions);
std::u16string version_of_net;  // of the .NET that runs; empty while none does

// Starts Mono, also before .NET: in the other order, a null reference inside .NET leaves a signal blocked
// that Mono's collector waits for.
std::u16string provide_mono(const bridge_files& bridge) {
    if (mono_functions.version) return u"";
    const win::runtime_start starts;
    return start_mono(bridge, mono_functions);
}

// The first that applies wins: the named file, one beside the assembly, the bridge's own. For
// /a/b.dll the second is /a/b.runtimeconfig.json.
std::string configuration_for(const std::string& assembly, std::u16string_view named,
                              const bridge_files& bridge) {
    if (!named.empty()) return win::native_path(named);
    const std::string beside = assembly.substr(0, assembly.rfind('.')) + ".runtimeconfig.json";
    return win::is_plain_file(win::from_utf8(beside)) ? beside : bridge.configuration();
}

std::u16string text_of(std::int32_t (*function)(const char16_t** text)) {
    const char16_t* text = nullptr;
    const std::int32_t length = function(&text);
    return std::u16string(text, static_cast<std::size_t>(length));
}

std::int32_t length_of(std::u16string_view text) { return static_cast<std::int32_t>(text.size()); }

}  // namespace

void* lend(std::int64_t size) {
    // `malloc(0)` may return null, which would look like a lack of memory, so sizes below 1 become
    // 1.
    void* block = std::malloc(static_cast<std::size_t>(std::max<std::int64_t>(size, 1)));
    if (block) lent.emplace_back(block);
    return block;
}

// No lock is held here, and nothing that must be freed: a crash leaves the call at once.
template <class Call>
answer runtime::guarded(const Call& call) {
    // The call inside the guard fills in only a status and a cell; the error string is made after
    // it.
    answer result;
    if (!lent.empty()) lent.clear();
    if (!crashed_) {
        const auto crash = win::guard([&] {
            const win::runtime_code running;
            result.status = call(result.result);
        });
        if (crash) crashed_ = true;
    }
    if (crashed_) return {failed, {}, crashed_text};
    if (result.status != done) result.error = text_of(bridge_.error);
    return result;
}

answer runtime::make(reference assembly, std::u16string_view class_name, std::span<const cell> arguments) {
    return guarded([&](cell& result) {
        return bridge_.make(assembly, class_name.data(), length_of(class_name), arguments.data(),
                            static_cast<std::int32_t>(arguments.size()), &result);
    });
}

answer runtime::call(reference object, place& where, std::span<cell> arguments) {
    // Answered without `guarded`, so the memory lent for this thread's last result stays.
    if (!object) return {no_object, {}, u"There is no object."};
    return guarded([&](cell& result) {
        // `where.bound` goes by address and the arguments are writable, so the bridge can change
        // both.
        return bridge_.call(object, static_cast<std::int32_t>(where.kind), where.name.data(),
                            length_of(where.name), &where.bound, arguments.data(),
                            static_cast<std::int32_t>(arguments.size()), &result);
    });
}

void runtime::release(reference held) {
    // After a crash nothing is given back, since that would enter the runtime again.
    if (held && !crashed_) bridge_.release(held);
}

loaded load_in(runtime& home, std::u16string_view path) {
    answer opened = home.guarded(
        [&](cell& result) { return home.bridge_.load(path.data(), length_of(path), &result.bits); });
    return {opened.status, &home, opened.result.bits, std::move(opened.error)};
}

loaded load_with_mono(std::u16string_view path) {
    {
        // The lock ends with this block, before the assembly is loaded, so a long load doesn't
        // hold up other threads that start a runtime.
        const std::lock_guard lock(starting);
        std::u16string error = provide_mono(bridge_files());
        if (!error.empty()) return {no_runtime, nullptr, 0, std::move(error)};
    }
    return load_in(mono, win::from_utf8(win::native_path(path)));
}

loaded load_with_net(std::u16string_view path, std::u16string_view configuration) {
    const std::string file = win::native_path(path);
    {
        const std::lock_guard lock(starting);
        const bridge_files bridge;
        (void)provide_mono(bridge);  // a failure doesn't matter: .NET works without Mono
        // Made only for the first start, while `start_net` below runs each time.
        std::optional<win::runtime_start> starts;
        if (!net_functions.version) starts.emplace();
        std::u16string error =
            start_net(configuration_for(file, configuration, bridge), bridge, net_functions);
        if (!error.empty()) return {no_runtime, nullptr, 0, std::move(error)};
        // Asked now, since .NET can't answer after a crash.
        if (version_of_net.empty()) version_of_net = text_of(net_functions.version);
    }
    return load_in(net, win::from_utf8(file));
}

// Before .NET runs, this is the newest one installed; afterwards it is the stored version, even
// after a crash.
std::u16string net_version() {
    const std::lock_guard lock(starting);
    return version_of_net.empty() ? newest_net() : version_of_net;
}

}  // namespace dotnet
