// Mono, through its embedding interface.
#include <cstdlib>
#include <sstream>

#include "dotnet/starting.h"
#include "win/path.h"
#include "win/utf8.h"

namespace dotnet {

namespace {

constexpr const char* file = "libmonosgen-2.0.so.1";

struct mono_interface : runtime_library {
    mono_interface() : runtime_library(file) {
        find(find_root, "mono_set_rootdir");
        find(root, "mono_assembly_getrootdir");
        find(parse_config, "mono_config_parse");
        find(set_signal_chaining, "mono_set_signal_chaining");
        find(start, "mono_jit_init_version");
        find(open, "mono_domain_assembly_open");
        find(image_of, "mono_assembly_get_image");
        find(find_class, "mono_class_from_name");
        find(find_method, "mono_class_get_method_from_name");
        find(invoke, "mono_runtime_invoke");
    }

    void (*find_root)();
    const char* (*root)();
    void (*parse_config)(const char* file);
    void (*set_signal_chaining)(int on);
    void* (*start)(const char* domain, const char* version);
    void* (*open)(void* domain, const char* file);
    void* (*image_of)(void* assembly);
    void* (*find_class)(void* image, const char* name_space, const char* name);
    void* (*find_method)(void* owner, const char* name, int parameters);
    void* (*invoke)(void* method, void* object, void** arguments, void** exception);
};

// Mono ends the process when it can't find the class libraries, which are packages of their own.
bool has_class_libraries(const mono_interface& mono) {
    mono.find_root();
    const char *const root = mono.root(), *const more = std::getenv("MONO_PATH");
    std::istringstream folders(std::string(root ? root : "") + ":" + (more ? more : ""));
    for (std::string folder; std::getline(folders, folder, ':');)
        for (const char* const file : {"/mono/4.5/mscorlib.dll", "/mscorlib.dll"})
            if (!folder.empty() && win::is_plain_file(win::from_utf8(folder + file))) return true;
    return false;
}

}  // namespace

std::u16string start_mono(const bridge_files& files, bridge_functions& functions) {
    const mono_interface mono;
    // Makes Mono's functions global, since libraries that Mono loads look for them there.
    dlopen(file, RTLD_NOW | RTLD_GLOBAL | RTLD_NOLOAD);
    if (!mono.complete) return u"Mono is not installed (package libmonosgen-2.0-1).";
    if (!has_class_libraries(mono))
        return u"The class libraries of Mono are not installed (package libmono-system-core4.0-cil).";
    // A process starts Mono once; what fails after that can be tried again.
    static void* domain = nullptr;
    if (!domain) {
        mono.parse_config(nullptr);
        // Signals that are not Mono's own go on to the handlers of win::guard, which are installed already.
        mono.set_signal_chaining(1);
        domain = mono.start("orvant", "v4.0.30319");
    }
    void* assembly = domain ? mono.open(domain, files.assembly().c_str()) : nullptr;
    void* bridge = assembly ? mono.find_class(mono.image_of(assembly), "", "Bridge") : nullptr;
    void* start = bridge ? mono.find_method(bridge, "Start", 2) : nullptr;
    if (!start) return u"Mono can't load the file bridge.dll, which belongs beside the runtime.";
    void* table = &functions;
    std::int32_t size = sizeof functions;
    void* arguments[] = {&table, &size};
    void* exception = nullptr;
    mono.invoke(start, nullptr, arguments, &exception);
    return exception || !functions.version ? u"The file bridge.dll does not fit this runtime." : u"";
}

}  // namespace dotnet
