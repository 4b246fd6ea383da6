// .NET, through its own host library: that decides which version a configuration means, as for every program.
#include <unicode/uvernum.h>

#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include "dotnet/starting.h"
#include "win/path.h"
#include "win/utf8.h"

namespace dotnet {

namespace {

constexpr int load_function = 5;  // the delegate that opens an assembly and finds a static method

// The host library fills this and the next struct, so the order and types of the fields must stay
// as its interface has them.
struct framework {
    std::size_t size;
    const char *name, *version, *path;
};

struct environment {
    std::size_t size;
    const char *host_version, *host_commit;
    std::size_t sdk_count;
    const void* sdks;
    std::size_t framework_count;
    const framework* frameworks;
};

// The functions of the host library that are used here. Their signatures must match the library's
// own, since they are found by name alone and nothing checks them.
struct host_interface : runtime_library {
    explicit host_interface(const std::string& root);

    using writer = void (*)(const char* message);
    writer (*set_error_writer)(writer);
    std::int32_t (*begin)(const char* configuration, const void* parameters, void** context);
    std::int32_t (*set_property)(void* context, const char* name, const char* value);
    std::int32_t (*get_delegate)(void* context, int type, void** function);
    std::int32_t (*close)(void* context);
    std::int32_t (*describe)(const char* root, void* reserved,
                             void (*tell)(const environment* found, void* context), void* context);
};

// Compares runs of digits as numbers, so 6.0.9 is older than 6.0.10, which a plain comparison of
// texts would turn round. An empty text is older than any version.
bool is_older(const std::string& left, const std::string& right) {
    return strverscmp(left.c_str(), right.c_str()) < 0;
}

// Each version has a folder of its own under `host/fxr`. One without the library is passed over,
// and a missing folder counts as an empty one, so the result is empty when nothing can be loaded.
std::string newest_host(const std::string& root) {
    const std::string folder = root + "/host/fxr/";
    std::string newest;
    for (const std::string& version : win::names_in(folder).value_or(std::vector<std::string>()))
        if (is_older(newest, version) &&
            win::is_plain_file(win::from_utf8(folder + version + "/libhostfxr.so")))
            newest = version;
    return newest.empty() ? "" : folder + newest + "/libhostfxr.so";
}

// Gives an empty text when the file can't be opened. `c` is an int because EOF must differ from
// every byte.
std::string first_line(const char* file) {
    std::string line;
    const std::unique_ptr<FILE, int (*)(FILE*)> opened(std::fopen(file, "re"), std::fclose);
    for (int c; opened && (c = std::getc(opened.get())) != EOF && c != '\n';) line += static_cast<char>(c);
    return line;
}

// The first folder that has a .NET; empty when there is none.
std::string installed_root() {
    // The environment comes first, then the file where an installation notes its place, then the
    // usual folders. A root counts only if newest_host() finds a library in it, so a stale entry
    // doesn't hide a later one that works.
    const char* named = std::getenv("DOTNET_ROOT");
    const char* home = std::getenv("HOME");
    for (const std::string& root :
         {std::string(named ? named : ""), first_line("/etc/dotnet/install_location"),
          std::string("/usr/share/dotnet"), std::string("/usr/lib/dotnet"),
          std::string(home ? home : "") + "/.dotnet"})
        if (!root.empty() && !newest_host(root).empty()) return root;
    return "";
}

// Expects a root from installed_root() that isn't empty, so that there is a library to load.
host_interface::host_interface(const std::string& root) : runtime_library(newest_host(root).c_str()) {
    find(set_error_writer, "hostfxr_set_error_writer");
    find(begin, "hostfxr_initialize_for_runtime_config");
    find(set_property, "hostfxr_set_runtime_property_value");
    find(get_delegate, "hostfxr_get_runtime_delegate");
    find(close, "hostfxr_close");
    // This function came with .NET 6, so a host from before that doesn't have it.
    find(describe, "hostfxr_get_dotnet_environment_info");
}

// Collects the host's error messages while it exists.
class host_messages {
  public:
    // The text belongs to the thread, not to this object. Have one of these at a time on a thread,
    // and destroy it on the thread that made it, as the host keeps its writer for each thread,
    // too.
    explicit host_messages(const host_interface& host) : host_(host) {
        said().clear();
        // The host takes a plain function pointer, so the lambda can't capture anything and finds
        // the text through said().
        host_.set_error_writer([](const char* message) { said().append(message).append("\n"); });
    }
    ~host_messages() { host_.set_error_writer(nullptr); }
    host_messages(const host_messages&) = delete;
    host_messages& operator=(const host_messages&) = delete;

    std::u16string text() const {
        std::string all = said();
        while (!all.empty() && all.back() == '\n') all.pop_back();
        return all.empty() ? u".NET can't be started." : win::from_utf8(all);
    }

  private:
    static std::string& said() {
        thread_local std::string text;
        return text;
    }

    const host_interface& host_;
};

// .NET ends the process when it looks for ICU and finds none.
bool has_icu() { return static_cast<bool>(win::late_library("libicui18n.so." U_ICU_VERSION_SHORT)); }

std::u16string start_bridge(const host_interface& host, void* context, const std::string& assembly,
                            bridge_functions& functions, const host_messages& messages) {
    // This must come before the delegate is asked for: that starts the runtime, and its properties
    // are fixed from then on. In invariant mode .NET does without ICU.
    if (!has_icu() && host.set_property(context, "System.Globalization.Invariant", "true") != 0)
        return messages.text();
    using load = std::int32_t (*)(const char* file, const char* type, const char* method,
                                  const char* delegate_type, void* reserved, void** function);
    void* found = nullptr;
    if (host.get_delegate(context, load_function, &found) != 0 || !found) return messages.text();
    using start = std::int32_t (*)(void* table, std::int32_t size);
    void* entry = nullptr;
    // A null delegate type means the default signature, a pointer and a 32-bit size with an int as
    // the result. `start` has to match that, and so does the method in the bridge.
    const std::int32_t status =
        reinterpret_cast<load>(found)(assembly.c_str(), "Bridge, bridge", "Start", nullptr, nullptr, &entry);
    if (status != 0 || !entry)
        return u".NET can't load the file bridge.dll, which belongs beside the runtime.";
    return reinterpret_cast<start>(entry)(&functions, sizeof functions) == 0
               ? u""
               : u"The file bridge.dll does not fit this runtime.";
}

}  // namespace

std::u16string start_net(const std::string& configuration, const bridge_files& bridge,
                         bridge_functions& functions) {
    // The process keeps the first host that could be loaded.
    static std::unique_ptr<const host_interface> host;
    // Nothing locks `host`, so calls to this function must not overlap. A failed attempt leaves it
    // null, and the next call searches again, which finds a .NET installed in the meantime.
    if (!host) {
        const std::string root = installed_root();
        if (root.empty()) return u".NET is not installed.";
        auto found = std::make_unique<const host_interface>(root);
        if (!found->complete)
            return u"The .NET in " + win::from_utf8(root) + u" is damaged or older than version 6.";
        host = std::move(found);
    }
    // Has to exist before begin() runs, or the messages of a failure there would be missed.
    const host_messages messages(*host);
    void* context = nullptr;
    // A status above 0: .NET runs already, and fits the configuration.
    const std::int32_t status = host->begin(configuration.c_str(), nullptr, &context);
    std::u16string error = status < 0 ? messages.text() : u"";
    // A version in `functions` shows that the bridge has filled the table. Later calls then only
    // check that their configuration fits the running .NET, and don't start the bridge twice.
    if (status >= 0 && !functions.version)
        error = start_bridge(*host, context, bridge.assembly(), functions, messages);
    // The context is closed after failures as well. This ends the handle only; a runtime that has
    // started goes on.
    if (context) host->close(context);
    return error;
}

// Loads a host just for this question and starts no runtime. The result is empty when there is no
// .NET, when the host is incomplete or when it reports an error.
std::u16string newest_net() {
    const std::string root = installed_root();
    if (root.empty()) return u"";
    const host_interface host(root);
    if (!host.complete) return u"";
    std::string newest;
    // The host's data is valid only during this call, so the best version is copied into the
    // string that `result` points to. The list also has other frameworks, such as the one for
    // ASP.NET, hence the check of the name. With 6.0.36 and 8.0.4 the result is 8.0.4, in whatever
    // order they come.
    const auto tell = [](const environment* found, void* result) {
        std::string& best = *static_cast<std::string*>(result);
        for (std::size_t i = 0; i < found->framework_count; ++i) {
            const framework& one = found->frameworks[i];
            if (std::strcmp(one.name, "Microsoft.NETCore.App") == 0 && is_older(best, one.version))
                best = one.version;
        }
    };
    return host.describe(root.c_str(), nullptr, tell, &newest) == 0 ? win::from_utf8(newest) : u"";
}

}  // namespace dotnet
